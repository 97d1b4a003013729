// Opening and closing the search. This has to work before the rest of the search is fetched.

import { focusElement } from "../../core/dom/focus";
import type { AppState } from "../../core/model/app-state";
import { CLOSED_CHAT_SEARCH } from "../../core/model/chat-view";
import { hasSelectedTarget, isChatSearchActive } from "../../core/model/state/selected-chat";
import type { Store } from "../../core/store";

export interface ChatSearchPanelOptions {
  store: Store;
  chatRoot: HTMLElement;
  /** Runs the callback once the chat's code has drawn the chat. */
  whenChatDrawn: (callback: () => void) => void;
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

export function createChatSearchPanel(options: ChatSearchPanelOptions) {
  const { store, chatRoot, whenChatDrawn, scheduleFocusComposer } = options;

  function focusChatSearch(select = false): void {
    focusElement(chatRoot.querySelector("#chat-search-input"), { select });
  }

  function openChatSearch(): void {
    if (!hasSelectedTarget(store.get())) return;
    store.set({ chatSearchOpen: true, chatSearchResultsOpen: false });
    // The composer would send what is typed for the search before its field is here.
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
    whenChatDrawn(() => queueMicrotask(() => focusChatSearch(true)));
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

  return { focusChatSearch, openChatSearch, closeChatSearch, toggleChatSearchResults };
}
