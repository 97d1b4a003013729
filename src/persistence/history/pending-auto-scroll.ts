import type { AppState } from "../../core/model/app-state";
import { getSelectedChatKeyAllowingMenu, selectedConversationKey } from "../../core/model/state/selected-chat";

/** Remembers that a chat is to be scrolled to its bottom, until it has been drawn or the user has opened another. */
export function createPendingAutoScroll(scrollToBottom: (key: string) => void) {
  let pending: { key: string; waitForHistory: boolean } | null = null;

  function markChatAutoScroll(key: string, waitForHistory = false): void {
    if (key) pending = { key, waitForHistory };
  }

  function applyPendingAutoScrollAfterRender(state: AppState): void {
    if (pending?.key !== selectedConversationKey(state)) pending = null;
    if (!pending || !getSelectedChatKeyAllowingMenu(state)) return;
    const { key, waitForHistory } = pending;
    if (waitForHistory && !state.historyLoaded[key]) return;
    pending = null;
    scrollToBottom(key);
  }

  return { markChatAutoScroll, applyPendingAutoScrollAfterRender };
}
