/*
 * Reads, toggles and stores two lists of chat keys, pinned and archived, which share their logic
 * and differ in limit and storage key. A newly listed key goes to the front, so the cut at the
 * limit drops keys from the older end.
 */
import { readKeyList } from "./stored-keys";
import { createFieldStore } from "./user-store";

const MAX_PINNED_CHATS = 200;
const MAX_ARCHIVED_CHATS = 500;

export function normalizePins(value: unknown): string[] {
  return readKeyList(value).slice(0, MAX_PINNED_CHATS);
}

export function normalizeArchivedList(value: unknown): string[] {
  return readKeyList(value).slice(0, MAX_ARCHIVED_CHATS);
}

/** Removes a listed chat, or puts it first. */
function toggleChat(keys: string[], key: string): string[] {
  // An empty key changes nothing and gives back the same array.
  if (!key) return keys;
  return keys.includes(key) ? keys.filter((listed) => listed !== key) : [key, ...keys];
}

export { toggleChat as toggleArchivedChat, toggleChat as togglePinnedChat };

export const {
  load: loadPinsForUser,
  save: savePinsForUser,
  share: sharePins,
} = createFieldStore({
  keyPrefix: "tolvira_pins_v1",
  version: 1,
  field: "pins",
  normalize: normalizePins,
});

export const {
  load: loadArchivedForUser,
  save: saveArchivedForUser,
  share: shareArchived,
} = createFieldStore({
  keyPrefix: "tolvira_archived_v1",
  version: 1,
  field: "archived",
  normalize: normalizeArchivedList,
});
