import type { AppState } from "../core/model/app-state";
import { type ChatTarget, conversationKey } from "../core/model/chat-target";
import { EMPTY_MESSAGES } from "../core/model/message";
import { isChatSearchActive } from "../core/model/state/selected-chat";
import { clamp } from "../core/numbers";
import { isMobileLikeUi } from "../core/platform/device/device-traits";
import { getHistorySync } from "../persistence/history/history-sync";

const EMPTY_SEARCH_HITS: readonly number[] = [];

/** The open chat, as its lines and bars need to know it. */
export function describeChatView(state: AppState, target: ChatTarget) {
  const key = conversationKey(target);
  const { loaded, loading, loadingSlots, hasMore, cursor, previewOnly, reconcilePending } = getHistorySync(state, key);
  const searchActive = isChatSearchActive(state);
  const hits = searchActive ? state.chatSearchHits : EMPTY_SEARCH_HITS;
  const selection = state.chatSelection?.key === key ? state.chatSelection : null;
  return {
    state,
    target,
    key,
    msgs: state.conversations[key] ?? EMPTY_MESSAGES,
    history: {
      loaded,
      loading,
      loadingSlots,
      previewOnly,
      reconcilePending,
      hasMore: hasMore ?? (loaded && cursor !== null),
    },
    /** The viewer lies over the chat. */
    covered: state.modal?.kind === "file_viewer",
    mobileUi: isMobileLikeUi(),
    peerOnline: state.friends.some(({ id, online }) => online && id === target.id),
    searchActive,
    hits,
    activePos: clamp(state.chatSearchPos, 0, Math.max(0, hits.length - 1)),
    searchResultsOpen: searchActive && state.chatSearchResultsOpen,
    selection,
    selectedKeys: new Set(selection?.ids),
  };
}

export type ChatView = ReturnType<typeof describeChatView>;

/** All that the drawing of the chat depends on. While every field stays the same, by identity, it is not redrawn. */
export function buildChatRenderState(view: ChatView) {
  const { state, key } = view;
  return {
    key,
    selectedKind: view.target.kind,
    msgsRef: view.msgs,
    ...view.history,
    covered: view.covered,
    mobileUi: view.mobileUi,
    peerOnline: view.peerOnline,
    searchOpen: state.chatSearchOpen,
    searchQuery: state.chatSearchQuery,
    searchFilter: state.chatSearchFilter,
    searchDate: state.chatSearchDate,
    searchResultsOpen: view.searchResultsOpen,
    searchPos: view.activePos,
    searchHitsRef: view.hits,
    selectionRef: view.selection,
    pinnedIdsRef: state.pinnedMessages[key],
    pinnedActive: state.pinnedMessageActive[key],
    avatarsRev: state.avatarsRev,
    profilesRef: state.profiles,
    groupsRef: state.groups,
    boardsRef: state.boards,
    rightPanelRef: state.rightPanel,
    fileTransfersRef: state.fileTransfers,
    fileOffersRef: state.fileOffersIn,
    fileThumbsRef: state.fileThumbs,
    messageView: state.messageView,
  };
}

export type ChatRenderState = ReturnType<typeof buildChatRenderState>;
