/*
 * Runs the scroller on fake timers to check how long a scroll takes and where it ends.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { buildElement } from "../../core/dom/build-element";
import { createSmoothScroller } from "./smooth-scroll";

const FRAME_MS = 16;

beforeEach(() => void vi.useFakeTimers());

function tallHost() {
  // Targets are clamped to the scrollable height, so the host needs one above 3000.
  const host = Object.defineProperty(buildElement("div"), "scrollHeight", { value: 5000 });
  return { host, scrollTo: createSmoothScroller(host) };
}

// Duration is distance times 0.618, held within 220 to 900: 61.8 is raised, 618 stays, 1854 is
// cut.
test.each([
  [100, 220],
  [1000, 618],
  [3000, 900],
])("a scroll of %i px takes %i ms", (distance, durationMs) => {
  const { host, scrollTo } = tallHost();
  scrollTo(() => distance);
  vi.advanceTimersByTime(durationMs - FRAME_MS);
  expect(host.scrollTop).toBeLessThan(distance);
  vi.advanceTimersByTime(2 * FRAME_MS);
  expect(host.scrollTop).toBe(distance);
});

test("a second scroll takes over, and ends at its target even when that moves on the way", () => {
  const { host, scrollTo } = tallHost();
  let target = 100;
  scrollTo(() => 3000);
  scrollTo(() => target);
  vi.advanceTimersByTime(100);
  // Still under way: 100 px takes 220 ms.
  target = 150;
  vi.advanceTimersByTime(1000);
  expect(host.scrollTop).toBe(150);
});
