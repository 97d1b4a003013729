import { routeButtonClicks } from "../../core/dom/action-clicks";
import { isContextClick } from "../../core/dom/gestures/context-click";
import type { AppLayout } from "../../core/layout/app-layout";
import type { OpenContextMenu } from "../../core/model/dialogs/context-menu";
import type { CallMode } from "../../core/model/dialogs/modal-state";
import { getSelectedTarget } from "../../core/model/state/selected-chat";
import type { Store } from "../../core/store";
import { resolveChatBackAction, resolveNavBackAction, resolveOverlayClickAction } from "./back-rules";

/** The menu overlaps its button slightly, so that the two read as one. */
const MENU_OVERLAP_PX = 2;

interface HeaderNavOptions {
  store: Store;
  layout: Pick<AppLayout, "overlay" | "headerLeft" | "headerRight">;
  closeModal: () => void;
  onSetPageMain: () => void;
  onOpenChatSearch: () => void;
  onCloseChatSearch: () => void;
  onLogout: () => void;
  onAuthOpen: () => void;
  onClearSelectedTarget: () => void;
  onToggleSidebar: () => void;
  onStartCall: (mode: CallMode) => void;
  openContextMenu: OpenContextMenu;
}

/** Routes the clicks on the header and on the backdrop of a dialog. */
export function createHeaderNavFeature({ store, layout, ...on }: HeaderNavOptions) {
  const isMenuOpen = () => store.get().modal?.kind === "context_menu";

  function handleBackdropClick(event: MouseEvent): void {
    // A click can end the Ctrl+press that opens a menu on a Mac, and must not close it.
    if (isMenuOpen() && isContextClick(event)) return;
    const action = event.target === layout.overlay ? resolveOverlayClickAction(store.get().modal) : "none";
    if (action !== "none") event.preventDefault();
    if (action === "close_modal") on.closeModal();
  }

  /** Closed by the press, a menu is out of the way when the browser then looks for whose menu to open. */
  function handleBackdropPress(event: PointerEvent): void {
    if (event.target !== layout.overlay || !isContextClick(event) || !isMenuOpen()) return;
    event.preventDefault();
    on.closeModal();
  }

  function onOpenChatTopbarMenu(button: HTMLElement): void {
    const target = getSelectedTarget(store.get());
    if (!target) return;
    const { left, width, bottom } = button.getBoundingClientRect();
    on.openContextMenu(target, Math.round(left + width / 2), Math.round(bottom - MENU_OVERLAP_PX));
  }

  function installEventListeners(): void {
    layout.overlay.addEventListener("click", handleBackdropClick);
    layout.overlay.addEventListener("pointerdown", handleBackdropPress);
    layout.overlay.addEventListener("contextmenu", (event) => isMenuOpen() && event.preventDefault());
    routeButtonClicks(layout.headerLeft, {
      "nav-back": () => resolveNavBackAction(store.get()) !== "none" && on.onSetPageMain(),
      "chat-back": () => resolveChatBackAction(store.get()) !== "none" && on.onClearSelectedTarget(),
      "sidebar-toggle": () => !store.get().modal && on.onToggleSidebar(),
      "chat-search-open": () => on.onOpenChatSearch(),
      "chat-search-close": () => on.onCloseChatSearch(),
      "auth-logout": () => on.onLogout(),
      "auth-open": () => on.onAuthOpen(),
    });
    routeButtonClicks(layout.headerRight, {
      "auth-open": () => on.onAuthOpen(),
      "call-start-audio": () => on.onStartCall("audio"),
      "call-start-video": () => on.onStartCall("video"),
      "chat-topbar-menu": onOpenChatTopbarMenu,
    });
  }

  return { installEventListeners };
}
