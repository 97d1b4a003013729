/*
 * Plans the groups tab and the boards tab. Both go through `collectRooms`, which keeps the rooms
 * that match the query, gives each the time of its last message and splits them into pinned, main
 * and archived. The planners differ in how they sort, in whether pinned rooms belong to the rows
 * or to the head, and in where an open archive is placed.
 */
import { compareNames } from "../../../core/format/collation";
import { type RoomKind, roomKey } from "../../../core/model/chat-target";
import { getRooms } from "../../../core/model/state/account/rooms";
import { mentionForKey } from "../model/mentions";
import type { SidebarModel } from "../model/sidebar-model";
import { type ListItem, type ListPlan, NOTHING_FOUND, type NoteItem, type RoomItem, section } from "./list-plan";

interface SidebarRowEntry extends RoomItem {
  sortTs: number;
}

type CompareRows = (a: SidebarRowEntry, b: SidebarRowEntry) => number;

const newestFirst: CompareRows = (a, b) => b.sortTs - a.sortTs;

/** Decides between groups whose last messages are equally old, which mostly means that they have none. */
function dialogPriority({ state, computeRoomUnread }: SidebarModel, { id }: RoomItem): number {
  const key = roomKey(id);
  // The weights add up: a mention alone (4) beats a draft alone (3), but a draft with unread
  // messages (3 + 2 = 5) beats a mention alone. A draft of mere whitespace counts for nothing.
  return (mentionForKey(state, key) ? 4 : 0) + (state.drafts[key]?.trim() ? 3 : 0) + (computeRoomUnread(key) ? 2 : 0);
}

function collectRooms(model: SidebarModel, kind: RoomKind, compare: CompareRows) {
  const byKey = new Map<string, SidebarRowEntry>();
  const rooms = getRooms(model.state, kind);
  for (const room of rooms.filter(model.matchesRoom)) {
    const { id, name } = room;
    const key = roomKey(id);
    byKey.set(key, { kind, id, label: name || id, archived: model.isArchived(room), sortTs: model.lastTsForKey(key) });
  }
  // The sort covers main and archived rooms together; both filters below keep its order.
  const unpinned = [...byKey.values()].filter(({ id }) => !model.pinnedSet.has(roomKey(id))).sort(compare);
  // Walking the pins rather than the rooms keeps the order of the pins. Keys of direct chats, of
  // the other kind of room or of rooms that the query filtered out find nothing in `byKey` and
  // drop out.
  return {
    pinned: [...model.pinnedSet].flatMap((key) => byKey.get(key) ?? []),
    main: unpinned.filter(({ archived }) => !archived),
    archived: unpinned.filter(({ archived }) => archived),
  };
}

function buildSidebarArchiveHint(): NoteItem {
  const text = "Чтобы вернуть из архива: ПКМ/долгое нажатие по строке → «Убрать из архива».";
  return { kind: "note", className: "sidebar-archive-hint", text };
}

function archiveBlock(rooms: readonly RoomItem[]): ListItem[] {
  const text = `Архив (${rooms.length})`;
  return [{ kind: "note", className: "pane-section pane-section-archive", text }, buildSidebarArchiveHint(), ...rooms];
}

/** An open archive mixes headings into the rows, so such a list is drawn in full. */
function drawnInFull(items: ListItem[]): ListPlan {
  return { head: items, rows: [] };
}

export function planGroupsList(model: SidebarModel): ListPlan {
  const { hasSidebarQuery, groupArchiveOpen } = model;
  // Each comparison decides only when the one before it gives 0. The priority is worked out anew
  // for every tied pair, which stays cheap for unread counts because the model remembers them per
  // key.
  const compareSidebarRows: CompareRows = (a, b) =>
    newestFirst(a, b) || dialogPriority(model, b) - dialogPriority(model, a) || compareNames(a.label, b.label);
  const { pinned, main, archived } = collectRooms(model, "group", compareSidebarRows);
  // Pinned groups lead the rows and can be windowed with them, whereas pinned boards go into the
  // head.
  const rows = [...pinned, ...main];
  const head = rows.length > 0 ? [section(hasSidebarQuery ? "Результаты" : "Группы")] : [];
  if (groupArchiveOpen) return drawnInFull([...archiveBlock(archived), ...head, ...rows]);
  return { head, rows, emptyText: hasSidebarQuery ? NOTHING_FOUND : "(пока нет групп)" };
}

export function planBoardsList(model: SidebarModel): ListPlan {
  const { hasSidebarQuery, boardArchiveOpen } = model;
  const { pinned: pinnedBoardRows, main, archived } = collectRooms(model, "board", newestFirst);
  // The heading stays even with no boards below it; a plain note doesn't count as a chat, so
  // `emptyText` still applies.
  const head = [...pinnedBoardRows, section(hasSidebarQuery ? "Результаты" : "Каналы")];
  if (boardArchiveOpen) return drawnInFull([...head, ...archiveBlock(archived), ...main]);
  return { head, rows: main, emptyText: hasSidebarQuery ? NOTHING_FOUND : "(пока нет каналов)" };
}
