import type { LastReadMark } from "../../core/model/chat-view";
import { type ChatMessage, serverMessageId } from "../../core/model/message";
import { isPageHidden } from "../../core/platform/tab-probes";
import type { ChatView } from "../chat-view";
import { computeUnreadDivider, NO_DIVIDER, type UnreadDivider } from "../lines/unread-divider";
import { createReadingBefore, newestId } from "./read-before";
import { getChatHistoryViewportRuntime } from "./viewport-runtime";

function isReadToEnd(msgs: readonly ChatMessage[], lastRead: LastReadMark | undefined): boolean {
  const newest = msgs.findLast((message) => message.kind === "in" && serverMessageId(message) !== null);
  return (newest?.id ?? 0) <= (lastRead?.id ?? 0);
}

/**
 * Says where the unread divider stands. The first of these that applies decides:
 * 1. Pinned: the divider stays at its message while the read mark moves on. This ends when the reader returns to the
 *    bottom after having scrolled away from it, when the chat is left or read in another tab, and at a drop if all had been
 *    read by then.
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
  const reading = createReadingBefore(host);

  return function placeUnreadDivider(view: ChatView, virtualStart: number, atEnd: boolean): UnreadDivider {
    const { state, key, target, msgs, searchActive, history } = view;
    const lastRead = state.lastRead[key];
    const isComplete = history.loaded && !history.previewOnly && !history.reconcilePending;
    const { drawn } = runtime;
    // A tab that the user has just left hands its connection over to this one, where they read on and miss nothing.
    const isHandOver = !state.netLeader && !state.isOutage && !isPageHidden();
    const isDrop = drawn?.key === key && !isComplete && !reading.isAwaitingServer() && !isHandOver;
    // A divider that was read past to the end is over. What was missed since then gets its own.
    if (isDrop && atEnd && isReadToEnd(drawn.msgs, lastRead)) runtime.unreadPin = null;
    const readBefore = reading.follow(view, isComplete);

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
    if (divider.anchor?.msgKey) {
      const place = isFound ? { anchor: divider.anchor } : { readBefore: { countedTo: newestId(msgs), ...before } };
      runtime.unreadPin = { key, ...place, mayGo: pin?.mayGo ?? false };
    }
    return shown;
  };
}
