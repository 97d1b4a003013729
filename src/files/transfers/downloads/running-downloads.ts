import { isVideoFile } from "../../../core/format/files/file-kind";
import type { FileMeta, FileTransfer } from "../../../core/model/files";
import { isSignedInAndConnected } from "../../../core/model/state/account/online";
import { createObjectUrl } from "../../../core/platform/object-urls";
import type { Store } from "../../../core/store";
import { mimeFromFileName } from "../../../persistence/file-cache/mime-types";
import { applyFileTransfersLocal } from "../../../persistence/stores/delivery-state";
import type { PendingViewer } from "../../viewer/pending-viewer";
import { findTransfer, resolveFileOrigin } from "../known-file";
import { advanceProgress, NO_PROGRESS, type ProgressMeter } from "../progress-meter";
import type { FileGetQueue } from "../requests/file-get-queue";
import { type FileTransferStateFeature, withoutFileOffer } from "../transfer-state";
import { triggerBrowserDownload } from "./browser-download";
import { postStreamChunk, postStreamEnd, postStreamError } from "./stream-messages";

export const DOWNLOAD_FAILED = "download_failed";

export interface FileDownloadState extends FileMeta, ProgressMeter {
  fileId: string;
  /** "awaited" until the server has answered with an address or with the first of its frames. */
  channel: "awaited" | "http" | "socket";
  /** Stays empty while the bytes go to a stream. */
  chunks: Uint8Array<ArrayBuffer>[];
  received: number;
  /** The service worker's stream that receives the bytes. */
  streamId: string | null;
  /** That stream ends in a file on the disk, not in the viewer. */
  streamSaves: boolean;
  silenceTimer?: ReturnType<typeof setTimeout>;
}

interface RunningDownloadsOptions extends Pick<FileTransferStateFeature, "updateTransferByFileId"> {
  store: Store;
  fileGet: FileGetQueue;
  pendingViewer: PendingViewer;
  /** How long the socket may say nothing about a download. */
  silenceLimitMs: number;
  nextTransferId: () => string;
  keepInCache: (fileId: string, blob: Blob, meta: FileMeta) => Promise<void>;
  maybeSetVideoPosterFromBlob: (fileId: string, blob: Blob, meta: FileMeta) => void;
}

interface OpenOptions {
  stream?: Pick<FileDownloadState, "streamId" | "streamSaves">;
  record?: Partial<FileTransfer>;
}

/** The life of a download, whichever channel brings its bytes: its record, its status line and its two endings. */
export function createRunningDownloads(options: RunningDownloadsOptions) {
  const { store, fileGet, pendingViewer } = options;
  const downloadByFileId = new Map<string, FileDownloadState>();
  /** The files that the user asked to save, with the names to save them under. */
  const pendingFileDownloads = new Map<string, string>();

  /** Asked anew each time: a click can make a running background download the user's own. */
  const isSilent = (fileId: string) => !fileGet.isRequested(fileId) && !pendingFileDownloads.has(fileId);

  function updateRecord(fileId: string, change: Partial<FileTransfer>): void {
    options.updateTransferByFileId(fileId, (transfer) => ({ ...transfer, ...change }));
  }

  /** A file known only from history has no record yet, and nothing else could show its progress or its error. */
  function putRecord({ fileId, name, size, mime }: FileDownloadState, change: Partial<FileTransfer>): void {
    if (findTransfer(store.get(), fileId)) {
      updateRecord(fileId, { ...(mime && { mime }), ...change });
      return;
    }
    const identity = { localId: options.nextTransferId(), id: fileId, ...resolveFileOrigin(store.get(), fileId) };
    const record: FileTransfer = { ...identity, name, size, mime, status: "downloading", progress: 0, ...change };
    store.set((state) => applyFileTransfersLocal(withoutFileOffer(state, fileId), [record, ...state.fileTransfers]));
  }

  /** Only the socket can fall silent unnoticed: an HTTP job ends by itself. */
  function watchSilence(download: FileDownloadState): void {
    clearTimeout(download.silenceTimer);
    if (download.channel === "http") return;
    download.silenceTimer = setTimeout(() => fail(download.fileId), options.silenceLimitMs);
  }

  /** Starts the file from its first byte. A stream that waits for the file passes to the new download. */
  function open(
    fileId: string,
    { name, size, mime }: FileMeta,
    channel: FileDownloadState["channel"],
    { stream = downloadByFileId.get(fileId), record }: OpenOptions = {},
  ): FileDownloadState {
    const { streamId = null, streamSaves = false } = stream ?? {};
    clearTimeout(downloadByFileId.get(fileId)?.silenceTimer);
    const download = {
      fileId,
      name,
      size,
      mime,
      channel,
      chunks: [],
      received: 0,
      streamId,
      streamSaves,
      ...NO_PROGRESS,
    };
    downloadByFileId.set(fileId, download);
    watchSilence(download);
    putRecord(download, { ...record, status: "downloading", progress: 0, error: null });
    return download;
  }

  /** Answers false when the download's stream refuses the bytes. */
  function take(download: FileDownloadState, bytes: Uint8Array<ArrayBuffer>): boolean {
    // Measured first: a stream takes the bytes away.
    const length = bytes.byteLength;
    if (!download.streamId) download.chunks.push(bytes);
    else if (!postStreamChunk(download.streamId, bytes)) return false;
    download.received += length;
    watchSilence(download);
    fileGet.touch(download.fileId);
    if (advanceProgress(download, download.received, download.size)) {
      updateRecord(download.fileId, { status: "downloading", progress: download.lastProgress });
    }
    return true;
  }

  /** Forgets the download and everyone who waited for it, and answers who they were. */
  function close(fileId: string) {
    const waiting = {
      silent: isSilent(fileId),
      saveAs: pendingFileDownloads.get(fileId),
      viewer: pendingViewer.takePendingFileViewer(fileId),
    };
    // Freed while the download still counts as running, or a click that it has served would be asked again.
    fileGet.finish(fileId);
    fileGet.clearSilent(fileId);
    clearTimeout(downloadByFileId.get(fileId)?.silenceTimer);
    downloadByFileId.delete(fileId);
    pendingFileDownloads.delete(fileId);
    return waiting;
  }

  /** Ends a download without its file, and leaves the record to the caller. */
  function abandon(fileId: string, streamError: string): { silent: boolean } {
    const streamId = downloadByFileId.get(fileId)?.streamId;
    if (streamId) postStreamError(streamId, streamError);
    return close(fileId);
  }

  function fail(fileId: string, error = DOWNLOAD_FAILED, streamError = error): void {
    const { silent } = abandon(fileId, streamError);
    updateRecord(fileId, { status: "error", error });
    if (!silent) store.set({ status: `Ошибка файла: ${error}` });
  }

  function completeStream(download: FileDownloadState, streamId: string): void {
    if (!postStreamEnd(streamId)) {
      fail(download.fileId, "stream_failed");
      return;
    }
    const { fileId } = download;
    const { silent, saveAs, viewer } = close(fileId);
    putRecord(download, { status: "complete", progress: 100 });
    // A stream leaves no bytes behind, so whoever came to wait for them needs a download of their own.
    const isSaveOwed = saveAs !== undefined && !download.streamSaves;
    if (isSaveOwed) pendingFileDownloads.set(fileId, saveAs);
    if (viewer) pendingViewer.setPendingFileViewer(viewer);
    if (isSaveOwed || viewer) fileGet.enqueue(fileId, { recover: true });
    else if (!silent) store.set({ status: `Скачивание завершено: ${download.name}` });
  }

  function completeInMemory(download: FileDownloadState, servedMime: string | null): void {
    const { fileId, name } = download;
    const { silent, saveAs, viewer } = close(fileId);
    const mime = download.mime || servedMime || mimeFromFileName(name);
    const blob = new Blob(download.chunks, { type: mime });
    const meta = { name, mime, size: download.size || blob.size };
    const url = createObjectUrl(blob);
    putRecord(download, { status: "complete", progress: 100, url, mime });
    if (!silent) store.set({ status: `Файл готов: ${name}` });

    void options.keepInCache(fileId, blob, meta);
    if (isVideoFile(name, mime)) options.maybeSetVideoPosterFromBlob(fileId, blob, meta);
    if (saveAs !== undefined) triggerBrowserDownload(store, url, saveAs || name);
    if (viewer) pendingViewer.show(viewer, url, meta);
  }

  function complete(download: FileDownloadState, servedMime: string | null = null): void {
    if (download.streamId) completeStream(download, download.streamId);
    else completeInMemory(download, servedMime);
  }

  function reset(): void {
    for (const fileId of downloadByFileId.keys()) abandon(fileId, "reset");
    pendingFileDownloads.clear();
    pendingViewer.setPendingFileViewer(null);
  }

  // The server does not take a socket download up again on the next connection.
  store.subscribe(() => {
    if (isSignedInAndConnected(store.get())) return;
    for (const { fileId, channel } of downloadByFileId.values()) if (channel !== "http") fail(fileId);
  });

  return {
    get: (fileId: string) => downloadByFileId.get(fileId),
    saveWhenComplete: (fileId: string, name: string) => void pendingFileDownloads.set(fileId, name),
    isSilent,
    updateRecord,
    open,
    take,
    complete,
    abandon,
    fail,
    reset,
  };
}

export type RunningDownloads = ReturnType<typeof createRunningDownloads>;
