import { countRoomUnread } from "../../../chat/room-unread";
import { collapseWhitespace } from "../../../core/format/message-preview";
import { foldForSearch } from "../../../core/format/search-fold";
import { roomKey } from "../../../core/model/chat-target";
import type { ContextMenuTarget } from "../../../core/model/dialogs/context-menu";
import type { BoardRecord } from "../../../core/model/directory";
import { collectAttentionPeers } from "./attention";
import { buildSearchText, type ContactIndex } from "./contact-index";
import type { SidebarState } from "./sidebar-state";

export function normalizeSidebarQuery(typed: string): string {
  return foldForSearch(collapseWhitespace(typed));
}

/** What one drawing pass needs to know of the state. Nothing in it walks the contacts. */
export function buildSidebarModel(state: SidebarState, contacts: ContactIndex, menuTarget: ContextMenuTarget | null) {
  const sidebarQuery = normalizeSidebarQuery(state.sidebarQuery);
  const hasSidebarQuery = sidebarQuery !== "";
  const pinnedSet = new Set(state.pinned);
  const archivedSet = new Set(state.archived);
  const mutedSet = new Set(state.muted);
  const attnSet = collectAttentionPeers(state);
  const roomUnread = new Map<string, number>();

  const matchesQuery = (text: string) => foldForSearch(text).includes(sidebarQuery);

  /** A pin takes a room out of the archive, and so does a search. */
  function isArchived({ id }: BoardRecord): boolean {
    return !hasSidebarQuery && archivedSet.has(roomKey(id)) && !pinnedSet.has(roomKey(id));
  }

  function computeRoomUnread(chatKey: string): number {
    const count = roomUnread.get(chatKey) ?? countRoomUnread(chatKey, state);
    roomUnread.set(chatKey, count);
    return count;
  }

  const groupArchiveCount = state.groups.filter(isArchived).length;
  const boardArchiveCount = state.boards.filter(isArchived).length;

  return {
    state,
    contacts,
    /** What the open context menu acts on. */
    menuTarget,
    mobileTab: state.mobileSidebarTab,
    /** The filter as it is compared; empty when there is none. */
    sidebarQuery,
    hasSidebarQuery,
    pinnedSet,
    attnSet,
    /** Those who need attention without being contacts. */
    unknownAttnPeers: [...attnSet].filter((id) => !contacts.byId.has(id)).sort(),
    groupArchiveCount,
    boardArchiveCount,
    groupArchiveOpen: state.sidebarArchiveOpen && groupArchiveCount > 0,
    boardArchiveOpen: state.sidebarArchiveOpen && boardArchiveCount > 0,
    isArchived,
    isMuted: (id: string) => mutedSet.has(id),
    computeRoomUnread,
    matchesQuery,
    matchesRoom: ({ name, handle, id }: BoardRecord) => matchesQuery(buildSearchText(name, handle, id)),
    lastTsForKey: (chatKey: string) => state.conversations[chatKey]?.at(-1)?.ts ?? 0,
  };
}

export type SidebarModel = ReturnType<typeof buildSidebarModel>;
