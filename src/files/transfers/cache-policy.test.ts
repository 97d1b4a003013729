/*
 * Checks the cache policy against the real preference and index modules, with a signed-in user and
 * a stubbed response cache where blobs are stored. The cases cover the default size limits, limits
 * changed in another tab, and a cleanup that overlaps with a changed setting.
 */
import { expect, test, vi } from "vitest";
import { DAY_MS, GIB, MIB } from "../../core/units";
import {
  autoDownloadPrefsKey,
  DEFAULT_AUTO_DOWNLOAD_PREFS,
  saveAutoDownloadPrefs,
} from "../../persistence/file-cache/auto-download-prefs";
import { putCachedFileBlob } from "../../persistence/file-cache/blob-cache";
import { listCachedFiles } from "../../persistence/file-cache/blob-index";
import { loadFileCachePrefs, saveFileCachePrefs } from "../../persistence/file-cache/cache-prefs";
import { signedInStore } from "../../testing/app-store";
import { stubResponseCache } from "../../testing/fakes/fake-response-cache";
import { SELF_ID } from "../../testing/messages";
import { createAutoDownloadCachePolicyFeature } from "./cache-policy";

const createPolicy = () =>
  createAutoDownloadCachePolicyFeature({ store: signedInStore(), previewAutoMaxBytes: 12 * MIB });
const cachedIds = () => listCachedFiles(SELF_ID).map(({ fileId }) => fileId);
/**
 * The blob holds a single byte; the size is stated beside it, so entries of 40 MiB cost no memory.
 */
const cache = (fileId: string, size: number) => putCachedFileBlob(SELF_ID, fileId, new Blob(["x"]), { size });

// The 13 MiB video fails on the 12 MiB ceiling given above. Audio and plain files share one limit,
// which these rows place between 3 and 4 MiB.
test.each([
  ["a.jpg", 7 * MIB, { automatic: true, preview: true, file: true }],
  ["a.mp4", 7 * MIB, { automatic: true, preview: false, file: true }],
  ["a.mp4", 13 * MIB, { automatic: false, preview: false, file: true }],
  ["a.mp3", 4 * MIB, { automatic: false, preview: true, file: true }],
  ["a.pdf", 3 * MIB, { automatic: true, preview: false, file: true }],
  ["a.pdf", GIB + 1, { automatic: false, preview: false, file: false }],
  ["a.jpg", 0, { automatic: false, preview: false, file: false }],
])("by default %s of %i bytes is treated as %o", (name, size, expected) => {
  const policy = createPolicy();
  expect({
    automatic: policy.allowFullAutoDownload({ name, mime: null, size }),
    preview: policy.shouldCachePreview(name, null, size),
    file: policy.shouldCacheFile(name, null, size),
  }).toEqual(expected);
});

test("a limit of 0, set in another tab, stops even small photos", () => {
  const policy = createPolicy();
  const allowed = () => policy.allowFullAutoDownload({ name: "a.jpg", mime: null, size: 10 });
  // This call also makes the policy remember the default limits. Without it, the next one would
  // load the saved 0 at once.
  expect(allowed()).toBe(true);
  saveAutoDownloadPrefs(SELF_ID, { ...DEFAULT_AUTO_DOWNLOAD_PREFS, photoMaxBytes: 0 });
  policy.syncAutoDownloadPrefsFromStorageKey(autoDownloadPrefsKey("another"));
  expect(allowed()).toBe(true);
  policy.syncAutoDownloadPrefsFromStorageKey(autoDownloadPrefsKey(SELF_ID));
  // Ten bytes would fit the preview allowance, but a limit of 0 shuts off that route too.
  expect(allowed()).toBe(false);
});

test("a due cleaning removes old entries, and a limit lowered meanwhile is kept and enforced next", async () => {
  // Only Date is faked, so real timers still drive the polling of waitFor.
  vi.useFakeTimers({ toFake: ["Date"] });
  stubResponseCache();
  await cache("stale", MIB);
  vi.setSystemTime(Date.now() + 8 * DAY_MS);
  await cache("older", 40 * MIB);
  await cache("newer", 40 * MIB);
  const policy = createPolicy();
  const cleanedAt = Date.now();

  const first = policy.enforceFileCachePolicy(SELF_ID);
  // The first run has already read the old limit, since it runs synchronously up to its first
  // await.
  saveFileCachePrefs(SELF_ID, { ...loadFileCachePrefs(SELF_ID), maxBytes: 50 * MIB });
  vi.setSystemTime(cleanedAt + 1000);
  await Promise.all([first, policy.enforceFileCachePolicy(SELF_ID)]);
  // The second call only queues a run and resolves early, hence the polling. That run finds 80 MiB
  // against 50 and drops one entry.
  await vi.waitFor(() => expect(cachedIds()).toEqual(["newer"]));
  // The queued run comes one second after the cleaning, so it is not due and leaves the time stamp
  // alone.
  expect(loadFileCachePrefs(SELF_ID)).toMatchObject({ maxBytes: 50 * MIB, lastCleanAt: cleanedAt });
});
