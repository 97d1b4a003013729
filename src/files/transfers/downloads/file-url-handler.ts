import { pushDebugEvent } from "../../../core/diagnostics/debug-events";
import { detectFileKind } from "../../../core/format/files/file-kind";
import type { FileMeta } from "../../../core/model/files";
import type { GatewayMessage } from "../../../core/model/frames/gateway-message";
import { asText } from "../../../core/readers";
import type { Store } from "../../../core/store";
import { type FileThumbsFeature, rememberMediaShape } from "../../previews/file-thumbs";
import { findTransfer, resolveFileMeta } from "../known-file";
import type { FileGetQueue } from "../requests/file-get-queue";
import { type FileUrlInfo, takeFileUrlInfo } from "../requests/file-url-info";
import { withoutFileOffer } from "../transfer-state";
import type { HttpDownloadQueue } from "./http-download-queue";
import type { RunningDownloads } from "./running-downloads";

export interface FileUrlOptions {
  store: Store;
  fileGet: FileGetQueue;
  downloads: RunningDownloads;
  thumbs: FileThumbsFeature;
  allowFullAutoDownload: (file: FileMeta) => boolean;
}

/** Decides what the server's addresses for a file are used for: a thumbnail, the whole file, or nothing. */
export function createFileUrlHandler(options: FileUrlOptions, httpDownloadQueue: HttpDownloadQueue) {
  const { store, fileGet, downloads, thumbs } = options;

  /** A click that came in the meantime keeps its mark, so that the answer to it is not taken for a silent one. */
  function endSilentRequest(fileId: string): void {
    if (!fileGet.isRequested(fileId)) fileGet.clearSilent(fileId);
    fileGet.finish(fileId);
  }

  function planSilentFileUrl(fileId: string, info: FileUrlInfo) {
    const wanted = info.url !== "" && !findTransfer(store.get(), fileId)?.url && options.allowFullAutoDownload(info);
    return {
      // A job that could not run would show "downloading" for good.
      inFull: wanted && httpDownloadQueue.canRunPrefetch(),
      pollsForThumb: detectFileKind(info.name, info.mime) === "video",
    };
  }

  function startDownload(fileId: string, info: FileUrlInfo, silent: boolean): void {
    if (!httpDownloadQueue.isQueuedOrActive(fileId) && downloads.get(fileId)?.channel !== "socket") {
      downloads.open(fileId, info, "http");
      if (!silent) store.set({ status: `Скачивание: ${info.name}` });
      httpDownloadQueue.enqueue(fileId, info.url, silent ? "prefetch" : "high");
    }
    // From here on the job stands for the request.
    fileGet.finish(fileId);
  }

  async function takeSilently(fileId: string, info: FileUrlInfo): Promise<void> {
    const { inFull, pollsForThumb } = planSilentFileUrl(fileId, info);
    if (inFull) startDownload(fileId, info, true);
    const hasThumb = info.thumb_url !== null && (await thumbs.fetchThumb(fileId, info.thumb_url, info));
    if (!hasThumb && pollsForThumb) thumbs.scheduleThumbPollRetry(fileId);
    if (!inFull) endSilentRequest(fileId);
  }

  return function handleFileUrl(frame: GatewayMessage): void {
    const fileId = asText(frame.file_id);
    const info = takeFileUrlInfo(frame, resolveFileMeta(store.get(), fileId));
    if (!fileId) return;
    const silent = downloads.isSilent(fileId);
    pushDebugEvent("file.url", { fileId, silent, hasUrl: info.url !== "", hasThumb: info.thumb_url !== null });
    fileGet.clearNotFoundRetry(fileId);
    if (fileGet.tryResolveHttpWaiterFromFileUrl(frame)) return;
    if (!info.url && !(silent && info.thumb_url)) {
      fileGet.finish(fileId);
      return;
    }

    rememberMediaShape(fileId, info.media_w ?? info.thumb_w, info.media_h ?? info.thumb_h);
    if (silent) void takeSilently(fileId, info);
    else startDownload(fileId, info, false);
    // The file has been accepted, here or in another tab.
    if (store.get().fileOffersIn.length > 0) store.set((state) => withoutFileOffer(state, fileId));
  };
}
