/*
 * Covers link filtering by scheme and the encoding of broken text.
 */
import { expect, test } from "vitest";
import { encodeAddressPart, sanitizeUrl } from "./urls";

// URL parsing drops the tab inside "java\tscript:", so the scheme is judged as javascript: and
// refused.
test.each([
  [" /a b ", "https://chat.test/a%20b"],
  ["HTTP://Other.test", "http://other.test/"],
  ["java\tscript:alert(1)", null],
  ["blob:https://chat.test/1", null],
  ["http://", null],
  ["  ", null],
])("the link %j becomes %s", (text, expected) => {
  expect(sanitizeUrl(text, { base: "https://chat.test/app/", allowedProtocols: ["http:", "https:"] })).toBe(expected);
});

test("half a character in a file's id or a call's room makes no address fail", () => {
  expect(encodeAddressPart("a/\ud83d")).toBe("a%2F%EF%BF%BD");
});
