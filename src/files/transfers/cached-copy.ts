import type { AppState } from "../../core/model/app-state";
import type { FileMeta, FileTransfer } from "../../core/model/files";
import { createObjectUrl } from "../../core/platform/object-urls";
import type { Store } from "../../core/store";
import { type CachedFileBlob, getCachedFileBlob } from "../../persistence/file-cache/blob-cache";
import { loadFileBlobIndex } from "../../persistence/file-cache/blob-index";
import { applyFileTransfersLocal } from "../../persistence/stores/delivery-state";
import { type FileOrigin, findTransfer, resolveFileOrigin, toFileMeta } from "./known-file";
import { withCachedCopy, withoutFileOffer } from "./transfer-state";

/** A file of the device cache that has been given an address. */
export interface CachedCopy {
  fileId: string;
  url: string;
  meta: FileMeta;
  origin?: FileOrigin;
}

/** What the device cache lists for the signed-in user, without touching any bytes. */
export function listOwnCacheIds({ selfId }: AppState): Set<string> {
  return new Set(selfId ? loadFileBlobIndex(selfId).map(({ fileId }) => fileId) : []);
}

/** Null on a miss, and when the user has changed during the read. */
export async function readOwnCacheEntry(store: Store, cacheId: string): Promise<CachedFileBlob | null> {
  const { selfId } = store.get();
  const entry = selfId ? await getCachedFileBlob(selfId, cacheId) : null;
  return store.get().selfId === selfId ? entry : null;
}

/** What `wanted` leaves open is filled from the file's record, then from the cache entry. */
export async function readCachedCopy(
  store: Store,
  fileId: string,
  wanted: Partial<FileMeta>,
): Promise<CachedCopy | null> {
  const entry = await readOwnCacheEntry(store, fileId);
  if (!entry) return null;
  const record = findTransfer(store.get(), fileId);
  const meta = toFileMeta({
    name: wanted.name || record?.name,
    size: wanted.size || record?.size || entry.size,
    mime: wanted.mime || record?.mime || entry.mime,
  });
  return { fileId, url: createObjectUrl(entry.blob), meta };
}

export function withCachedFile(state: AppState, { fileId, url, meta, origin }: CachedCopy): AppState {
  const { fileTransfers } = state;
  const record = findTransfer(state, fileId);
  const fresh = (): FileTransfer => ({
    localId: `ft-cache-${fileId}`,
    id: fileId,
    ...meta,
    ...(origin ?? resolveFileOrigin(state, fileId)),
    status: "complete",
    progress: 100,
    url,
  });
  const transfers = record
    ? fileTransfers.with(fileTransfers.indexOf(record), withCachedCopy(record, url, meta))
    : [fresh(), ...fileTransfers];
  return applyFileTransfersLocal(withoutFileOffer(state, fileId), transfers);
}
