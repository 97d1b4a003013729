import type { ByChat } from "../../core/model/chat-target";
import { asList, asRecord } from "../../core/readers";

const MAX_KEY_LENGTH = 96;

/** A trimmed conversation key or id of a sane length; otherwise the empty text. */
export function readStoredKey(value: unknown): string {
  const key = typeof value === "string" ? value.trim() : "";
  return key.length <= MAX_KEY_LENGTH ? key : "";
}

export function isConversationKey(key: string): boolean {
  return key.startsWith("dm:") || key.startsWith("room:");
}

/** The valid keys of a list, each once. */
export function readKeyList(value: unknown): string[] {
  return [...new Set(asList(value).map(readStoredKey).filter(Boolean))];
}

/** The first `limit` entries that have a valid key and a value that `read` accepts. */
export function readChatMap<Value>(
  value: unknown,
  read: (entry: unknown, key: string) => Value | null,
  limit = Number.POSITIVE_INFINITY,
): ByChat<Value> {
  const entries = new Map<string, Value>();
  for (const [storedKey, storedValue] of Object.entries(asRecord(value))) {
    if (entries.size >= limit) break;
    const key = readStoredKey(storedKey);
    const entry = key ? read(storedValue, key) : null;
    if (entry !== null) entries.set(key, entry);
  }
  return Object.fromEntries(entries);
}
