import { expect, test } from "vitest";
import { isPassiveType } from "./object-urls";

test.each([
  ["image/png", true],
  ["audio/webm;codecs=opus", true],
  ["application/pdf", true],
  ["text/html", false],
  ["image/svg+xml", false],
  ["video/x+xml", false],
  ["image/png;a=b,text/html", false],
])("whether %s may keep its type on our origin: %s", (type, passive) => {
  expect(isPassiveType(type)).toBe(passive);
});
