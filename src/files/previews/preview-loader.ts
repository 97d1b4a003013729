import { createSpacing } from "../../core/async/spacing";
import type { MediaKind } from "../../core/format/files/file-kind";
import type { FileMeta } from "../../core/model/files";
import type { DeviceCaps } from "../../core/platform/device/device-caps";
import type { Store } from "../../core/store";
import type { FileLimits } from "../file-limits";
import type { AutoDownloadCachePolicyFeature } from "../transfers/cache-policy";
import { listOwnCacheIds } from "../transfers/cached-copy";
import { findTransfer } from "../transfers/known-file";
import type { FileGetQueue } from "../transfers/requests/file-get-queue";
import type { FilePriority } from "../transfers/requests/prefetch-gate";
import type { CachedPreviewRestoreFeature, RestoreItem } from "./cached-restore";

/** One fresh download may mend a preview. A second failure means that this browser cannot show the file. */
const MAX_DECODE_FAILURES = 2;

type MediaFile = FileMeta & { kind: MediaKind };

export interface PreviewCandidate extends RestoreItem {
  kind: MediaKind;
}

export interface PreviewLoaderOptions {
  store: Store;
  deviceCaps: DeviceCaps;
  limits: FileLimits;
  policy: AutoDownloadCachePolicyFeature;
  restore: CachedPreviewRestoreFeature;
  enqueueFileGet: FileGetQueue["enqueue"];
}

/** Fills previews from the device cache first, and asks the server for what is still missing. */
export function createPreviewLoader(options: PreviewLoaderOptions) {
  const { store, deviceCaps, limits, policy, restore } = options;
  const previewPrefetchAttempted = createSpacing(limits.previewAutoRetryMs);
  const decodeFailures = new Map<string, number>();
  let restoring = Promise.resolve();

  const failuresOf = (fileId: string) => decodeFailures.get(fileId) ?? 0;
  const hasGivenUp = (fileId: string) => failuresOf(fileId) >= MAX_DECODE_FAILURES;

  const admitsPreviewFetch = (file: MediaFile) => policy.allowFullAutoDownload(file, file.kind);
  /** On a slow network no whole file is downloaded in the background, so asking again would bring only the thumbnail. */
  const mayComeInFull = deviceCaps.prefetchAllowed && limits.httpPrefetchJobs > 0;
  const wantsInFull = (file: MediaFile) => mayComeInFull && admitsPreviewFetch(file);

  /** Whether a copy in the cache is small enough to be opened just for a preview. */
  function fitsRestoreLimit(file: MediaFile): boolean {
    return !file.mime || file.size <= limits.previewAutoRestoreMaxBytes;
  }

  /** What may be downloaded for a preview may be read from the cache for one, even above the limit. */
  function shouldRestorePreview(file: MediaFile): boolean {
    return fitsRestoreLimit(file) || admitsPreviewFetch(file);
  }

  function needsRequest(candidate: PreviewCandidate, cached: ReadonlySet<string>): boolean {
    const { fileId, kind } = candidate;
    if (hasGivenUp(fileId) || findTransfer(store.get(), fileId)?.url) return false;
    // A cached file that did not fit into this batch is restored by a later pass.
    if (failuresOf(fileId) === 0 && cached.has(fileId) && (kind === "audio" || shouldRestorePreview(candidate)))
      return false;
    return wantsInFull(candidate) || (kind !== "audio" && !store.get().fileThumbs[fileId]);
  }

  async function restoreFromCache(candidates: readonly PreviewCandidate[]): Promise<void> {
    // The cached copy of a broken preview is what broke it.
    const intact = candidates.filter(({ fileId }) => failuresOf(fileId) === 0);
    const visual = intact.filter(({ kind }) => kind !== "audio");
    await restore.restoreCachedThumbsIntoStateBatch(visual.map(({ fileId }) => fileId));
    await restore.restoreCachedPreviewsIntoTransfersBatch(visual.filter(shouldRestorePreview));
    await restore.restoreCachedPreviewsIntoTransfersBatch(intact.filter(({ kind }) => kind === "audio"));
  }

  /** `mayRequest` is asked once the cache has answered. */
  async function load(
    candidates: readonly PreviewCandidate[],
    priority: FilePriority,
    mayRequest: (candidate: PreviewCandidate) => boolean,
  ): Promise<void> {
    const { selfId } = store.get();
    // Passes take turns: one that overtook another's cache read would ask the server for a cached file.
    const turn = () => restoreFromCache(candidates);
    restoring = restoring.then(turn, turn);
    await restoring;
    if (store.get().selfId !== selfId) return;
    const cached = listOwnCacheIds(store.get());
    for (const candidate of candidates) {
      const { fileId } = candidate;
      if (!needsRequest(candidate, cached) || !mayRequest(candidate)) continue;
      const retryWindowMs = failuresOf(fileId) > 0 ? limits.previewAutoFailRetryMs : limits.previewAutoRetryMs;
      if (previewPrefetchAttempted.pass(fileId, retryWindowMs))
        options.enqueueFileGet(fileId, { priority, silent: true });
    }
  }

  function noteDecodeFailure(fileId: string): void {
    decodeFailures.set(fileId, failuresOf(fileId) + 1);
  }

  function reset(): void {
    previewPrefetchAttempted.clear();
    decodeFailures.clear();
  }

  return {
    load,
    wantsInFull,
    fitsRestoreLimit,
    noteDecodeFailure,
    hasGivenUp,
    reset,
  };
}

export type PreviewLoader = ReturnType<typeof createPreviewLoader>;
