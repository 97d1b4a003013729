import type { LastReadMark } from "../../core/model/chat-view";
import type { FriendEntry } from "../../core/model/directory";
import { type ChatMessage, serverMessageId } from "../../core/model/message";
import { isPageHidden } from "../../core/platform/tab-probes";
import type { ChatView } from "../chat-view";
import { computeUnreadDivider, NO_DIVIDER, type UnreadDivider } from "../lines/unread-divider";
import { getChatHistoryViewportRuntime } from "./viewport-runtime";

/** What tells the unread messages of one chat from the read ones. */
interface ReadBefore {
  friends: readonly FriendEntry[];
  lastRead: LastReadMark | undefined;
}

/** Whatever was unread among the drawn messages has its divider already. */
function allRead(drawn: readonly ChatMessage[]): ReadBefore {
  const newest = drawn.findLast((message) => serverMessageId(message) !== null);
  return { friends: [], lastRead: newest && { id: serverMessageId(newest) ?? 0 } };
}

function isReadToEnd(msgs: readonly ChatMessage[], lastRead: LastReadMark | undefined): boolean {
  const newest = msgs.findLast((message) => message.kind === "in" && serverMessageId(message) !== null);
  return (newest?.id ?? 0) <= (lastRead?.id ?? 0);
}

/**
 * Pins the unread divider to its message, so that it stays while the read mark moves on. A preview, a stored
 * copy or the lines from before a drop may lack that message, and opening a chat already counts as reading it: until
 * the server has answered, nothing is pinned, and what had been read before the opening or the drop decides.
 */
export function createUnreadDividerPlacer(host: Element) {
  const runtime = getChatHistoryViewportRuntime(host);
  let readBefore: ReadBefore | null = null;

  return function placeUnreadDivider(view: ChatView, virtualStart: number, atEnd: boolean): UnreadDivider {
    const { state, key, target, msgs, searchActive, history } = view;
    const lastRead = state.lastRead[key];
    const isComplete = history.loaded && !history.previewOnly && !history.reconcilePending;
    const countIn = (friends: readonly FriendEntry[]) => friends.find(({ id }) => id === target.id)?.unread;
    if (runtime.drawn?.key !== key) readBefore = { friends: state.friends, lastRead };
    else if (readBefore && (countIn(state.friends) ?? 0) > (countIn(readBefore.friends) ?? Number.POSITIVE_INFINITY)) {
      // The chat was opened before the server had told of what was missed.
      readBefore = { ...readBefore, friends: state.friends };
    } else if (!isComplete && !readBefore) {
      readBefore = allRead(runtime.drawn.msgs);
      // A divider that was read past to the end is over. What was missed since then gets its own.
      if (atEnd && isReadToEnd(runtime.drawn.msgs, lastRead)) runtime.unreadPin = null;
    }

    if (runtime.unreadPin?.key !== key) runtime.unreadPin = null;
    const pin = runtime.unreadPin;
    // What arrives under the reader's eyes is no news that a divider would have to point out.
    const isWatched = !readBefore && atEnd && !view.covered && !isPageHidden();
    if (isWatched && !pin) return NO_DIVIDER;

    const divider = computeUnreadDivider({
      msgs,
      searchActive,
      virtualStart,
      selected: target,
      ...(readBefore ?? { friends: [], lastRead }),
      savedAnchor: pin?.anchor,
    });
    if (!isComplete) return divider;
    readBefore = null;
    if (divider.anchor?.msgKey) {
      runtime.unreadPin = { key, anchor: divider.anchor, mayGo: pin?.mayGo ?? false };
    }
    return divider;
  };
}
