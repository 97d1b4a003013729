/*
 * Builds the features that move the user around and links them to each other. Page navigation
 * comes first and chat selection second, because the features that open a chat at a message need
 * `selectTarget`, and the action modals need `setPage` as well. Closing a dialog is put together
 * separately, since it also has to tidy up after the open chat, calls and member lookups. The
 * header comes last and only passes its clicks on to these and other features.
 */
import { createChatTargetSelectionFeature } from "../../../features/navigation/chat-target-selection";
import { createCloseModalFeature } from "../../../features/navigation/close-modal";
import { createHeaderNavFeature } from "../../../features/navigation/header-nav";
import {
  createActionModalRoutingFeature,
  createOpenChatFromSearchFeature,
} from "../../../features/navigation/open-at-message";
import { createPageNavigationFeature } from "../../../features/navigation/page-navigation";
import { withSignInOpened } from "../../../realtime/sign-in/signed-out-state";
import type { AppContext } from "../../app-context";

/** Where the user is: the page, the open chat and the dialog, and the frame's buttons that change them. */
export function wireNavigation(app: AppContext) {
  const features = { ...wirePagesAndChats(app), closeModalFeature: buildCloseModal(app) };
  // The header finds its features by name on `app.features`, not in the object built above, so a
  // key renamed in that object must be renamed in `wireHeader` too.
  wireHeader(app);
  return features;
}

/** Moves the drawer that the sidebar is at this width; answers false where it is a column. */
function setDrawerOpen({ media, features }: AppContext, open: boolean): boolean {
  // The mobile query is asked first: if both match, only the mobile drawer moves. If neither
  // matches, nothing moves.
  if (media.mobileSidebarMq.matches) features.sidebarOverlayFeature.setMobileSidebarOpen(open);
  else if (media.floatingSidebarMq.matches) features.sidebarOverlayFeature.setFloatingSidebarOpen(open);
  else return false;
  return true;
}

function wirePagesAndChats(app: AppContext) {
  const { store, layout, media, features, send } = app;
  const { closeMobileSidebar } = features.sidebarOverlayFeature;
  const shared = {
    store,
    closeMobileSidebar,
    // Callers need not know which drawer this width has; the answer tells them whether there was
    // one to open.
    openNarrowSidebar: () => setDrawerOpen(app, true),
    closeEmojiPopover: features.emojiPopoverFeature.close,
  };

  const pageNavigationFeature = createPageNavigationFeature({
    ...shared,
    send,
    footer: layout.footer,
    resetCreateMembers: features.membersChipsFeature.resetCreateMembers,
  });
  pageNavigationFeature.installFooterNav();
  const { setPage } = pageNavigationFeature;

  const chatTargetSelectionFeature = createChatTargetSelectionFeature({
    ...shared,
    input: layout.input,
    media,
    commitInputUpdate: features.composerInputStateFeature.commitInputUpdate,
    setComposerText: features.composerInputStateFeature.setComposerText,
    scheduleFocusComposer: features.composerFocus.scheduleFocusComposer,
    markChatAutoScroll: features.historyFeature.markChatAutoScroll,
    requestHistory: features.historyFeature.requestHistory,
    maybeSendMessageRead: features.readReceiptsFeature.maybeSendMessageRead,
  });
  const { selectTarget } = chatTargetSelectionFeature;

  // What it takes to open a chat at a message, whether the request comes from a search result or
  // from an action modal.
  const atMessage = { store, selectTarget, scrollToChatMsgIdx: features.chatJumpFeature.scrollToChatMsgIdx };
  return {
    pageNavigationFeature,
    chatTargetSelectionFeature,
    openChatFromSearchFeature: createOpenChatFromSearchFeature(atMessage),
    actionModalRoutingFeature: createActionModalRoutingFeature({ ...atMessage, closeMobileSidebar, setPage }),
  };
}

function buildCloseModal({ store, features }: AppContext) {
  // `peek` is picked out once but called at each close, so an open chat that has loaded in the
  // meantime is found.
  const { peek } = features.openChat;
  return createCloseModalFeature({
    store,
    // While the open chat is not loaded, the call is skipped and the close does not start a load.
    clearSendMenuDraft: () => peek()?.composerSendMenuFeature.clearSendMenuDraft(),
    closeCallModal: features.callsFeature.closeCallModal,
    // False means that no file dialog was closed here, and it stands in for the answer while the
    // open chat is not loaded.
    closeFileSendModalIfFileSend: () => peek()?.fileSendModalFeature.closeModalIfFileSend() ?? false,
    clearMembersAddLookups: features.membersChipsFeature.clearMembersAddLookups,
  });
}

function wireHeader(app: AppContext): void {
  const { store, layout, features } = app;
  const { isMobileSidebarOpen, isFloatingSidebarOpen } = features.sidebarOverlayFeature;

  createHeaderNavFeature({
    store,
    layout,
    closeModal: features.closeModalFeature.closeModal,
    onSetPageMain: () => features.pageNavigationFeature.setPage("main"),
    onClearSelectedTarget: features.chatTargetSelectionFeature.clearSelectedTarget,
    // One button serves both drawers. It asks to open only if neither is open; with the floating
    // one open, for example, the value is false and the drawer of the current width is closed.
    // Where the sidebar is a column, the click moves nothing.
    onToggleSidebar: () => setDrawerOpen(app, !isMobileSidebarOpen() && !isFloatingSidebarOpen()),
    onAuthOpen: () => store.set(withSignInOpened),
    onLogout: features.logoutFeature.logout,
    onOpenChatSearch: features.chatSearchUiFeature.openChatSearch,
    onCloseChatSearch: features.chatSearchUiFeature.closeChatSearch,
    onStartCall: features.callsFeature.startCall,
    openContextMenu: features.contextMenuFeature.openContextMenu,
  }).installEventListeners();
}
