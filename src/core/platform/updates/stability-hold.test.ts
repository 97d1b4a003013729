/*
 * Checks how long a hold lasts, and which one counts when tab and device disagree.
 */
import { expect, test, vi } from "vitest";
import { getStabilityHoldRemainingMs, readStabilityHold, setStabilityHold } from "./stability-hold";

const KEY = "tolvira_pwa_stability_hold_v1";

// A duration of 0 counts as none given, 500 is raised to the minimum of 1000, and a blank kind
// sets no hold at all.
test.each([
  ["History_Request_Timeout", undefined, 45_000],
  ["constructor", 0, 30_000],
  ["media_preview_failed", 500, 1000],
  [" ", 5000, 0],
])("a hold for %j asked to last %s lasts %i ms", (kind, durationMs, expected) => {
  vi.useFakeTimers();
  setStabilityHold(kind, durationMs);
  expect(getStabilityHoldRemainingMs()).toBe(expected);
});

test("a new hold replaces a longer one, and is removed once it has run out", () => {
  vi.useFakeTimers();
  setStabilityHold("history_request_timeout");
  // The hold now ends at 20,000 ms instead of 45,000. At exactly that moment it has expired, and
  // asking for the rest removes both copies.
  setStabilityHold("media_preview_failed");
  vi.advanceTimersByTime(20_000);
  expect(getStabilityHoldRemainingMs()).toBe(0);
  expect(localStorage.length + sessionStorage.length).toBe(0);
});

// On equal ends the tab's hold wins, and a record without a kind is ignored however late it ends.
test.each([
  [{ kind: "other tab", until: 200 }, "other tab"],
  [{ kind: "other tab", until: 100 }, "this tab"],
  [{ until: 200 }, "this tab"],
])("against the device's %j, the hold of %s counts", (ofDevice, kind) => {
  sessionStorage.setItem(KEY, JSON.stringify({ kind: "this tab", until: 100 }));
  localStorage.setItem(KEY, JSON.stringify(ofDevice));
  expect(readStabilityHold()?.kind).toBe(kind);
});
