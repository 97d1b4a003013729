import { createKeyedTimers } from "../../../core/async/keyed-timers";
import { selectedConversationKey } from "../../../core/model/state/conversation-keys";
import type { HistoryResult } from "../history-result";
import type { EngineCore } from "./engine-core";
import { PAGE_ROWS } from "./history-limits";

/** Deltas, repeated until one reaches the newest message, and those who wait for that. */
export function createCatchUp({ store, marks, missed, budgets, timeouts, deviceCaps, sendRequest }: EngineCore) {
  // Outlives the delta mark, which any error frame and any other tab's answer take away.
  const asked = new Map<string, { sinceId: number | null; limit: number }>();
  const waiters = new Map<string, ((answered: boolean) => void)[]>();
  const waitTimers = createKeyedTimers(deviceCaps.historyRequestTimeoutMs);

  function release(key: string, answered: boolean): void {
    waitTimers.stop(key);
    for (const resolve of waiters.get(key) ?? []) resolve(answered);
    waiters.delete(key);
  }

  function startWait(key: string): void {
    waitTimers.start(key, () => release(key, false));
  }

  /** Without an id to start from, asks for the newest page instead. */
  function sendDelta(key: string, sinceId: number | null, limit: number): void {
    asked.set(key, { sinceId, limit });
    budgets.record(key, "delta");
    marks.delta.add(key);
    timeouts.arm(key, "delta");
    sendRequest(key, sinceId ? { since_id: sinceId, limit } : { since_id: null, before_id: 0, limit: PAGE_ROWS });
  }

  function endDelta(key: string): void {
    marks.delta.delete(key);
    timeouts.forget(key, "delta");
  }

  function onNewestPage(key: string): void {
    missed.settle(key);
    if (asked.get(key)?.sinceId === null) {
      asked.delete(key);
      endDelta(key);
    }
    release(key, true);
  }

  function onDelta({ key, sinceId, rows, newestId }: HistoryResult): void {
    endDelta(key);
    const request = asked.get(key);
    if (!request?.sinceId || (sinceId ?? request.sinceId) !== request.sinceId) return;
    asked.delete(key);
    if (rows.length < request.limit || newestId <= request.sinceId) {
      release(key, true);
      if (missed.has(key)) askForChanges(key);
      return;
    }
    if (waitTimers.has(key)) startWait(key);
    sendDelta(key, newestId, request.limit);
  }

  /** The delta has closed the gap, so the newest page joins what the reader has loaded. */
  function askForChanges(key: string): void {
    if (key === selectedConversationKey(store.get())) sendDelta(key, null, PAGE_ROWS);
    else missed.note(key);
  }

  /** The promise continues in a microtask, by when the dispatcher has applied the answer. */
  function whenCaughtUp(key: string): Promise<boolean> {
    if (!waitTimers.has(key)) startWait(key);
    return new Promise((resolve) => waiters.set(key, [...(waiters.get(key) ?? []), resolve]));
  }

  function abandon(): void {
    asked.clear();
    for (const key of waiters.keys()) release(key, false);
  }

  return { sendDelta, onNewestPage, onDelta, whenCaughtUp, abandon };
}

export type CatchUp = ReturnType<typeof createCatchUp>;
