/** A contact, as the roster announces it. */
export interface FriendEntry {
  id: string;
  online: boolean;
  unread: number;
  /** Kept as the server sends it: a date text or a number. */
  last_seen_at: string | number | null;
  display_name?: string | null;
  handle?: string | null;
  avatar_rev?: number;
  avatar_mime?: string | null;
}

export interface TopPeer {
  id: string;
  /** Seconds since the epoch. */
  last_ts: number | null;
  msg_count: number;
}

/** Profiles copied from the roster carry only the names and the avatar fields. */
export interface UserProfile {
  id: string;
  display_name?: string | null;
  handle?: string | null;
  bio?: string | null;
  status?: string | null;
  /** 0 means no avatar, as does a null `avatar_mime`. */
  avatar_rev?: number;
  avatar_mime?: string | null;
  client_version?: string | null;
  client_web_version?: string | null;
}

export interface BoardRecord {
  id: string;
  name: string | null;
  owner_id: string | null;
  handle: string | null;
  /** These are absent until the server has told them. */
  description?: string | null;
  rules?: string | null;
  members?: string[];
}

export interface GroupRecord extends BoardRecord {
  /** Members who may not write; absent until the server has told them. */
  post_banned?: string[];
}

/** A hit in the server's directory. */
export interface UserSearchResult {
  id: string;
  online?: boolean;
  friend?: boolean;
  group?: boolean;
  board?: boolean;
}

/** One session of the account. Its times are seconds since the epoch. */
export interface SessionDevice {
  current: boolean;
  online: boolean;
  client_kind: string | null;
  client_version: string | null;
  user_agent: string | null;
  ip_masked: string | null;
  issued_at: number | null;
  last_used_at: number | null;
  expires_at: number | null;
}

/** What the tokens of a members field come to: the ids to send, or the tokens that stand in the way. */
export type MemberTokensResolution =
  | { ok: true; members: string[] }
  | { ok: false; reason: "pending"; pending: string[] }
  | { ok: false; reason: "invalid"; invalid: string[] }
  | { ok: false; reason: "missing_handles"; missing: string[] };
