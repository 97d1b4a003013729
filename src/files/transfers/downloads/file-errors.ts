import { pushDebugEvent } from "../../../core/diagnostics/debug-events";
import type { FileTransfer } from "../../../core/model/files";
import type { GatewayMessage } from "../../../core/model/frames/gateway-message";
import { asText } from "../../../core/readers";
import type { Store } from "../../../core/store";
import { findTransfer } from "../known-file";
import type { FileGetQueue } from "../requests/file-get-queue";
import type { HttpDownloadQueue } from "./http-download-queue";
import type { RunningDownloads } from "./running-downloads";

export interface FileErrorOptions {
  store: Store;
  fileGet: FileGetQueue;
  downloads: RunningDownloads;
  isUploadActive: (fileId: string) => boolean;
  abortUploadByFileId: (fileId: string) => void;
  clearPreviewPrefetchAttempt: (fileId: string) => void;
}

function isOnItsWay({ direction, status }: FileTransfer): boolean {
  return direction === "out" ? status === "uploading" : status === "offering" || status === "downloading";
}

/** The gateway's refusals. "not_found" often means only that the sender has not finished yet. */
export function createFileErrorHandler(options: FileErrorOptions, httpDownloadQueue: HttpDownloadQueue) {
  const { store, fileGet, downloads } = options;

  /** An own file's error is its upload's, and stands unless that upload still runs. */
  function showWaiting({ direction, status }: FileTransfer, fileId: string, uploading: boolean): void {
    if (status === "downloading") downloads.updateRecord(fileId, { status: "offering", progress: 0, error: null });
    if (status !== "error" || (direction === "out" && !uploading)) return;
    downloads.updateRecord(fileId, { status: direction === "out" ? "uploading" : "offering", error: null });
  }

  /** Answers whether the file is still expected, so that the error is not final. */
  function waitForFile(fileId: string, silent: boolean): boolean {
    const uploading = options.isUploadActive(fileId);
    const record = findTransfer(store.get(), fileId);
    if (!uploading && !silent && !(record && isOnItsWay(record))) return false;
    const retrying = fileGet.scheduleNotFoundRetry(fileId, { priority: silent ? "prefetch" : "high", silent });
    if (record) showWaiting(record, fileId, uploading);
    if (!silent) store.set({ status: uploading ? "Загрузка продолжается…" : "Ожидаем файл от отправителя" });
    return uploading || retrying || silent;
  }

  function stopFetching(fileId: string, label: string): void {
    httpDownloadQueue.abort(fileId, `server:${label}`);
    fileGet.rejectHttpWaiter(fileId, label);
    downloads.abandon(fileId, label);
    fileGet.dropQueue(fileId);
    options.clearPreviewPrefetchAttempt(fileId);
  }

  return function handleFileError(frame: GatewayMessage): void {
    const fileId = asText(frame.file_id);
    const reason = asText(frame.reason) || "ошибка";
    const peer = asText(frame.peer);
    const label = peer ? `${reason} (${peer})` : reason;
    // The user hears of a refused upload without having asked for the file.
    const concernsUpload = reason !== "not_found" && findTransfer(store.get(), fileId)?.direction === "out";
    const silent = fileId !== "" && (concernsUpload ? fileGet.isSilent(fileId) : downloads.isSilent(fileId));
    pushDebugEvent("file.error", { fileId, reason, peer, silent });

    if (fileId) {
      stopFetching(fileId, label);
      if (reason === "not_found" && waitForFile(fileId, silent)) return;
      options.abortUploadByFileId(fileId);
      downloads.updateRecord(fileId, { status: "error", error: label });
    }
    if (!silent) store.set({ status: `Ошибка файла: ${label}` });
  };
}
