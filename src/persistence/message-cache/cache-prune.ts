import { resultOf } from "../../core/platform/database-result";
import { asList, asPositiveInteger } from "../../core/readers";
import { convoRange, transact } from "./cache-database";
import { emptyMeta, readMeta } from "./cache-meta";
import { loadHistoryCachePrefs } from "./cache-prefs";

const MAX_DELETES_PER_RUN = 1200;
const NEXT_RUN_DELAY_MS = 450;
const BUSY_DELAY_MS = 1800;

const scheduled = new Set<string>();
const running = new Set<string>();

/** Deletes the oldest rows beyond `keepLatest`, a bounded number at a time, and answers how many. */
async function pruneHistoryCache(uid: string, convo: string, keepLatest: number): Promise<number> {
  const deleted = await transact("readwrite", async ({ messages, byConvo, convos }) => {
    const range = convoRange(uid, convo);
    const excess = Math.min((await resultOf(byConvo.count(range))) - keepLatest, MAX_DELETES_PER_RUN);
    if (excess <= 0) return 0;
    const keys = await resultOf(byConvo.getAllKeys(range, excess + 1));
    const oldestKept = asPositiveInteger(asList(keys.pop())[1]) ?? 0;
    for (const key of keys) messages.delete(key);

    const meta = readMeta(await resultOf(convos.get([uid, convo]))) ?? emptyMeta(uid, convo);
    const max_id = meta.max_id >= oldestKept ? meta.max_id : 0;
    // No longer complete: what was deleted must be asked from the server again.
    convos.put({ ...meta, updated: Date.now(), min_id: oldestKept, max_id, backfilled: false });
    return keys.length;
  });
  return deleted ?? 0;
}

/** While a prune of the conversation is scheduled, its earlier delay stands. */
export function scheduleHistoryCachePrune(uid: string, convo: string, delayMs: number): void {
  const pair = `${uid}|${convo}`;
  if (scheduled.has(pair)) return;
  scheduled.add(pair);

  setTimeout(async () => {
    scheduled.delete(pair);
    if (running.has(pair)) return scheduleHistoryCachePrune(uid, convo, BUSY_DELAY_MS);
    running.add(pair);
    const deleted = await pruneHistoryCache(uid, convo, loadHistoryCachePrefs(uid).keepLatestPerConvo);
    running.delete(pair);
    if (deleted >= MAX_DELETES_PER_RUN) scheduleHistoryCachePrune(uid, convo, NEXT_RUN_DELAY_MS);
  }, delayMs);
}
