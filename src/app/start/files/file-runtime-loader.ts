import { holdCalls } from "../../../core/async/held-calls";
import type { GatewayMessage } from "../../../core/model/frames/gateway-message";
import { recoverableModule } from "../../../core/platform/updates/lazy-import-recovery";
import type { FileRuntime } from "../../../files/file-runtime";

/**
 * Stands in for the file runtime, which is fetched right after the start. Frames and commands that come
 * earlier are held; questions get the answer of an idle runtime.
 */
export function createFileRuntimeLoader(fetchRuntime: () => Promise<FileRuntime>) {
  const runtime = recoverableModule("files", fetchRuntime);
  const calls = holdCalls(runtime);

  function command<Args extends unknown[]>(pick: (loaded: FileRuntime) => (...args: Args) => unknown) {
    return (...args: Args): void => calls.run((loaded) => pick(loaded)(...args));
  }

  function query<Args extends unknown[], Answer>(
    pick: (loaded: FileRuntime) => (...args: Args) => Answer,
    whileAbsent: NoInfer<Answer>,
  ) {
    return (...args: Args): Answer => {
      const loaded = runtime.peek();
      return loaded ? pick(loaded)(...args) : whileAbsent;
    };
  }

  function handleFileMessage(frame: GatewayMessage): boolean {
    const isFileFrame = frame.type.startsWith("file_");
    if (isFileFrame) calls.run((loaded) => loaded.handleFileMessage(frame));
    return isFileFrame;
  }

  /** A file that is sent before the runtime is here counts as taken; a refusal follows in the status line. */
  const sendFile: FileRuntime["fileUploadsFeature"]["sendFile"] = (...args) => {
    let taken = true;
    calls.run((loaded) => {
      taken = loaded.fileUploadsFeature.sendFile(...args);
    });
    return taken;
  };

  const tryOpenFileViewerFromCache: FileRuntime["fileViewerCacheFeature"]["tryOpenFileViewerFromCache"] = async (
    ...args
  ) => (await runtime.load())?.fileViewerCacheFeature.tryOpenFileViewerFromCache(...args) ?? false;

  function start(): void {
    calls.run(({ previewAutoFetchFeature }) => {
      previewAutoFetchFeature.scheduleWarmupCachedPreviews();
      previewAutoFetchFeature.scheduleAutoFetchVisiblePreviews();
    });
  }

  /** What was held for one user must not reach the next. */
  function reset(): void {
    calls.clear();
    runtime.peek()?.reset();
  }

  return {
    fileRuntime: {
      start,
      reset,
      handleFileMessage,
      prefetchHistoryMedia: command((files) => files.prefetchHistoryMedia),
      retryOwnFile: command((files) => files.retryOwnFile),
      setPendingFileViewer: command((files) => files.setPendingFileViewer),
    },
    fileGet: {
      enqueue: command((files) => files.fileGet.enqueue),
    },
    fileOffers: {
      accept: command((files) => files.fileOffers.accept),
      reject: command((files) => files.fileOffers.reject),
      clearCompleted: command((files) => files.fileOffers.clearCompleted),
    },
    fileUploadsFeature: { sendFile },
    fileDownloadActions: {
      beginDownload: command((files) => files.fileDownloadActions.beginDownload),
      triggerBrowserDownload: command((files) => files.fileDownloadActions.triggerBrowserDownload),
      beginViewerStream: query((files) => files.fileDownloadActions.beginViewerStream, null),
    },
    fileViewerCacheFeature: { tryOpenFileViewerFromCache },
    // Asked for after every render, so these are not held: `start` makes up for the ones that were missed.
    previewAutoFetchFeature: {
      scheduleWarmupCachedPreviews: () => runtime.peek()?.previewAutoFetchFeature.scheduleWarmupCachedPreviews(),
      scheduleAutoFetchVisiblePreviews: () =>
        runtime.peek()?.previewAutoFetchFeature.scheduleAutoFetchVisiblePreviews(),
      hasPendingActivityForUpdate: query((files) => files.previewAutoFetchFeature.hasPendingActivityForUpdate, false),
    },
    autoDownloadCachePolicyFeature: {
      enforceFileCachePolicy: command((files) => files.autoDownloadCachePolicyFeature.enforceFileCachePolicy),
      setAutoDownloadPrefsCache: command((files) => files.autoDownloadCachePolicyFeature.setAutoDownloadPrefsCache),
    },
  };
}

export type FileFeatures = ReturnType<typeof createFileRuntimeLoader>;
