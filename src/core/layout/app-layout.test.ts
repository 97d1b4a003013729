/*
 * Checks what the built frame leaves in the root element, and which keyboard attributes the
 * message field gets on each platform.
 */
import { expect, test } from "vitest";
import { buildElement } from "../dom/build-element";
import { createAppLayout } from "./app-layout";

test.each([
  ["keeps the splash in front of the frame", ["stale", "boot", "stale"], ["boot", "app"]],
  ["holds the frame alone without a splash", ["stale"], ["app"]],
])("the root %s", (_, before, after) => {
  const root = buildElement("div", {}, ["text", ...before.map((name) => buildElement("div", { class: name }))]);
  const layout = createAppLayout(root, { iosStandalone: false });

  expect([...root.children].map((child) => child.className)).toEqual(after);
  expect(root.childNodes).toHaveLength(after.length);
  // Counts only handles attached under the root, so one left out of the tree lowers the number: 3
  // from the header, 4 from the sidebar, 7 from the chat, 18 from the input area and 5 made in
  // `createAppLayout`.
  expect(Object.values(layout).filter((handle) => root.contains(handle))).toHaveLength(37);
});

test.each([
  [false, ["false", "off", "off"]],
  [true, ["true", "on", "sentences"]],
])("the keyboard assists the composer only in the installed iOS app (%s)", (iosStandalone, expected) => {
  const { input } = createAppLayout(buildElement("div"), { iosStandalone });
  expect(["spellcheck", "autocorrect", "autocapitalize"].map((name) => input.getAttribute(name))).toEqual(expected);
});
