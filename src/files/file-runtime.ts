/*
 * Wires the file features around one store, one request queue and one set of wishes. Previews,
 * thumbnails and download actions ask the queue for files, and the queue reports back to the
 * downloads. Incoming frames are offered to uploads, offers and downloads in turn. Blobs that were
 * downloaded, and own files once they have an id, end up in the cache if the policy allows it.
 * Some features need each other, so the order of building matters: what is built later is reached
 * through arrow functions that look it up when they are called.
 */
import type { ShowToast } from "../core/appearance/toast-feature";
import type { ReportIncident } from "../core/diagnostics/report-incident";
import type { FileMeta } from "../core/model/files";
import type { GatewayMessage, Send } from "../core/model/frames/gateway-message";
import type { DeviceCaps } from "../core/platform/device/device-caps";
import { onPwaEvent } from "../core/platform/service-worker/window-events";
import { asText } from "../core/readers";
import type { Store } from "../core/store";
import { putCachedFileBlob } from "../persistence/file-cache/blob-cache";
import { fileLimitsFor } from "./file-limits";
import { createCachedPreviewRestoreFeature } from "./previews/cached-restore";
import { createFileThumbsFeature } from "./previews/file-thumbs";
import { prefetchHistoryMedia } from "./previews/history-prefetch";
import { createPreviewAutoFetchFeature } from "./previews/preview-auto-fetch";
import { createAutoDownloadCachePolicyFeature } from "./transfers/cache-policy";
import { createFileSaver } from "./transfers/downloads/browser-download";
import { createFileDownloadActions } from "./transfers/downloads/download-actions";
import { createFileDownloadsFeature } from "./transfers/downloads/file-downloads";
import { createRunningDownloads } from "./transfers/downloads/running-downloads";
import { createSheetSaver, isSavingBySheet } from "./transfers/downloads/share-sheet";
import { createFileWishes } from "./transfers/file-wishes";
import { createFileHttpSwitch } from "./transfers/http/http-switch";
import { resolveFileMeta, toFileMeta } from "./transfers/known-file";
import { createFileOffersFeature } from "./transfers/offers/file-offers";
import { createFileGetQueue, type EnqueueOptions } from "./transfers/requests/file-get-queue";
import { createFileTransferStateFeature } from "./transfers/transfer-state";
import { createFileUploadsFeature } from "./transfers/uploads/file-uploads";
import { createUploadRetry } from "./transfers/uploads/upload-retry";
import { createFileViewerCacheFeature } from "./viewer/viewer-cache";

export interface FileRuntimeOptions {
  store: Store;
  send: Send;
  deviceCaps: DeviceCaps;
  chatHost: HTMLElement;
  showToast: ShowToast;
  reportIncident: ReportIncident;
  getBufferedAmount: () => number;
  /** Lets this tab hold the connection while it is hidden. */
  keepWhileHidden: (isNeeded: boolean) => void;
  catchUp: (chatKey: string) => Promise<boolean>;
  scheduleSaveFileTransfers: () => void;
  flushSaveFileTransfers: () => void;
  markChatAutoScroll: (chatKey: string, waitForHistory: boolean) => void;
}

/**
 * Builds the features that move files, keep them on the device and show their previews, and ties them together.
 * docs/files.md follows a file from its sender to its receiver.
 */
export function createFileRuntime(options: FileRuntimeOptions) {
  const { store, send, deviceCaps, chatHost, showToast, reportIncident } = options;
  const { scheduleSaveFileTransfers, flushSaveFileTransfers, getBufferedAmount, markChatAutoScroll } = options;
  const limits = fileLimitsFor(deviceCaps);
  const { cacheRestoreIntervalMs, fileUploadMaxConcurrency, previewAutoMaxBytes } = limits;
  let transfersBegun = 0;
  // The counter keeps two transfers apart that begin in the same millisecond, as in ft-1000-1 and
  // ft-1000-2. It starts again at zero with each runtime, where the time makes the difference.
  const nextTransferId = () => `ft-${Date.now()}-${++transfersBegun}`;
  // Thumbnails and previews are built before the queue and get this wrapper instead. It reads
  // `fileGet` only when called, so none of them may call it while the runtime is still being
  // built: the constant has no value yet, and reading it would throw.
  const enqueueFileGet = (fileId: string, request?: EnqueueOptions): void => fileGet.enqueue(fileId, request);

  const transferState = createFileTransferStateFeature({ store, scheduleSaveFileTransfers });
  const { updateTransferByFileId } = transferState;
  // One instance is shared by the queue, the offers and the downloads, so that a wish noted by one
  // is seen by the others. `setPendingFileViewer` writes to it too.
  const wishes = createFileWishes(store);
  // One switch serves both directions. Uploads and downloads are both given the means to turn HTTP
  // off, and the queue and the offers ask the same switch. Separate instances would let them
  // disagree.
  const { disableFileHttp, isFileHttpDisabled } = createFileHttpSwitch();
  const policy = createAutoDownloadCachePolicyFeature({ store, previewAutoMaxBytes });

  const thumbs = createFileThumbsFeature({ store, deviceCaps, limits, policy, enqueueFileGet });
  const { setFileThumbs, clearFileThumb, maybeSetVideoPosterFromBlob } = thumbs;
  const restore = createCachedPreviewRestoreFeature({
    store,
    cacheRestoreIntervalMs,
    scheduleSaveFileTransfers,
    setFileThumbs,
  });
  const previews = createPreviewAutoFetchFeature({
    store,
    deviceCaps,
    chatHost,
    limits,
    policy,
    restore,
    reportIncident,
    enqueueFileGet,
    clearFileThumb,
    updateTransferByFileId,
  });
  // `onFileIdResolved` can be passed before its place in the text because function declarations
  // are hoisted. The same holds for `keepInCache` further down.
  const uploads = createFileUploadsFeature({
    ...transferState,
    store,
    send,
    deviceCaps,
    reportIncident,
    fileUploadMaxConcurrency,
    getBufferedAmount,
    keepWhileHidden: options.keepWhileHidden,
    catchUp: options.catchUp,
    disableFileHttp,
    isFileHttpDisabled,
    nextTransferId,
    flushSaveFileTransfers,
    markChatAutoScroll,
    onFileIdResolved,
  });
  const { isUploadActive } = uploads;
  const fileGet = createFileGetQueue({
    store,
    send,
    deviceCaps,
    wishes,
    isFileHttpDisabled,
    isUploadActive,
    // The queue and the downloads need each other. The queue is built first, so it reaches both
    // download features through arrow functions, which must not run before those exist.
    serveWish: (fileId, recover): boolean => fileDownloads.serveWish(fileId, recover),
    onUnanswered: (fileId): void => downloads.fail(fileId),
    allowFullAutoDownload: policy.allowFullAutoDownload,
    // Reads the store at each call, so the queue works with the state of that moment and not with
    // the one from startup.
    resolveFileMeta: (fileId) => resolveFileMeta(store.get(), fileId),
  });
  const offers = createFileOffersFeature({
    store,
    send,
    showToast,
    wishes,
    fileGet,
    isFileHttpDisabled,
    nextTransferId,
    scheduleSaveFileTransfers,
  });
  // Whether files are saved through the share sheet is decided once, here, and holds for as long
  // as this runtime does.
  const downloads = createRunningDownloads({
    store,
    wishes,
    fileGet,
    saver: isSavingBySheet() ? createSheetSaver({ store, showToast }) : createFileSaver(store),
    silenceLimitMs: deviceCaps.fileGetTimeoutMs,
    nextTransferId,
    updateTransferByFileId,
    keepInCache,
    maybeSetVideoPosterFromBlob,
  });
  const fileDownloads = createFileDownloadsFeature({
    store,
    send,
    deviceCaps,
    limits,
    wishes,
    fileGet,
    downloads,
    thumbs,
    reportIncident,
    disableFileHttp,
    allowFullAutoDownload: policy.allowFullAutoDownload,
    noteTakenOver: policy.noteTakenOver,
    hasGivenUpPreview: previews.hasGivenUp,
    isUploadActive,
  });
  const downloadActions = createFileDownloadActions({
    store,
    wishes,
    downloads,
    enqueueFileGet,
    scheduleSaveFileTransfers,
  });

  // Does nothing without a user or when the policy turns the file down. The user's id is read
  // once, before the first wait, so the blob and the clean-up belong to the same account even if
  // the store changes meanwhile.
  async function keepInCache(fileId: string, blob: Blob, meta: FileMeta): Promise<void> {
    const { selfId } = store.get();
    if (!selfId || !policy.shouldCacheFile(meta.name, meta.mime, meta.size)) return;
    await putCachedFileBlob(selfId, fileId, blob, meta);
    // Comes after the write, when there is a blob to be found. The policy is enforced last, so
    // that it takes the new blob into account. If the write fails, neither step runs.
    restore.clearCachedPreviewAttempt(fileId);
    await policy.enforceFileCachePolicy(selfId);
  }

  // An own file is at hand already, so its poster and its cache entry are made from it without a
  // download. The poster does not wait for the cache.
  function onFileIdResolved(fileId: string, file: File): void {
    const meta = toFileMeta({ name: file.name, size: file.size, mime: file.type });
    maybeSetVideoPosterFromBlob(fileId, file, meta);
    void keepInCache(fileId, file, meta);
  }

  /** Answers whether the frame was a file frame. */
  function handleFileMessage(frame: GatewayMessage): boolean {
    if (frame.type !== "file_preview_ready") {
      // The first feature that answers true ends the chain, and those after it do not see the
      // frame.
      return uploads.handleMessage(frame) || offers.handleMessage(frame) || fileDownloads.handleMessage(frame);
    }
    // A ready preview goes straight to the queue, as a silent request of prefetch priority. The
    // frame counts as handled whatever the queue makes of it.
    fileGet.enqueue(asText(frame.file_id), { priority: "prefetch", silent: true, isReady: true });
    return true;
  }

  /** At logout. The queue goes first, so that the ending downloads start none of its requests. */
  function reset(): void {
    for (const feature of [fileGet, downloadActions, fileDownloads, restore]) feature.reset();
    previews.resetPreviewWarmup();
  }

  // These listeners stay in place after a reset, so the same runtime can serve the next login.
  onPwaEvent("tolvira:pwa-stream-ready", downloadActions.handlePwaStreamReady);
  onPwaEvent("tolvira:pwa-stream-closed", fileDownloads.handlePwaStreamClosed);
  // Browsers send this event only to the other tabs of the same origin, so it brings in
  // preferences that were saved elsewhere. The key is null when the whole storage was cleared.
  window.addEventListener("storage", ({ key }) => policy.syncAutoDownloadPrefsFromStorageKey(key), { passive: true });

  return {
    fileGet,
    fileOffers: offers,
    fileUploadsFeature: uploads,
    fileDownloadActions: downloadActions,
    fileViewerCacheFeature: createFileViewerCacheFeature({ store, scheduleSaveFileTransfers }),
    previewAutoFetchFeature: previews,
    autoDownloadCachePolicyFeature: policy,
    setPendingFileViewer: wishes.wantView,
    // The call inside the arrow function means the imported function, not this property, so it
    // does not call itself.
    prefetchHistoryMedia: (result: GatewayMessage) =>
      prefetchHistoryMedia(result, { store, deviceCaps, limits, policy, enqueueFileGet }),
    retryOwnFile: createUploadRetry({
      ...uploads,
      ...transferState,
      store,
      send,
      limits,
      scheduleSaveFileTransfers,
      beginDownload: downloadActions.beginDownload,
    }),
    handleFileMessage,
    reset,
  };
}

export type FileRuntime = ReturnType<typeof createFileRuntime>;
