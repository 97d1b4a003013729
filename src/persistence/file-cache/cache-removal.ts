/*
 * Removes cached files from both the response cache and the index: one by request, all of a
 * user's, the oldest when a write needs room, or those beyond the size and age limits. Eviction
 * and cleanup choose from the index alone, then hand the ids to one shared removal step.
 */
import {
  type FileBlobCacheStats,
  type FileBlobIndexEntry,
  getFileBlobCacheStats,
  loadFileBlobIndex,
  newestFirst,
  removeFileBlobIndex,
  removeFileBlobIndexEntries,
} from "./blob-index";
import { openBlobShelf } from "./blob-shelf";

const MAX_EVICTED_FOR_KNOWN_SIZE = 256;
const MAX_EVICTED_FOR_UNKNOWN_SIZE = 64;

interface CacheLimits {
  /** 0 means no limit, for both. */
  maxBytes: number;
  ttlMs: number;
}

async function removeEntries(userId: string, cacheIds: readonly string[]): Promise<void> {
  const shelf = await openBlobShelf(userId);
  // The shelf's remove answers false instead of rejecting, so one failed deletion stops neither
  // the others nor the index update.
  if (shelf) await Promise.all(cacheIds.map(shelf.remove));
  removeFileBlobIndexEntries(userId, cacheIds);
}

/** Answers whether the index or the cache held the entry. A file's thumbnail is a separate entry. */
export async function deleteCachedFileBlob(userId: string, cacheId: string): Promise<boolean> {
  if (!cacheId) return false;
  const wasIndexed = removeFileBlobIndexEntries(userId, [cacheId]);
  const shelf = await openBlobShelf(userId);
  return (await shelf?.remove(cacheId)) || wasIndexed;
}

export async function clearFileBlobCache(userId: string): Promise<void> {
  const shelf = await openBlobShelf(userId);
  // Without a shelf nothing was cleared, so the index stays as it is.
  if (!shelf) return;
  await shelf.clear();
  removeFileBlobIndex(userId);
}

/** Makes room for `neededBytes` by removing the least recently used entries. */
export async function evictFileBlobCache(userId: string, keptId: string, neededBytes: number): Promise<void> {
  const candidates = loadFileBlobIndex(userId)
    .filter(({ fileId }) => fileId !== keptId)
    .sort((a, b) => a.ts - b.ts)
    .slice(0, neededBytes > 0 ? MAX_EVICTED_FOR_KNOWN_SIZE : MAX_EVICTED_FOR_UNKNOWN_SIZE);

  const evicted: string[] = [];
  let freedBytes = 0;
  for (const { fileId, size } of candidates) {
    // With 10 MB needed and oldest entries of 4, 5 and 3 MB, the sum goes 4, 9, 12 and the loop
    // stops after three. When the need is 0 this never breaks, and the slice above is the limit.
    if (neededBytes > 0 && freedBytes >= neededBytes) break;
    evicted.push(fileId);
    freedBytes += size;
  }
  await removeEntries(userId, evicted);
}

/** Fills the limit greedily, so a small old entry can outlive a large newer one. */
function idsBeyondLimits(entries: readonly FileBlobIndexEntry[], { maxBytes, ttlMs }: CacheLimits): string[] {
  const oldestKeptTs = ttlMs > 0 ? Date.now() - ttlMs : 0;
  let roomBytes = maxBytes > 0 ? maxBytes : Number.POSITIVE_INFINITY;
  const beyond: string[] = [];
  for (const { fileId, ts, size } of newestFirst(entries)) {
    // With a limit of 100 and sizes 60, 50, 30 from the newest, 60 leaves 40, 50 does not fit, and
    // 30 does, so 50 alone is removed.
    if (ts >= oldestKeptTs && size <= roomBytes) roomBytes -= size;
    else beyond.push(fileId);
  }
  return beyond;
}

export async function cleanupFileBlobCache(userId: string, limits: CacheLimits): Promise<FileBlobCacheStats> {
  const cacheIds = idsBeyondLimits(loadFileBlobIndex(userId), limits);
  if (cacheIds.length > 0) await removeEntries(userId, cacheIds);
  // The index is read again here, so the totals describe what is left after the removal.
  return { ...getFileBlobCacheStats(userId), removed: cacheIds.length };
}
