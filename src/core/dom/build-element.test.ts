/*
 * Checks the markup that `buildElement` produces, and the keyboard hints that it adds where the
 * caller gave none.
 */
import { expect, test } from "vitest";
import { buildElement } from "./build-element";

test("texts stay texts, and absent attributes and children are left out", () => {
  const element = buildElement("p", { title: undefined, "aria-hidden": false }, ["<b>жирно</b>", null, false]);
  expect(element.outerHTML).toBe('<p aria-hidden="false">&lt;b&gt;жирно&lt;/b&gt;</p>');
});

test.each([
  ["input", { type: "search" }, ["off", "search", "search"]],
  ["input", { type: "number" }, ["off", "numeric", "done"]],
  ["input", { type: "checkbox" }, [null, null, null]],
  ["textarea", { enterkeyhint: "send" }, ["off", "text", "send"]],
] as const)("a %s with %o gets the fitting keyboard", (tag, attributes, expected) => {
  // An unset attribute reads as null, so the checkbox row shows that no hints were added. In the
  // last row "send" stays, since defaults fill only what is absent.
  const field = buildElement(tag, attributes);
  expect(["autocorrect", "inputmode", "enterkeyhint"].map((name) => field.getAttribute(name))).toEqual(expected);
});
