import { selectedConversationKey } from "../../../core/model/state/selected-chat";
import { copyBySelection, writeToClipboard } from "../../../core/platform/clipboard";
import { createObjectUrl, releaseObjectUrl } from "../../../core/platform/object-urls";
import type { Store } from "../../../core/store";
import { triggerBrowserDownload } from "../../../files/transfers/downloads/browser-download";
import type { EventRing } from "../event-ring";
import { buildReport } from "./debug-report";
import type { DebugUploads } from "./uploads";

const MEDIA_SAMPLE_SIZE = 12;

interface PanelActionsOptions {
  store: Store;
  chatHost: HTMLElement;
  ring: EventRing;
  uploads: DebugUploads;
  logToHud: (text: string) => void;
}

const imageOf = (preview: HTMLElement) => preview.querySelector<HTMLImageElement>("img.chat-file-img");
const isEmpty = (preview: HTMLElement) => preview.classList.contains("chat-file-preview-empty");

function isBroken(preview: HTMLElement): boolean {
  const image = imageOf(preview);
  return image?.complete === true && image.naturalWidth === 0;
}

function describePreview(preview: HTMLElement) {
  const { fileId, fileKind = null, msgIdx = null } = preview.dataset;
  return { fileId, kind: fileKind, msgIdx, src: imageOf(preview)?.src || null };
}

/** What the buttons of the panel do, by their labels. */
export function createPanelActions({ store, chatHost, ring, uploads, logToHud }: PanelActionsOptions) {
  const reportText = async () => JSON.stringify(await buildReport(store.get(), ring), null, 2);

  async function copyDebugReport(): Promise<void> {
    const text = await reportText();
    const size = { bytes: text.length };
    if (await writeToClipboard(text)) {
      ring.push("report.copy.ok", size);
      logToHud("report.copy ok");
    } else if (copyBySelection(text)) ring.push("report.copy.fallback", size);
    else return ring.pushError("report.copy.error", "The browser refused to copy");
    ring.push("report.copy.done", size);
  }

  async function downloadDebugReport(): Promise<void> {
    const text = await reportText();
    const url = createObjectUrl(new Blob([text], { type: "application/json" }));
    triggerBrowserDownload(store, url, `tolvira-debug-${Date.now()}.json`);
    releaseObjectUrl(url);
    ring.push("report.download", { bytes: text.length });
    uploads.scheduleDebugReportUpload("manual");
  }

  function scanChatMedia(): void {
    const previews = [...chatHost.querySelectorAll<HTMLElement>("button.chat-file-preview[data-file-id]")];
    const total = previews.length;
    const empty = previews.filter(isEmpty).length;
    const broken = previews.filter(isBroken).length;
    const faulty = previews.filter((preview) => isEmpty(preview) || isBroken(preview));
    const sample = faulty.slice(0, MEDIA_SAMPLE_SIZE).map(describePreview);
    ring.push("media.scan", { chatKey: selectedConversationKey(store.get()) || null, total, empty, broken, sample });
    logToHud(`media.scan total=${total} empty=${empty} broken=${broken}`);
  }

  return {
    "Copy report": copyDebugReport,
    "Download report": downloadDebugReport,
    "Upload report": () => uploads.uploadDebugReport("manual"),
    "Scan media": scanChatMedia,
  };
}
