const ACTIVITY_EVENTS = ["pointerdown", "mousedown", "keydown", "contextmenu", "wheel", "touchstart"];

/** When the user last did anything; updates wait for a quiet moment. */
export function installUserActivity() {
  let lastInputAt = Date.now();

  function markUserActivity(): void {
    lastInputAt = Date.now();
  }

  for (const type of ACTIVITY_EVENTS) window.addEventListener(type, markUserActivity, { capture: true, passive: true });

  return { markUserActivity, getLastUserInputAt: () => lastInputAt };
}

export type UserActivity = ReturnType<typeof installUserActivity>;
