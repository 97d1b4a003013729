import { installMessageGestures } from "../../chat/gestures/message-gestures";
import { holdCalls } from "../../core/async/held-calls";
import { reloadPage } from "../../core/platform/updates/reload";
import { createHotkeyActionsFeature } from "../../features/hotkeys/hotkey-actions";
import { createHotkeysFeature } from "../../features/hotkeys/hotkeys";
import { installSidebarChatContextInteractionsFeature } from "../../features/menus/gestures/context-interactions";
import { createSearchHistoryActionsFeature } from "../../features/search/search-history-actions";
import { createSearchInputActionsFeature } from "../../features/search/search-input-actions";
import { createSearchShareActions } from "../../features/search/search-share-actions";
import { createNotifyActionsFeature } from "../../features/settings/notify-actions";
import { createProfileActionsFeature } from "../../features/settings/profile-actions";
import { withSignInOpened } from "../../realtime/sign-in/signed-out-state";
import type { AppContext } from "../app-context";

/** Loaded at idle time or on first use. Installs the global keys and gestures, and returns the pages' actions. */
export function wireNavigationDeferred(app: AppContext) {
  const { store, send, features, markUserActivity: markUserInput } = app;
  installHotkeys(app);
  installGestures(app);

  return {
    ...createProfileActionsFeature({ store, send, markUserInput }),
    ...createNotifyActionsFeature({
      store,
      enablePush: features.pwaFeatures.enablePush,
      disablePush: features.pwaFeatures.disablePush,
      syncNotifyPrefsToServiceWorker: features.pwaNotifyFeature.syncNotifyPrefsToServiceWorker,
      forcePwaUpdate: features.pwaUpdateFeature.forcePwaUpdate,
    }),
    ...createSearchInputActionsFeature({ store, send, markUserInput }),
    ...createSearchHistoryActionsFeature({ store, send, flushSaveOutbox: features.savers.flushSaveOutbox }),
    ...createSearchShareActions({
      store,
      tryAppendShareTextToSelected: features.pwaShareFeature.tryAppendShareTextToSelected,
    }),
  };
}

function installGestures({ store, layout, media, features }: AppContext): void {
  installSidebarChatContextInteractionsFeature({
    store,
    sidebar: layout.sidebar,
    sidebarBody: layout.sidebarBody,
    coarsePointerMq: media.coarsePointerMq,
    mobileSidebarMq: media.mobileSidebarMq,
    isMobileSidebarOpen: features.sidebarOverlayFeature.isMobileSidebarOpen,
    setMobileSidebarTab: features.sidebarOverlayFeature.setMobileSidebarTab,
    openContextMenu: features.contextMenuFeature.openContextMenu,
  });

  holdCalls(features.openChat).run(({ chatClickGuard, chatSelectionFeature }) =>
    installMessageGestures({
      store,
      layout,
      coarsePointerMq: media.coarsePointerMq,
      clickGuard: chatClickGuard,
      selection: chatSelectionFeature,
      scheduleFocusComposer: features.composerFocus.scheduleFocusComposer,
      setMsgContextSelection: features.contextMenuFeature.setMsgContextSelection,
      openContextMenu: features.contextMenuFeature.openContextMenu,
    }),
  );
}

function installHotkeys({ store, layout, send, features }: AppContext): void {
  const { closeModal } = features.closeModalFeature;
  const { setPage, closeRightPanel } = features.pageNavigationFeature;
  const { closeMobileSidebar, isMobileSidebarOpen, isFloatingSidebarOpen } = features.sidebarOverlayFeature;

  const { handleHotkey } = createHotkeyActionsFeature({
    store,
    send,
    closeMobileSidebar,
    closeModal,
    setPage,
    logout: features.logoutFeature.logout,
    openSignIn: () => store.set(withSignInOpened),
    openGroupCreateModal: features.modalOpenersFeature.openGroupCreateModal,
    openBoardCreateModal: features.modalOpenersFeature.openBoardCreateModal,
    toggleDebugHud() {
      features.debugHud.toggle();
      return features.debugHud.isEnabled();
    },
  });

  createHotkeysFeature({
    store,
    hotkeysRoot: layout.hotkeys,
    onHotkey: handleHotkey,
    onReload: reloadPage,
    onCloseMobileSidebar: closeMobileSidebar,
    onCloseModal: closeModal,
    onCloseRightPanel: closeRightPanel,
    onSetMainPage: () => setPage("main"),
    isMobileSidebarOpen,
    isFloatingSidebarOpen,
    onManualPwaUpdate: () => features.pwaUpdateFeature.applyPwaUpdateNow({ mode: "manual" }),
    onFileViewerNavigate: features.fileViewer.navigate,
    onOpenChatSearch: features.chatSearchUiFeature.openChatSearch,
    onCloseChatSearch: features.chatSearchUiFeature.closeChatSearch,
  }).installEventListeners();
}
