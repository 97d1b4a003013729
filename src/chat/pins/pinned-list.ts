/*
 * Builds the menu that lists a chat's pins under a button. Each pin becomes an item whose id
 * carries the message id, with a label and sender taken from the loaded message, or just its
 * number when it is not loaded. The state is only read; what a choice does is decided by whoever
 * handles the item ids.
 */
import { ellipsize } from "../../core/format/ellipsize";
import { formatDisplayLabel } from "../../core/format/labels";
import { captionOf, collapseWhitespace } from "../../core/format/message-preview";
import { formatTimeHm } from "../../core/format/time/time-of-day";
import type { AppState } from "../../core/model/app-state";
import type { ContextMenuItem, ContextMenuPayload } from "../../core/model/dialogs/context-menu";
import { UNNAMED_FILE } from "../../core/model/files";
import { fileOf } from "../../core/model/message";

const MAX_LABEL_LENGTH = 90;
const MENU_GAP_PX = 6;

/**
 * Added only when there are two or more pins; a single one gets neither the separator nor this
 * item.
 */
const UNPIN_ALL: readonly ContextMenuItem[] = [
  { id: "sep-unpin-all", label: "", separator: true },
  { id: "pinned_unpin_all", label: "Открепить все", icon: "🗑\uFE0F", danger: true },
];

function senderOf({ selfId, profiles }: AppState, from: string): string {
  // The profile of a sender may be missing, so the id is passed along as the last resort.
  return from === selfId ? "Вы" : formatDisplayLabel(profiles[from]?.display_name, profiles[from]?.handle, from);
}

function describePinnedListItem(state: AppState, key: string, msgId: number) {
  const numbered = `Сообщение #${msgId}`;
  const message = state.conversations[key]?.find(({ id }) => id === msgId);
  // The pin stays in the list and can still be chosen, since a jump can load older history.
  if (!message) return { label: numbered, subLabel: "Не загружено" };
  const { from, ts } = message;
  const file = fileOf(message);
  // A caption wins over the file name, and the number is left for a message with neither.
  // Whitespace is collapsed first, so a blank caption counts as none.
  const label = collapseWhitespace(captionOf(message)) || (file ? `Файл: ${file.name || UNNAMED_FILE}` : numbered);
  return {
    label: ellipsize(label, MAX_LABEL_LENGTH),
    subLabel: senderOf(state, from),
    meta: formatTimeHm(ts),
  };
}

/** The chat's pins as a menu under `button`; null without pins. */
export function buildPinnedListMenu(state: AppState, key: string, button: Element): ContextMenuPayload | null {
  const ids = state.pinnedMessages[key] ?? [];
  if (ids.length === 0) return null;
  const { left, width, bottom } = button.getBoundingClientRect();
  const items = ids.map(
    (id): ContextMenuItem => ({ id: `pinned_jump:${id}`, icon: "📌", ...describePinnedListItem(state, key, id) }),
  );
  // The menu hangs from the middle of the button: with left 100, width 40 and bottom 50 it is
  // placed at 120, 56.
  return {
    x: Math.round(left + width / 2),
    y: Math.round(bottom + MENU_GAP_PX),
    title: ids.length > 1 ? `Закреплённые (${ids.length})` : "Закреплённое",
    target: { kind: "pinned_messages", id: key },
    items: ids.length > 1 ? [...items, ...UNPIN_ALL] : items,
  };
}
