import { isPageHidden } from "../core/platform/tab-probes";
import type { Store } from "../core/store";

const ACTIVITY_EVENTS = ["pointerdown", "mousedown", "keydown", "contextmenu", "wheel", "touchstart"];
/** Who comes back to the chats reads at first, and touches nothing. */
const READING_MS = 30_000;

/** When the user last did anything; updates wait for a quiet moment. */
export function installUserActivity(store: Store) {
  let lastInputAt = 0;
  let returnedAt = 0;

  function markUserActivity(): void {
    lastInputAt = Date.now();
  }

  function markReturn(): void {
    if (!isPageHidden()) returnedAt = Date.now();
  }

  const isReading = () => store.get().authed && Date.now() - returnedAt < READING_MS;

  for (const type of ACTIVITY_EVENTS) window.addEventListener(type, markUserActivity, { capture: true, passive: true });
  document.addEventListener("visibilitychange", markReturn);

  return { markUserActivity, getLastUserInputAt: () => (isReading() ? Date.now() : lastInputAt) };
}

export type UserActivity = ReturnType<typeof installUserActivity>;
