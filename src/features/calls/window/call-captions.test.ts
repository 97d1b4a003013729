/*
 * Covers a negative time, a dropped fraction of a second, and both sides of an hour.
 */
import { expect, test } from "vitest";
import { formatCallDuration } from "./call-captions";

test.each([
  [-5000, "0:00"],
  [65_900, "1:05"],
  [3_599_000, "59:59"],
  [3_725_000, "1:02:05"],
])("%i ms of a call read %s", (elapsedMs, text) => {
  expect(formatCallDuration(elapsedMs)).toBe(text);
});
