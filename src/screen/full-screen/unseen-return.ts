import { createDebouncer } from "../../core/async/debounce";
import { isTextField } from "../../core/dom/build-element";
import type { AppState } from "../../core/model/app-state";
import { isReturning } from "../../core/model/state/account/online";
import { isPageHidden } from "../../core/platform/tab-probes";

/** Most sign-ins with a held session are answered sooner. */
const UNSEEN_MS = 1500;

function isWriting(): boolean {
  const field = document.activeElement;
  return isTextField(field) && field.value !== "";
}

/**
 * A hidden tab has no connection, so every glance away ends in a new sign-in with the session that is still held.
 * This decides whether the sign-in page may stay away: until the user has waited at the tab for the server's answer for
 * a while in vain. Without a network no page could sign anybody in, so the chats stay in view, to read and to write in.
 * Nor does the page come over a text that is being written, since the next words would go nowhere.
 */
export function createUnseenReturn(redraw: () => void) {
  const patience = createDebouncer(() => {
    isLate = !isWriting();
    if (isLate) redraw();
    else patience.schedule();
  }, UNSEEN_MS);
  let awaitsAnswer = false;
  let isLate = false;

  function startWaiting(): void {
    isLate = false;
    patience.cancel();
    if (awaitsAnswer && !isPageHidden()) patience.schedule();
  }

  /** Whatever sends or clears the text starts the wait anew, or the page could come just as the next text is begun. */
  function waitForWriter(): void {
    if (patience.isPending() && isWriting()) patience.schedule();
  }

  for (const type of ["keydown", "pointerdown"]) document.addEventListener(type, waitForWriter, true);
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
