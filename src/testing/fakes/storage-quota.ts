/*
 * Replaces `localStorage` with a map that throws `QuotaExceededError` when a write would pass the
 * limit. Keys take no room.
 */
import { vi } from "vitest";

/** Puts in place a device storage whose values may hold `maxLength` characters together. */
export function limitDeviceStorage(maxLength: number): void {
  const values = new Map<string, string>();
  // The key's own old value is left out because a write replaces it: with a limit of 10 and values
  // of 6 and 3 characters, the first may grow to 7.
  const usedBesides = (key: string) =>
    [...values].reduce((sum, [other, value]) => sum + (other === key ? 0 : value.length), 0);
  vi.stubGlobal("localStorage", {
    get length() {
      return values.size;
    },
    key: (index) => [...values.keys()][index] ?? null,
    getItem: (key) => values.get(key) ?? null,
    setItem(key, value) {
      if (usedBesides(key) + value.length > maxLength) throw new DOMException("Full", "QuotaExceededError");
      values.set(key, value);
    },
    removeItem: (key) => void values.delete(key),
    clear: () => values.clear(),
  } satisfies Storage);
}
