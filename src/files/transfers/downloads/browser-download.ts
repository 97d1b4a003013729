import { createDebouncer } from "../../../core/async/debounce";
import { type Attributes, buildElement } from "../../../core/dom/build-element";
import { UNNAMED_FILE } from "../../../core/model/files";
import { openUrlInNewTab } from "../../../core/platform/network/open-url";
import { STREAM_PATH } from "../../../core/platform/service-worker/protocol";
import { setStabilityHold } from "../../../core/platform/updates/stability-hold";
import type { Store } from "../../../core/store";

/** Long enough for the browser to have taken the response over from the frame. */
const FRAME_LIFE_MS = 60_000;
/** Chromium follows ten download links a second, and drops the others without a word. */
const LINK_GAP_MS = 125;

function attachFor(element: HTMLElement, lifeMs: number): HTMLElement {
  element.hidden = true;
  document.body.append(element);
  setTimeout(() => element.remove(), lifeMs);
  return element;
}

/** Follows a link that nobody sees. */
export function followLink(attributes: Attributes): void {
  attachFor(buildElement("a", attributes), 0).click();
}

function startSave(url: string, name: string): boolean {
  try {
    // Chromium sends a download link past the service worker, and a plain link would fire "beforeunload".
    if (url.startsWith(STREAM_PATH)) attachFor(buildElement("iframe", { src: url }), FRAME_LIFE_MS);
    else followLink({ href: url, download: name, rel: "noopener" });
    return true;
  } catch {
    return false;
  }
}

export function reportUnsavedFile(store: Store, name: string): void {
  setStabilityHold("file_download_open_failed");
  store.set({ status: `Ошибка файла: не удалось открыть скачивание (${name || UNNAMED_FILE})` });
}

/** Hands an address to the browser to be saved as a file. */
export function triggerBrowserDownload(store: Store, url: string, name: string): void {
  if (!startSave(url, name) && !openUrlInNewTab(url)) reportUnsavedFile(store, name);
}

/** Saves files one after the other, so that the browser takes all of them. */
export function createFileSaver(store: Store) {
  const waiting: [url: string, name: string][] = [];
  const gap = createDebouncer(saveNext, LINK_GAP_MS);

  function saveNext(): void {
    const next = waiting.shift();
    if (!next) return;
    gap.schedule();
    triggerBrowserDownload(store, ...next);
  }

  function save(url: string, name: string): void {
    waiting.push([url, name]);
    if (!gap.isPending()) saveNext();
  }

  return { save, reset: () => waiting.splice(0) };
}
