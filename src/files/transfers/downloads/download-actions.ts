import { createSpacing } from "../../../core/async/spacing";
import { DOUBLE_CLICK_MS } from "../../../core/dom/gestures/double-click";
import { NO_CONNECTION } from "../../../core/guards";
import type { FileMeta } from "../../../core/model/files";
import { canAskServer } from "../../../core/model/state/account/online";
import { randomId } from "../../../core/platform/identity/client-ids";
import { encodeAddressPart } from "../../../core/platform/network/urls";
import { STREAM_PATH } from "../../../core/platform/service-worker/protocol";
import { asRecord, asText } from "../../../core/readers";
import type { Store } from "../../../core/store";
import { MIB } from "../../../core/units";
import { readCachedCopy, withCachedFile } from "../cached-copy";
import type { FileWishes } from "../file-wishes";
import { findTransfer, resolveFileMeta } from "../known-file";
import type { FileGetQueue } from "../requests/file-get-queue";
import { triggerBrowserDownload } from "./browser-download";
import { canStreamFiles, openFileStream } from "./file-stream";
import type { RunningDownloads } from "./running-downloads";
import { isSavingBySheet } from "./share-sheet";

const STREAM_DOWNLOAD_MIN_BYTES = 8 * MIB;
const MAX_PENDING_STREAMS = 16;
const STREAM_TARGETS = {
  download: { openWithinMs: 5000, activity: "Скачивание" },
  viewer: { openWithinMs: 10_000, activity: "Загрузка" },
};

type StreamTarget = keyof typeof STREAM_TARGETS;

/** A stream address that has been handed out, and that the worker has not yet seen opened. */
interface StreamRegistration {
  fileId: string;
  file: FileMeta;
  url: string;
  target: StreamTarget;
}

interface DownloadActionsOptions {
  store: Store;
  wishes: FileWishes;
  downloads: RunningDownloads;
  enqueueFileGet: FileGetQueue["enqueue"];
  scheduleSaveFileTransfers: () => void;
}

function streamUrl(fileId: string, streamId: string, { name, size, mime }: FileMeta, target: StreamTarget): string {
  const query = new URLSearchParams({
    sid: streamId,
    name,
    ...(size > 0 && { size: String(size) }),
    ...(mime && { mime }),
    ...(target === "viewer" && { inline: "1" }),
  });
  return `${STREAM_PATH}${encodeAddressPart(fileId)}?${query}`;
}

/** What happens when the user asks to save a file, or the viewer to play one as it arrives. */
export function createFileDownloadActions(options: DownloadActionsOptions) {
  const { store, wishes, downloads, enqueueFileGet } = options;
  /** By stream id. */
  const registrations = new Map<string, StreamRegistration>();
  const savesFromHere = createSpacing(DOUBLE_CLICK_MS);

  const registrationsOf = (fileId: string) => [...registrations.values()].filter((entry) => entry.fileId === fileId);

  function registerStream(fileId: string, file: FileMeta, target: StreamTarget): string | null {
    if (!canStreamFiles() || registrations.size > MAX_PENDING_STREAMS) return null;
    const streamId = randomId();
    const url = streamUrl(fileId, streamId, file, target);
    registrations.set(streamId, { fileId, file, url, target });
    setTimeout(() => registrations.delete(streamId), STREAM_TARGETS[target].openWithinMs);
    return url;
  }

  /** A background download of the file becomes the user's own, and one that has just ended is saved at once. */
  function saveWhenDownloaded(fileId: string, name: string): void {
    wishes.want(fileId, { saveAs: name });
    enqueueFileGet(fileId, { priority: "high" });
  }

  function saveFromServer(fileId: string, file: FileMeta): void {
    // A background download may have ended while the device cache was read.
    const isHere = findTransfer(store.get(), fileId)?.url !== undefined;
    const isUnderWay = downloads.get(fileId) !== undefined || registrationsOf(fileId).length > 0;
    // The share sheet takes no streams.
    const mayStream = file.size >= STREAM_DOWNLOAD_MIN_BYTES && !isHere && !isUnderWay && !isSavingBySheet();
    const url = mayStream && registerStream(fileId, file, "download");
    store.set({ status: `Скачивание: ${file.name}` });
    // A stream's address soon expires, so it doesn't wait its turn. The browser sets no limit to streams.
    if (url) triggerBrowserDownload(store, url, file.name);
    else saveWhenDownloaded(fileId, file.name);
  }

  /** The second click of a double click means the same copy. */
  function saveFromHere(fileId: string, url: string, name: string): void {
    if (savesFromHere.pass(fileId)) downloads.save(url, name);
  }

  /** Saves the file from the nearest place that has it: memory, the device cache, the server. */
  async function beginDownload(fileId: string): Promise<void> {
    if (!fileId) return;
    const state = store.get();
    const file = resolveFileMeta(state, fileId);
    const url = findTransfer(state, fileId)?.url;
    if (url) return saveFromHere(fileId, url, file.name);

    const copy = await readCachedCopy(store, fileId, file);
    if (store.get().selfId !== state.selfId) return;
    if (!copy) return saveFromServer(fileId, file);
    store.set((current) => withCachedFile(current, copy));
    options.scheduleSaveFileTransfers();
    saveFromHere(fileId, copy.url, copy.meta.name);
  }

  function beginViewerStream(fileId: string, { name, size, mime }: Partial<FileMeta>): string | null {
    if (!fileId || !canStreamFiles()) return null;
    const known = resolveFileMeta(store.get(), fileId);
    const file = { name: name || known.name, size: size || known.size, mime: mime || known.mime };
    const pending = registrationsOf(fileId).find(({ target }) => target === "viewer");
    return pending?.url ?? registerStream(fileId, file, "viewer");
  }

  function feedStream(streamId: string, { fileId, file, target }: StreamRegistration): void {
    const stream = openFileStream(streamId, target === "download");
    if (!canAskServer(store.get())) {
      stream.fail("no_connection");
      store.set({ status: NO_CONNECTION });
    } else if (downloads.get(fileId)) {
      // A download of the file is running already. It cannot feed this stream as well: it is past the file's beginning,
      // or feeds another stream.
      stream.fail("download_active");
      if (stream.saves) saveWhenDownloaded(fileId, file.name);
    } else {
      wishes.want(fileId, stream.saves ? { saveAs: file.name } : { fetch: true });
      downloads.open(fileId, file, "awaited", { stream });
      enqueueFileGet(fileId, { priority: "high", recover: true });
      store.set({ status: `${STREAM_TARGETS[target].activity}: ${file.name}` });
    }
  }

  /** The worker tells every tab of an opened stream; only the tab that handed out its address acts. */
  function handlePwaStreamReady(detail: unknown): void {
    const streamId = asText(asRecord(detail).streamId);
    const fileId = asText(asRecord(detail).fileId);
    const registration = registrations.get(streamId);
    if (!registration || (fileId && fileId !== registration.fileId)) return;
    registrations.delete(streamId);
    feedStream(streamId, registration);
  }

  return {
    beginDownload,
    beginViewerStream,
    handlePwaStreamReady,
    triggerBrowserDownload: downloads.save,
    reset: () => registrations.clear(),
  };
}
