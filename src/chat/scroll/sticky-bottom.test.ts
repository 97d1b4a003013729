/*
 * Checks when a moved view still counts as glued to the bottom.
 */
import { expect, test } from "vitest";
import { setStickyBottom, shouldStickToBottom } from "./sticky-bottom";
import { getChatHistoryViewportRuntime } from "./viewport-runtime";

test("a view that has moved before any scroll event tells of it is still glued, unless the reader moved it", () => {
  const host = document.createElement("div");
  host.scrollTop = 307;
  setStickyBottom(host, "dm:1", true);
  // Moves 81 px, past the 24 px margin, so only the absence of recent user scrolling keeps it
  // glued.
  host.scrollTop = 226;
  expect(shouldStickToBottom(host, "dm:1")).toBe(true);
  getChatHistoryViewportRuntime(host).userScrolledAt = Date.now();
  expect(shouldStickToBottom(host, "dm:1")).toBe(false);
});
