/*
 * Builds two sets of chat commands that can be called before their code is there. Each pairs a
 * recoverable dynamic import with deferredCommands, and the callback given to the import hands the
 * loaded module the features it needs. Creating a set is cheap; the modules come with a preload or
 * a first use.
 */
import { createPinnedMessagesUiActions } from "../../chat/pins/pinned-actions";
import { deferredCommands } from "../../core/async/lazy-module";
import { placeOnShow } from "../../core/model/state/dialogs";
import { recoverableModule } from "../../core/platform/updates/lazy-import-recovery";
import type { AppContext } from "../app-context";
import { openChatCommands } from "../open-chat-commands";

/** Reactions, pins, the search's buttons, answers to requests and the selection bar. */
export function createChatSurfaceDeferredLoader(app: AppContext) {
  const { store, send, showToast, features } = app;
  // Read right away and not inside the import below, so `chatJumpFeature` must already exist when
  // this function is called.
  const { jumpToDrawnMessage } = features.chatJumpFeature;
  // The callback runs at load time, so the features named in it are looked up then. The string is
  // the label under which a failed import is handled.
  const actions = recoverableModule("chat_surface_deferred", async () =>
    (await import("../../chat/actions/deferred-actions")).createChatSurfaceDeferredActions({
      store,
      send,
      showToast,
      closeModal: features.closeModalFeature.closeModal,
      closeMobileSidebar: features.sidebarOverlayFeature.closeMobileSidebar,
      pinnedMessagesUiActions: createPinnedMessagesUiActions({ store, jumpToDrawnMessage }),
      ensureIndexVisible: features.virtualHistoryFeature.ensureIndexVisible,
      jumpToChatMsgIdx: features.chatJumpFeature.jumpToChatMsgIdx,
      authRequestsActions: features.authRequestsFeature,
      groupBoardJoinActions: features.groupBoardJoinFeature,
      roomInviteResponsesActions: features.roomInviteResponsesFeature,
      fileOffersAccept: features.fileOffers.accept,
      retryOwnFile: features.fileRuntime.retryOwnFile,
      beginFileDownload: features.fileDownloadActions.beginDownload,
      handleChatSelectionForward: openChatCommands(app, "forwardActions").handleChatSelectionForward,
      sendNow: features.outboxFeature.sendNow,
      openEmojiPopoverForReaction: features.emojiPopoverFeature.openForReaction,
      chatSearch: features.chatSearchUiFeature,
    }),
  );

  // Here before the selection bar is used: the clipboard can be written only within the click itself.
  store.once((state) => state.chatSelection, actions.preload);
  // A function, not a value: the selection is read when deferredCommands asks, not frozen as it
  // was at wiring time.
  return deferredCommands(actions, () => store.get().chatSelection);
}

/** Voice notes that are not on the device, inline videos and the way into the file viewer. */
export function createChatSurfaceMediaLoader({ store, showToast, features }: AppContext) {
  async function fetchActions() {
    // Both modules are requested together, so the wait is that of the slower one. If either fails,
    // the whole load fails and no half-built actions are returned.
    const [{ createChatSurfaceMediaActions }, { withViewer }] = await Promise.all([
      import("../../chat/actions/media-actions"),
      import("../../files/viewer/viewer-record"),
    ]);
    return createChatSurfaceMediaActions({
      store,
      showToast,
      fileViewer: {
        // The updater form works on the state as it is at that moment, so changes made while the
        // modules were loading are kept.
        show: (content) => store.set((state) => withViewer(state, content)),
        openFromMessageIndex: features.fileViewer.openFromMessageIndex,
      },
      tryOpenFileViewerFromCache: features.fileViewerCacheFeature.tryOpenFileViewerFromCache,
      setPendingFileViewer: features.fileRuntime.setPendingFileViewer,
      enqueueFileGet: features.fileGet.enqueue,
      fileOffersAccept: features.fileOffers.accept,
      closeMobileSidebar: features.sidebarOverlayFeature.closeMobileSidebar,
    });
  }

  // Here the place comes from placeOnShow, again read anew from the current state at each call.
  return deferredCommands(recoverableModule("chat_surface_media", fetchActions), () => placeOnShow(store.get()));
}
