/*
 * Checks the reporter against a signed-in client whose outgoing frames are collected in `sent`.
 * The cases cover the repeat window, the refusal to report without a connection, the hold on
 * updates, and the limits put on a detail.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { isStabilityHoldActive } from "../../core/platform/updates/stability-hold";
import { ONLINE, OUTAGE } from "../../testing/app-store";
import { PEER_KEY } from "../../testing/messages";
import { signedIn } from "../../testing/signed-in";
import { sanitizeIncidentDetail } from "./incident-detail";
import { createIncidentReporter } from "./incident-reporter";

// The fake clock also drives `Date.now`, by which the reporter measures its windows.
beforeEach(() => void vi.useFakeTimers());

function reporter() {
  const client = signedIn();
  return { ...client, ...createIncidentReporter(client) };
}

test("an incident says where the user was, and repeats only in another chat or after its window", () => {
  const { report, sent, store } = reporter();
  // The second report is a repeat although it names no page, because the page is not part of the
  // signature.
  expect([report("x", { reason: "slow", page: "files" }), report("x", { reason: "slow" })]).toEqual([true, false]);
  expect(sent).toMatchObject([
    { incident_kind: "x", detail: { reason: "slow", conversation_key: PEER_KEY, page: "files", net_leader: true } },
  ]);
  store.set({ selected: { kind: "group", id: "grp-1" } });
  // The other chat changes the signature. The requested 500 ms are raised to the minimum of 1000,
  // so a repeat fails at 999 and passes at 1000.
  expect(report("x", { reason: "slow" }, { dedupeMs: 500 })).toBe(true);
  vi.advanceTimersByTime(999);
  expect(report("x", { reason: "slow" })).toBe(false);
  vi.advanceTimersByTime(1);
  expect(report("x", { reason: "slow" })).toBe(true);
});

test("a report without a connection leaves no trace; a sent download failure holds updates back", () => {
  const { report, store } = reporter();
  store.set(OUTAGE);
  expect([report("file_download_failed"), isStabilityHoldActive()]).toEqual([false, false]);
  store.set(ONLINE);
  expect([report("file_upload_failed"), isStabilityHoldActive()]).toEqual([true, false]);
  // This passes only because the refused attempt above opened no window for the same kind.
  expect([report("file_download_failed"), isStabilityHoldActive()]).toEqual([true, true]);
});

test("a detail is flattened and bounded", () => {
  // Ten items are cut to eight, the record and "a" to "g"; dropping the record leaves seven.
  const list = [{}, ..."abcdefghi"];
  const detail = { text: "x".repeat(300), blank: " ", nan: Number.NaN, nested: {}, " ": 1, list };
  expect(sanitizeIncidentDetail(detail)).toEqual({
    text: "x".repeat(240),
    blank: null,
    nan: null,
    list: [..."abcdefg"],
  });
  const wide = Object.fromEntries(Array.from({ length: 30 }, (_, n) => [`f${n}`, n]));
  expect(Object.keys(sanitizeIncidentDetail(wide))).toHaveLength(24);
});
