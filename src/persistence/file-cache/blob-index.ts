// What one user has in the file cache, most recently used first. Sizes, listing and eviction
// work from this index alone. Tabs share it, so it is read anew for every operation.

import { asFileName, asName } from "../../core/bounded-text";
import { clamp } from "../../core/numbers";
import { FILE_INDEX_PREFIX } from "../../core/platform/replaceable-values";
import { deviceStorage } from "../../core/platform/storage";
import { asList, asNumber, asPositiveInteger, asRecord, asText, isRecord } from "../../core/readers";
import { userStoreKey } from "../stores/user-store";

const INDEX_VERSION = 3;
const LEGACY_KEY_PREFIXES = ["tolvira_file_blob_index_v1", "tolvira_file_blob_index_v2"];
const FILE_BLOB_INDEX_MAX_ENTRIES = 3200;

export interface FileBlobIndexEntry {
  /** A file id, or the `thumbCacheId` of one. */
  fileId: string;
  /** When the entry was last stored or read. */
  ts: number;
  size: number;
  mime: string | null;
  name: string | null;
}

export interface FileBlobCacheStats {
  totalBytes: number;
  count: number;
  oldestTs: number;
  newestTs: number;
  /** Entries removed by the cleanup that produced these figures. */
  removed: number;
}

const usersWithoutLegacyKeys = new Set<string>();

function fileBlobIndexKey(userId: string): string {
  return userStoreKey(FILE_INDEX_PREFIX, userId);
}

function removeLegacyKeysOnce(userId: string): void {
  if (usersWithoutLegacyKeys.has(userId)) return;
  usersWithoutLegacyKeys.add(userId);
  for (const prefix of LEGACY_KEY_PREFIXES) deviceStorage.remove(userStoreKey(prefix, userId));
}

function readEntry(value: unknown): FileBlobIndexEntry {
  const { fileId, ts, size, mime, name } = asRecord(value);
  return {
    fileId: asText(fileId),
    ts: asPositiveInteger(ts) ?? Date.now(),
    size: Math.max(0, Math.round(asNumber(size) ?? 0)),
    mime: asName(mime) || null,
    name: asFileName(name) || null,
  };
}

export function loadFileBlobIndex(userId: string): FileBlobIndexEntry[] {
  if (!userId) return [];
  removeLegacyKeysOnce(userId);
  const stored = deviceStorage.getJson(fileBlobIndexKey(userId));
  if (!isRecord(stored)) return [];
  if (stored.v !== INDEX_VERSION) {
    removeFileBlobIndex(userId);
    return [];
  }
  return asList(stored.entries)
    .map(readEntry)
    .filter(({ fileId }) => fileId)
    .slice(0, 2 * FILE_BLOB_INDEX_MAX_ENTRIES);
}

function saveFileBlobIndex(userId: string, entries: FileBlobIndexEntry[]): void {
  deviceStorage.setJson(fileBlobIndexKey(userId), {
    v: INDEX_VERSION,
    entries: entries.slice(0, FILE_BLOB_INDEX_MAX_ENTRIES),
  });
}

export function removeFileBlobIndex(userId: string): void {
  removeLegacyKeysOnce(userId);
  deviceStorage.remove(fileBlobIndexKey(userId));
}

/** Marks the entry as just used; what the caller does not know is kept from the earlier entry. */
export function upsertFileBlobIndexEntry(
  userId: string,
  { fileId, size, mime, name }: Omit<FileBlobIndexEntry, "ts">,
): void {
  const entries = loadFileBlobIndex(userId);
  const earlier = entries.find((entry) => entry.fileId === fileId);
  const entry = {
    fileId,
    ts: Date.now(),
    size: size || (earlier?.size ?? 0),
    mime: mime ?? earlier?.mime ?? null,
    name: name ?? earlier?.name ?? null,
  };
  saveFileBlobIndex(userId, [entry, ...entries.filter((other) => other.fileId !== fileId)]);
}

/** Answers whether the index held any of them. */
export function removeFileBlobIndexEntries(userId: string, fileIds: readonly string[]): boolean {
  const removed = new Set(fileIds);
  const entries = loadFileBlobIndex(userId);
  const kept = entries.filter(({ fileId }) => !removed.has(fileId));
  if (kept.length === entries.length) return false;
  saveFileBlobIndex(userId, newestFirst(kept));
  return true;
}

export function newestFirst(entries: readonly FileBlobIndexEntry[]): FileBlobIndexEntry[] {
  return [...entries].sort((a, b) => b.ts - a.ts);
}

export function getFileBlobCacheStats(userId: string): FileBlobCacheStats {
  const entries = newestFirst(loadFileBlobIndex(userId));
  return {
    totalBytes: entries.reduce((total, { size }) => total + size, 0),
    count: entries.length,
    oldestTs: entries.at(-1)?.ts ?? 0,
    newestTs: entries[0]?.ts ?? 0,
    removed: 0,
  };
}

export function listCachedFiles(userId: string, { limit = 0 } = {}): FileBlobIndexEntry[] {
  const count = limit > 0 ? clamp(limit, 1, FILE_BLOB_INDEX_MAX_ENTRIES) : FILE_BLOB_INDEX_MAX_ENTRIES;
  return newestFirst(loadFileBlobIndex(userId)).slice(0, count);
}
