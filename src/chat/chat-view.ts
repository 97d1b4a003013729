import { followTimeZone } from "../core/format/time/day";
import type { AppState } from "../core/model/app-state";
import { type ChatTarget, conversationKey } from "../core/model/chat-target";
import { EMPTY_MESSAGES } from "../core/model/message";
import { isChatSearchActive } from "../core/model/state/selected-chat";
import { clamp } from "../core/numbers";
import { isCoarsePointerUi, isMobileLikeUi } from "../core/platform/device/device-traits";
import { memoizeLast } from "../core/same-inputs";
import { getHistorySync } from "../persistence/history/history-sync";

/** The chat is drawn again when one of these fields changes. The names are those in `ChatRenderState`. */
const SHOWN_FIELDS = {
  searchOpen: "chatSearchOpen",
  searchQuery: "chatSearchQuery",
  searchFilter: "chatSearchFilter",
  searchDate: "chatSearchDate",
  avatarsRev: "avatarsRev",
  profilesRef: "profiles",
  groupsRef: "groups",
  boardsRef: "boards",
  rightPanelRef: "rightPanel",
  fileOffersRef: "fileOffersIn",
  fileThumbsRef: "fileThumbs",
  messageView: "messageView",
} as const;

type ShownField = (typeof SHOWN_FIELDS)[keyof typeof SHOWN_FIELDS] | "fileTransfers";

/** These only change along with others, or can wait for the next redraw. */
type UnwatchedField =
  | "page"
  | "conn"
  | "isOutage"
  | "netLeader"
  | "selected"
  | "selfId"
  | "friends"
  | "lastRead"
  | "chatSearchCounts"
  | "pinnedBarHidden";

/** All that the drawing of the chat may read, so that nothing it shows can grow stale. */
export type ChatState = Pick<AppState, ShownField | UnwatchedField>;

const NONE: readonly number[] = [];
const keySet = memoizeLast((ids: readonly string[] | undefined) => new Set(ids));

/** The open chat, as its lines and bars need to know it. */
export function describeChatView(state: AppState, target: ChatTarget) {
  const key = conversationKey(target);
  const { loaded, loading, loadingSlots, hasMore, cursor, previewOnly, reconcilePending } = getHistorySync(state, key);
  const searchActive = isChatSearchActive(state);
  const hits = searchActive ? state.chatSearchHits : NONE;
  const selection = state.chatSelection?.key === key ? state.chatSelection : null;
  const shown: ChatState = state;
  const contact = state.friends.find(({ id }) => id === target.id);
  return {
    state: shown,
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
    hasMouse: !isCoarsePointerUi(),
    timeZone: followTimeZone(),
    peerOnline: contact?.online ?? false,
    /** While messages are still to come, the unread divider must see their count before reading others clears it. */
    missed: reconcilePending ? contact?.unread : 0,
    searchActive,
    hits,
    activePos: clamp(state.chatSearchPos, 0, Math.max(0, hits.length - 1)),
    searchResultsOpen: searchActive && state.chatSearchResultsOpen,
    pinnedIds: state.pinnedMessages[key] ?? NONE,
    pinnedActive: state.pinnedMessageActive[key] ?? null,
    selection,
    selectedKeys: keySet(selection?.ids),
  };
}

export type ChatView = ReturnType<typeof describeChatView>;

/** Everything in the view. While every field stays the same, by identity, the chat is not redrawn. */
export function buildChatRenderState(view: ChatView) {
  const { state, target, msgs, history, hits, activePos, selection, pinnedIds, ...others } = view;
  const shown = Object.entries(SHOWN_FIELDS).map(([name, field]) => [name, state[field]]);
  return {
    ...Object.fromEntries(shown),
    ...others,
    ...history,
    selectedKind: target.kind,
    msgsRef: msgs,
    searchPos: activePos,
    searchHitsRef: hits,
    selectionRef: selection,
    pinnedIdsRef: pinnedIds,
    fileTransfersRef: state.fileTransfers,
  };
}

export type ChatRenderState = ReturnType<typeof buildChatRenderState>;
