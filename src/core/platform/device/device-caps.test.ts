/*
 * Fakes the members of `navigator` and the media queries that match, then checks the caps that
 * come out. Each row names just the fields it is about, since `toMatchObject` ignores the rest.
 */
import { expect, test } from "vitest";
import { fakeDevice } from "../../../testing/fakes/fake-device";
import { detectDeviceCaps } from "./device-caps";

const strong = { deviceMemory: 8, hardwareConcurrency: 8 };

// A silent device counts as 4 GB, so it is constrained: 7 downloads times 0.7 is 4.9, hence 5
// prefetches. 32 cores are counted as 12, and 12 times 0.75 is 9, cut to 7.
test.each([
  [
    "a device that reports nothing",
    {},
    [],
    { constrained: true, slowNetwork: false, fileGetMax: 7, fileGetPrefetch: 5 },
  ],
  ["a strong desktop", strong, [], { constrained: false, fileGetPrefetch: 7, historyWarmupConcurrency: 6 }],
  ["a strong tablet", strong, ["(any-pointer: coarse)"], { constrained: true, historyWarmupConcurrency: 5 }],
  ["32 cores", { ...strong, hardwareConcurrency: 32 }, [], { historyWarmupConcurrency: 7 }],
  [
    "a 3G network",
    { connection: { effectiveType: "3G" } },
    [],
    { slowNetwork: true, prefetchAllowed: true, fileGetPrefetch: 4, historyWarmupConcurrency: 3 },
  ],
  [
    "the data saver",
    { ...strong, connection: { saveData: true } },
    [],
    { constrained: true, prefetchAllowed: false, fileGetTimeoutMs: 45_000 },
  ],
])("queues are sized for %s", (_, members, queries, expected) => {
  fakeDevice(members, queries);
  expect(detectDeviceCaps()).toMatchObject(expected);
});
