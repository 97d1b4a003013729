/*
 * Puts a file viewer in place whose code is imported when it is needed, with the viewer's actions
 * in a second module. Plain commands are deferred, while the two calls that must answer wait for
 * the load and return false if it brings nothing. Opening from a message sets both modules
 * loading.
 */
import { deferredCommands } from "../../../core/async/lazy-module";
import { viewedFileOf } from "../../../core/model/state/dialogs";
import { recoverableModule } from "../../../core/platform/updates/lazy-import-recovery";
import type { FileViewerFeature } from "../../../files/viewer/viewer-controller";
import type { AppContext } from "../../app-context";

/** What stands behind the file viewer's dialog. All of it is fetched when a file is first opened. */
export function wireViewer({ store, features, send, showToast }: AppContext) {
  const { closeModal } = features.closeModalFeature;

  const viewer = recoverableModule("file_viewer", async () => {
    const { createFileViewerFeature } = await import("../../../files/viewer/viewer-controller");
    return createFileViewerFeature({
      store,
      closeModal,
      ensureIndexVisible: features.virtualHistoryFeature.ensureIndexVisible,
      jumpToChatMsgIdx: features.chatJumpFeature.jumpToChatMsgIdx,
      tryOpenFileViewerFromCache: features.fileViewerCacheFeature.tryOpenFileViewerFromCache,
      enqueueFileGet: features.fileGet.enqueue,
      beginViewerStream: features.fileDownloadActions.beginViewerStream,
      setPendingFileViewer: features.fileRuntime.setPendingFileViewer,
    });
  });
  // Separate from the viewer, so neither has to wait for the other: the actions can load while the
  // viewer opens.
  const actions = recoverableModule("file_viewer", async () => {
    const { createFileViewerActionsFeature } = await import("../../../files/viewer/viewer-actions");
    return createFileViewerActionsFeature({ store, send, showToast, closeModal });
  });

  const { navigate, openAtIndex, jumpFromViewer } = deferredCommands(viewer);
  const fileViewer: FileViewerFeature = {
    navigate,
    openAtIndex,
    jumpFromViewer,
    // The optional call covers a load that yields no viewer; false then tells the caller that
    // nothing was recovered.
    recoverCurrent: async (trigger) => (await viewer.load())?.recoverCurrent(trigger) ?? false,
    async openFromMessageIndex(...args) {
      // Here before its button is pressed: a share sheet opens only within the click itself.
      actions.preload();
      // Only the viewer is awaited, so a slow or failed load of the actions does not hold back the
      // opening.
      return (await viewer.load())?.openFromMessageIndex(...args) ?? false;
    },
  };
  return { fileViewer, fileViewerActions: deferredCommands(actions, () => viewedFileOf(store.get())) };
}
