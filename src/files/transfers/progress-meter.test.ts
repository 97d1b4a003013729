/*
 * Feeds one meter five reports on 1000 bytes under a fake clock.
 */
import { expect, test, vi } from "vitest";
import { advanceProgress, NO_PROGRESS } from "./progress-meter";

test("a burst of progress is shown once, a standstill not at all, and the end at once", () => {
  vi.useFakeTimers();
  const meter = { ...NO_PROGRESS };
  const after = (waitMs: number, movedBytes: number) => {
    vi.advanceTimersByTime(waitMs);
    return advanceProgress(meter, movedBytes, 1000) && meter.lastProgress;
  };
  // 500 bytes come only 10 ms after the last report; 601 round to the 60 already shown; 100% need
  // not wait.
  expect([after(0, 10), after(10, 500), after(200, 600), after(200, 601), after(10, 1000)]).toEqual([
    1,
    false,
    60,
    false,
    100,
  ]);
});
