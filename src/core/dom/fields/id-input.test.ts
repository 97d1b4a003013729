/*
 * Formats a detached input in place, with `|` marking the caret before and after.
 */
import { expect, test } from "vitest";
import { buildElement } from "../build-element";
import { formatIdInputInPlace } from "./id-input";

// In "19|23-456" two digits precede the caret, so it stays at 2 while the hyphens move.
test.each([
  ["1234|", "123-4|"],
  ["123|456", "123|-456"],
  ["19|23-456", "19|2-345-6"],
  [" 12 34-5|", "123-45|"],
  ["123-|", "123|"],
  ["@na|me1234", "@na|me1234"],
])("typing %j leaves %j", (typed, expected) => {
  const field = buildElement("input");
  field.value = typed.replace("|", "");
  field.setSelectionRange(typed.indexOf("|"), typed.indexOf("|"));
  formatIdInputInPlace(field);
  expect([field.value, field.selectionStart]).toEqual([expected.replace("|", ""), expected.indexOf("|")]);
});
