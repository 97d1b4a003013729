import type { AppState } from "../core/model/app-state";
import { type ChatTarget, conversationKey } from "../core/model/chat-target";
import type { ChatMessage } from "../core/model/message";
import { isChatSearchActive } from "../core/model/state/selected-chat";
import { clamp } from "../core/numbers";
import { isMobileLikeUi } from "../core/platform/device/device-traits";
import { getHistorySync } from "../persistence/history/history-sync";

const NO_MESSAGES: readonly ChatMessage[] = [];
const NO_HITS: readonly number[] = [];

/** The open chat, as its lines and bars need to know it. */
export function describeChatView(state: AppState, target: ChatTarget) {
  const key = conversationKey(target);
  const { loaded, loading, loadingSlots, hasMore, cursor, previewOnly } = getHistorySync(state, key);
  const searchActive = isChatSearchActive(state);
  const hits = searchActive ? state.chatSearchHits : NO_HITS;
  const selection = state.chatSelection?.key === key ? state.chatSelection : null;
  return {
    state,
    target,
    key,
    msgs: state.conversations[key] ?? NO_MESSAGES,
    history: { loaded, loading, loadingSlots, previewOnly, hasMore: hasMore ?? (loaded && cursor !== null) },
    mobileUi: isMobileLikeUi(),
    searchActive,
    hits,
    activePos: clamp(state.chatSearchPos, 0, Math.max(0, hits.length - 1)),
    searchResultsOpen: searchActive && state.chatSearchResultsOpen,
    selection,
    selectedKeys: new Set(selection?.ids),
  };
}

export type ChatView = ReturnType<typeof describeChatView>;

/** While these stay the same, by identity, the chat is not redrawn. Transfers are compared apart. */
export function chatRenderInputs(view: ChatView): unknown[] {
  const { state, key } = view;
  const chat = [key, view.target.kind, view.msgs, ...Object.values(view.history), view.mobileUi, view.selection];
  const query = [state.chatSearchOpen, state.chatSearchQuery, state.chatSearchFilter, state.chatSearchDate];
  const results = [view.hits, view.activePos, view.searchResultsOpen];
  const marks = [state.pinnedMessages[key], state.pinnedMessageActive[key], state.lastRead[key]];
  const directory = [state.avatarsRev, state.profiles, state.groups, state.boards];
  return [...chat, ...query, ...results, ...marks, ...directory, state.rightPanel, state.fileThumbs, state.messageView];
}
