import { expect, test, vi } from "vitest";
import { stubTabSharing } from "../../../testing/fakes/fake-tabs";
import { announceClosing, whenSocketsEnd } from "./late-delivery";

test("a socket that never ends is waited for at each return, but no longer than a minute after it was closed", async () => {
  vi.useFakeTimers();
  stubTabSharing();
  const writtenAt = Date.now() - 2000;
  announceClosing(new Promise(() => {}));
  const waits: number[] = [];
  for (let looks = 0; looks < 4; looks++) {
    const begun = Date.now();
    const wait = whenSocketsEnd(writtenAt).then(() => waits.push((Date.now() - begun) / 1000));
    await vi.advanceTimersByTimeAsync(25_000);
    await wait;
  }
  expect(waits).toEqual([12, 20, 10, 0]);
});
