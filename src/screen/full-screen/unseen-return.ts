import { createDebouncer } from "../../core/async/debounce";
import type { AppState } from "../../core/model/app-state";
import { isReturning } from "../../core/model/state/account/online";
import { isPageHidden } from "../../core/platform/tab-probes";

/** Most returns to the tab take less: a connection and one answer. */
const UNSEEN_MS = 1500;

/**
 * A hidden tab has no connection, so every glance away ends in a new sign-in with the session that is still held.
 * This decides whether the sign-in page may stay away: until the user has looked at the tab for a while in vain.
 */
export function createUnseenReturn(redraw: () => void) {
  const patience = createDebouncer(() => {
    isLate = true;
    redraw();
  }, UNSEEN_MS);
  let wasReturning = false;
  let isLate = false;

  function startWaiting(): void {
    isLate = false;
    patience.cancel();
    if (wasReturning && !isPageHidden()) patience.schedule();
  }

  document.addEventListener("visibilitychange", () => {
    const wasLate = isLate;
    startWaiting();
    if (wasLate) redraw();
  });

  return function isUnseenReturn(state: AppState): boolean {
    const returning = isReturning(state);
    if (returning !== wasReturning) {
      wasReturning = returning;
      startWaiting();
    }
    return returning && !isLate;
  };
}
