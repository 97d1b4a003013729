/*
 * Checks when the drawn window follows the reader and when it stays put.
 */
import { expect, test } from "vitest";
import { computeVirtualStart } from "./drawn-window";

test.each([
  ["stays for a drift of 35 rows", 300, 415, 300],
  ["follows a drift of 40", 300, 420, 340],
  ["makes the last small move to the top", 10, 70, 0],
  ["and to the end", 750, 900, 760],
  ["is pulled back into a chat that has shrunk", 5000, 830, 760],
])("the window %s", (_, currentStart, readerIndex, expected) => {
  // Half the overscan makes 40 rows the smallest move, except onto either end: 0 or 1000 - 240 =
  // 760.
  const limits = { threshold: 320, windowSize: 240, overscan: 80 };
  expect(computeVirtualStart({ msgsLength: 1000, currentStart, readerIndex }, limits)).toBe(expected);
});
