import { createKeyedTimers } from "../../../core/async/keyed-timers";
import { selectedConversationKey } from "../../../core/model/state/selected-chat";
import type { HistoryResult } from "../history-result";
import type { EngineCore } from "./engine-core";
import { PAGE_ROWS } from "./history-limits";

/**
 * Asks for what has come since a known message, page by page until the newest is reached, and tells whoever waits for
 * the chat to be up to date.
 */
export function createCatchUp({ store, marks, missed, budgets, timeouts, deviceCaps, sendRequest }: EngineCore) {
  // What this tab has asked for. `marks.delta` cannot tell that: every error frame clears it, and so does the answer to
  // another tab's request, which this tab hears too.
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

  /**
   * After a reconnect, fetches the newest page for the edits, reactions and deletions that a delta leaves out. The
   * delta goes first: without it there could be a gap below the page, and the older messages on screen would be
   * dropped.
   */
  function askForChanges(key: string): void {
    if (key === selectedConversationKey(store.get())) sendDelta(key, null, PAGE_ROWS);
    else missed.note(key);
  }

  /**
   * Answers true once the chat is up to date. The promise settles before the dispatcher applies the answer, but its
   * callers go on in a microtask, and so find the new messages in the state.
   */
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
