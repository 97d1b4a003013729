/*
 * Checks that copyText falls back to the page's copy command once writeText is rejected, using a
 * stub that records what the temporary field holds.
 */
import { afterEach, expect, test, vi } from "vitest";
import { copyText } from "./clipboard";

afterEach(() => Reflect.deleteProperty(document, "execCommand"));

test.each([true, false])("without the clipboard, the copy command decides (%s) and leaves no field", async (works) => {
  vi.spyOn(navigator.clipboard, "writeText").mockRejectedValue(new Error("denied"));
  const offered: unknown[] = [];
  Reflect.set(document, "execCommand", () => {
    offered.push(document.querySelector("textarea")?.value);
    return works;
  });

  expect(await copyText("привет")).toBe(works);
  expect(await copyText("")).toBe(false);
  // A single entry proves that the empty text never reached the command.
  expect(offered).toEqual(["привет"]);
  expect(document.querySelector("textarea")).toBeNull();
});
