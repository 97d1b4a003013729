/*
 * Drives the installer through a detached sidebar and handle, and reads back what it leaves
 * behind: the CSS variable on the root element, the sidebar's class and the stored entry. A
 * detached element measures 0 px wide, so a drag starts from the restored width and the sums stay
 * exact.
 */
import { expect, test } from "vitest";
import { buildElement } from "../dom/build-element";
import { installSidebarResize } from "./sidebar-resize";

const KEY = "sidebar-left-width";
const shownWidth = () => document.documentElement.style.getPropertyValue("--current-sidebar-left-width");

function install(stored: string | null) {
  if (stored) localStorage.setItem(KEY, stored);
  const [sidebar, handle] = [buildElement("aside"), buildElement("div")];
  // A synthetic pointer is not active, and a browser's own method would throw for its id.
  handle.setPointerCapture = () => {};
  installSidebarResize(sidebar, handle);
  const pointer = (type: string, clientX: number, pointerId = 1) =>
    handle.dispatchEvent(new PointerEvent(type, { clientX, pointerId }));
  return { sidebar, pointer };
}

test.each([
  [null, "420px", null],
  ["150", "80px", "0"],
  ["250", "308px", "308"],
  ["500", "420px", "420"],
])("a stored width of %s is shown as %s and kept as %s", (stored, shown, kept) => {
  install(stored);
  expect([shownWidth(), localStorage.getItem(KEY)]).toEqual([shown, kept]);
});

test("dragging far left collapses the sidebar at once and stores that on release", () => {
  const { sidebar, pointer } = install("320");
  pointer("pointerdown", 320);
  pointer("pointermove", 190);
  // A second pointer must change nothing: obeyed, it would open the sidebar to 400 px.
  pointer("pointermove", 400, 2);
  expect([shownWidth(), sidebar.className, localStorage.getItem(KEY)]).toEqual(["80px", "sidebar-collapsed", "320"]);
  pointer("pointerup", 190);
  pointer("pointermove", 400);
  expect([shownWidth(), localStorage.getItem(KEY), document.body.style.cursor]).toEqual(["80px", "0", ""]);
});
