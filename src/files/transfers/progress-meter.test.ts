import { expect, test, vi } from "vitest";
import { advanceProgress, NO_PROGRESS } from "./progress-meter";

test("a burst of progress is shown once, and a standstill not at all", () => {
  vi.useFakeTimers();
  const meter = { ...NO_PROGRESS };
  const after = (waitMs: number, movedBytes: number) => {
    vi.advanceTimersByTime(waitMs);
    return advanceProgress(meter, movedBytes, 1000) && meter.lastProgress;
  };
  expect([after(0, 10), after(10, 500), after(200, 600), after(200, 601)]).toEqual([1, false, 60, false]);
});
