// The bytes of cached files: one response per file, under an address that is never fetched.

import { encodeAddressPart } from "../../core/platform/network/urls";

const FILE_BLOB_CACHE_NAME = "tolvira_file_blob_cache_v1";
const FALLBACK_ORIGIN = "http://127.0.0.1";

/** The cache id of a file's thumbnail or poster, an entry of its own beside the file's. */
export function thumbCacheId(fileId: string): string {
  return `thumb:${fileId}`;
}

export function isThumbCacheId(cacheId: string): boolean {
  return cacheId.startsWith(thumbCacheId(""));
}

function userPath(userId: string): string {
  return `/__tolvira_cache__/files/${encodeAddressPart(userId)}/`;
}

function fileBlobCacheUrl(userId: string, cacheId: string): string {
  // The response cache takes only HTTP addresses, and a page opened from a file has none.
  const origin = /^https?:/.test(location.origin) ? location.origin : FALLBACK_ORIGIN;
  return origin + userPath(userId) + encodeAddressPart(cacheId);
}

async function openCache(): Promise<Cache | null> {
  try {
    return await caches.open(FILE_BLOB_CACHE_NAME);
  } catch {
    return null;
  }
}

/** One user's share of the response cache; null where the platform has none or refuses it. */
export async function openBlobShelf(userId: string) {
  const cache = userId ? await openCache() : null;
  if (!cache) return null;
  const urlOf = (cacheId: string) => fileBlobCacheUrl(userId, cacheId);

  return {
    /** Answers the failure, or null when the bytes were stored. */
    write: (cacheId: string, blob: Blob, headers: Record<string, string>): Promise<{ error: unknown } | null> =>
      cache.put(urlOf(cacheId), new Response(blob, { headers })).then(
        () => null,
        (error: unknown) => ({ error }),
      ),

    async read(cacheId: string): Promise<{ blob: Blob; headers: Headers } | "missing" | "unreadable"> {
      try {
        const response = await cache.match(urlOf(cacheId));
        return response ? { blob: await response.blob(), headers: response.headers } : "missing";
      } catch {
        return "unreadable";
      }
    },

    remove: (cacheId: string): Promise<boolean> => cache.delete(urlOf(cacheId)).catch(() => false),

    async clear(): Promise<void> {
      const requests = await cache.keys().catch(() => []);
      const own = requests.filter(({ url }) => url.includes(userPath(userId)));
      await Promise.allSettled(own.map((request) => cache.delete(request)));
    },
  };
}
