import { createKeyedTimers } from "../../../core/async/keyed-timers";
import { selectedConversationKey } from "../../../core/model/state/selected-chat";
import { extendCachedRun } from "../../message-cache/history-cache";
import type { HistoryResult } from "../history-result";
import { getHistorySync } from "../history-sync";
import { withLongerRun } from "../merge-page";
import type { EngineCore } from "./engine-core";
import { PAGE_ROWS } from "./history-limits";

interface Asked {
  /** Null for the newest page. */
  sinceId: number | null;
  limit: number;
  /** The answer's bounds, while the message before its oldest is asked for. */
  delta?: { oldestId: number; newestId: number };
  /** The whole newest page, which follows a small one. */
  isWhole?: boolean;
}

/**
 * Asks for what has come since a known message, page by page until nothing newer comes, and tells whoever waits for the
 * chat to be up to date.
 */
export function createCatchUp(core: EngineCore) {
  const { store, marks, missed, budgets, timeouts, deviceCaps, slowLink, sendRequest } = core;
  // What this tab has asked for. `marks.delta` cannot tell that: the answer to another tab's request, which this tab
  // hears too, clears it.
  const asked = new Map<string, Asked>();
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

  function startRequest(key: string, request: Asked): void {
    // Who waits for the chat waits for each request anew.
    if (waitTimers.has(key)) startWait(key);
    asked.set(key, request);
    marks.delta.add(key);
    budgets.record(key, "delta");
    timeouts.arm(key, "delta");
  }

  /** Without an id to start from, asks for the newest page instead. */
  function sendDelta(key: string, sinceId: number | null, limit: number, isWhole = false): void {
    startRequest(key, { sinceId, limit, isWhole });
    sendRequest(key, sinceId ? { since_id: sinceId, limit } : { since_id: null, before_id: 0, limit: PAGE_ROWS });
  }

  function endDelta(key: string): void {
    marks.delta.delete(key);
    timeouts.forget(key, "delta");
  }

  /** Whether the whole newest page is on its way, after a small one. */
  function awaitsWholePage(key: string): boolean {
    return marks.delta.has(key) && Boolean(asked.get(key)?.isWhole);
  }

  function onNewestPage({ key, oldestId, isSmall }: HistoryResult, isInTime: boolean): void {
    // Another tab has asked for this page.
    if (isSmall && awaitsWholePage(key)) return;
    missed.settle(key, isSmall);
    if (!isSmall || oldestId <= (getHistorySync(store.get(), key).contiguousTo ?? 0)) release(key, true);
    // What has changed below the page is asked for after the delta that is under way.
    if (marks.delta.has(key) && asked.get(key)?.sinceId) return;
    if (isSmall && (isInTime || waiters.has(key))) {
      // What is waited for, or has changed, may lie below.
      slowLink.trust(key);
      sendDelta(key, null, PAGE_ROWS, true);
    } else {
      asked.delete(key);
      endDelta(key);
    }
  }

  function onDelta({ key, sinceId, oldestId, newestId }: HistoryResult): void {
    const { sinceId: askedId, limit = PAGE_ROWS, delta } = asked.get(key) ?? {};
    // This tab has its delta already, so another tab has asked for this one.
    if (delta) return;
    const isAnswer = askedId && (sinceId ?? askedId) === askedId;
    if (isAnswer && newestId > askedId) {
      startRequest(key, { sinceId: askedId, limit, delta: { oldestId, newestId } });
      sendRequest(key, { before_id: oldestId, limit: 1 });
      return;
    }
    if (isAnswer) {
      asked.delete(key);
      release(key, true);
    }
    if (isAnswer && missed.has(key)) askForChanges(key);
    else endDelta(key);
  }

  /**
   * A server may send only some of the messages that a delta asks for, the oldest or the newest. So they follow on the
   * unbroken run only if the message before them belongs to it. Answers whether this was the page with that message.
   */
  function onMessageBefore({ key, beforeId, newestId }: HistoryResult): boolean {
    const { sinceId, limit = PAGE_ROWS, delta } = asked.get(key) ?? {};
    if (!sinceId || !delta || beforeId !== delta.oldestId) return false;
    const joins = newestId <= sinceId;
    if (joins) {
      store.set((state) => withLongerRun(state, key, sinceId, delta.newestId));
      void extendCachedRun(store.get().selfId, key, sinceId, delta.newestId);
    }
    sendDelta(key, joins ? delta.newestId : null, limit);
    return true;
  }

  /**
   * After a reconnect, fetches the newest page for the edits, reactions and deletions that a delta leaves out. The
   * delta goes first: without it there could be a gap below the page, and the older messages on screen would be
   * dropped. Both count as one attempt, or a server that refuses only the page would be asked for ever.
   */
  function askForChanges(key: string): void {
    if (key === selectedConversationKey(store.get())) {
      sendDelta(key, null, PAGE_ROWS);
    } else {
      endDelta(key);
      missed.note(key);
    }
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

  return { sendDelta, onNewestPage, awaitsWholePage, onDelta, onMessageBefore, whenCaughtUp, abandon };
}

export type CatchUp = ReturnType<typeof createCatchUp>;
