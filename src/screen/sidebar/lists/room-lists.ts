import { compareNames } from "../../../core/format/collation";
import { type RoomKind, roomKey } from "../../../core/model/chat-target";
import { mentionForKey } from "../model/mentions";
import type { SidebarModel } from "../model/sidebar-model";
import { type ListItem, type ListPlan, NOTHING_FOUND, type RoomItem, section } from "./list-plan";

const ARCHIVE_HINT = "Чтобы вернуть из архива: ПКМ/долгое нажатие по строке → «Убрать из архива».";

interface SidebarRowEntry extends RoomItem {
  sortTs: number;
}

type CompareRows = (a: SidebarRowEntry, b: SidebarRowEntry) => number;

const newestFirst: CompareRows = (a, b) => b.sortTs - a.sortTs;

/** Decides between groups whose last messages are equally old, which mostly means that they have none. */
function dialogPriority({ state, computeRoomUnread }: SidebarModel, { id }: RoomItem): number {
  const key = roomKey(id);
  return (mentionForKey(state, key) ? 4 : 0) + (state.drafts[key]?.trim() ? 3 : 0) + (computeRoomUnread(key) ? 2 : 0);
}

function collectRooms(model: SidebarModel, kind: RoomKind, compare: CompareRows) {
  const byKey = new Map<string, SidebarRowEntry>();
  for (const room of model.roomsOf(kind).filter(model.matchesRoom)) {
    const { id, name } = room;
    const key = roomKey(id);
    byKey.set(key, { kind, id, label: name || id, archived: model.isArchived(room), sortTs: model.lastTsForKey(key) });
  }
  const unpinned = [...byKey.values()].filter(({ id }) => !model.pinnedSet.has(roomKey(id))).sort(compare);
  return {
    pinned: [...model.pinnedSet].flatMap((key) => byKey.get(key) ?? []),
    main: unpinned.filter(({ archived }) => !archived),
    archive: archiveBlock(
      model,
      unpinned.filter(({ archived }) => archived),
    ),
  };
}

function archiveBlock({ state }: SidebarModel, rooms: readonly RoomItem[]): ListItem[] {
  if (!state.sidebarArchiveOpen || rooms.length === 0) return [];
  return [
    { kind: "note", className: "pane-section pane-section-archive", text: `Архив (${rooms.length})` },
    { kind: "note", className: "sidebar-archive-hint", text: ARCHIVE_HINT },
    ...rooms,
  ];
}

/** An open archive mixes headings into the rows, so such a list is drawn in full. */
function planRooms(head: ListItem[], rows: RoomItem[], archiveOpen: boolean, emptyText: string): ListPlan {
  return archiveOpen ? { head: [...head, ...rows], rows: [] } : { head, rows, emptyText };
}

export function planGroupsList(model: SidebarModel): ListPlan {
  const compareSidebarRows: CompareRows = (a, b) =>
    newestFirst(a, b) || dialogPriority(model, b) - dialogPriority(model, a) || compareNames(a.label, b.label);
  const { pinned, main, archive } = collectRooms(model, "group", compareSidebarRows);
  const rows = [...pinned, ...main];
  const heading = rows.length > 0 ? [section(model.query ? "Результаты" : "Группы")] : [];
  return planRooms(
    [...archive, ...heading],
    rows,
    archive.length > 0,
    model.query ? NOTHING_FOUND : "(пока нет групп)",
  );
}

export function planBoardsList(model: SidebarModel): ListPlan {
  const { pinned, main, archive } = collectRooms(model, "board", newestFirst);
  const head = [...pinned, section(model.query ? "Результаты" : "Каналы"), ...archive];
  return planRooms(head, main, archive.length > 0, model.query ? NOTHING_FOUND : "(пока нет каналов)");
}
