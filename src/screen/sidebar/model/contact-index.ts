import { compareNames } from "../../../core/format/collation";
import { formatHandle } from "../../../core/format/labels";
import { foldForSearch } from "../../../core/format/search-fold";
import type { AppState } from "../../../core/model/app-state";
import type { FriendEntry } from "../../../core/model/directory";
import { lastSeenMs } from "./presence-line";

type Roster = Pick<AppState, "friends" | "profiles">;

/** What is needed to order and to find a friend. Unread counts are left out: they change with every message. */
export interface Contact {
  kind: "contact";
  id: string;
  /** Its place in the state's `friends`. */
  position: number;
  name: string;
  /** Folded, as the query is. */
  searchText: string;
  online: boolean;
  seenMs: number;
}

export interface ContactIndex {
  /** Online first, then the most recently seen, then by name. */
  ordered: readonly Contact[];
  byId: ReadonlyMap<string, Contact>;
}

/** Unlike a sender's label in the chat, this never falls back to the handle. */
export function contactDisplayName(profiles: Roster["profiles"], friend: Pick<FriendEntry, "id" | "display_name">) {
  return profiles[friend.id]?.display_name?.trim() || friend.display_name?.trim() || friend.id;
}

export function buildSearchText(name: string | null, handle: string | null | undefined, id: string): string {
  return [name?.trim(), formatHandle(handle), id].filter(Boolean).join(" ");
}

/** `sidebarQuery` is folded; an empty one matches everybody. */
export function matchesFriend({ searchText }: Contact, sidebarQuery: string): boolean {
  return searchText.includes(sidebarQuery);
}

function compareContacts(a: Contact, b: Contact): number {
  return Number(b.online) - Number(a.online) || b.seenMs - a.seenMs || compareNames(a.name, b.name);
}

function buildContactIndex({ friends, profiles }: Roster): ContactIndex {
  const contacts = friends.map((friend, position): Contact => {
    const { id, online } = friend;
    const name = contactDisplayName(profiles, friend);
    const searchText = foldForSearch(buildSearchText(name, profiles[id]?.handle, id));
    return { kind: "contact", id, position, name, searchText, online, seenMs: lastSeenMs(friend) };
  });
  return { ordered: contacts.sort(compareContacts), byId: new Map(contacts.map((contact) => [contact.id, contact])) };
}

function ranksAlike(a: FriendEntry, b: FriendEntry | undefined): boolean {
  if (a === b) return true;
  return (
    a.id === b?.id && a.online === b.online && a.last_seen_at === b.last_seen_at && a.display_name === b.display_name
  );
}

function indexesAlike(a: Roster, b: Roster): boolean {
  if (a.profiles !== b.profiles || a.friends.length !== b.friends.length) return false;
  return a.friends === b.friends || a.friends.every((friend, position) => ranksAlike(friend, b.friends[position]));
}

/** Every incoming message replaces `friends`; the index is built again only when a name or a presence changed. */
export function createContactIndexer(): (roster: Roster) => ContactIndex {
  let last: (Roster & { index: ContactIndex }) | undefined;
  return ({ friends, profiles }) => {
    const roster = { friends, profiles };
    last = { ...roster, index: last && indexesAlike(roster, last) ? last.index : buildContactIndex(roster) };
    return last.index;
  };
}
