/*
 * Chooses and sends history requests for chats that are not open. A debounced tick checks that the
 * app may work in the background and starts a queued job; the job reads the chat's cache metadata,
 * picks the most pressing step and sends it. The answer or a time-out ends the job and schedules
 * the next tick. A chat for which nothing was sent rests for a while, so the queue moves on to
 * others.
 */
import { createDebouncer } from "../../../core/async/debounce";
import { pushDebugEvent } from "../../../core/diagnostics/debug-events";
import { selectedConversationKey } from "../../../core/model/state/selected-chat";
import { clamp } from "../../../core/numbers";
import { isPageHidden } from "../../../core/platform/tab-probes";
import { DAY_MS, MINUTE_MS } from "../../../core/units";
import type { HistoryCacheMeta } from "../../message-cache/cache-meta";
import { loadHistoryCachePrefs } from "../../message-cache/cache-prefs";
import { countCachedHistory, readHistoryCacheMeta } from "../../message-cache/history-cache";
import type { CatchUp } from "../engine/catch-up";
import type { EngineCore } from "../engine/engine-core";
import { SMALL_PAGE_ROWS } from "../engine/history-limits";
import { createJobQueue, isBackgroundWelcome } from "./job-queue";
import type { Warmup } from "./warmup";

const TICK_DELAY_MS = 450;
/** The least time between two requests of this work over a slow connection. */
const SLOW_GAP_MS = MINUTE_MS;
const JOB_GRACE_MS = 3000;
/** A chat with nothing to ask for is not looked at again for this long. */
const REST_MS = 300_000;

/**
 * The weaker the connection or device, the smaller the pages and the queue, and the longer the
 * waits and the age at which a delta counts as stale.
 */
const LIMITS = {
  slow: { pausedDelayMs: 1600, maxQueued: 30, olderRows: 120, deltaRows: 220, deltaStaleMs: 45 * MINUTE_MS },
  constrained: { pausedDelayMs: 1050, maxQueued: 50, olderRows: 160, deltaRows: 420, deltaStaleMs: 35 * MINUTE_MS },
  normal: { pausedDelayMs: 780, maxQueued: 70, olderRows: 200, deltaRows: 800, deltaStaleMs: 30 * MINUTE_MS },
};

/**
 * `since` marks a request for what is newer than that id. Otherwise `before` pages backwards, with
 * 0 standing for the newest page.
 */
interface Step {
  mode: "tail" | "delta" | "tail_revalidate" | "before" | "tail_repair";
  limit: number;
  since?: number;
  before?: number;
  reason?: string;
}

/** Brings the cache of the chats that are not open up to date, one request at a time. */
export function createBackfill(core: EngineCore, catchUp: CatchUp, warmup: Warmup) {
  const { store, deviceCaps, marks, budgets } = core;
  const limits = deviceCaps.slowNetwork ? LIMITS.slow : LIMITS[deviceCaps.constrained ? "constrained" : "normal"];
  // A request timeout of 5000 ms would give 8000 with the grace, which is raised to 12,000.
  const jobTimeoutMs = clamp(deviceCaps.historyRequestTimeoutMs + JOB_GRACE_MS, 12_000, 30_000);
  const restingUntil = new Map<string, number>();
  const ticker = createDebouncer(tick, TICK_DELAY_MS);
  // Starting from creation time makes even the first request over a slow link wait out the gap.
  let askedAt = performance.now();
  const jobs = createJobQueue({
    maxQueued: limits.maxQueued,
    maxRunning: 1,
    jobTimeoutMs,
    // The queue asks this both when it fills and when it starts a job, since a chat may have been
    // opened or visited in between.
    isEligible: (key) => isUnattended(key) && !warmup.hasVisited(key) && Date.now() >= (restingUntil.get(key) ?? 0),
    run: runJob,
    onJobTimeout(key) {
      pushDebugEvent("history.backfill.timeout", { key, timeout_ms: jobTimeoutMs });
      schedule();
    },
  });

  function isUnattended(key: string): boolean {
    return key !== selectedConversationKey(store.get()) && !core.isAsking(key);
  }

  function schedule(): void {
    if (store.get().netLeader) ticker.scheduleOnce();
  }

  function tick(): void {
    // When background work is unwelcome or the rooms are not listed yet, the tick ends without a
    // retry, and a later call to `schedule` has to resume it. The paused branches set their own
    // retry.
    const state = store.get();
    const isPaused = core.slowLink.isSlow() && performance.now() - askedAt < SLOW_GAP_MS;
    if (!state.authed) jobs.clear();
    else if (!isBackgroundWelcome(state) || !core.areRoomsListed()) return;
    else if (!deviceCaps.prefetchAllowed || isPageHidden()) {
      if (jobs.hasQueued()) ticker.schedule(limits.pausedDelayMs);
    } else if (isPaused || warmup.isBusy()) ticker.schedule(limits.pausedDelayMs);
    else jobs.startJobs(state);
  }

  /** Null when the chat's cache is fresh and complete. */
  function chooseStep(meta: HistoryCacheMeta | null): Step | null {
    const tail = { before: 0, limit: core.limits.cacheTailRows };
    if (!meta?.max_id) return { mode: "tail", ...tail, reason: meta ? "no_max_id" : "no_meta" };
    // A missing timestamp counts as 0, which makes the check look overdue.
    const { delta_checked_at: deltaAt = 0, tail_checked_at: tailAt = 0 } = meta;
    // New rows come before older ones: under the normal limits, a delta checked 31 minutes ago is
    // asked for again even if the chat still lacks older history.
    if (Date.now() - deltaAt > limits.deltaStaleMs) {
      const reason = deltaAt ? "stale_delta" : "no_delta_checked_at";
      return { mode: "delta", since: meta.max_id, limit: limits.deltaRows, reason };
    }
    if (Date.now() - tailAt > DAY_MS) return { mode: "tail_revalidate", ...tail, reason: "stale_tail" };
    if (meta.backfilled) return null;
    if (meta.min_id > 0) return { mode: "before", before: meta.min_id, limit: limits.olderRows };
    return { mode: "tail_repair", ...tail, reason: "missing_min_id" };
  }

  async function planStep(userId: string, key: string): Promise<Step | null> {
    const step = chooseStep(await readHistoryCacheMeta(userId, key));
    // Only the steps that extend the cache backwards are held to the user's limit; refreshing the
    // newest rows goes ahead regardless.
    if (step?.mode !== "before" && step?.mode !== "tail_repair") return step;
    const keepLatest = loadHistoryCachePrefs(userId).keepLatestPerConvo;
    const cached = await countCachedHistory(userId, key);
    if (cached < keepLatest) return step;
    pushDebugEvent("history.backfill.skip", { key, mode: "before", reason: "cache_limit", cached, keepLatest });
    return null;
  }

  function sendStep(key: string, step: Step): boolean {
    const { mode, since, before, limit } = step;
    // Over a slow connection, a small newest page would take the place of what the chat holds.
    const heldRows = store.get().conversations[key]?.length ?? 0;
    if (before === 0 && heldRows > SMALL_PAGE_ROWS && core.slowLink.isSlow()) return false;
    if (!budgets.pass(key, `backfill_${mode}`, core.limits.backgroundBudgetMs)) return false;
    if (since && marks.delta.has(key)) {
      pushDebugEvent("history.backfill.skip", { key, mode, reason: "delta_in_flight" });
      return false;
    }
    pushDebugEvent("history.backfill.request", { key, ...step });
    // Set only when a request really goes out, so refused steps do not prolong the slow-link gap.
    askedAt = performance.now();
    if (since) catchUp.sendDelta(key, since, limit);
    else core.sendRequest(key, { before_id: before, limit });
    return true;
  }

  /** Does one step for the chat. If that sends a request, the job goes on until the answer or its time-out ends it. */
  async function runJob(key: string): Promise<void> {
    const { selfId } = store.get();
    const step = selfId && (await planStep(selfId, key));
    const state = store.get();
    // The user may have changed, or the job may have been cleared or timed out, during the awaits;
    // sending then would act for the wrong account or a finished job.
    if (state.selfId !== selfId || !jobs.isRunning(key)) return;
    if (step && state.netLeader && sendStep(key, step)) return;
    // Reached both when no step is due and when a step was refused, so a refused chat is not
    // retried in a tight loop.
    restingUntil.set(key, Date.now() + REST_MS);
    endJob(key);
  }

  function endJob(key: string): void {
    // Answers also arrive for chats without a backfill job; those schedule nothing.
    if (jobs.endJob(key)) schedule();
  }

  function clear(): void {
    jobs.clear();
    restingUntil.clear();
  }

  // Over a slow link this reports idle even while jobs are queued.
  return { schedule, onAnswer: endJob, clear, isBusy: () => jobs.isBusy() && !core.slowLink.isSlow() };
}
