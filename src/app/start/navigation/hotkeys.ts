/*
 * Splits the keyboard between two features: the first turns a hotkey into an action, and the
 * second installs the listeners and hands hotkeys to the first through `onHotkey`. Reloading,
 * closing, chat search, file navigation and the manual update are given to the second one directly
 * and do not pass through `handleHotkey`. Both get the same `looksSignedIn`, `closeModal` and
 * `closeMobileSidebar`, so they judge and close by the same means.
 */
import { reloadPage } from "../../../core/platform/updates/reload";
import { createHotkeyActionsFeature } from "../../../features/hotkeys/hotkey-actions";
import { createHotkeysFeature } from "../../../features/hotkeys/hotkeys";
import { withSignInOpened } from "../../../realtime/sign-in/signed-out-state";
import type { RenderRoot } from "../../../screen/render-root";
import type { AppContext } from "../../app-context";

/** Part of the first screen: whoever presses F5 for a new group as soon as it is there must not reload the page. */
export function installHotkeys(
  { store, layout, send, features }: AppContext,
  { looksSignedIn }: Pick<RenderRoot, "looksSignedIn">,
): void {
  const { closeModal } = features.closeModalFeature;
  const { setPage, closeRightPanel } = features.pageNavigationFeature;
  const { closeMobileSidebar, isMobileSidebarOpen, isFloatingSidebarOpen } = features.sidebarOverlayFeature;

  const { handleHotkey } = createHotkeyActionsFeature({
    store,
    send,
    looksSignedIn,
    closeMobileSidebar,
    closeModal,
    setPage,
    logout: features.logoutFeature.logout,
    // The header opens the sign-in with the same store update, so a key and a click lead to the
    // same state.
    openSignIn: () => store.set(withSignInOpened),
    openGroupCreateModal: features.modalOpenersFeature.openGroupCreateModal,
    openBoardCreateModal: features.modalOpenersFeature.openBoardCreateModal,
    // `toggle` itself returns nothing, so the new state is read back after the switch: true means
    // that the HUD has just been turned on.
    toggleDebugHud() {
      features.debugHud.toggle();
      return features.debugHud.isEnabled();
    },
  });

  createHotkeysFeature({
    store,
    hotkeysRoot: layout.hotkeys,
    looksSignedIn,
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
