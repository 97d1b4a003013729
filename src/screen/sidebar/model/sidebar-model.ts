import { countRoomUnread } from "../../../chat/room-unread";
import { collapseWhitespace } from "../../../core/format/message-preview";
import type { AppState } from "../../../core/model/app-state";
import { type RoomKind, roomKey } from "../../../core/model/chat-target";
import type { BoardRecord } from "../../../core/model/directory";
import { collectAttentionPeers } from "./attention";
import { buildSearchText, type ContactIndex } from "./contact-index";

export function normalizeSidebarQuery(typed: string): string {
  return collapseWhitespace(typed).toLowerCase();
}

/** What one drawing pass needs to know of the state. Nothing in it walks the contacts. */
export function buildSidebarModel(state: AppState, contacts: ContactIndex) {
  const query = normalizeSidebarQuery(state.sidebarQuery);
  const pinnedSet = new Set(state.pinned);
  const archivedSet = new Set(state.archived);
  const mutedSet = new Set(state.muted);
  const roomUnread = new Map<string, number>();

  const roomsOf = (kind: RoomKind): readonly BoardRecord[] => (kind === "group" ? state.groups : state.boards);

  /** A pin takes a room out of the archive, and so does a search. */
  function isArchived({ id }: BoardRecord): boolean {
    return !query && archivedSet.has(roomKey(id)) && !pinnedSet.has(roomKey(id));
  }

  function computeRoomUnread(chatKey: string): number {
    const count = roomUnread.get(chatKey) ?? countRoomUnread(chatKey, state);
    roomUnread.set(chatKey, count);
    return count;
  }

  return {
    state,
    contacts,
    /** The filter in lower case; empty when there is none. */
    query,
    pinnedSet,
    isMuted: (id: string) => mutedSet.has(id),
    attention: collectAttentionPeers(state),
    roomsOf,
    isArchived,
    computeRoomUnread,
    archiveCount: (kind: RoomKind) => roomsOf(kind).filter(isArchived).length,
    matchesRoom: ({ name, handle, id }: BoardRecord) => !query || buildSearchText(name, handle, id).includes(query),
    lastTsForKey: (chatKey: string) => state.conversations[chatKey]?.at(-1)?.ts ?? 0,
  };
}

export type SidebarModel = ReturnType<typeof buildSidebarModel>;
