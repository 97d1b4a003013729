export interface User {
  id: string;
  passwordHash: string;
  displayName: string | null;
  /** With its leading "@". */
  handle: string | null;
  bio: string | null;
  status: string | null;
  avatar: { mime: string; data: string } | null;
  avatarRev: number;
  clientVersion: string | null;
  lastSeenMs: number | null;
  contacts: Set<string>;
  /** The users who wait for this user's answer to their contact request. */
  requestsFrom: Set<string>;
  muted: Set<string>;
  blocked: Set<string>;
  prefs: Record<string, unknown>;
}

export interface Session {
  /** The digest of the token; the token itself is never kept. */
  key: string;
  userId: string;
  issuedMs: number;
  lastUsedMs: number;
  userAgent: string | null;
  clientVersion: string | null;
  pushEndpoint: string | null;
}

export type RoomKind = "group" | "board";

export interface Room {
  id: string;
  kind: RoomKind;
  ownerId: string;
  name: string;
  handle: string | null;
  description: string | null;
  rules: string | null;
  members: Set<string>;
  postBanned: Set<string>;
  invited: Set<string>;
  joinRequests: Set<string>;
}

export interface Message {
  id: number;
  chat: Chat;
  from: string;
  text: string;
  /** Seconds, as on the wire. */
  ts: number;
  editedTs?: number;
  /** Its sender wants no sound to announce it. */
  silent?: boolean;
  file?: StoredFile;
  reply?: object;
  forward?: object;
  /** The emoji of each user who reacted. */
  reactions: Map<string, string>;
  /** A direct message whose recipient has not been online since it was sent. */
  queued: boolean;
}

export interface Chat {
  /** Null in a direct chat. */
  room: Room | null;
  /** The room's own set of members, or the two users of a direct chat. */
  members: Set<string>;
  /** In the order of their ids. */
  messages: Message[];
  deletedIds: number[];
  readUpTo: Map<string, number>;
  clearedUpTo: Map<string, number>;
}

export interface Picture {
  width: number;
  height: number;
  thumbWidth: number;
  thumbHeight: number;
}

export interface StoredFile {
  id: string;
  ownerId: string;
  name: string;
  size: number;
  mime: string | null;
  /** Null until the last byte has arrived. */
  sha256: string | null;
  picture: Picture | null;
  /** Whoever is in one of these chats may download the file. */
  chats: Set<Chat>;
}

export interface Database {
  users: Map<string, User>;
  sessions: Map<string, Session>;
  rooms: Map<string, Room>;
  chats: Map<string, Chat>;
  messages: Map<number, Message>;
  files: Map<string, StoredFile>;
  lastMessageId: number;
  pushPublicKey: string;
}
