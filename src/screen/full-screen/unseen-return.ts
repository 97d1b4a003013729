import { createDebouncer } from "../../core/async/debounce";
import type { AppState } from "../../core/model/app-state";
import { isReturning } from "../../core/model/state/account/online";
import { isPageHidden } from "../../core/platform/tab-probes";

/** Most sign-ins with a held session are answered sooner. */
const UNSEEN_MS = 1500;

/**
 * A hidden tab has no connection, so every glance away ends in a new sign-in with the session that is still held.
 * This decides whether the sign-in page may stay away: until the user has waited at the tab for the server's answer for
 * a while in vain. Without a network no page could sign anybody in, so the chats stay in view, to read and to write in.
 */
export function createUnseenReturn(redraw: () => void) {
  const patience = createDebouncer(() => {
    isLate = true;
    redraw();
  }, UNSEEN_MS);
  let awaitsAnswer = false;
  let isLate = false;

  function startWaiting(): void {
    isLate = false;
    patience.cancel();
    if (awaitsAnswer && !isPageHidden()) patience.schedule();
  }

  document.addEventListener("visibilitychange", () => {
    const wasLate = isLate;
    startWaiting();
    if (wasLate) redraw();
  });

  return function isUnseenReturn(state: AppState): boolean {
    const returning = isReturning(state);
    const isAsking = returning && state.conn === "connected";
    if (isAsking !== awaitsAnswer) {
      awaitsAnswer = isAsking;
      startWaiting();
    }
    return returning && !isLate;
  };
}
