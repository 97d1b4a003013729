/*
 * Collects from across the app the functions that menu items call, and passes them to one actions
 * feature. What is built at start is passed on directly. What belongs to the open chat goes
 * through openChatCommands or a fresh look at `openChat`, since a menu can be used before that
 * code has come.
 */
import { writeText } from "../../core/dom/fields/typed-text";
import { copyText } from "../../core/platform/clipboard";
import { createContextMenuActionsFeature } from "../../features/menus/actions/context-menu-actions";
import type { AppContext } from "../app-context";
import { openChatCommands } from "../open-chat-commands";

/** Loaded with the first menu. Hands the menu items the features that do their work. */
export function wireMenuActions(app: AppContext) {
  const { store, layout, send, showToast, features } = app;
  const { pageNavigationFeature: pages, modalOpenersFeature: dialogs } = features;
  // Selecting is part of the open chat's code, so it cannot be read from `features` directly as
  // the pages and dialogs above are.
  const selection = openChatCommands(app, "chatSelectionFeature");
  // Looked up at each call. A value kept from the time of wiring would stay undefined if the
  // chat's code came afterwards.
  const sendMenu = () => features.openChat.peek()?.composerSendMenuFeature;

  return createContextMenuActionsFeature({
    store,
    send,
    showToast,
    copyText,
    closeModal: features.closeModalFeature.closeModal,

    // Navigation
    setPage: pages.setPage,
    openUserPage: pages.openUserPage,
    openGroupPage: pages.openGroupPage,
    openBoardPage: pages.openBoardPage,
    selectTarget: features.chatTargetSelectionFeature.selectTarget,
    closeMobileSidebar: features.sidebarOverlayFeature.closeMobileSidebar,
    logout: features.logoutFeature.logout,

    // The composer
    getComposerText: features.composerInputStateFeature.getComposerText,
    // The text goes to two places in this order: into the input field itself, then to the input
    // feature, so that both hold the same string.
    applyComposerInput(text) {
      writeText(layout.input, text);
      features.composerInputStateFeature.applyComposerInput(text);
    },
    scheduleFocusComposer: features.composerFocus.scheduleFocusComposer,
    beginEditingMessage: openChatCommands(app, "editingFeature").beginEditingMessage,
    clearComposerHelper: features.composerHelperDraftFeature.clearComposerHelper,
    // Answers at once instead of waiting for a load. Before the chat's code is there, sendMenu()
    // is undefined, the optional call gives undefined too, and `?? null` turns that into the null
    // that means no draft.
    getSendMenuDraft: () => sendMenu()?.getSendMenuDraft() ?? null,
    // Same rule as for the stored draft, but built from the state that the caller passes in.
    // Opening the schedule dialog, by contrast, goes through openChatCommands, as it need not
    // return a draft on the spot.
    buildSendMenuDraftFromComposer: (state) => sendMenu()?.buildSendMenuDraftFromComposer(state) ?? null,
    openSendScheduleModalWithDraft: openChatCommands(app, "composerSendMenuFeature").openSendScheduleModalWithDraft,
    sendChat: features.sendChatFeature.sendChat,
    openForwardModal: openChatCommands(app, "forwardActions").openForwardModal,

    // Messages
    toggleChatSelection: selection.toggleChatSelection,
    jumpToPinnedMessage: openChatCommands(app, "chatSurfaceActions").jumpToPinnedMessage,
    openChatSearch: features.chatSearchUiFeature.openChatSearch,
    setChatSearchQuery: features.chatSearchUiFeature.setChatSearchQuery,
    openEmojiPopoverForReaction: features.emojiPopoverFeature.openForReaction,
    ensureVirtualHistoryIndexVisible: features.virtualHistoryFeature.ensureIndexVisible,
    jumpToChatMsgIdx: features.chatJumpFeature.jumpToChatMsgIdx,
    beginFileDownload: features.fileDownloadActions.beginDownload,
    sendNow: features.outboxFeature.sendNow,
    flushSaveOutbox: features.savers.flushSaveOutbox,

    // Contacts and rooms
    maybeSendMessageRead: features.readReceiptsFeature.maybeSendMessageRead,
    onBlockToggle: features.roomModerationFeature.onBlockToggle,
    acceptAuth: features.authRequestsFeature.acceptAuth,
    declineAuth: features.authRequestsFeature.declineAuth,
    cancelAuth: features.authRequestsFeature.cancelAuth,
    pickAvatarFor: features.avatarFeature.pickAvatarFor,
    removeAvatar: features.avatarFeature.removeAvatar,
    openGroupCreateModal: dialogs.openGroupCreateModal,
    openBoardCreateModal: dialogs.openBoardCreateModal,
    openMembersAddModal: dialogs.openMembersAddModal,
    openMembersRemoveModal: dialogs.openMembersRemoveModal,
    openRenameModal: dialogs.openRenameModal,
    openConfirmModal: dialogs.openConfirmModal,
  });
}
