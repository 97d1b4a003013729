/*
 * Checks `findDifference` by writing its insertion in brackets over the range that it replaces.
 */
import { expect, test } from "vitest";
import { findDifference } from "./typed-text";

test.each([
  ["раз три", "раз два три", "раз [два ]три"],
  ["раз ", "раз\n\n> два\n", "раз[\n\n> два\n]"],
  // These begin or end alike, inside of the emoji.
  ["😀😁", "😀😂😁", "😀[😂]😁"],
  ["🇺🇦", "🇺🇸🇺🇦", "[🇺🇸]🇺🇦"],
  ["👩‍👧!", "👨‍👧!", "[👨‍👧]!"],
  ["👍", "👍🏽", "[👍🏽]"],
  ["ааа", "ааа", "ааа[]"],
])("%j becomes %j by %j", (before, after, marked) => {
  const { start, end, insertText } = findDifference(before, after);
  // In the first row start and end are both 4: "два " goes in and nothing is dropped.
  expect(`${before.slice(0, start)}[${insertText}]${before.slice(end)}`).toBe(marked);
});
