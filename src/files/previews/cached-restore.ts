/*
 * Puts files and thumbnails from the device cache back into the state. Both batch functions leave
 * out what the state already has, let `collect` read the rest one by one up to a limit, and write
 * all that was found in one go. Files and thumbnails have separate records of recent attempts,
 * which hold back repeated lookups until the interval has passed or the record is cleared.
 */
import { createSpacing } from "../../core/async/spacing";
import type { AppState } from "../../core/model/app-state";
import { type FileMeta, UNNAMED_FILE } from "../../core/model/files";
import { createObjectUrl } from "../../core/platform/object-urls";
import type { Store } from "../../core/store";
import { type CachedFileBlob, putCachedFileBlob } from "../../persistence/file-cache/blob-cache";
import { thumbCacheId } from "../../persistence/file-cache/blob-shelf";
import { readOwnCacheEntry, withCachedFile } from "../transfers/cached-copy";
import { type FileOrigin, findTransfer } from "../transfers/known-file";
import type { FileThumbsFeature } from "./file-thumbs";
import { probeImageDimensions } from "./image-dimensions";

const THUMBS_PER_BATCH = 18;
const FILES_PER_BATCH = 14;

export interface RestoreItem extends FileMeta {
  fileId: string;
  origin: FileOrigin;
}

interface CachedRestoreOptions extends Pick<FileThumbsFeature, "setFileThumbs"> {
  store: Store;
  /** An entry that was missing is not looked for again before this time has passed. */
  cacheRestoreIntervalMs: number;
  scheduleSaveFileTransfers: () => void;
}

/** A record keeps what it knows; the item fills its gaps. */
function mergedMeta(state: AppState, item: RestoreItem): FileMeta {
  const record = findTransfer(state, item.fileId);
  // The placeholder name counts as no name, so a record that carries it takes the name of the
  // item.
  const name = record?.name && record.name !== UNNAMED_FILE ? record.name : item.name;
  // A size of 0 or an empty type is a gap too: a record with size 0 and an item with size 5000
  // give 5000.
  return { name, size: record?.size || item.size, mime: record?.mime || item.mime };
}

/** Brings what was downloaded once back from the device cache, a limited number at a time. */
export function createCachedPreviewRestoreFeature(options: CachedRestoreOptions) {
  const { store, cacheRestoreIntervalMs } = options;
  const cachedPreviewsAttempted = createSpacing(cacheRestoreIntervalMs);
  const cachedThumbsAttempted = createSpacing(cacheRestoreIntervalMs);
  const { pass: shouldAttemptCachedPreview } = cachedPreviewsAttempted;
  const { pass: shouldAttemptCachedThumb } = cachedThumbsAttempted;

  async function readFile(fileId: string): Promise<CachedFileBlob | null> {
    // An id that was tried too recently gives null here, just like a missing entry, and the cache
    // is not read.
    return shouldAttemptCachedPreview(fileId) ? readOwnCacheEntry(store, fileId) : null;
  }

  async function readThumb(fileId: string, userId: string): Promise<CachedFileBlob | null> {
    const entry = shouldAttemptCachedThumb(fileId) ? await readOwnCacheEntry(store, thumbCacheId(fileId)) : null;
    if (!entry || (entry.w && entry.h)) return entry;
    // An entry without both sides is measured from its bytes. The result is written back so that
    // the next read can return at the check above.
    const measured = { ...entry, ...(await probeImageDimensions(entry.blob)) };
    // Not awaited, so the thumbnail need not wait for the write. A failed measurement is not
    // stored.
    if (measured.w && measured.h) void putCachedFileBlob(userId, thumbCacheId(fileId), entry.blob, measured);
    return measured;
  }

  /** Empty when the user has changed on the way. */
  async function collect(
    fileIds: readonly string[],
    limit: number,
    readOne: (fileId: string, userId: string) => Promise<CachedFileBlob | null>,
  ): Promise<Map<string, CachedFileBlob>> {
    const { authed, selfId } = store.get();
    const found = new Map<string, CachedFileBlob>();
    if (!authed || !selfId) return found;
    for (const fileId of fileIds) {
      const entry = await readOne(fileId, selfId);
      // Checked after each read, because the account can change while one is under way. What was
      // found so far is dropped too, so that it does not end up in the state of another user.
      if (store.get().selfId !== selfId) return new Map();
      // `set` returns the map, so its size already includes this entry. Only hits count: with a
      // limit of 14 and 20 ids of which 10 are absent, all 20 are read and 10 are found.
      if (entry && found.set(fileId, entry).size === limit) break;
    }
    return found;
  }

  async function restoreCachedThumbsIntoStateBatch(fileIds: readonly string[]): Promise<void> {
    const missing = fileIds.filter((fileId) => !store.get().fileThumbs[fileId]);
    const found = await collect(missing, THUMBS_PER_BATCH, readThumb);
    if (found.size > 0) options.setFileThumbs(found);
  }

  async function restoreCachedPreviewsIntoTransfersBatch(items: readonly RestoreItem[]): Promise<void> {
    // A transfer that already has an address needs no read, and leaving it out here keeps its
    // attempt unspent.
    const missing = items.map(({ fileId }) => fileId).filter((fileId) => !findTransfer(store.get(), fileId)?.url);
    const found = await collect(missing, FILES_PER_BATCH, readFile);
    if (found.size === 0) return;
    function withItem(state: AppState, item: RestoreItem): AppState {
      const entry = found.get(item.fileId);
      if (!entry) return state;
      return withCachedFile(state, { ...item, url: createObjectUrl(entry.blob), meta: mergedMeta(state, item) });
    }
    // Goes from the last item to the first, each step working on the state that the one before it
    // returned. All of them land in a single store update.
    store.set((state) => items.reduceRight(withItem, state));
    options.scheduleSaveFileTransfers();
  }

  // Forgets both records of attempts, so that each id may be looked up again at once.
  function reset(): void {
    cachedPreviewsAttempted.clear();
    cachedThumbsAttempted.clear();
  }

  return {
    restoreCachedThumbsIntoStateBatch,
    restoreCachedPreviewsIntoTransfersBatch,
    clearCachedPreviewAttempt: cachedPreviewsAttempted.forget,
    reset,
  };
}

export type CachedPreviewRestoreFeature = ReturnType<typeof createCachedPreviewRestoreFeature>;
