/*
 * Stands in for the `caches` global with one map from address to body and headers, shared by
 * whatever cache name is opened. The map itself is returned, so a test can inspect or fill it
 * directly.
 */
import { vi } from "vitest";

/** Gives the page a response cache that refuses to hold more than `quotaBytes`. */
export function stubResponseCache(quotaBytes = Number.POSITIVE_INFINITY) {
  const entries = new Map<string, { blob: Blob; headers: Headers }>();
  const cache = {
    async put(url: string, response: Response) {
      const blob = await response.blob();
      const usedBytes = [...entries.values()].reduce((total, entry) => total + entry.blob.size, 0);
      // An old entry under the same address still counts: with a quota of 100, replacing 60 bytes
      // by 50 is refused.
      if (usedBytes + blob.size > quotaBytes) throw new DOMException("No room", "QuotaExceededError");
      entries.set(url, { blob, headers: response.headers });
    },
    async match(url: string) {
      const entry = entries.get(url);
      // Each match builds a new response, since a body can be read only once.
      return entry && new Response(entry.blob, { headers: entry.headers });
    },
    delete: async (request: string | { url: string }) =>
      entries.delete(typeof request === "string" ? request : request.url),
    keys: async () => [...entries.keys()].map((url) => ({ url })),
  };
  vi.stubGlobal("caches", { open: async () => cache });
  return entries;
}
