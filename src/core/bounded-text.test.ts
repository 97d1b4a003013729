/*
 * Checks that names lose their direction controls and that cuts never split a character.
 */
import { expect, test } from "vitest";
import { asFileName, asLongText, asName, asNameOrNull, cutText } from "./bounded-text";

// The long name keeps its five-character ".docx", which leaves 250 of the 255 for the rest.
test.each([
  ["Отчёт\u202Efdp.exe", "Отчётfdp.exe"],
  [`${"я".repeat(400)}.docx`, `${"я".repeat(250)}.docx`],
  ["a".repeat(400), "a".repeat(255)],
])("the file name %j is read as what it is", (name, expected) => {
  expect(asFileName(name)).toBe(expected);
});

test("a name cannot turn round what is shown after it", () => {
  expect([asName("Чат\u202E"), asNameOrNull("Чат\u2067"), asNameOrNull(null)]).toEqual(["Чат", "Чат", null]);
});

test("a cut text keeps whole characters", () => {
  // The emoji fills places 2 and 3, so a cut at 3 would halve it.
  expect(cutText("ab😀", 3)).toBe("ab");
  for (const emoji of ["🇷🇺", "👍🏽", "👨‍👩‍👧"]) expect(cutText(`ab${emoji}`, 4)).toBe("ab");
  expect(cutText(`я${"\u0301".repeat(9)}`, 4), "one character that is too long").toBe("я\u0301\u0301\u0301");
  expect(asLongText("😀".repeat(5000))).toBe("😀".repeat(2000));
});
