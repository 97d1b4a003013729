import type { LastReadMark } from "../../core/model/chat-view";
import type { FriendEntry } from "../../core/model/directory";
import { type ChatMessage, serverMessageId } from "../../core/model/message";
import { isPageHidden } from "../../core/platform/tab-probes";
import type { ChatView } from "../chat-view";
import { computeUnreadDivider, NO_DIVIDER, type ReadBefore, type UnreadDivider } from "../lines/unread-divider";
import { getChatHistoryViewportRuntime } from "./viewport-runtime";

function newestId(msgs: readonly ChatMessage[]): number {
  return msgs.findLast((message) => serverMessageId(message) !== null)?.id ?? 0;
}

/** Whatever was unread among the drawn messages has its divider already. */
function allRead(drawn: readonly ChatMessage[]): ReadBefore {
  return { friends: [], lastRead: { id: newestId(drawn) }, wasAway: true };
}

function isReadToEnd(msgs: readonly ChatMessage[], lastRead: LastReadMark | undefined): boolean {
  const newest = msgs.findLast((message) => message.kind === "in" && serverMessageId(message) !== null);
  return (newest?.id ?? 0) <= (lastRead?.id ?? 0);
}

/**
 * Says where the unread divider stands. The first of these that applies decides:
 * 1. Pinned: the divider stays at its message while the read mark moves on. This ends when the reader returns to the
 *    bottom after having scrolled away from it, when the chat is left, and at a drop if all had been read by then.
 * 2. Unanswered: from the opening of the chat, or a drop, until the server has answered. What had been read before that
 *    decides, since opening a chat already counts as reading it. Nothing is pinned, since the message may not be here yet.
 * 3. Watched: what arrives while the reader is at the end and looks on is no news, and gets no divider.
 * 4. Otherwise the divider is pinned to the first message that is unread now. While all that has loaded is unread, that
 *    message may be on an older page: the divider then stands at the top, and moves up with each page.
 *
 * It has no count until that message is known.
 */
export function createUnreadDividerPlacer(host: Element) {
  const runtime = getChatHistoryViewportRuntime(host);
  let readBefore: ReadBefore | null = null;
  /** The contact as they were at a drop, or since then, when last they had a count of unread messages. */
  let contactBefore: FriendEntry | undefined;

  return function placeUnreadDivider(view: ChatView, virtualStart: number, atEnd: boolean): UnreadDivider {
    const { state, key, target, msgs, searchActive, history } = view;
    const lastRead = state.lastRead[key];
    const isComplete = history.loaded && !history.previewOnly && !history.reconcilePending;
    const contactIn = (friends: readonly FriendEntry[]) => friends.find(({ id }) => id === target.id);
    const countIn = (friends: readonly FriendEntry[]) => contactIn(friends)?.unread;
    const contact = contactIn(state.friends);
    if (runtime.drawn?.key !== key) readBefore = { friends: state.friends, lastRead };
    else if (readBefore && (countIn(state.friends) ?? 0) > (countIn(readBefore.friends) ?? Number.POSITIVE_INFINITY)) {
      // The chat was opened before the server had told of what was missed.
      readBefore = { ...readBefore, friends: state.friends };
    } else if (!isComplete && !readBefore) {
      readBefore = allRead(runtime.drawn.msgs);
      contactBefore = contact;
      // A divider that was read past to the end is over. What was missed since then gets its own.
      if (atEnd && isReadToEnd(runtime.drawn.msgs, lastRead)) runtime.unreadPin = null;
    } else if (readBefore?.wasAway) {
      // What was missed may have been read on another device. A count that has gone again was cleared by this one.
      if (contact?.unread) contactBefore = contact;
      else if (contact !== contactBefore && !contactBefore?.unread)
        readBefore = { ...readBefore, friends: state.friends };
      // This device marks only what it has drawn, so another one has read on.
      if ((lastRead?.id ?? 0) > newestId(runtime.drawn.msgs)) readBefore = { ...readBefore, lastRead };
    }

    if (runtime.unreadPin?.key !== key) runtime.unreadPin = null;
    const pin = runtime.unreadPin;
    const isWatched = !readBefore && atEnd && !view.covered && !isPageHidden();
    if (isWatched && !pin) return NO_DIVIDER;

    const before = pin?.readBefore ?? readBefore ?? { friends: [], lastRead };
    const divider = computeUnreadDivider({
      msgs,
      searchActive,
      virtualStart,
      selected: target,
      ...before,
      savedAnchor: pin?.anchor,
    });
    const isFound =
      pin?.anchor ||
      (isComplete && (!history.hasMore || msgs.slice(0, divider.unreadIdx).some(({ kind }) => kind === "in")));
    const shown = isFound ? divider : { ...divider, unreadCount: 0 };
    if (!isComplete) return shown;
    readBefore = null;
    if (divider.anchor?.msgKey) {
      const place = isFound ? { anchor: divider.anchor } : { readBefore: { countedTo: newestId(msgs), ...before } };
      runtime.unreadPin = { key, ...place, mayGo: pin?.mayGo ?? false };
    }
    return shown;
  };
}
