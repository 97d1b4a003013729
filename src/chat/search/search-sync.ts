import type { AppState } from "../../core/model/app-state";
import { CHAT_SEARCH_FILTERS, type ChatSearchCounts } from "../../core/model/chat-view";
import { sameInputs } from "../../core/same-inputs";
import type { Store } from "../../core/store";
import { clampChatSearchPos, countChatSearchHits, findChatSearchHits, normalizeChatSearchFilter } from "./search-hits";
import { searchableMessagesForSelected } from "./searchable-messages";

/** The search fields that follow from the query, the wanted filter and the messages of the selected chat. */
export function deriveChatSearch(state: AppState) {
  const messages = searchableMessagesForSelected(state);
  const chatSearchCounts = countChatSearchHits(messages, state.chatSearchQuery);
  const chatSearchFilter = normalizeChatSearchFilter(state.chatSearchFilter, chatSearchCounts);
  const chatSearchHits = findChatSearchHits(messages, state.chatSearchQuery, chatSearchFilter);
  const chatSearchPos = clampChatSearchPos(chatSearchHits, state.chatSearchPos);
  return { chatSearchCounts, chatSearchFilter, chatSearchHits, chatSearchPos };
}

function sameChatSearchCounts(a: ChatSearchCounts, b: ChatSearchCounts): boolean {
  return CHAT_SEARCH_FILTERS.every(({ id }) => a[id] === b[id]);
}

/** Keeps an open search true while messages come, change and go. */
export function createChatSearchSyncFeature({ store }: { store: Store }) {
  /** Runs before every render and answers whether it wrote the state. */
  function maybeSyncChatSearchState(): boolean {
    const state = store.get();
    if (state.page !== "main" || !state.chatSearchOpen || !state.selected) return false;
    const fresh = deriveChatSearch(state);
    const isCurrent =
      fresh.chatSearchFilter === state.chatSearchFilter &&
      fresh.chatSearchPos === state.chatSearchPos &&
      sameChatSearchCounts(fresh.chatSearchCounts, state.chatSearchCounts) &&
      sameInputs(fresh.chatSearchHits, state.chatSearchHits);
    if (!isCurrent) store.set(fresh);
    return !isCurrent;
  }

  return { maybeSyncChatSearchState };
}

export type ChatSearchSyncFeature = ReturnType<typeof createChatSearchSyncFeature>;
