/*
 * Follows repeated waits for one unfinished socket on a fake clock, where both the loss time and
 * the lock's minute can end a wait.
 */
import { expect, test, vi } from "vitest";
import { stubTabSharing } from "../../../testing/fakes/fake-tabs";
import { announceClosing, noteOutage, whenSocketsEnd } from "./late-delivery";

test("a socket that never ends holds a text back once, anew after each outage, but no longer than a minute", async () => {
  vi.useFakeTimers();
  stubTabSharing();
  // The text was written at -2 s, so the first loss time is 0 + 2 + 10 = 12. At 25 it becomes 62,
  // but the wait is capped at 20. From 46 on, the lock's end at 60 comes first.
  const looks = [
    { at: 0, wait: 12 },
    { at: 5, wait: 7 },
    { at: 25, isAfterOutage: true, wait: 20 },
    { at: 46, wait: 14 },
    { at: 50, isAfterOutage: true, wait: 10 },
    { at: 75, isAfterOutage: true, wait: 0 },
  ];
  const begun = Date.now();
  const seconds = () => (Date.now() - begun) / 1000;
  const waits: number[] = [];
  announceClosing(new Promise(() => {}));
  for (const { at, isAfterOutage } of looks) {
    await vi.advanceTimersByTimeAsync((at - seconds()) * 1000);
    if (isAfterOutage) noteOutage();
    void whenSocketsEnd(begun - 2000).then(() => waits.push(seconds() - at));
  }
  await vi.advanceTimersByTimeAsync(0);
  expect(waits).toEqual(looks.map(({ wait }) => wait));
});
