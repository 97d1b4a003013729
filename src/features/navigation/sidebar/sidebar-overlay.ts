import { closestToTarget } from "../../../core/dom/event-target";
import { focusElement } from "../../../core/dom/focus";
import { setAttribute, setHidden } from "../../../core/dom/reconcile";
import type { AppLayout } from "../../../core/layout/app-layout";
import type { MediaQueries } from "../../../core/layout/media-queries";
import type { MobileSidebarTab } from "../../../core/model/app-state";
import type { RoomKind } from "../../../core/model/chat-target";
import { isRightPanelOverlayOpen } from "../../../core/model/state/right-panel";
import { getSelectedChatKey, isMainPageWithoutModal } from "../../../core/model/state/selected-chat";
import { setSidebarQuery, TAB_OF_CHATS, withMobileSidebarTab } from "../../../core/model/state/sidebar";
import { isCoarsePointerUi, isMobileLikeUi } from "../../../core/platform/device/device-traits";
import { prefersReducedMotion } from "../../../core/platform/device/media-query";
import type { Store } from "../../../core/store";
import { markSidebarScrollReset, takeSidebarScrollReset } from "./scroll-reset";

const LIST_SETTLED_MS = 120;

interface SidebarOverlayOptions {
  store: Store;
  layout: Pick<AppLayout, "navOverlay" | "sidebar" | "sidebarBody" | "chatHost" | "input">;
  media: MediaQueries;
  /** Whether the chat on show is glued to its end, or rests near it. */
  isChatAtEnd: (chatKey: string) => boolean;
  scrollChatToBottom: (chatKey: string) => void;
  closeRightPanel: () => void;
}

interface CloseOptions {
  /** For callers who are about to place the chat themselves. */
  suppressStickBottomRestore?: boolean;
}

/** One of the two ways in which the sidebar slides over the chat. */
interface Drawer {
  query: MediaQueryList;
  sidebarClass: string;
  rootClass: string;
  /** The chat that it was opened over; null while it is closed. */
  covered: { chatKey: string; stuck: boolean } | null;
}

/** Opens and closes the sidebar on narrow screens, and dims what lies behind a sliding panel. */
export function createSidebarOverlayFeature(options: SidebarOverlayOptions) {
  const { store, media, isChatAtEnd, scrollChatToBottom, closeRightPanel } = options;
  const { navOverlay, sidebar, sidebarBody, chatHost, input } = options.layout;
  const mobile: Drawer = {
    query: media.mobileSidebarMq,
    sidebarClass: "sidebar-mobile-open",
    rootClass: "sidebar-mobile-open",
    covered: null,
  };
  const floating: Drawer = {
    query: media.floatingSidebarMq,
    sidebarClass: "sidebar-float-open",
    rootClass: "floating-sidebar-open",
    covered: null,
  };
  let listeners: AbortController | null = null;

  const isMobileSidebarOpen = () => mobile.covered !== null;
  const isFloatingSidebarOpen = () => floating.covered !== null;

  function isRightPanelOverlaid(): boolean {
    const overlayMatches = media.rightOverlayMq.matches;
    return isRightPanelOverlayOpen(store.get(), { overlayMatches, mobileUi: isMobileLikeUi() });
  }

  function syncNavOverlay(): void {
    const { selected, page } = store.get();
    // With no chat open, the list lies over nothing that could be dimmed.
    const hasDrawerOverContent = (isMobileSidebarOpen() || isFloatingSidebarOpen()) && (selected || page !== "main");
    const hidden = !hasDrawerOverContent && !isRightPanelOverlaid();
    setHidden(navOverlay, hidden);
    setAttribute(navOverlay, "aria-hidden", String(hidden));
  }

  function isStuck(chatKey: string): boolean {
    return !chatKey || chatHost.dataset.chatKey !== chatKey || isChatAtEnd(chatKey);
  }

  /** The list may still be arriving, so the top is asked for more than once. */
  function showListFromTop(): void {
    const scrollToTop = () => sidebarBody.scrollTo(0, 0);
    markSidebarScrollReset(sidebar, sidebarBody);
    queueMicrotask(scrollToTop);
    requestAnimationFrame(scrollToTop);
    setTimeout(() => {
      scrollToTop();
      // Left in place, the mark would throw the list back at whatever redraw comes next, minutes later.
      takeSidebarScrollReset(sidebar, sidebarBody);
    }, LIST_SETTLED_MS);
  }

  function focusSidebar(): void {
    // Under a finger, a focused field would raise the keyboard over the list.
    const hasMouse = !isCoarsePointerUi();
    const search = hasMouse ? sidebar.querySelector(".sidebar-search-input:enabled") : null;
    // After a phone's "send" key, the browser would frame the first tab, whichever is on show.
    const how = hasMouse ? {} : { focusVisible: false };
    focusElement(search ?? sidebar.querySelector(".sidebar-tabs button") ?? sidebarBody, how);
  }

  function setDrawerOpen(drawer: Drawer, wanted: boolean, { suppressStickBottomRestore }: CloseOptions = {}): void {
    const state = store.get();
    const nothingBehind = isMainPageWithoutModal(state) && !state.selected;
    const open = drawer.query.matches && (wanted || nothingBehind);
    const { covered } = drawer;
    if (open === (covered !== null)) return;

    const chatKey = getSelectedChatKey(state);
    drawer.covered = open ? { chatKey, stuck: isStuck(chatKey) } : null;
    sidebar.classList.toggle(drawer.sidebarClass, open);
    document.documentElement.classList.toggle(drawer.rootClass, open);
    // The chat beneath would get what is typed next, whatever gives its composer the focus: Escape, Tab or a closed menu.
    input.toggleAttribute("inert", isMobileSidebarOpen() || isFloatingSidebarOpen());
    syncNavOverlay();

    if (open) showListFromTop();
    if (open && drawer === mobile) queueMicrotask(focusSidebar);
    const sameChat = chatKey !== "" && covered?.chatKey === chatKey;
    if (sameChat && covered.stuck && !suppressStickBottomRestore) scrollChatToBottom(chatKey);
  }

  function closeFloatingSidebar(how?: CloseOptions): void {
    if (isFloatingSidebarOpen()) setDrawerOpen(floating, false, how);
  }

  /** Closes whichever of the two is open. */
  function closeMobileSidebar(how?: CloseOptions): void {
    if (isMobileSidebarOpen()) setDrawerOpen(mobile, false, how);
    closeFloatingSidebar(how);
  }

  function setMobileSidebarTab(tab: MobileSidebarTab): void {
    if (tab === store.get().mobileSidebarTab) {
      sidebarBody.scrollTo({ top: 0, behavior: prefersReducedMotion() ? "auto" : "smooth" });
      return;
    }
    markSidebarScrollReset(sidebar, sidebarBody);
    store.set((state) => withMobileSidebarTab(state, tab));
  }

  function scrollRowIntoView(id: string): void {
    const row = sidebarBody.querySelector(`[data-ctx-id="${CSS.escape(id)}"]`);
    const hiddenPx = row ? row.getBoundingClientRect().bottom - sidebarBody.getBoundingClientRect().bottom : 0;
    if (hiddenPx > 0) sidebarBody.scrollBy(0, hiddenPx);
  }

  /** Shows a new room. The list takes the focus, or the chat that was open before would get what is meant for the room. */
  function showRoomList(kind: RoomKind, id: string): void {
    // The form has gone together with the focus, unless the user was already elsewhere, such as in the filter.
    if (document.activeElement !== document.body) return;
    // What the list was searched for before would hide the room.
    store.set((state) => setSidebarQuery(withMobileSidebarTab(state, TAB_OF_CHATS[kind]), ""));
    setDrawerOpen(mobile, true);
    setDrawerOpen(floating, true);
    focusElement(sidebarBody);
    // A room without messages stands last. The list first goes to its top when it opens.
    setTimeout(scrollRowIntoView, LIST_SETTLED_MS, id);
  }

  function onSidebarClick(event: MouseEvent): void {
    if (!closestToTarget(event, 'button[data-action="sidebar-close"]')) return;
    event.preventDefault();
    closeMobileSidebar();
  }

  function installEventListeners(): void {
    if (listeners) return;
    listeners = new AbortController();
    const { signal } = listeners;
    const dismiss = () => (isRightPanelOverlaid() ? closeRightPanel() : closeMobileSidebar());
    navOverlay.addEventListener("click", dismiss, { signal });
    sidebar.addEventListener("click", onSidebarClick, { signal });
    mobile.query.addEventListener("change", ({ matches }) => matches || closeMobileSidebar(), { signal });
    floating.query.addEventListener("change", ({ matches }) => matches || closeFloatingSidebar(), { signal });
    media.rightOverlayMq.addEventListener("change", syncNavOverlay, { signal });
    syncNavOverlay();
  }

  function dispose(): void {
    listeners?.abort();
    listeners = null;
  }

  return {
    installEventListeners,
    dispose,
    syncNavOverlay,
    setMobileSidebarOpen: (open: boolean, how?: CloseOptions) => setDrawerOpen(mobile, open, how),
    setFloatingSidebarOpen: (open: boolean, how?: CloseOptions) => setDrawerOpen(floating, open, how),
    closeMobileSidebar,
    closeFloatingSidebar,
    setMobileSidebarTab,
    showRoomList,
    isMobileSidebarOpen,
    isFloatingSidebarOpen,
  };
}

export type SidebarOverlayFeature = ReturnType<typeof createSidebarOverlayFeature>;
