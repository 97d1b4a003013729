import { detectFileKind, type FileKind } from "../../core/format/files/file-kind";
import type { AutoDownloadPrefs, FileMeta } from "../../core/model/files";
import type { Store } from "../../core/store";
import { MIB } from "../../core/units";
import {
  autoDownloadPrefsKey,
  DEFAULT_AUTO_DOWNLOAD_PREFS,
  loadAutoDownloadPrefs,
} from "../../persistence/file-cache/auto-download-prefs";
import { getFileBlobCacheStats } from "../../persistence/file-cache/blob-index";
import { loadFileCachePrefs, saveFileCachePrefs } from "../../persistence/file-cache/cache-prefs";
import { cleanupFileBlobCache } from "../../persistence/file-cache/cache-removal";

const VIDEO_PREVIEW_MAX_BYTES = 6 * MIB;
const PREVIEW_MAX_BYTES = 24 * MIB;

const LIMIT_FIELDS: Record<FileKind, keyof AutoDownloadPrefs> = {
  image: "photoMaxBytes",
  video: "videoMaxBytes",
  audio: "fileMaxBytes",
  file: "fileMaxBytes",
};

interface CachePolicyOptions {
  store: Store;
  /** This device's ceiling on automatic downloads, whatever the user allows. */
  previewAutoMaxBytes: number;
}

async function cleanIfNeeded(userId: string): Promise<void> {
  const { maxBytes, autoCleanMs, lastCleanAt } = loadFileCachePrefs(userId);
  const now = Date.now();
  const due = autoCleanMs > 0 && now - lastCleanAt >= autoCleanMs;
  if (!due && getFileBlobCacheStats(userId).totalBytes <= maxBytes) return;
  await cleanupFileBlobCache(userId, { maxBytes, ttlMs: autoCleanMs });
  // The settings are read again, or a limit that the user has changed during the cleanup would be overwritten.
  if (due) saveFileCachePrefs(userId, { ...loadFileCachePrefs(userId), lastCleanAt: now });
}

/** Decides what is downloaded unasked and what is kept on the device, and keeps the cache within its limits. */
export function createAutoDownloadCachePolicyFeature({ store, previewAutoMaxBytes }: CachePolicyOptions) {
  // The limits are asked for with every visible file at every draw. So they are remembered, not read from the storage.
  let remembered: { userId: string | null; prefs: AutoDownloadPrefs } = {
    userId: null,
    prefs: DEFAULT_AUTO_DOWNLOAD_PREFS,
  };
  /** The kinds of files that a download manager takes from the page, opening a window of its own for each file. */
  const takenKinds = new Set<FileKind>();
  const runningCleanups = new Map<string, { queued: boolean }>();

  function setAutoDownloadPrefsCache(userId: string, prefs: AutoDownloadPrefs): void {
    remembered = { userId, prefs };
  }

  /** Follows a change that another tab has made. */
  function syncAutoDownloadPrefsFromStorageKey(key: string | null): void {
    const { selfId } = store.get();
    if (selfId && key === autoDownloadPrefsKey(selfId))
      setAutoDownloadPrefsCache(selfId, loadAutoDownloadPrefs(selfId));
  }

  function autoDownloadLimit(userId: string | null, kind: FileKind): number {
    if (remembered.userId !== userId) remembered = { userId, prefs: loadAutoDownloadPrefs(userId) };
    return Math.min(remembered.prefs[LIMIT_FIELDS[kind]], previewAutoMaxBytes);
  }

  function canAutoDownloadFullFile(userId: string | null, kind: FileKind, size: number): boolean {
    return size > 0 && size <= autoDownloadLimit(userId, kind);
  }

  function fitsCache(size: number): boolean {
    const { selfId } = store.get();
    return selfId !== null && size > 0 && size <= loadFileCachePrefs(selfId).maxBytes;
  }

  function shouldCachePreview(name: string, mime: string | null, size: number): boolean {
    const kind = detectFileKind(name, mime);
    const maxBytes = kind === "video" ? VIDEO_PREVIEW_MAX_BYTES : PREVIEW_MAX_BYTES;
    return kind !== "file" && size <= maxBytes && fitsCache(size);
  }

  function shouldCacheFile(name: string, mime: string | null, size: number): boolean {
    return Boolean(name || mime) && fitsCache(size);
  }

  /**
   * Photos and short videos are fetched as their own previews even above the user's limit, unless that says "never".
   */
  function allowFullAutoDownload({ name, mime, size }: FileMeta, kind = detectFileKind(name, mime)): boolean {
    const { selfId } = store.get();
    if (takenKinds.has(kind)) return false;
    if (canAutoDownloadFullFile(selfId, kind, size)) return true;
    const visual = kind === "image" || kind === "video";
    return visual && autoDownloadLimit(selfId, kind) > 0 && shouldCachePreview(name, mime, size);
  }

  /** Files like this one come only when the user asks for them, until the page is reloaded. */
  function noteTakenOver({ name, mime }: FileMeta): void {
    takenKinds.add(detectFileKind(name, mime));
  }

  /** One cleanup at a time per user; all the calls that arrive during it lead to one more. */
  async function enforceFileCachePolicy(userId: string): Promise<void> {
    const running = runningCleanups.get(userId);
    if (running) {
      running.queued = true;
      return;
    }
    const flight = { queued: false };
    runningCleanups.set(userId, flight);
    await cleanIfNeeded(userId).finally(() => {
      runningCleanups.delete(userId);
      if (flight.queued) void enforceFileCachePolicy(userId);
    });
  }

  return {
    setAutoDownloadPrefsCache,
    syncAutoDownloadPrefsFromStorageKey,
    allowFullAutoDownload,
    noteTakenOver,
    shouldCachePreview,
    shouldCacheFile,
    enforceFileCachePolicy,
  };
}

export type AutoDownloadCachePolicyFeature = ReturnType<typeof createAutoDownloadCachePolicyFeature>;
