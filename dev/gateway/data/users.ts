import { randomInt } from "node:crypto";
import { formatIdDigitGroups } from "../../../src/core/format/input/id-digits";
import type { Database, User } from "./records";

/** Nine digits in three groups, the way the sign-in form writes them. */
function unusedUserId(db: Database): string {
  const id = formatIdDigitGroups(String(randomInt(100_000_000, 1_000_000_000)));
  return db.users.has(id) ? unusedUserId(db) : id;
}

export function addUser(db: Database, passwordHash: string, id = unusedUserId(db)): User {
  const user: User = {
    id,
    passwordHash,
    displayName: null,
    handle: null,
    bio: null,
    status: null,
    avatar: null,
    avatarRev: 0,
    clientVersion: null,
    lastSeenMs: null,
    contacts: new Set(),
    requestsFrom: new Set(),
    muted: new Set(),
    blocked: new Set(),
    prefs: {},
  };
  db.users.set(id, user);
  return user;
}

/** The handle in its stored form, or null when the text cannot be one. */
export function parseHandle(text: string): string | null {
  const handle = `@${text.toLowerCase().replace(/^@/, "")}`;
  return /^@[a-z0-9_]{3,16}$/.test(handle) ? handle : null;
}

/** Users and boards share one namespace of handles. */
export function handleHolder(db: Database, handle: string) {
  return [...db.users.values(), ...db.rooms.values()].find((holder) => holder.handle === handle);
}

/** Finds a user by id, with or without its hyphens, or by handle. */
export function findUser(db: Database, idOrHandle: string): User | undefined {
  const byId = db.users.get(formatIdDigitGroups(idOrHandle));
  const handle = parseHandle(idOrHandle);
  return byId ?? (handle ? db.users.get(handleHolder(db, handle)?.id ?? "") : undefined);
}

export function linkContacts(first: User, second: User): void {
  first.contacts.add(second.id);
  second.contacts.add(first.id);
  first.requestsFrom.delete(second.id);
  second.requestsFrom.delete(first.id);
}

export function blockReason(sender: User, recipient: User): string | null {
  if (recipient.blocked.has(sender.id)) return "blocked_by_recipient";
  return sender.blocked.has(recipient.id) ? "blocked_by_sender" : null;
}

/** Why the sender may not write to, send a file to or call the recipient; null when nothing forbids it. */
export function reachRefusal(sender: User, recipient: User): string | null {
  return blockReason(sender, recipient) ?? (sender.contacts.has(recipient.id) ? null : "not_authorized");
}
