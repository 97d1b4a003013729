import { routeButtonClicks } from "../../core/dom/action-clicks";
import { parseDirectorySearchQuery } from "../../core/format/input/directory-query";
import type { AppState, PageName } from "../../core/model/app-state";
import { type ChatKind, type ChatTarget, normalizeChatTarget } from "../../core/model/chat-target";
import { CLOSED_CHAT_SEARCH } from "../../core/model/chat-view";
import type { OutgoingFrame, Send } from "../../core/model/frames/gateway-message";
import { getPageViewTarget, withPage, withRightPanel, withTargetPage } from "../../core/model/state/navigation";
import { isMainPageWithoutModal } from "../../core/model/state/selected-chat";
import { withListOfChat, withMobileSidebarTab } from "../../core/model/state/sidebar";
import type { Store } from "../../core/store";

interface PageNavigationOptions {
  store: Store;
  send: Send;
  footer: HTMLElement;
  resetCreateMembers: (page: "group_create" | "board_create") => void;
  closeEmojiPopover: () => void;
  closeMobileSidebar: () => void;
  /** Opens the sidebar where it is a drawer, and answers whether it is one at this width. */
  openNarrowSidebar: () => boolean;
}

const DETAIL_PAGES = {
  dm: { page: "user", label: "Профиль" },
  group: { page: "group", label: "Чат" },
  board: { page: "board", label: "Доска" },
} as const;

const FOOTER_PAGES = ["main", "search", "profile", "files"] as const;

function detailsRequest({ kind, id }: ChatTarget): OutgoingFrame {
  if (kind === "dm") return { type: "profile_get", id };
  return kind === "group" ? { type: "group_info", group_id: id } : { type: "board_info", board_id: id };
}

/** What the page on show needs from the server, if anything. */
function pageRequest(state: AppState): OutgoingFrame | null {
  if (state.page === "profile") return { type: "profile_get" };
  if (state.page === "sessions") return { type: "sessions_list" };
  const viewed = getPageViewTarget(state);
  return viewed && viewed.kind !== "dm" ? detailsRequest(viewed) : null;
}

/** Everything that the screen shows of what the server tells only when asked. */
function shownRequests(state: AppState): (OutgoingFrame | null)[] {
  const { page, rightPanel, searchQuery } = state;
  const viewed = getPageViewTarget(state) ?? rightPanel;
  const searched = page === "search" && parseDirectorySearchQuery(searchQuery);
  return [
    viewed ? detailsRequest(viewed) : pageRequest(state),
    searched ? { type: "search", query: searched.query } : null,
  ];
}

function enterPage(state: AppState, page: PageName): AppState {
  // What an earlier visit to the sessions page ended with is no news on the next.
  const sessionDevicesStatus = page === "sessions" ? null : state.sessionDevicesStatus;
  const entered = withPage({ ...state, sessionDevicesStatus }, page);
  if (page === "main") return withListOfChat(entered, entered.selected);
  return { ...withMobileSidebarTab(entered, "menu"), ...CLOSED_CHAT_SEARCH };
}

export function createPageNavigationFeature(options: PageNavigationOptions) {
  const { store, send, footer, resetCreateMembers, closeEmojiPopover, closeMobileSidebar, openNarrowSidebar } = options;

  /** Offline, the page simply opens with what is known. */
  function request(frame: OutgoingFrame | null): void {
    if (frame && store.get().authed) send(frame);
  }

  /** The target comes with its page: drawn without it for a moment, a room's page would drop what is typed there. */
  function setPage(page: PageName, target: ChatTarget | null = null): void {
    const left = store.get().page;
    if (left !== page && (left === "group_create" || left === "board_create")) resetCreateMembers(left);
    if (page !== "main") closeEmojiPopover();
    store.set((state) => withTargetPage(enterPage(state, page), target));

    const nothingToShow = isMainPageWithoutModal(store.get()) && !store.get().selected;
    if (!nothingToShow || !openNarrowSidebar()) closeMobileSidebar();
  }

  /** The page switch of the screen, which also refreshes the page it enters. */
  function handleSetPage(page: PageName): void {
    setPage(page);
    request(pageRequest(store.get()));
  }

  function openDetailPage(kind: ChatKind, id: string): void {
    const target = normalizeChatTarget({ kind, id });
    if (!target) return;
    const { page, label } = DETAIL_PAGES[kind];
    setPage(page, target);
    store.set({ status: `${label}: ${target.id}` });
    request(detailsRequest(target));
  }

  function openRightPanel(chat: ChatTarget): void {
    const target = normalizeChatTarget(chat);
    if (!target) return;
    store.set((state) => withRightPanel(state, target));
    request(detailsRequest(target));
  }

  /** After an absence: the answers may have been lost with the connection, or be out of date. */
  function refreshShown(): void {
    shownRequests(store.get()).forEach(request);
  }

  function installFooterNav(): void {
    routeButtonClicks(footer, Object.fromEntries(FOOTER_PAGES.map((page) => [`nav-${page}`, () => setPage(page)])));
  }

  return {
    setPage,
    handleSetPage,
    openUserPage: (id: string) => openDetailPage("dm", id),
    openGroupPage: (id: string) => openDetailPage("group", id),
    openBoardPage: (id: string) => openDetailPage("board", id),
    openRightPanel,
    refreshShown,
    closeRightPanel: () => store.set((state) => withRightPanel(state, null)),
    installFooterNav,
  };
}

export type PageNavigationFeature = ReturnType<typeof createPageNavigationFeature>;
