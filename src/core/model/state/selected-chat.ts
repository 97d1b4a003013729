import type { AppState } from "../app-state";
import { type ChatTarget, conversationKey } from "../chat-target";

export function isMainPageWithoutModal(state: AppState): boolean {
  return state.page === "main" && state.modal === null;
}

/** The open chat counts only while the user can see it: on the main page, with no dialog over it. */
export function getSelectedTarget(state: AppState): ChatTarget | null {
  return isMainPageWithoutModal(state) ? state.selected : null;
}

/** Like `getSelectedTarget`, but a context menu does not hide the chat. */
export function getSelectedTargetAllowingMenu(state: AppState): ChatTarget | null {
  const covered = state.modal !== null && state.modal.kind !== "context_menu";
  return state.page === "main" && !covered ? state.selected : null;
}

/** The chat on the page, seen or not: a context menu and the viewer lie over it, any other dialog takes its place. */
export function getDrawnTarget(state: AppState): ChatTarget | null {
  return state.modal?.kind === "file_viewer" && state.page === "main"
    ? state.selected
    : getSelectedTargetAllowingMenu(state);
}

function keyOf(target: ChatTarget | null): string {
  return target ? conversationKey(target) : "";
}

export function getSelectedChatKey(state: AppState): string {
  return keyOf(getSelectedTarget(state));
}

export function getSelectedChatKeyAllowingMenu(state: AppState): string {
  return keyOf(getSelectedTargetAllowingMenu(state));
}

export function hasSelectedTarget(state: AppState): boolean {
  return getSelectedTarget(state) !== null;
}

export function isSelectedDm(state: AppState, userId: string): boolean {
  const target = getSelectedTarget(state);
  return target?.kind === "dm" && target.id === userId;
}

export function isSelectedRoom(state: AppState, roomId: string): boolean {
  const target = getSelectedTarget(state);
  return target !== null && target.kind !== "dm" && target.id === roomId;
}

/** An open in-chat search counts only once something has been typed into it. */
export function isChatSearchActive({ chatSearchOpen, chatSearchQuery }: AppState): boolean {
  return chatSearchOpen && chatSearchQuery.trim() !== "";
}
