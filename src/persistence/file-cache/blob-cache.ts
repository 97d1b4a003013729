import { pushDebugError, pushDebugEvent } from "../../core/diagnostics/debug-events";
import { isQuotaError } from "../../core/platform/storage";
import { asPositiveInteger } from "../../core/readers";
import { loadFileBlobIndex, removeFileBlobIndexEntries, upsertFileBlobIndexEntry } from "./blob-index";
import { openBlobShelf } from "./blob-shelf";
import { evictFileBlobCache } from "./cache-removal";
import { isOctetStreamMime, mimeFromFileName, normalizeMime, sniffMimeFromBytes } from "./mime-types";

const HEADERS = {
  size: "Content-Length",
  w: "X-Tolvira-W",
  h: "X-Tolvira-H",
  mediaW: "X-Tolvira-Media-W",
  mediaH: "X-Tolvira-Media-H",
} as const;
const NUMERIC_FIELDS = ["size", "w", "h", "mediaW", "mediaH"] as const;
/** A sender may claim any text as a type, and a header refuses most of them. */
const HEADER_VALUE = /^[ -~]+$/;

export interface CachedFileBlob {
  blob: Blob;
  mime: string | null;
  size: number;
  /** Pixel size of the stored image itself. */
  w: number | null;
  h: number | null;
  /** Pixel size of the full media that a thumbnail stands for. */
  mediaW: number | null;
  mediaH: number | null;
}

export type CachedFileMeta = Partial<Omit<CachedFileBlob, "blob"> & { name: string | null }>;

function entryHeaders(meta: CachedFileMeta): Record<string, string> {
  const headers: Record<string, string> = {};
  if (meta.mime && HEADER_VALUE.test(meta.mime)) headers["Content-Type"] = meta.mime;
  for (const field of NUMERIC_FIELDS) {
    const value = asPositiveInteger(meta[field]);
    if (value) headers[HEADERS[field]] = String(value);
  }
  return headers;
}

/** Stores a file or a thumbnail. When the device refuses, old entries make room for one more attempt. */
export async function putCachedFileBlob(
  userId: string,
  fileId: string,
  blob: Blob,
  meta: CachedFileMeta,
): Promise<void> {
  const shelf = fileId ? await openBlobShelf(userId) : null;
  if (!shelf) return;
  const mime = meta.mime || blob.type || null;
  const size = meta.size || blob.size;
  const headers = entryHeaders({ ...meta, mime, size });

  const failure = await shelf.write(fileId, blob, headers);
  if (failure) {
    const detail = { fileId, bytes: size };
    pushDebugError(isQuotaError(failure.error) ? "cache.put.quota" : "cache.put.error", failure.error, detail);
    await evictFileBlobCache(userId, fileId, size);
    const second = await shelf.write(fileId, blob, headers);
    if (second) {
      pushDebugError(
        isQuotaError(second.error) ? "cache.put.retry.quota" : "cache.put.retry.error",
        second.error,
        detail,
      );
      return;
    }
    pushDebugEvent("cache.put.recovered", { fileId });
  }
  upsertFileBlobIndexEntry(userId, { fileId, size, mime, name: meta.name || null });
}

/** The stored type when it means something, else what the name or the first bytes say. */
async function resolveMime(stored: string | null, name: string | null, blob: Blob): Promise<string | null> {
  if (!isOctetStreamMime(stored)) return stored;
  const byName = mimeFromFileName(name ?? "");
  return isOctetStreamMime(byName) ? sniffMimeFromBytes(blob) : byName;
}

/** Reading counts as a use: it moves the entry away from eviction. */
export async function getCachedFileBlob(userId: string, fileId: string): Promise<CachedFileBlob | null> {
  const shelf = fileId ? await openBlobShelf(userId) : null;
  if (!shelf) return null;
  const stored = await shelf.read(fileId);
  if (stored === "missing" && removeFileBlobIndexEntries(userId, [fileId])) {
    pushDebugEvent("cache.index.stale_removed", { fileId });
  }
  if (typeof stored === "string") return null;

  const { blob, headers } = stored;
  const indexed = loadFileBlobIndex(userId).find((entry) => entry.fileId === fileId);
  const name = indexed?.name ?? null;
  const storedMime = [headers.get("Content-Type"), blob.type, indexed?.mime ?? null].map(normalizeMime).find(Boolean);
  const mime = await resolveMime(storedMime ?? null, name, blob);
  const read = (field: keyof typeof HEADERS) => asPositiveInteger(headers.get(HEADERS[field]));
  const size = read("size") ?? blob.size;
  upsertFileBlobIndexEntry(userId, { fileId, size, mime, name });
  return {
    blob: mime && mime !== blob.type ? blob.slice(0, blob.size, mime) : blob,
    mime,
    size,
    w: read("w"),
    h: read("h"),
    mediaW: read("mediaW"),
    mediaH: read("mediaH"),
  };
}
