/*
 * Checks which types an object URL may bear, by the predicate and by the blob that reaches
 * URL.createObjectURL.
 */
import { expect, test, vi } from "vitest";
import { createObjectUrl, isPassiveType } from "./object-urls";

// A comma is accepted only within a recording's codecs, which are cut off first; anywhere else it
// could start a second type.
test.each([
  ["image/png", true],
  ["audio/webm;codecs=opus", true],
  ["video/webm;codecs=vp8,opus", true],
  ["video/webm,text/html;a", false],
  ["application/pdf", true],
  ["text/html", false],
  ["image/svg+xml", false],
  ["video/x+xml", false],
  ["image/png;a=b,text/html", false],
])("whether %s may keep its type on our origin: %s", (type, passive) => {
  expect(isPassiveType(type)).toBe(passive);
});

test("a recording keeps its type behind an address, without the codecs", () => {
  const made = vi.spyOn(URL, "createObjectURL");
  createObjectUrl(new Blob(["x"], { type: "video/webm;codecs=vp8,opus" }));
  expect(made.mock.lastCall?.[0]).toMatchObject({ type: "video/webm" });
});

test("a type that a blob cannot hold leaves no untyped bytes behind an address", () => {
  const made = vi.spyOn(URL, "createObjectURL");
  // A Blob turns a type with a non-ASCII character into an empty one, so judging the requested
  // text would not be enough.
  createObjectUrl(new Blob(["<script>"]), "image/png;\u00e9");
  expect(made.mock.lastCall?.[0]).toMatchObject({ type: "application/octet-stream" });
});
