/*
 * Reads rosters of mixed shape into typed lists and lays them over the state. `normalizeRoster`
 * does the reading and needs the earlier pending requests; `applyRoster` then replaces the lists
 * and passes what was told of each contact on to the profiles. Presence and unread counts change
 * single contacts in place. Those functions that take the state return a new one or, where nothing
 * changed, may return the same object.
 */
import { asNameOrNull } from "../../../core/bounded-text";
import type { AppState } from "../../../core/model/app-state";
import type { FriendEntry, TopPeer, UserProfile } from "../../../core/model/directory";
import type { GatewayMessage } from "../../../core/model/frames/gateway-message";
import type { RosterSync } from "../../../core/model/sync-status";
import { asFlag, asList, asNumber, asRecord, asText, asTextList, isRecord } from "../../../core/readers";
import { sameInputs } from "../../../core/same-inputs";
import { readAvatarFields, upsertProfiles } from "./profiles";

export type RosterLists = Pick<AppState, "friends" | "pendingIn" | "pendingOut" | "topPeers">;

export function bareFriend(id: string, online: boolean): FriendEntry {
  return { id, online, unread: 0, last_seen_at: null };
}

/**
 * An entry is either a bare id or a record. The `online` list of the frame counts for both, so a
 * record without its own flag can still be online.
 */
function readFriend(value: unknown, onlineIds: ReadonlySet<string>): FriendEntry {
  if (!isRecord(value)) return bareFriend(asText(value), onlineIds.has(asText(value)));
  const id = asText(value.id);
  const { avatar_rev, avatar_mime } = readAvatarFields(value);
  // A missing revision is read as 0. It is therefore added only if the server named it, or merging
  // this entry into the profile would reset a known revision.
  return {
    id,
    online: asFlag(value.online) || onlineIds.has(id),
    unread: asNumber(value.unread) ?? 0,
    last_seen_at: typeof value.last_seen_at === "string" ? value.last_seen_at : asNumber(value.last_seen_at),
    display_name: asNameOrNull(value.display_name),
    handle: asNameOrNull(value.handle),
    avatar_mime,
    ...(value.avatar_rev !== undefined && { avatar_rev }),
  };
}

function readTopPeer(value: unknown): TopPeer {
  const { id, last_ts, msg_count } = asRecord(value);
  return { id: asText(id), last_ts: asNumber(last_ts), msg_count: asNumber(msg_count) ?? 0 };
}

/**
 * Entries without an id are dropped. Where a request list is missing, the known one is reduced by
 * the contacts: with "c" and "d" pending and "d" now a contact, "c" remains. An empty list, by
 * contrast, empties it.
 */
export function normalizeRoster(frame: GatewayMessage, { pendingIn, pendingOut }: AppState): RosterLists {
  const onlineIds = new Set(asTextList(frame.online));
  const friends = asList(frame.friends)
    .map((value) => readFriend(value, onlineIds))
    .filter((friend) => friend.id);
  // Without a list of requests, only those of contacts are known to be settled.
  const readRequests = (list: unknown, known: string[]) =>
    Array.isArray(list) ? asTextList(list) : known.filter((peer) => friends.every(({ id }) => id !== peer));
  return {
    friends,
    pendingIn: readRequests(frame.pending_in, pendingIn),
    pendingOut: readRequests(frame.pending_out, pendingOut),
    topPeers: asList(frame.top_peers)
      .map(readTopPeer)
      .filter((peer) => peer.id),
  };
}

/** Notes that the server has just told the contacts or one of their lists. */
export function stampRosterSync(state: AppState, changes?: Partial<RosterSync>): AppState {
  // `changes` is spread last, so a caller can add to or override the values set here.
  return {
    ...state,
    rosterSync: { ...state.rosterSync, loaded: true, source: "server", lastServerAt: Date.now(), ...changes },
  };
}

/** A contact that came as a bare id tells nothing about its profile. */
function toldProfiles(friends: FriendEntry[]): UserProfile[] {
  // Presence, count and last visit belong to the contact, not the profile, so they are taken out
  // first. A bare id then has no fields left and yields no record, which keeps its profile from
  // being marked as loaded.
  return friends.flatMap(({ id, online: _online, unread: _unread, last_seen_at: _seen, ...fields }) =>
    Object.keys(fields).length ? { id, ...fields } : [],
  );
}

export function applyRoster(state: AppState, lists: RosterLists): AppState {
  // The lists are put in place before the profiles are merged, and the final stamp also ends a
  // pending reconciliation, since the roster has just been told in full.
  return stampRosterSync(upsertProfiles({ ...state, ...lists }, toldProfiles(lists.friends)), {
    reconcilePending: false,
  });
}

/**
 * Only the step from online to offline sets the time of the last visit. A repeated "offline" keeps
 * the earlier time, and coming online leaves it unchanged.
 */
export function applyPresence(state: AppState, id: string, online: boolean): AppState {
  // The frame carries no time, and the one of an earlier roster is that of an earlier visit.
  const withPresence = (friend: FriendEntry): FriendEntry =>
    friend.online && !online ? { ...friend, online, last_seen_at: Date.now() } : { ...friend, online };
  // `lastPresenceAt` moves even if the id belongs to no contact, as it records when presence was
  // last heard of.
  return {
    ...state,
    friends: state.friends.map((friend) => (friend.id === id ? withPresence(friend) : friend)),
    rosterSync: { ...state.rosterSync, lastPresenceAt: Date.now() },
  };
}

export function applyUnreadCounts(state: AppState, countOf: (friend: FriendEntry) => number): AppState {
  const friends = state.friends.map((friend) => {
    const unread = countOf(friend);
    // An unchanged contact stays the same object, which lets the comparison below detect that
    // nothing changed. If one count of three differs, one entry is copied and two are reused.
    return unread === friend.unread ? friend : { ...friend, unread };
  });
  // The server's counts often only confirm what is shown.
  return sameInputs(friends, state.friends) ? state : { ...state, friends };
}
