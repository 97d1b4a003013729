/*
 * Turns the account's state into the chats that can be forwarded to, each with a title and a
 * second line. Contacts, groups and boards become candidates that carry their own sorting data;
 * one function orders the whole list, another picks the latest active ones. Both build a fresh
 * list on each call, so sorting in place leaves the state alone. People found in the directory are
 * described separately and have no sorting data.
 */
import { formatDisplayLabel, formatHandle } from "../../../core/format/labels";
import { uniqueBy } from "../../../core/lists";
import type { AppState } from "../../../core/model/app-state";
import { type ChatTarget, conversationKey } from "../../../core/model/chat-target";
import type { UserSearchResult } from "../../../core/model/directory";
import { getRooms } from "../../../core/model/state/account/rooms";

const RECENT_TARGETS_MAX = 10;

export interface ForwardTarget extends ChatTarget {
  title: string;
  /** The second line; empty when it would only repeat the title. */
  sub: string;
}

interface ForwardCandidate extends ForwardTarget {
  /** Seconds since the epoch of the last activity; 0 for none. */
  sortTs: number;
  /** Unpinned chats share the place behind the last pinned one. */
  pinnedIdx: number;
  archived: boolean;
}

/**
 * The handle is tried before the id, and whatever equals the title is passed over. A chat without
 * a name has its id as title, so only a handle can still fill the line.
 */
function secondLine(title: string, handle: string | null | undefined, id: string): string {
  return [formatHandle(handle), id].find((line) => line && line !== title) ?? "";
}

/** Every contact, group and board, in that order. */
function listCandidates(state: AppState): ForwardCandidate[] {
  const { friends, profiles, conversations, topPeers, pinned, archived } = state;

  function toCandidate(target: ChatTarget, name: string | undefined, handle: string | null | undefined) {
    const key = conversationKey(target);
    const title = name || target.id;
    // Peers are matched by bare id, so they count for private chats only; a room with an equal id
    // takes nothing from them.
    const peerTimes = topPeers.filter(({ id }) => target.kind === "dm" && id === target.id);
    // The latest time wins: a last entry at 100 and a peer time of 250 give 250. With three pinned
    // chats, those hold places 0 to 2 and the rest share 3.
    return {
      ...target,
      title,
      sub: secondLine(title, handle, target.id),
      sortTs: Math.max(0, conversations[key]?.at(-1)?.ts ?? 0, ...peerTimes.map((peer) => peer.last_ts ?? 0)),
      pinnedIdx: pinned.includes(key) ? pinned.indexOf(key) : pinned.length,
      archived: archived.includes(key),
    };
  }

  // The profile's name goes before the one in the contact entry. Trimming makes a blank name
  // empty, so it falls through to the next.
  const contacts = friends.map(({ id, display_name, handle }) =>
    toCandidate({ kind: "dm", id }, profiles[id]?.display_name?.trim() || display_name?.trim(), handle),
  );
  const rooms = (["group", "board"] as const).flatMap((kind) =>
    getRooms(state, kind).map(({ id, name, handle }) => toCandidate({ kind, id }, name?.trim(), handle)),
  );
  return uniqueBy([...contacts, ...rooms], conversationKey);
}

/**
 * Each difference counts only when those before it are 0. A pinned chat thus stays ahead even when
 * archived, and the id settles equal titles.
 */
function compareCandidates(a: ForwardCandidate, b: ForwardCandidate): number {
  const [titleA, titleB] = [a.title.toLowerCase(), b.title.toLowerCase()];
  return (
    a.pinnedIdx - b.pinnedIdx ||
    Number(a.archived) - Number(b.archived) ||
    b.sortTs - a.sortTs ||
    Number(titleA > titleB) - Number(titleA < titleB) ||
    a.id.localeCompare(b.id)
  );
}

export function getForwardTargets(state: AppState): ForwardTarget[] {
  return listCandidates(state).sort(compareCandidates);
}

/** The chats with the latest activity, latest first. */
export function getRecentForwardTargets(state: AppState): ForwardTarget[] {
  // Pins and the archive have no say here: an archived chat with recent activity is included.
  // Without any activity the result is empty.
  return listCandidates(state)
    .filter(({ sortTs }) => sortTs > 0)
    .sort((a, b) => b.sortTs - a.sortTs)
    .slice(0, RECENT_TARGETS_MAX);
}

/** A room found in the directory is either listed already or closed to the user. */
export function isPerson({ id, group, board }: UserSearchResult): boolean {
  // The id alone can mark a room: `GRP-5` is turned down even when neither flag is set.
  return !group && !board && !/^(grp|b)-/i.test(id);
}

export function describeFoundPerson({ profiles }: AppState, { id, friend }: UserSearchResult): ForwardTarget {
  const profile = profiles[id];
  const title = formatDisplayLabel(profile?.display_name, profile?.handle, id);
  const sub = secondLine(title, profile?.handle, id);
  // The id steps in when the second line is empty, so a stranger titled `u7` with the id `u7` gets
  // `не в контактах · u7`.
  return { kind: "dm", id, title, sub: friend ? sub : `не в контактах · ${sub || id}` };
}
