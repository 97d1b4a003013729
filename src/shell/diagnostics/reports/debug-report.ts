import type { AppState } from "../../../core/model/app-state";
import { getClientMeta } from "../../../core/platform/identity/client-meta";
import { getFileBlobCacheStats, listCachedFiles } from "../../../persistence/file-cache/blob-index";
import { loadFileCachePrefs } from "../../../persistence/file-cache/cache-prefs";
import type { EventRing } from "../event-ring";
import { summarizeAppState } from "../state-summary";

const CACHE_SAMPLE_SIZE = 20;

/** The storage manager is missing on plain http and in older web views. */
async function askStorage(question: "estimate" | "persisted"): Promise<StorageEstimate | boolean | null> {
  try {
    return await navigator.storage[question]();
  } catch {
    return null;
  }
}

function describeFileCache(userId: string) {
  const sample = listCachedFiles(userId, { limit: CACHE_SAMPLE_SIZE });
  return { ...getFileBlobCacheStats(userId), sample, prefs: loadFileCachePrefs(userId) };
}

/** The fields that open both a report and a batch of events. */
export function describeClient(state: AppState, { startedAt }: EventRing) {
  return { started_at: new Date(startedAt).toISOString(), meta: getClientMeta(), state: summarizeAppState(state) };
}

export async function buildReport(state: AppState, ring: EventRing) {
  const [storage, persisted] = await Promise.all([askStorage("estimate"), askStorage("persisted")]);
  return {
    generated_at: new Date().toISOString(),
    duration_ms: Date.now() - ring.startedAt,
    ...describeClient(state, ring),
    storage,
    storage_persisted: persisted,
    cache: state.selfId ? describeFileCache(state.selfId) : null,
    errors: ring.getErrorCount(),
    entries: ring.dump(),
  };
}

export type DebugReport = Awaited<ReturnType<typeof buildReport>>;
