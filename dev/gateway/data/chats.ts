/*
 * Keeps rooms, chats and messages in the in-memory database, changing its records in place. A chat
 * comes into being when it is first asked for, under the room's id or the pair of user ids. Each
 * message is held twice, in its chat's list and in `db.messages`, so adding and removing have to
 * touch both. Read and cleared marks are message ids per user, which works because `addMessage`
 * takes ids from one rising counter.
 */
import { asRecord, asText } from "../../../src/core/readers";
import type { Chat, Database, Message, Room, RoomKind, StoredFile } from "./records";
import { newId } from "./secrets";

/**
 * For a key that already has a chat, `room` and `members` are ignored and the stored chat is
 * returned.
 */
function chatAt(db: Database, key: string, room: Room | null, members: Set<string>): Chat {
  const chat = db.chats.get(key) ?? {
    room,
    members,
    messages: [],
    deletedIds: [],
    readUpTo: new Map(),
    clearedUpTo: new Map(),
  };
  db.chats.set(key, chat);
  return chat;
}

/**
 * Sorting makes the key the same whichever user comes first. With the same id twice the set has
 * one member, and `peerOf` then falls back to that user.
 */
export function directChat(db: Database, first: string, second: string): Chat {
  return chatAt(db, [first, second].sort().join(" "), null, new Set([first, second]));
}

/**
 * Passes the room's own set, not a copy, so whoever joins the room is in the chat's `members` at
 * once.
 */
export const roomChat = (db: Database, room: Room) => chatAt(db, room.id, room, room.members);

/** The other side of a direct chat. */
export const peerOf = (chat: Chat, userId: string) => [...chat.members].find((id) => id !== userId) ?? userId;

export function addMember(db: Database, room: Room, userId: string): void {
  room.members.add(userId);
  room.invited.delete(userId);
  room.joinRequests.delete(userId);
  // What was written before someone joined is not news to them.
  markRead(roomChat(db, room), userId, db.lastMessageId);
}

type NewRoom = Pick<Room, "kind" | "ownerId" | "name" | "handle" | "description" | "rules">;

const ROOM_ID_PREFIXES: Record<RoomKind, string> = { group: "grp", board: "b" };

export function addRoom(db: Database, fields: NewRoom): Room {
  const room: Room = {
    ...fields,
    id: newId(ROOM_ID_PREFIXES[fields.kind]),
    members: new Set(),
    postBanned: new Set(),
    invited: new Set(),
    joinRequests: new Set(),
  };
  db.rooms.set(room.id, room);
  // The owner joins like anyone else, which also creates the room's chat.
  addMember(db, room, room.ownerId);
  return room;
}

export function removeRoom(db: Database, room: Room): void {
  for (const message of roomChat(db, room).messages) db.messages.delete(message.id);
  // The chat shares this set, and files may still refer to the chat: once it is empty,
  // `mayDownload` lets nobody in through it.
  room.members.clear();
  db.chats.delete(room.id);
  db.rooms.delete(room.id);
}

export function postRefusal(room: Room, userId: string): string | null {
  if (!room.members.has(userId)) return "not_in_group";
  if (room.kind === "board" && room.ownerId !== userId) return "board_post_forbidden";
  return room.postBanned.has(userId) ? "group_post_forbidden" : null;
}

export type NewMessage = Pick<Message, "from" | "text"> &
  Partial<Pick<Message, "ts" | "silent" | "file" | "reply" | "forward">>;

export function addMessage(db: Database, chat: Chat, fields: NewMessage): Message {
  db.lastMessageId += 1;
  const ts = fields.ts ?? Date.now() / 1000;
  // The spread comes first, so the fields set here win over whatever else the caller's object
  // carries.
  const message: Message = { ...fields, id: db.lastMessageId, ts, chat, reactions: new Map(), queued: false };
  chat.messages.push(message);
  db.messages.set(message.id, message);
  message.file?.chats.add(chat);
  return message;
}

/** The file that a reply or forward reference names. */
export function quotedFile(db: Database, reference: unknown): StoredFile | undefined {
  return db.files.get(asText(asRecord(asRecord(reference).attachment).fileId));
}

/** A reply is no reason to keep a file whose message was deleted. */
function filesOf(db: Database, messages: Message[]): Set<StoredFile | undefined> {
  return new Set(messages.flatMap(({ file, forward }) => [file, quotedFile(db, forward)]));
}

/** Their ids are kept, so that a device which was away can drop them from its cache. */
export function removeMessages(db: Database, chat: Chat, messages: Message[]): void {
  for (const { id } of messages) {
    chat.deletedIds.push(id);
    // Must precede the filter below, which keeps the messages still found in `db.messages`.
    db.messages.delete(id);
  }
  chat.messages = chat.messages.filter(({ id }) => db.messages.has(id));
  const kept = filesOf(db, chat.messages);
  // If message 5 holds a file and message 8 of the same chat forwards it, deleting 5 alone keeps
  // the chat on the file; deleting both takes it off.
  for (const file of filesOf(db, messages)) if (!kept.has(file)) file?.chats.delete(chat);
}

/** The messages that the user has not cleared from their side of the chat. */
export function visibleMessages(chat: Chat, userId: string): Message[] {
  const clearedUpTo = chat.clearedUpTo.get(userId) ?? 0;
  return chat.messages.filter(({ id }) => id > clearedUpTo);
}

export const readMark = (chat: Chat, userId: string) => chat.readUpTo.get(userId) ?? 0;

/**
 * The mark never moves back: at 9, a late call with 6 leaves it at 9.
 */
export function markRead(chat: Chat, userId: string, upToId: number): void {
  chat.readUpTo.set(userId, Math.max(upToId, readMark(chat, userId)));
}

/**
 * With messages 4 to 8, cleared up to 4, read up to 6 and 8 written by the user, only 7 counts.
 */
export function unreadCount(chat: Chat, userId: string): number {
  const mark = readMark(chat, userId);
  return visibleMessages(chat, userId).filter(({ id, from }) => id > mark && from !== userId).length;
}
