/*
 * Checks how stored preferences are normalized on reading: each test writes raw JSON under user
 * 1's key, loads it through the real loader and compares the result.
 */
import { expect, test, vi } from "vitest";
import { DAY_MS, GIB, MIB } from "../../core/units";
import { loadAutoDownloadPrefs } from "./auto-download-prefs";
import { loadFileCachePrefs } from "./cache-prefs";

// Without a flag, 5 GiB counts as the default, so an iPhone caps it at 200 MiB, while an unflagged
// 1 GiB counts as the user's choice and stays. A size of 123 is no offered option and falls back.
test.each([
  ["Linux", {}, { maxBytes: GIB, autoCleanMs: 7 * DAY_MS, lastCleanAt: 0, userSetMaxBytes: false }],
  ["iPhone", {}, { maxBytes: 200 * MIB, autoCleanMs: DAY_MS }],
  ["Linux", { maxBytes: 5 * GIB }, { maxBytes: 5 * GIB, userSetMaxBytes: false }],
  ["iPhone", { maxBytes: 5 * GIB }, { maxBytes: 200 * MIB }],
  ["iPhone", { maxBytes: 5 * GIB, userSetMaxBytes: true }, { maxBytes: 5 * GIB }],
  ["iPhone", { maxBytes: GIB }, { maxBytes: GIB, userSetMaxBytes: true }],
  ["iPhone", { maxBytes: 123, autoCleanMs: 0 }, { maxBytes: 200 * MIB, autoCleanMs: 0 }],
])("on %s the stored cache preferences %o read as %o", (userAgent, stored, expected) => {
  vi.stubGlobal("navigator", { userAgent });
  localStorage.setItem("tolvira_file_cache_prefs_v1:1", JSON.stringify(stored));
  // The match is partial, so a row names just the fields it is about.
  expect(loadFileCachePrefs("1")).toMatchObject(expected);
});

test("auto-download limits stay within their range", () => {
  const stored = { photoMaxBytes: -5, videoMaxBytes: 999_999_999_999, fileMaxBytes: "abc" };
  localStorage.setItem("tolvira_auto_download_prefs_v1:1", JSON.stringify(stored));
  expect(loadAutoDownloadPrefs("1")).toEqual({ photoMaxBytes: 0, videoMaxBytes: 250 * MIB, fileMaxBytes: 3 * MIB });
});
