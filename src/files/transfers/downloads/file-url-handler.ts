import { pushDebugEvent } from "../../../core/diagnostics/debug-events";
import { detectFileKind } from "../../../core/format/files/file-kind";
import type { FileMeta } from "../../../core/model/files";
import type { GatewayMessage } from "../../../core/model/frames/gateway-message";
import { asText } from "../../../core/readers";
import type { Store } from "../../../core/store";
import { type FileThumbsFeature, rememberMediaShape } from "../../previews/file-thumbs";
import { listOwnCacheIds } from "../cached-copy";
import type { FileWishes } from "../file-wishes";
import { findTransfer, isFileHeld, resolveFileMeta } from "../known-file";
import type { FileGetQueue } from "../requests/file-get-queue";
import { type FileUrlInfo, takeFileUrlInfo } from "../requests/file-url-info";
import { withoutFileOffer } from "../transfer-state";
import type { HttpDownloadQueue } from "./http-download-queue";
import type { RunningDownloads } from "./running-downloads";

export interface FileUrlOptions {
  store: Store;
  wishes: FileWishes;
  fileGet: FileGetQueue;
  downloads: RunningDownloads;
  thumbs: FileThumbsFeature;
  allowFullAutoDownload: (file: FileMeta) => boolean;
  /** The browser could not show the file, though it was downloaded whole. */
  hasGivenUpPreview: (fileId: string) => boolean;
}

/** Decides what the server's addresses for a file are used for: a thumbnail, the whole file, or nothing. */
export function createFileUrlHandler(options: FileUrlOptions, httpDownloadQueue: HttpDownloadQueue) {
  const { store, wishes, fileGet, downloads, thumbs } = options;

  /**
   * Whether a file that the user has not asked for is downloaded whole, and not just its thumbnail. The download must
   * be able to start now: one that never starts would show "downloading" for good.
   */
  function isWantedInFull(fileId: string, info: FileUrlInfo): boolean {
    if (!info.url || !isFileHeld(store.get(), fileId) || findTransfer(store.get(), fileId)?.url) return false;
    // Every tab hears the address. If this tab did not ask, and the file is in the device cache, another tab has it
    // already, for instance because it has just uploaded it.
    if (!wishes.get(fileId) && listOwnCacheIds(store.get()).has(fileId)) return false;
    if (options.hasGivenUpPreview(fileId)) return false;
    return options.allowFullAutoDownload(info) && httpDownloadQueue.canRunPrefetch();
  }

  function startDownload(fileId: string, info: FileUrlInfo): void {
    const asked = wishes.isAsked(fileId);
    if ((downloads.get(fileId)?.channel ?? "awaited") === "awaited") {
      downloads.open(fileId, info, "http");
      if (asked) store.set({ status: `Скачивание: ${info.name}` });
      httpDownloadQueue.enqueue(fileId, info.url, asked ? "high" : "prefetch");
    }
    // The request for the address is answered. From here on the download itself shows that the file is on its way.
    fileGet.finish(fileId);
  }

  async function fetchThumb(fileId: string, info: FileUrlInfo): Promise<void> {
    if (store.get().fileThumbs[fileId]) return;
    const arrived = info.thumb_url !== null && (await thumbs.fetchThumb(fileId, info.thumb_url, info));
    if (!arrived && detectFileKind(info.name, info.mime) === "video") thumbs.scheduleThumbPollRetry(fileId);
  }

  async function takeSilently(fileId: string, info: FileUrlInfo): Promise<void> {
    const inFull = isWantedInFull(fileId, info);
    if (inFull) startDownload(fileId, info);
    await fetchThumb(fileId, info);
    if (inFull || downloads.get(fileId)) return;
    if (wishes.isAsked(fileId)) {
      // The user has asked for the whole file while only its thumbnail was being fetched.
      fileGet.finish(fileId);
      fileGet.enqueue(fileId);
    } else {
      downloads.giveUp(fileId, "preview_only");
    }
  }

  return function handleFileUrl(frame: GatewayMessage): void {
    const fileId = asText(frame.file_id);
    const info = takeFileUrlInfo(frame, resolveFileMeta(store.get(), fileId));
    if (!fileId) return;
    const asked = wishes.isAsked(fileId);
    pushDebugEvent("file.url", { fileId, silent: !asked, hasUrl: info.url !== "", hasThumb: info.thumb_url !== null });
    if (fileGet.tryResolveHttpWaiterFromFileUrl(frame)) return;
    if (!info.url && (asked || !info.thumb_url)) {
      downloads.fail(fileId);
      return;
    }

    rememberMediaShape(fileId, info.media_w ?? info.thumb_w, info.media_h ?? info.thumb_h);
    if (asked) startDownload(fileId, info);
    else void takeSilently(fileId, info);
    // The file has been accepted, here or in another tab.
    if (store.get().fileOffersIn.length > 0) store.set((state) => withoutFileOffer(state, fileId));
  };
}
