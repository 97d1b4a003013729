/*
 * Checks the middle and both limits: 900 - 120 would be 780, but the last window starts at 760.
 */
import { expect, test } from "vitest";
import { virtualStartForIndex } from "./virtual-window";

test("a window centres on a line as far as the list allows", () => {
  expect([10, 500, 900].map((index) => virtualStartForIndex(1000, index, 240))).toEqual([0, 380, 760]);
});
