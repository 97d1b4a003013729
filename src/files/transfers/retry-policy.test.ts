/*
 * Pins down how long a failed transfer waits, by the client's own steps and by the server's wish.
 */
import { expect, test, vi } from "vitest";
import { parseRetryAfterMs, retryDelayMs, retryPolicyFor } from "./retry-policy";

test.each([
  [0, 0, 460],
  [3, 0, 3680],
  [5, 0, 5750],
  [5, 10_000, 10_000],
])("upload attempt %i, asked to wait %i ms, waits at least %i ms", (attempt, retryAfterMs, delayMs) => {
  // Leaves the smallest jitter, 15%: attempt 3 gives 3200 + 480, and attempt 5 is capped at 5000,
  // plus 750.
  vi.spyOn(Math, "random").mockReturnValue(0);
  expect(retryDelayMs(attempt, retryPolicyFor("file_upload_http"), { retryAfterMs })).toBe(delayMs);
});

test.each([
  ["120", 120_000],
  ["1.5", 1500],
  ["0", 0],
  ["-3", 0],
  ["Thu, 01 Jan 2026 00:00:30 GMT", 30_000],
  ["Wed, 31 Dec 2025 00:00:00 GMT", 0],
  ["soon", 0],
  [null, 0],
])("Retry-After %s means %i ms", (value, waitMs) => {
  expect(parseRetryAfterMs(value, Date.UTC(2026, 0, 1))).toBe(waitMs);
});
