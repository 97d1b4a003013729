/*
 * Watches history requests that may stay unanswered. Arming starts a timer for one chat and mode;
 * when it runs out, the failure is counted, reported as an incident and handed to `onTimeout`.
 * Nothing is sent again from here, so the caller has to repeat the request and arm its timer anew.
 */
import { createKeyedTimers } from "../../../core/async/keyed-timers";
import type { ReportIncident } from "../../../core/diagnostics/report-incident";
import type { Store } from "../../../core/store";
import { getHistorySync } from "../history-sync";

const MAX_RETRIES = 2;
const FINAL_INCIDENT_DEDUPE_MS = 120_000;
const INCIDENT = "history_request_timeout";

/** "before" covers the newest page and older pages. */
export type RequestMode = "before" | "delta";

export interface RequestTimeout {
  key: string;
  mode: RequestMode;
  attempts: number;
  canRetry: boolean;
}

interface TimeoutOptions {
  store: Store;
  timeoutMs: number;
  reportIncident: ReportIncident;
  onTimeout: (timeout: RequestTimeout) => void;
}

export function createRequestTimeouts({ store, timeoutMs, reportIncident, onTimeout }: TimeoutOptions) {
  const timers = createKeyedTimers(timeoutMs);
  const attemptCounts = new Map<string, number>();

  function expire(key: string, mode: RequestMode): void {
    const slot = `${key}:${mode}`;
    // With two retries allowed, the first and second expiry of a slot give `canRetry` true, and
    // the third gives false.
    const attempts = (attemptCounts.get(slot) ?? 0) + 1;
    const canRetry = attempts <= MAX_RETRIES;
    // Stored before the callback runs, so that a `forget` called from `onTimeout` is not undone.
    attemptCounts.set(slot, attempts);

    const { loaded, loading, hasMore, cursor } = getHistorySync(store.get(), key);
    const record = {
      history_loaded: loaded,
      history_loading: loading,
      history_has_more: hasMore,
      history_cursor: cursor,
    };
    const dedupe = canRetry
      ? { key: `${INCIDENT}:${slot}:retry`, dedupeMs: timeoutMs }
      : { key: `${INCIDENT}:${slot}:final`, dedupeMs: FINAL_INCIDENT_DEDUPE_MS };
    reportIncident(INCIDENT, { mode, attempts, final_failure: !canRetry, ...record }, dedupe);
    onTimeout({ key, mode, attempts, canRetry });
  }

  function arm(key: string, mode: RequestMode): void {
    timers.start(`${key}:${mode}`, () => expire(key, mode));
  }

  /** Stops the timer and forgets the failed attempts. */
  function forget(key: string, ...modes: RequestMode[]): void {
    for (const mode of modes) {
      timers.stop(`${key}:${mode}`);
      attemptCounts.delete(`${key}:${mode}`);
    }
  }

  // `stopAll` leaves the counts alone: a slot that has expired twice fails for good at its next
  // expiry.
  return { arm, forget, stopAll: timers.stopAll };
}
