import { pushDebugEvent } from "../../../core/diagnostics/debug-events";
import type { AppState } from "../../../core/model/app-state";
import { isFailedOwnTransfer } from "../../../core/model/files";
import type { GatewayMessage } from "../../../core/model/frames/gateway-message";
import { nowSeconds } from "../../../core/platform/clock";
import type { Store } from "../../../core/store";
import { readFileError } from "../file-error";
import type { FileWishes } from "../file-wishes";
import { findFileLine, findTransfer } from "../known-file";
import type { FileGetQueue } from "../requests/file-get-queue";
import type { HttpDownloadQueue } from "./http-download-queue";
import type { RunningDownloads } from "./running-downloads";

/** No upload takes longer. A file that is missing after that will not come. */
const MAX_UPLOAD_SECONDS = 3600;

export interface FileErrorOptions {
  store: Store;
  wishes: FileWishes;
  fileGet: FileGetQueue;
  downloads: RunningDownloads;
  isUploadActive: (fileId: string) => boolean;
}

function mayStillBeUploaded(state: AppState, fileId: string): boolean {
  const record = findTransfer(state, fileId);
  if (record && isFailedOwnTransfer(record)) return false;
  const line = findFileLine(state, fileId);
  return line !== undefined && nowSeconds() - line.ts < MAX_UPLOAD_SECONDS;
}

/** The gateway's refusals of downloads. "not_found" often means only that the sender has not finished yet. */
export function createFileErrorHandler(options: FileErrorOptions, httpDownloadQueue: HttpDownloadQueue) {
  const { store, wishes, fileGet, downloads } = options;

  /** Answers whether the file is still expected, so that the error is not final. */
  function waitForFile(fileId: string): boolean {
    const asked = wishes.isAsked(fileId);
    const uploading = options.isUploadActive(fileId);
    if (asked && !uploading && !mayStillBeUploaded(store.get(), fileId)) return false;
    if (!fileGet.askLater(fileId)) return false;
    if (!asked) return true;
    downloads.showWaiting(fileId);
    store.set({ status: uploading ? "Загрузка продолжается…" : "Ожидаем файл от отправителя" });
    return true;
  }

  return function handleFileError(frame: GatewayMessage): void {
    const { fileId, reason, peer, label } = readFileError(frame);
    pushDebugEvent("file.error", { fileId, reason, peer, silent: !wishes.isAsked(fileId) });
    if (!fileId) {
      store.set({ status: `Ошибка файла: ${label}` });
      return;
    }
    // Every tab hears every error. If this tab does not want the file, the error answers another tab, or concerns an
    // upload that is over.
    if (!wishes.get(fileId)) return;
    const hadBegun = fileGet.rejectHttpWaiter(fileId, label);
    if (reason === "not_found" && !hadBegun && waitForFile(fileId)) return;
    httpDownloadQueue.abort(fileId, `server:${label}`);
    downloads.fail(fileId, label);
  };
}
