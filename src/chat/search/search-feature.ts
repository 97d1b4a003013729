/*
 * Turns what the user does in the search into store writes, and then into movement of the chat. A
 * new query or filter derives the hits again and goes to the first one; stepping walks the same
 * list, while a clicked row or a date jumps straight to a message. The hits and the position live
 * in the store and are read afresh by each action. The position is an index into the hits, and
 * each hit is in turn an index into the messages.
 */
import type { ShowToast } from "../../core/appearance/toast-feature";
import type { AppState } from "../../core/model/app-state";
import type { ChatSearchFilter } from "../../core/model/chat-view";
import { isChatSearchActive, selectedConversationKey } from "../../core/model/state/selected-chat";
import { getHistorySync } from "../../persistence/history/history-sync";
import { clampChatSearchPos, stepChatSearchPos } from "./search-hits";
import { type ChatSearchPanelOptions, createChatSearchPanel, withChatSearchQuery } from "./search-panel";
import { parseSearchDateRange } from "./search-query";
import { deriveChatSearch } from "./search-sync";

export interface ChatSearchUiOptions extends ChatSearchPanelOptions {
  showToast: ShowToast;
  jumpToChatMsgIdx: (index: number) => void;
  scrollToChatMsgIdx: (index: number) => void;
  ensureIndexVisible: (key: string, count: number, index: number, searching: boolean) => void;
}

function hasHits({ chatSearchOpen, chatSearchHits }: AppState): boolean {
  return chatSearchOpen && chatSearchHits.length > 0;
}

/** What the user does in the in-chat search. Only the messages held in memory are searched. */
export function createChatSearchUiFeature(options: ChatSearchUiOptions) {
  const { store, showToast, jumpToChatMsgIdx, scrollToChatMsgIdx, ensureIndexVisible } = options;
  const panel = createChatSearchPanel(options);
  const { focusChatSearch, toggleChatSearchResults } = panel;

  function scrollToCurrentHit(): void {
    const { chatSearchHits, chatSearchPos } = store.get();
    const index = chatSearchHits[chatSearchPos];
    // Without hits the lookup gives undefined, and the chat stays where it is.
    if (index !== undefined) scrollToChatMsgIdx(index);
  }

  function searchFromFirstHit(state: AppState): void {
    // Hits and position are written together: an old position, say 7, could lie beyond a new list
    // of 3 hits.
    store.set({ ...state, ...deriveChatSearch(state), chatSearchPos: 0 });
    scrollToCurrentHit();
  }

  function setChatSearchQuery(query: string): void {
    searchFromFirstHit(withChatSearchQuery(store.get(), query));
  }

  function setChatSearchFilter(filter: ChatSearchFilter): void {
    if (!store.get().selected) return;
    searchFromFirstHit({ ...store.get(), chatSearchFilter: filter });
    focusChatSearch();
  }

  function setChatSearchPos(position: number): void {
    const state = store.get();
    // Only records the position, with no scrolling; callers move the chat themselves. Does nothing
    // while the search is closed or has no hits.
    if (hasHits(state)) store.set({ chatSearchPos: clampChatSearchPos(state.chatSearchHits, position) });
  }

  function stepChatSearch(step: 1 | -1): void {
    const state = store.get();
    if (!hasHits(state)) return;
    store.set({ chatSearchPos: stepChatSearchPos(state.chatSearchHits, state.chatSearchPos, step) });
    scrollToCurrentHit();
    focusChatSearch();
  }

  /** Answers whether the row names a hit. */
  function handleSearchResultClick({ dataset }: HTMLElement): boolean {
    const index = Number(dataset.msgIdx ?? 0);
    const named = Number(dataset.hitPos ?? 0);
    const position = Number.isNaN(named) ? store.get().chatSearchHits.indexOf(index) : named;
    if (Number.isNaN(index) || position < 0) return false;
    // Must come before the jump only in the sense that both are needed: this marks the hit, and
    // the jump below moves the view.
    setChatSearchPos(position);
    toggleChatSearchResults(false);
    jumpToChatMsgIdx(index);
    focusChatSearch();
    return true;
  }

  /** What is said of a date goes with it. */
  function sayOfDate(date: string, message: string): void {
    showToast(message, { kind: "info" });
    // Waits until the stored date differs from the one spoken of, then clears the status only if
    // it still holds this message, so that a later one survives.
    store.once(
      (state) => state.chatSearchDate !== date,
      () => store.get().status === message && store.set({ status: "" }),
    );
  }

  function setChatSearchDate(text: string): void {
    // Stored before anything is checked, so text that is no date yet is kept too, and `sayOfDate`
    // finds the same date in the store when it starts to wait.
    store.set({ chatSearchDate: text });
    const state = store.get();
    const key = selectedConversationKey(state);
    const day = parseSearchDateRange(text);
    if (!day || !key) return;
    const messages = state.conversations[key] ?? [];
    // The end is exclusive: a message stamped exactly `day.end` belongs to the next day.
    const index = messages.findIndex(({ ts }) => ts >= day.start && ts < day.end);
    if (index < 0) {
      const [oldest] = messages;
      // A loaded message from before the day shows that the history reaches past it. Otherwise
      // only a `hasMore` of exactly false settles it; an unknown value counts as not loaded.
      const isLoaded = oldest && (oldest.ts < day.start || getHistorySync(state, key).hasMore === false);
      sayOfDate(text, isLoaded ? "Сообщений за эту дату нет" : "Сообщения пока не загружены");
      return;
    }
    // Comes before the jump, since in a long chat the message may lie outside the drawn window and
    // have no line to go to.
    ensureIndexVisible(key, messages.length, index, isChatSearchActive(state));
    jumpToChatMsgIdx(index);
  }

  return {
    ...panel,
    setChatSearchQuery,
    setChatSearchFilter,
    setChatSearchDate,
    setChatSearchPos,
    stepChatSearch,
    handleSearchResultClick,
  };
}

export type ChatSearchUiFeature = ReturnType<typeof createChatSearchUiFeature>;
