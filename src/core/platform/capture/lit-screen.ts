/**
 * Keeps the screen from going dark by itself, which would hide the page, until `signal` is aborted. Where the browser
 * refuses or knows no such thing, nothing happens.
 */
export function keepScreenLit(signal: AbortSignal): void {
  let lock: WakeLockSentinel | undefined;

  async function ask(): Promise<void> {
    if (lock?.released === false) return;
    const granted = await navigator.wakeLock?.request("screen").catch(() => undefined);
    const release = () => void granted?.release();
    if (signal.aborted) release();
    else signal.addEventListener("abort", release);
    lock = granted;
  }

  void ask();
  // An iPhone allows it only in a touch, which counts when it ends. A hidden page loses it.
  window.addEventListener("touchend", ask, { signal, capture: true });
  document.addEventListener("visibilitychange", ask, { signal });
}
