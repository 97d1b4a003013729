import type { ChatTarget } from "../../core/model/chat-target";
import type { LastReadMark } from "../../core/model/chat-view";
import type { FriendEntry } from "../../core/model/directory";
import { type ChatMessage, serverMessageId } from "../../core/model/message";
import { findAnchorMessageIndex, type MessageAnchor, messageAnchorRef } from "../scroll/message-anchor";

export interface UnreadDivider {
  /** The first unread message; -1 for none. */
  unreadIdx: number;
  unreadCount: number;
  /** Where the divider is drawn: at the top of the window when its message lies above it. */
  unreadInsertIdx: number;
  /** Handed back as `savedAnchor`, it keeps the divider in place while the read mark moves on. */
  anchor: MessageAnchor | null;
}

/** What tells the unread messages of one chat from the read ones. */
export interface ReadBefore {
  friends: readonly FriendEntry[];
  /** The mark of this chat. */
  lastRead: LastReadMark | undefined;
  /** The newest message that the contact's count includes. Left out, it includes all. */
  countedTo?: number;
  /** After an absence. Whoever has written a text from another device meanwhile has read what stood above that. */
  wasAway?: boolean;
}

interface UnreadDividerOptions extends ReadBefore {
  msgs: readonly ChatMessage[];
  searchActive: boolean;
  selected: ChatTarget;
  savedAnchor: MessageAnchor | undefined;
  /** 0 when the whole conversation is drawn. */
  virtualStart: number;
}

export const NO_DIVIDER: UnreadDivider = { unreadIdx: -1, unreadCount: 0, unreadInsertIdx: -1, anchor: null };

/** The user's own messages and system lines are never news to the user. */
function firstIncomingIndex(msgs: readonly ChatMessage[], from: number): number | null {
  for (let index = from; index >= 0 && index < msgs.length; index += 1) if (msgs[index]?.kind === "in") return index;
  return null;
}

function indexByAnchor({ msgs, savedAnchor }: UnreadDividerOptions): number | null {
  return savedAnchor ? firstIncomingIndex(msgs, findAnchorMessageIndex(msgs, savedAnchor)) : null;
}

/**
 * The server counts a contact's unread messages for all of the user's devices, while the read mark is this device's own.
 * So a count of 0 means that there are none, whatever the mark says. Own messages are not counted, also where they
 * stand among the unread ones.
 */
function indexByContactCount({ msgs, selected, friends, countedTo = Infinity }: UnreadDividerOptions): number | null {
  const contact = selected.kind === "dm" && friends.find(({ id }) => id === selected.id);
  if (!contact) return null;
  let first = -1;
  let left = contact.unread;
  for (let index = msgs.length - 1; index >= 0 && left > 0; index -= 1) {
    const message = msgs[index];
    if (message?.kind !== "in" || (message.id ?? 0) > countedTo) continue;
    first = index;
    left -= 1;
  }
  return first;
}

/** A file proves nothing: the history doesn't say from which device it came, and it can have waited here. */
function isTextFromElsewhere({ kind, id, localId, attachment }: ChatMessage): boolean {
  return kind === "out" && Boolean(id) && !localId && !attachment;
}

/** Walks back from the newest message, so the work stops at the first one that has been read. */
function indexByReadMark({ msgs, lastRead: { id = 0, ts = 0 } = {}, wasAway }: UnreadDividerOptions): number | null {
  const mark = id || ts;
  if (mark <= 0) return null;
  let first: number | null = null;
  for (let index = msgs.length - 1; index >= 0; index -= 1) {
    const message = msgs[index];
    if (wasAway && message && isTextFromElsewhere(message)) break;
    const place = message?.kind === "in" && (id > 0 ? serverMessageId(message) : message.ts);
    if (!place) continue;
    if (place <= mark) break;
    first = index;
  }
  return first;
}

export function computeUnreadDivider(options: UnreadDividerOptions): UnreadDivider {
  if (options.searchActive) return NO_DIVIDER;
  const { msgs, virtualStart } = options;
  const unreadIdx = indexByAnchor(options) ?? indexByContactCount(options) ?? indexByReadMark(options) ?? -1;
  const message = msgs[unreadIdx];
  if (!message) return NO_DIVIDER;
  return {
    unreadIdx,
    unreadCount: msgs.length - unreadIdx,
    unreadInsertIdx: Math.max(unreadIdx, virtualStart),
    anchor: messageAnchorRef(message),
  };
}
