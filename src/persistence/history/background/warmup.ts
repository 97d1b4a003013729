/*
 * Fills blank chats from the local cache in small timed steps. Scheduling arms a ticker, a tick
 * lets the job queue start reads, and each finished read schedules another tick and reports to the
 * caller. A chat is tried once until everything is cleared.
 */
import { createDebouncer } from "../../../core/async/debounce";
import { pushDebugEvent } from "../../../core/diagnostics/debug-events";
import { selectedConversationKey } from "../../../core/model/state/selected-chat";
import { isPageHidden } from "../../../core/platform/tab-probes";
import { readCachedHistoryTail } from "../../message-cache/history-cache";
import type { EngineCore } from "../engine/engine-core";
import { withCachedTail } from "../merge-page";
import { createJobQueue, isBackgroundWelcome } from "./job-queue";

const TICK_DELAY_MS = 200;
const JOB_TIMEOUT_MS = 12_000;

/** Shows the newest cached message of chats that have nothing in memory. Never asks the network. */
export function createWarmup({ store, deviceCaps, isAsking }: EngineCore, onJobDone: () => void) {
  const visited = new Set<string>();
  const ticker = createDebouncer(tick, TICK_DELAY_MS);
  const jobs = createJobQueue({
    maxQueued: deviceCaps.historyWarmupQueueMax,
    maxRunning: deviceCaps.historyWarmupConcurrency,
    jobTimeoutMs: JOB_TIMEOUT_MS,
    isEligible: (key) =>
      !visited.has(key) && key !== selectedConversationKey(store.get()) && !isAsking(key) && isBlank(key),
    run: showNewestCached,
    onJobTimeout: schedule,
  });

  function isBlank(key: string): boolean {
    const { historyLoaded, historyLoading, conversations } = store.get();
    return !historyLoaded[key] && !historyLoading[key] && !conversations[key]?.length;
  }

  function schedule(): void {
    if (store.get().netLeader) ticker.scheduleOnce();
  }

  function tick(): void {
    const state = store.get();
    if (!state.authed) jobs.clear();
    else if (isBackgroundWelcome(state)) {
      // A hidden page starts no new reads, but the ticker goes on while some are queued.
      if (deviceCaps.prefetchAllowed && !isPageHidden()) jobs.startJobs(state);
      if (jobs.hasQueued()) ticker.schedule(deviceCaps.historyWarmupDelayMs);
    }
  }

  async function showNewestCached(key: string): Promise<void> {
    const { selfId } = store.get();
    // Marked before the read, so that a chat without cached rows is not tried again at every tick.
    visited.add(key);
    const page = await readCachedHistoryTail(selfId, key, { limit: 1 });
    // The state is read anew, because the user, the owning tab or the chat's contents may have
    // changed during the read. Rows of a former account, or rows for a chat that has been filled
    // meanwhile, are dropped.
    const state = store.get();
    if (page.rows.length === 0) pushDebugEvent("history.warmup.skip_network", { key, reason: "local_first_no_cache" });
    else if (state.selfId === selfId && state.netLeader && isBlank(key))
      store.set(withCachedTail(state, key, page, {}));
    jobs.endJob(key);
    schedule();
    onJobDone();
  }

  function onAnswer(key: string): void {
    if (jobs.endJob(key)) schedule();
  }

  function clear(): void {
    ticker.cancel();
    jobs.clear();
    visited.clear();
  }

  return { schedule, onAnswer, clear, isBusy: jobs.isBusy, hasVisited: (key: string) => visited.has(key) };
}

export type Warmup = ReturnType<typeof createWarmup>;
