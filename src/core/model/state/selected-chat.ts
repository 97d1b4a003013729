// A page or a dialog can lie over the selected chat, so whether it counts as open depends on what is asked for.

import type { AppState } from "../app-state";
import { type ChatTarget, conversationKey } from "../chat-target";
import type { ModalState } from "../dialogs/modal-state";

export function isMainPageWithoutModal(state: AppState): boolean {
  return state.page === "main" && state.modal === null;
}

function selectedBeneath({ page, modal, selected }: AppState, allowed: ModalState["kind"][]): ChatTarget | null {
  return page === "main" && (!modal || allowed.includes(modal.kind)) ? selected : null;
}

/** For what the user does in the chat: nothing may cover it. */
export function getSelectedTarget(state: AppState): ChatTarget | null {
  return selectedBeneath(state, []);
}

/** For what the user sees of the chat, such as the messages that count as read. */
export function getSelectedTargetAllowingMenu(state: AppState): ChatTarget | null {
  return selectedBeneath(state, ["context_menu"]);
}

/** For drawing the chat, which also stays on the page beneath the viewer. */
export function getDrawnTarget(state: AppState): ChatTarget | null {
  return selectedBeneath(state, ["context_menu", "file_viewer"]);
}

function keyOf(target: ChatTarget | null): string {
  return target ? conversationKey(target) : "";
}

/** For the data of the chat, such as its draft and its history: it does not matter what covers it. */
export function selectedConversationKey({ selected }: AppState): string {
  return keyOf(selected);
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
export function isChatSearchActive(state: Pick<AppState, "chatSearchOpen" | "chatSearchQuery">): boolean {
  return state.chatSearchOpen && state.chatSearchQuery.trim() !== "";
}
