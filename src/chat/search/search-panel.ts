// What the search does to the state alone. It has to work before the rest of the search is fetched.

import type { AppState } from "../../core/model/app-state";
import { CLOSED_CHAT_SEARCH } from "../../core/model/chat-view";
import { hasSelectedTarget, isChatSearchActive } from "../../core/model/state/selected-chat";
import type { Store } from "../../core/store";

export interface ChatSearchPanelOptions {
  store: Store;
  scheduleFocusComposer: () => void;
}

/** A blank query folds the list of results. */
export function withChatSearchQuery(state: AppState, query: string): AppState {
  return {
    ...state,
    chatSearchQuery: query,
    chatSearchResultsOpen: state.chatSearchResultsOpen && query.trim() !== "",
  };
}

export function createChatSearchPanel({ store, scheduleFocusComposer }: ChatSearchPanelOptions) {
  /** Answers whether there is a chat on show to search in. */
  function showChatSearch(): boolean {
    if (!hasSelectedTarget(store.get())) return false;
    store.set({ chatSearchOpen: true, chatSearchResultsOpen: false });
    return true;
  }

  function closeChatSearch(): void {
    store.set(CLOSED_CHAT_SEARCH);
    queueMicrotask(() => scheduleFocusComposer());
  }

  function toggleChatSearchResults(open?: boolean): void {
    const state = store.get();
    if (!state.chatSearchOpen) return;
    store.set({ chatSearchResultsOpen: isChatSearchActive(state) && (open ?? !state.chatSearchResultsOpen) });
  }

  return { showChatSearch, closeChatSearch, toggleChatSearchResults };
}
