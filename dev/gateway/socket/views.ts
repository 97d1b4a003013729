/*
 * Turns stored records into the frames and frame parts that the client reads. Small views are
 * nested in larger ones: `addressView` goes into `messageView`, which goes into `historyRow`, and
 * `profileView` goes into `rosterFrame`. Sets are spread into arrays because JSON would write a
 * Set as an empty object. Counts and reverse relations are worked out anew on each call, so
 * callers build a frame after their change, not before.
 */
import type { GatewayMessage } from "../../../src/core/model/frames/gateway-message";
import { directChat, peerOf, readMark, unreadCount, visibleMessages } from "../data/chats";
import type { Database, Message, Room, User } from "../data/records";
import { type Hub, isOnline } from "./hub";

// The records as the client reads them. Fields that are undefined do not reach the wire.

const TOP_PEERS_MAX = 10;

export function profileView(user: User) {
  return {
    id: user.id,
    display_name: user.displayName,
    handle: user.handle,
    bio: user.bio,
    status: user.status,
    avatar_rev: user.avatarRev,
    avatar_mime: user.avatar?.mime ?? null,
    client_version: user.clientVersion,
    client_web_version: user.clientVersion,
  };
}

export function roomView(room: Room) {
  const { id, name, handle, description, rules } = room;
  // Only a group carries this list; for a board the field stays undefined.
  const post_banned = room.kind === "group" ? [...room.postBanned] : undefined;
  return { id, name, handle, description, rules, owner_id: room.ownerId, members: [...room.members], post_banned };
}

/** A frame such as `group_updated`, which carries the room under the name of its kind. */
export function roomFrame(room: Room, event: "added" | "updated"): GatewayMessage {
  return { type: `${room.kind}_${event}`, [room.kind]: roomView(room) };
}

/**
 * `to` is the sender's counterpart whoever reads the message, so a recipient finds their own id
 * there.
 */
export function addressView({ id, from, chat }: Message) {
  return chat.room ? { id, from, room: chat.room.id } : { id, from, to: peerOf(chat, from) };
}

/**
 * A user has at most one reaction per message, since the map is keyed by user id. Two users with
 * "+" and one with "-" give { "+": 2, "-": 1 }.
 */
export function reactionCounts(message: Message): Record<string, number> {
  const counts = new Map<string, number>();
  for (const emoji of message.reactions.values()) counts.set(emoji, (counts.get(emoji) ?? 0) + 1);
  return Object.fromEntries(counts);
}

export function messageView(message: Message) {
  const { text, ts, editedTs, file, reply, forward } = message;
  const attachment = file && { kind: "file", file_id: file.id, name: file.name, size: file.size, mime: file.mime };
  const edit = editedTs === undefined ? {} : { edited: true, edited_ts: editedTs };
  return { ...addressView(message), text, ts, attachment, reply, forward, ...edit };
}

export function historyRow(message: Message, readerId: string) {
  const { chat, from, id, queued, reactions } = message;
  // The mark compared is that of the recipient, not of the reader. With a mark of 9, message 7
  // counts as read and message 10 does not. Room messages carry neither field.
  const marks = chat.room ? {} : { delivered: !queued, read: id <= readMark(chat, peerOf(chat, from)) };
  const tally = { counts: reactionCounts(message), mine: reactions.get(readerId) ?? null };
  return { ...messageView(message), ...marks, reactions: reactions.size > 0 ? tally : undefined };
}

/**
 * Requests and blocks are stored on one side only, so the opposite direction is found by going
 * through all users.
 */
function idsOfUsers(db: Database, matches: (user: User) => boolean): string[] {
  return [...db.users.values()].filter(matches).map(({ id }) => id);
}

function topPeers(db: Database, user: User) {
  return [...user.contacts]
    .map((id) => ({ id, messages: visibleMessages(directChat(db, user.id, id), user.id) }))
    .filter(({ messages }) => messages.length > 0)
    .map(({ id, messages }) => ({ id, last_ts: messages.at(-1)?.ts, msg_count: messages.length }))
    .sort((a, b) => b.msg_count - a.msg_count)
    .slice(0, TOP_PEERS_MAX);
}

export function rosterFrame(hub: Hub, user: User): GatewayMessage {
  const { db } = hub;
  const friends = [...user.contacts]
    .flatMap((id) => db.users.get(id) ?? [])
    .map((contact) => ({
      ...profileView(contact),
      online: isOnline(hub, contact.id),
      unread: unreadCount(directChat(db, user.id, contact.id), user.id),
      last_seen_at: contact.lastSeenMs,
    }));
  return {
    type: "roster_full",
    friends,
    pending_in: [...user.requestsFrom],
    pending_out: idsOfUsers(db, (other) => other.requestsFrom.has(user.id)),
    top_peers: topPeers(db, user),
  };
}

export function prefsFrame(db: Database, user: User): GatewayMessage {
  const blocked_by = idsOfUsers(db, (other) => other.blocked.has(user.id));
  // The stored preferences are spread first, so none of them can replace `type` or the lists that
  // follow.
  return { ...user.prefs, type: "prefs", muted: [...user.muted], blocked: [...user.blocked], blocked_by };
}

export function unreadFrame(db: Database, user: User): GatewayMessage {
  const counts = [...user.contacts].map((id) => [id, unreadCount(directChat(db, user.id, id), user.id)]);
  // Zeros are left out: counts of 3 for "u2" and 0 for "u3" are sent as { u2: 3 }, and a contact
  // who is absent has nothing unread.
  return { type: "unread_counts", counts: Object.fromEntries(counts.filter(([, count]) => count !== 0)) };
}

export function roomReadsFrame(db: Database, userId: string): GatewayMessage {
  const reads = [...db.chats.values()].flatMap((chat) =>
    chat.room && chat.members.has(userId) ? [[chat.room.id, readMark(chat, userId)]] : [],
  );
  return { type: "room_reads", reads: Object.fromEntries(reads) };
}
