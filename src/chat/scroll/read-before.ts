import type { FriendEntry } from "../../core/model/directory";
import { type ChatMessage, serverMessageId } from "../../core/model/message";
import { isPageHidden } from "../../core/platform/tab-probes";
import type { ChatView } from "../chat-view";
import type { ReadBefore } from "../lines/unread-divider";
import { getChatHistoryViewportRuntime } from "./viewport-runtime";

export function newestId(msgs: readonly ChatMessage[]): number {
  return msgs.findLast((message) => serverMessageId(message) !== null)?.id ?? 0;
}

/** Whatever was unread among the drawn messages has its divider already. */
function allRead(drawn: readonly ChatMessage[]): ReadBefore {
  return { friends: [], lastRead: { id: newestId(drawn) }, wasAway: true };
}

/**
 * Remembers what had been read when the chat was opened, or when the connection dropped, until the server has told what
 * is new. Opening a chat already counts as reading it.
 */
export function createReadingBefore(host: Element) {
  const runtime = getChatHistoryViewportRuntime(host);
  let before: ReadBefore | null = null;
  /** The contact as they were at a drop, or since then, when last they had a count of unread messages. */
  let contactBefore: FriendEntry | undefined;

  /** Null once the server has told all. With `isComplete` it has by now, and this answer is the last. */
  function follow({ state, key, target }: ChatView, isComplete: boolean): ReadBefore | null {
    const { drawn } = runtime;
    const { friends } = state;
    const lastRead = state.lastRead[key];
    const contactIn = (list: readonly FriendEntry[]) => list.find(({ id }) => id === target.id);
    const contact = contactIn(friends);
    if (drawn?.key !== key) before = { friends, lastRead };
    else if (!before) {
      if (isComplete) return null;
      before = allRead(drawn.msgs);
      contactBefore = contact;
    } else if ((contact?.unread ?? 0) > (contactIn(before.friends)?.unread ?? Number.POSITIVE_INFINITY)) {
      // The chat was opened before the server had told of what was missed.
      before = { ...before, friends };
    } else if (before.wasAway) {
      // What was missed may have been read on another device. A count that has gone again was cleared by this one.
      if (contact?.unread) contactBefore = contact;
      else if (contact !== contactBefore && !contactBefore?.unread) before = { ...before, friends };
      // This tab marks only what it has drawn, and nothing while it is hidden, so another one has read on.
      const ownMark = isPageHidden() ? before.lastRead?.id : newestId(drawn.msgs);
      if ((lastRead?.id ?? 0) > (ownMark ?? 0)) before = { ...before, lastRead };
    }
    const current = before;
    if (isComplete) before = null;
    return current;
  }

  return { follow, isAwaitingServer: () => before !== null };
}
