/** One pending run of `task`, which can be postponed, hurried or dropped. */
export function createDebouncer(task: () => void, defaultDelayMs = 0) {
  let timer: ReturnType<typeof setTimeout> | undefined;

  const isPending = () => timer !== undefined;

  function cancel(): void {
    // Each row of a list cancels at each redraw, and the browser takes its time even when there is nothing to clear.
    if (isPending()) clearTimeout(timer);
    timer = undefined;
  }

  function run(): void {
    timer = undefined;
    task();
  }

  /** Runs the task now, in place of the pending run if there is one. */
  function runNow(): void {
    cancel();
    task();
  }

  /** Starts the wait anew. */
  function schedule(delayMs = defaultDelayMs): void {
    cancel();
    timer = setTimeout(run, delayMs);
  }

  /** Starts the wait unless one is running, so that a stream of calls cannot put the task off for ever. */
  function scheduleOnce(delayMs = defaultDelayMs): void {
    if (!isPending()) schedule(delayMs);
  }

  /** Runs the task now if a run is pending. */
  function flush(): void {
    if (isPending()) runNow();
  }

  return { schedule, scheduleOnce, runNow, flush, cancel, isPending };
}
