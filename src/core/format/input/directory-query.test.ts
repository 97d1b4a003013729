/*
 * Checks how typed search text becomes a directory query of one of three kinds, or null, and how
 * text is converted between the Russian and Latin keyboard layouts.
 */
import { expect, test } from "vitest";
import { parseDirectorySearchQuery } from "./directory-query";
import { convertKeyboardLayout } from "./keyboard-layout";

test.each<readonly [string, object | null]>([
  ["GRP-X1", { query: "grp-x1", kind: "room_id" }],
  ["john_doe", { query: "@john_doe", kind: "handle" }],
  [" @John.Doe ", { query: "@johndoe", kind: "handle" }],
  ["@Иван", { query: "@bdfy", kind: "handle" }],
  ["123-456", { query: "123-456", kind: "id" }],
  ["12345", { query: "12345", kind: "id" }],
  ["1".repeat(300), { query: "1".repeat(256), kind: "id" }],
  ...["", "b-", "12", "@ab", "иван", "john doe", `@${"a".repeat(17)}`].map((text) => [text, null] as const),
])("the search input %j asks the directory for %j", (text, expected) => {
  expect(parseDirectorySearchQuery(text)).toEqual(expected);
});

test("a text is retyped in the other layout, keeping its capitals", () => {
  expect(convertKeyboardLayout("Ghbdtn [ 😀", "enToRu")).toBe("Привет х 😀");
  expect(convertKeyboardLayout("Руддщ Х", "ruToEn")).toBe("Hello [");
});
