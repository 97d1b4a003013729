/*
 * Crosses both limits: 1204 (1180 + 24) switches wide mode on, 1156 (1180 - 24) switches it off,
 * and widths between them keep the previous mode.
 */
import { expect, test, vi } from "vitest";
import { applyMessageView } from "./message-view";

test("wide mode does not flicker around its threshold", () => {
  const isWideAt = (width: number) => {
    vi.stubGlobal("innerWidth", width);
    applyMessageView();
    return document.documentElement.hasAttribute("data-msg-wide");
  };
  expect([1203, 1204, 1157, 1156, 1180].map(isWideAt)).toEqual([false, true, true, false, false]);
});
