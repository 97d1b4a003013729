import { deviceStorage } from "../../core/platform/storage";

/** Every user's copy of the recent history has a key that begins like this. */
export const HISTORY_SNAPSHOT_PREFIX = "tolvira_chat_history_v2:";

/**
 * Stores what exists nowhere else. On a full device the copies of the history give way to it, since they can be fetched
 * again. Answers false when even that was not enough.
 */
export function storeIrreplaceable(key: string, value: string): boolean {
  if (deviceStorage.set(key, value)) return true;
  for (const other of deviceStorage.keys()) if (other.startsWith(HISTORY_SNAPSHOT_PREFIX)) deviceStorage.remove(other);
  return deviceStorage.set(key, value);
}
