const IDLE_TIMEOUT_MS = 1200;

/** Runs the callback when the page has nothing better to do, and soon in any case. */
export function scheduleIdle(callback: () => void): void {
  if (typeof requestIdleCallback === "function") requestIdleCallback(() => callback(), { timeout: IDLE_TIMEOUT_MS });
  else setTimeout(callback, 0);
}
