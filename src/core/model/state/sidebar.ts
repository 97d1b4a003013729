import type { AppState, MobileSidebarTab } from "../app-state";
import type { ChatKind, ChatTarget } from "../chat-target";
import { EMPTY_SYNC_STATUS } from "../sync-status";

type SidebarView = Pick<AppState, "mobileSidebarTab" | "sidebarQuery" | "sidebarArchiveOpen">;

/** In the order in which they stand. */
export const MOBILE_SIDEBAR_TABS: readonly MobileSidebarTab[] = ["contacts", "groups", "boards", "menu"];

/** The tab that lists the chats of a kind. */
export const TAB_OF_CHATS: Record<ChatKind, MobileSidebarTab> = { dm: "contacts", group: "groups", board: "boards" };

export const INITIAL_SIDEBAR_STATE = {
  mobileSidebarTab: "contacts",
  sidebarFolderId: "all",
  sidebarQuery: "",
  sidebarArchiveOpen: true,
  chatFolders: [],
  sidebarSync: EMPTY_SYNC_STATUS,
} satisfies Partial<AppState>;

/** Gives back the very same state when nothing changes, so that renderers can skip. */
function withSidebarField<Field extends keyof SidebarView>(
  state: AppState,
  field: Field,
  value: AppState[Field],
): AppState {
  if (state[field] === value) return state;
  return { ...state, [field]: value, sidebarSync: { ...state.sidebarSync, lastLocalAt: Date.now() } };
}

export function setSidebarQuery(state: AppState, query: string): AppState {
  return withSidebarField(state, "sidebarQuery", query);
}

export function setSidebarArchiveOpen(state: AppState, open: boolean): AppState {
  return withSidebarField(state, "sidebarArchiveOpen", open);
}

export function withMobileSidebarTab(state: AppState, tab: MobileSidebarTab): AppState {
  return withSidebarField(state, "mobileSidebarTab", tab);
}

/** Whoever leaves the chat in view wants to see the list that it is in, not a phone's menu. */
export function withListOfChat(state: AppState, chat: ChatTarget | null): AppState {
  return chat && state.mobileSidebarTab === "menu" ? withMobileSidebarTab(state, TAB_OF_CHATS[chat.kind]) : state;
}

export function resetSidebarState(state: AppState): AppState {
  return { ...state, ...INITIAL_SIDEBAR_STATE };
}
