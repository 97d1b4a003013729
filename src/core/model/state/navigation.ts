/*
 * Moves the state between pages, the selected chat and the right panel, returning new states
 * without touching the old one. Detail pages are tied to chat kinds by one table, which is read
 * both ways: from a chat to its page and id field, and from a page back to the chat it shows. The
 * functions that change pages rebuild all three view ids together, so at most one is set, and it
 * belongs to the page on show.
 */
import type { AppState, PageName } from "../app-state";
import { type ChatKind, type ChatTarget, normalizeChatTarget } from "../chat-target";
import { withMobileSidebarTab } from "./sidebar";

type ViewIds = Pick<AppState, "userViewId" | "groupViewId" | "boardViewId">;

/** A saved navigation. A null `selected` closes the open chat; an absent one leaves it. */
export type NavigationPatch = Partial<ViewIds & Pick<AppState, "page" | "selected">>;

/** The pages that show one chat's details. */
const DETAIL_PAGES = {
  dm: { kind: "dm", page: "user", field: "userViewId" },
  group: { kind: "group", page: "group", field: "groupViewId" },
  board: { kind: "board", page: "board", field: "boardViewId" },
} as const satisfies Record<ChatKind, { kind: ChatKind; page: PageName; field: keyof ViewIds }>;

const NO_VIEW_IDS: ViewIds = { userViewId: null, groupViewId: null, boardViewId: null };

/**
 * Starts from all nulls so that an id of another kind cannot linger: a group "g1" gives
 * `groupViewId` "g1" and null for the other two.
 */
export function viewIdsForTarget(target: ChatTarget | null): ViewIds {
  return target ? { ...NO_VIEW_IDS, [DETAIL_PAGES[target.kind].field]: target.id } : NO_VIEW_IDS;
}

/**
 * Null for pages that show no chat's details, and whenever normalizeChatTarget rejects the id
 * found.
 */
function targetOfPage(page: PageName, ids: Partial<ViewIds>): ChatTarget | null {
  const detail = Object.values(DETAIL_PAGES).find((entry) => entry.page === page);
  return detail ? normalizeChatTarget({ kind: detail.kind, id: ids[detail.field] }) : null;
}

function ifShownOn(page: PageName, target: ChatTarget | null | undefined): ChatTarget | null {
  return target && DETAIL_PAGES[target.kind].page === page ? target : null;
}

export function getPageViewTarget(state: AppState): ChatTarget | null {
  return targetOfPage(state.page, state);
}

export function getRightPanelTarget(state: AppState): ChatTarget | null {
  return state.rightPanel;
}

/**
 * Keeps the viewed chat only if the new page is the one already showing it; moving from "user" to
 * "group" clears every view id. The right panel survives only on the main page.
 */
export function withPage(state: AppState, page: PageName): AppState {
  return {
    ...state,
    page,
    ...viewIdsForTarget(ifShownOn(page, getPageViewTarget(state))),
    rightPanel: page === "main" ? state.rightPanel : null,
  };
}

export function withTargetPage(state: AppState, target: ChatTarget | null): AppState {
  const valid = normalizeChatTarget(target);
  if (!valid) return state;
  // The ids must be spread last, because withPage has just cleared those that belonged to another
  // page.
  return { ...withPage(state, DETAIL_PAGES[valid.kind].page), ...viewIdsForTarget(valid) };
}

export function withRightPanel(state: AppState, target: ChatTarget | null): AppState {
  return { ...state, rightPanel: normalizeChatTarget(target) };
}

export function resetNavigation(state: AppState, { page = "main" }: { page?: PageName } = {}): AppState {
  return { ...state, page, selected: null, rightPanel: null, ...NO_VIEW_IDS };
}

/** The view ids come from the patch alone, and the right panel never survives. */
export function applyNavigation(state: AppState, patch: NavigationPatch): AppState {
  // Defaults replace only undefined, so a null `selected` passes through and closes the chat.
  const { page = state.page, selected = state.selected } = patch;
  // Where the patch has no usable view id, its own selected chat serves if its kind fits the page:
  // page "group" with group "g1" selected views "g1". The chat selected in the old state is not
  // consulted.
  const viewed = targetOfPage(page, patch) ?? ifShownOn(page, patch.selected);
  return { ...state, page, selected, rightPanel: null, ...viewIdsForTarget(viewed) };
}

export function withCreatePage(state: AppState, page: "group_create" | "board_create"): AppState {
  const feedback = page === "group_create" ? "groupCreateMessage" : "boardCreateMessage";
  // Only the opened page's message is cleared; the other form keeps its own.
  return { ...withMobileSidebarTab(withPage(state, page), "menu"), [feedback]: "", creatingRoom: null };
}
