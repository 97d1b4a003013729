import { isVideoFile } from "../../../core/format/files/file-kind";
import type { FileMeta, FileTransfer } from "../../../core/model/files";
import { createObjectUrl } from "../../../core/platform/object-urls";
import type { StreamOutcome } from "../../../core/platform/service-worker/protocol";
import { MIB } from "../../../core/units";
import { mimeFromFileName } from "../../../persistence/file-cache/mime-types";
import { type PendingFileViewer, showPendingViewer } from "../../viewer/pending-viewer";
import type { FileWishes } from "../file-wishes";
import { findTransfer, isFileHeld, resolveFileMeta, resolveFileOrigin, toFileMeta } from "../known-file";
import { advanceProgress, NO_PROGRESS, type ProgressMeter } from "../progress-meter";
import type { FileGetQueue } from "../requests/file-get-queue";
import { createDownloadRecords, type DownloadRecordsOptions } from "./download-records";
import type { FileStream } from "./file-stream";

export const DOWNLOAD_FAILED = "download_failed";
const STREAM_FAILED = "stream_failed";
/**
 * After every so many bytes, all that has come becomes one blob, which the browser keeps outside the page and may put on
 * the disk. Joining a large file only at its end would freeze the page, and take twice the file's size in memory.
 */
const BLOB_STEP_BYTES = 4 * MIB;

export interface FileDownloadState extends FileMeta, ProgressMeter {
  fileId: string;
  /**
   * "awaited" until the server has answered with an address or with the first of its frames, and "ended" while
   * the reader of the stream still takes the last bytes.
   */
  channel: "awaited" | "http" | "socket" | "ended";
  /** Stays empty while the bytes go to a stream. */
  chunks: BlobPart[];
  received: number;
  /** Receives the bytes in place of the page's memory. */
  stream: FileStream | null;
  confirm?: Arrival["confirm"];
  silenceTimer?: ReturnType<typeof setTimeout>;
}

interface Arrival {
  /** The type that the server gave the file. */
  servedMime?: string | null;
  /** Tells the server that the user has the file. */
  confirm?: () => void;
}

interface RunningDownloadsOptions extends DownloadRecordsOptions {
  wishes: FileWishes;
  fileGet: FileGetQueue;
  saver: {
    /** `askedAt` tells when the user asked for a file that had to come first. */
    save: (url: string, name: string, askedAt?: number) => void;
    reset: () => void;
  };
  /** How long the socket may say nothing in the middle of a file. */
  silenceLimitMs: number;
  keepInCache: (fileId: string, blob: Blob, meta: FileMeta) => Promise<void>;
  maybeSetVideoPosterFromBlob: (fileId: string, blob: Blob, meta: FileMeta) => void;
}

interface OpenOptions {
  stream?: FileStream | null;
  record?: Partial<FileTransfer>;
}

interface Receivers {
  asked: boolean;
  saveAs?: string;
  saveAskedAt?: number;
  view?: PendingFileViewer;
}

/** The life of a download, whichever channel brings its bytes: its record, its status line and its endings. */
export function createRunningDownloads(options: RunningDownloadsOptions) {
  const { store, wishes, fileGet, saver } = options;
  const records = createDownloadRecords(options);
  const downloadByFileId = new Map<string, FileDownloadState>();

  /** An HTTP job ends by itself, and an unanswered request by its time-out. */
  function watchSilence(download: FileDownloadState): void {
    clearTimeout(download.silenceTimer);
    if (download.channel !== "socket") return;
    download.silenceTimer = setTimeout(() => fail(download.fileId), options.silenceLimitMs);
  }

  /** Starts the file from its first byte. A stream that waits for the file passes to the new download. */
  function open(
    fileId: string,
    { name, size, mime }: FileMeta,
    channel: FileDownloadState["channel"],
    { stream = downloadByFileId.get(fileId)?.stream ?? null, record }: OpenOptions = {},
  ): void {
    clearTimeout(downloadByFileId.get(fileId)?.silenceTimer);
    wishes.want(fileId);
    const download = {
      fileId,
      name,
      size,
      mime,
      channel,
      chunks: [],
      received: 0,
      stream,
      ...NO_PROGRESS,
    };
    downloadByFileId.set(fileId, download);
    watchSilence(download);
    records.put(fileId, download, { ...record, status: "downloading", progress: 0, error: null });
  }

  /** Answers false when the download's stream refuses the bytes. */
  function take(download: FileDownloadState, bytes: Uint8Array<ArrayBuffer>): boolean {
    // Must be read before the bytes go to the stream, which empties their buffer.
    const length = bytes.byteLength;
    if (!download.stream) download.chunks.push(bytes);
    else if (!download.stream.write(bytes)) return false;
    download.received += length;
    const hasReachedStep = download.received % BLOB_STEP_BYTES < length;
    if (hasReachedStep && !download.stream) download.chunks = [new Blob(download.chunks)];
    watchSilence(download);
    fileGet.touch(download.fileId);
    if (advanceProgress(download, download.received, download.size)) {
      records.update(download.fileId, { status: "downloading", progress: download.lastProgress });
    }
    return true;
  }

  /** Shows that the sender has not finished yet. */
  function showWaiting(fileId: string): void {
    if (resolveFileOrigin(store.get(), fileId).direction === "out") return;
    records.put(fileId, resolveFileMeta(store.get(), fileId), { status: "offering", progress: 0, error: null });
  }

  /** Forgets the download and the wish behind it, and answers what was wanted. */
  function close(fileId: string) {
    const wish = wishes.end(fileId);
    clearTimeout(downloadByFileId.get(fileId)?.silenceTimer);
    downloadByFileId.delete(fileId);
    fileGet.finish(fileId);
    return wish;
  }

  function abandon(fileId: string, streamError: string) {
    downloadByFileId.get(fileId)?.stream?.fail(streamError);
    return close(fileId);
  }

  /** Ends the wish without the file and without a word. */
  function giveUp(fileId: string, streamError: string): void {
    const { found } = abandon(fileId, streamError);
    records.restore(fileId, found);
  }

  /** Ends the wish without the file, and tells a user who waits for it. */
  function fail(fileId: string, error = DOWNLOAD_FAILED, streamError = error): void {
    const state = store.get();
    const download = downloadByFileId.get(fileId);
    const file = download ?? resolveFileMeta(state, fileId);
    const { direction } = findTransfer(state, fileId) ?? resolveFileOrigin(state, fileId);
    const { asked, found } = abandon(fileId, streamError);
    // The record of a file that the user has sent says how its upload went, so a failed download must not change it.
    if (direction === "in" && isFileHeld(state, fileId) && (asked || download))
      records.put(fileId, file, { status: "error", error });
    else records.restore(fileId, found);
    if (asked) store.set({ status: `Ошибка файла: ${error}` });
  }

  /** The whole file is in the stream, but only the worker sees whether the reader takes all of it. */
  function endStream(download: FileDownloadState, stream: FileStream): void {
    download.channel = "ended";
    watchSilence(download);
    if (!stream.end()) fail(download.fileId, STREAM_FAILED);
  }

  /** The worker tells what became of the stream. */
  function closeStream({ fileId, name, stream, confirm }: FileDownloadState, outcome: StreamOutcome): void {
    if (outcome === "lost") {
      fail(fileId, STREAM_FAILED);
      return;
    }
    stream?.release();
    const { asked, saveAs, view, found } = close(fileId);
    const isRead = outcome === "read";
    if (isRead) records.update(fileId, { status: "complete", progress: 100 });
    else records.restore(fileId, found);
    if (isRead && asked) confirm?.();
    // The user may have asked to save the file while it was streamed to the viewer, or a download manager has called off
    // the save. A stream leaves no bytes in the page that could be saved, so the file is downloaded once more.
    const isSaveOwed = saveAs !== undefined && (!stream?.saves || (!isRead && stream.wasTakenOver()));
    if (isSaveOwed) wishes.want(fileId, { saveAs });
    if (view) wishes.wantView(view);
    if (isSaveOwed || view) fileGet.enqueue(fileId, { recover: true });
    else if (asked) store.set({ status: isRead ? `Скачивание завершено: ${name}` : "Отменено" });
  }

  function handOver({ asked, saveAs, saveAskedAt, view }: Receivers, url: string, file: FileMeta): void {
    if (asked) store.set({ status: `Файл готов: ${file.name}` });
    if (saveAs !== undefined) saver.save(url, saveAs || file.name, saveAskedAt);
    if (view) showPendingViewer(store, view, url, file);
  }

  /** Answers whether the file's bytes are here already; if so, the wish for them has been served. */
  function serveFromMemory(fileId: string): boolean {
    const record = findTransfer(store.get(), fileId);
    if (!record?.url || (record.status !== "complete" && !wishes.isAsked(fileId))) return false;
    handOver(close(fileId), record.url, toFileMeta({ ...record, mime: record.mime ?? null }));
    return true;
  }

  function completeInMemory(download: FileDownloadState, servedMime: string | null): void {
    const { fileId, name } = download;
    const wish = close(fileId);
    const mime = download.mime || servedMime || mimeFromFileName(name);
    const blob = new Blob(download.chunks, { type: mime });
    const meta = { name, mime, size: download.size || blob.size };
    const url = createObjectUrl(blob);
    const record = { ...findTransfer(store.get(), fileId), status: "complete", progress: 100, url, mime } as const;
    records.update(fileId, record);
    // Below the 200 newest records, only a running download lasts. Without a record, nobody would free the file's memory.
    if (!findTransfer(store.get(), fileId)) records.put(fileId, meta, record);
    void options.keepInCache(fileId, blob, meta);
    if (isVideoFile(name, mime)) options.maybeSetVideoPosterFromBlob(fileId, blob, meta);
    handOver(wish, url, meta);
  }

  function complete(download: FileDownloadState, { servedMime = null, confirm }: Arrival = {}): void {
    if (download.stream) {
      endStream(Object.assign(download, { confirm }), download.stream);
      return;
    }
    if (wishes.isAsked(download.fileId)) confirm?.();
    completeInMemory(download, servedMime);
  }

  function findByStream(streamId: string): FileDownloadState | undefined {
    return [...downloadByFileId.values()].find(({ stream }) => stream?.streamId === streamId);
  }

  /** The running downloads whose record has gone, together with the last message that held the file. */
  function listOrphans(): string[] {
    return [...downloadByFileId.keys()].filter((fileId) => !findTransfer(store.get(), fileId));
  }

  function reset(): void {
    for (const fileId of downloadByFileId.keys()) abandon(fileId, "reset");
    wishes.reset();
    saver.reset();
  }

  // The server sends a file over the socket from its first byte only. A download that the lost connection has cut off
  // cannot go on with the next one.
  store.subscribe(() => {
    if (store.get().authed) return;
    for (const { fileId, channel } of downloadByFileId.values()) if (channel === "socket") fail(fileId);
  });

  return {
    get: (fileId: string) => downloadByFileId.get(fileId),
    updateRecord: records.update,
    open,
    take,
    showWaiting,
    serveFromMemory,
    complete,
    findByStream,
    closeStream,
    save: saver.save,
    giveUp,
    fail,
    listOrphans,
    reset,
  };
}

export type RunningDownloads = ReturnType<typeof createRunningDownloads>;
