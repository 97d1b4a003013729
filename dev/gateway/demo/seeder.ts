/*
 * Fills a gateway's database and file shelf with demo users, rooms, messages and files, without
 * going through its socket or HTTP protocol. The functions returned by createSeeder share one hub,
 * one password hash and one counter of drawn pictures. Pictures are stored as files, and both
 * files and texts end in one function that picks the chat, adds the message and settles who has
 * read it. Users must exist before the rooms and messages that refer to them.
 */
import { writeFile } from "node:fs/promises";
import { addMember, addMessage, addRoom, directChat, markRead, type NewMessage, roomChat } from "../data/chats";
import type { Message, Room, RoomKind, User } from "../data/records";
import { hashPassword } from "../data/secrets";
import { addUser, linkContacts } from "../data/users";
import { deliver } from "../socket/delivery";
import type { Hub } from "../socket/hub";
import { drawLandscape } from "./pictures";

const AVATAR_SIDE_PX = 128;
const SERIES_STEP_SECONDS = 60;

interface UserOptions {
  id?: string;
  handle?: string;
  bio?: string;
  status?: string;
}

interface RoomOptions {
  handle?: string;
  description?: string;
  rules?: string;
}

export interface MessageOptions {
  /** Seconds; now when left out. */
  ts?: number;
  /** Leaves the message unread by the others. Read marks are ids, so unread messages must come last. */
  unread?: boolean;
  /** Also hands the message, unread, to those who are connected. */
  live?: boolean;
  replyTo?: Message;
  forwardOf?: Message;
  reactions?: [User, string][];
}

type FileOptions = MessageOptions & { name: string; mime?: string; bytes: Buffer | string; text?: string };
type PictureOptions = MessageOptions & { name?: string; width?: number; height?: number; text?: string };

/**
 * Stays undefined when there is no message, so replies and forwards need no check of their own.
 */
const referenceTo = (message?: Message) => message && { id: message.id, from: message.from, text: message.text };

/** Writes records straight into a gateway. All users whom it makes have the given password. */
export function createSeeder(hub: Hub, password: string) {
  const { db, shelf } = hub;
  // Computed once and shared by the users made here.
  const passwordHash = hashPassword(password);
  // Avatars and pictures both advance it, so successive images get different variants.
  let picturesDrawn = 0;

  // The id goes to addUser, while the rest of the options is laid over the new record.
  function user(name: string, { id, ...profile }: UserOptions = {}): User {
    return Object.assign(addUser(db, passwordHash, id), { displayName: name, ...profile });
  }

  /** Makes the first user a contact of each of the others. */
  function contacts(first: User, ...others: User[]): void {
    for (const other of others) linkContacts(first, other);
  }

  async function avatar(owner: User): Promise<void> {
    const bytes = await drawLandscape(picturesDrawn++, AVATAR_SIDE_PX, AVATAR_SIDE_PX);
    owner.avatar = { mime: "image/jpeg", data: bytes.toString("base64") };
    owner.avatarRev += 1;
  }

  // Gives a maker of rooms of one kind. The first user in its list becomes the owner, and the
  // tuple type rules out an empty list.
  function roomOf(kind: RoomKind) {
    return (name: string, [owner, ...members]: [User, ...User[]], options: RoomOptions = {}): Room => {
      const room = addRoom(db, {
        kind,
        name,
        ownerId: owner.id,
        handle: null,
        description: null,
        rules: null,
        ...options,
      });
      // The owner is left out here, being named by ownerId already.
      for (const { id } of members) addMember(db, room, id);
      return room;
    };
  }

  // Only a room has members, which is how the two kinds of target are told apart.
  function post(to: User | Room, content: NewMessage, options: MessageOptions): Message {
    const chat = "members" in to ? roomChat(db, to) : directChat(db, content.from, to.id);
    const references = { reply: referenceTo(options.replyTo), forward: referenceTo(options.forwardOf) };
    const posted = addMessage(db, chat, { ...content, ...references, ts: options.ts });
    for (const [{ id }, emoji] of options.reactions ?? []) posted.reactions.set(id, emoji);
    // With live set, no read marks are moved here, whatever unread says.
    if (options.live) deliver(hub, posted);
    else if (!options.unread) for (const id of chat.members) markRead(chat, id, posted.id);
    return posted;
  }

  function message(from: User, to: User | Room, text: string, options: MessageOptions = {}): Message {
    return post(to, { from: from.id, text }, options);
  }

  /** "Сообщение 1" to "Сообщение <count>", a minute apart and ending now. */
  function messages(from: User, to: User | Room, count: number, options: MessageOptions = {}): Message[] {
    const lastTs = options.ts ?? Date.now() / 1000;
    return Array.from({ length: count }, (_, index) => {
      // With a count of 3 and a last time of 1000, the messages get 880, 940 and 1000.
      const ts = lastTs - (count - 1 - index) * SERIES_STEP_SECONDS;
      return message(from, to, `Сообщение ${index + 1}`, { ...options, ts });
    });
  }

  async function file(from: User, to: User | Room, options: FileOptions): Promise<Message> {
    const { name, mime = null, bytes, text = "" } = options;
    // The size is in bytes, not characters: "Привет" has 6 letters but takes 12 bytes in UTF-8.
    const stored = await shelf.reserve({ ownerId: from.id, name, mime, size: Buffer.byteLength(bytes) });
    // The path comes from the reservation, and the bytes must be on disk before the file is sealed
    // and a message brings it.
    await writeFile(shelf.pathOf(stored), bytes);
    await shelf.seal(stored);
    return post(to, { from: from.id, text, file: stored }, options);
  }

  async function picture(from: User, to: User | Room, options: PictureOptions = {}): Promise<Message> {
    const bytes = await drawLandscape(picturesDrawn++, options.width ?? 1280, options.height ?? 853);
    // A name in the options replaces the numbered one, while the type and bytes come last and
    // cannot be replaced.
    return file(from, to, { name: `Фото ${picturesDrawn}.jpg`, ...options, mime: "image/jpeg", bytes });
  }

  return { user, contacts, avatar, group: roomOf("group"), board: roomOf("board"), message, messages, file, picture };
}

export type Seeder = ReturnType<typeof createSeeder>;
