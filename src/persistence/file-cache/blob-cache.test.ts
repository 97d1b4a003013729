/*
 * Tests the cache of downloaded files, which keeps the bytes in the platform's response cache and
 * an index of them in `localStorage`, separately for each user. The stub hands out its map of
 * entries, so the tests can compare the index with the bytes or drop the bytes behind its back.
 * Ages come from a fake clock that `fill` moves on by a day for each file.
 */
import { expect, test, vi } from "vitest";
import { DAY_MS } from "../../core/units";
import { stubResponseCache } from "../../testing/fakes/fake-response-cache";
import { getCachedFileBlob, putCachedFileBlob } from "./blob-cache";
import { getFileBlobCacheStats, listCachedFiles } from "./blob-index";
import { thumbCacheId } from "./blob-shelf";
import { cleanupFileBlobCache, clearFileBlobCache, deleteCachedFileBlob } from "./cache-removal";

/**
 * Makes one byte of each character. A `Blob` of the text itself would be UTF-8, where "\x89" takes
 * two bytes and the signatures below would be wrong.
 */
const bytes = (text: string) => new Blob([Uint8Array.from(text, (char) => char.charCodeAt(0))]);
const cachedIds = (userId = "1") => listCachedFiles(userId).map(({ fileId }) => fileId);

/** Stores files of these sizes one day apart, the first being the oldest. */
async function fill(sizes: Record<string, number>) {
  // Only the date is faked, so real timers keep running while the cache works.
  vi.useFakeTimers({ toFake: ["Date"] });
  for (const [fileId, size] of Object.entries(sizes)) {
    vi.setSystemTime(Date.now() + DAY_MS);
    await putCachedFileBlob("1", fileId, bytes("x".repeat(size)), {});
  }
}

test("a stored thumbnail comes back with its measures, for its own user only", async () => {
  const entries = stubResponseCache();
  await putCachedFileBlob("1", thumbCacheId("a"), bytes("abc"), { mime: "image/jpeg", w: 32.9, h: 24, mediaW: 640 });
  // The user "11" begins like "1", and the file "a" is the one that the thumbnail belongs to.
  // Neither may be mixed up when entries are read or cleared.
  await putCachedFileBlob("11", "a", bytes("other"), {});

  expect([...entries.keys()][0]).toBe(`${location.origin}/__tolvira_cache__/files/1/thumb%3Aa`);
  const cached = await getCachedFileBlob("1", "thumb:a");
  // 32.9 is cut to 32, and the height that was not given reads as null.
  expect(cached).toMatchObject({ mime: "image/jpeg", size: 3, w: 32, h: 24, mediaW: 640, mediaH: null });
  expect(await cached?.blob.text()).toBe("abc");
  expect(await getCachedFileBlob("1", "a")).toBeNull();

  await clearFileBlobCache("1");
  expect([cachedIds("1"), cachedIds("11"), entries.size]).toEqual([[], ["a"], 1]);
  expect([await deleteCachedFileBlob("11", "a"), await deleteCachedFileBlob("11", "a")]).toEqual([true, false]);
});

// A known ending in the name decides, without the query: "clip.mov?x=a.png" is a video. Otherwise
// the first bytes tell. The last row has an ending that is also a property of every plain object,
// which must not pass for a type.
test.each([
  ["PHOTO.JPG", "", "image/jpeg"],
  ["https://host/clip.mov?x=a.png", "", "video/quicktime"],
  [null, "%PDF-1.7", "application/pdf"],
  [null, "\x89PNG\r\n\x1a\n", "image/png"],
  [null, "RIFF\n\0\0\0WEBP", "image/webp"],
  [null, "\0\0\0\x14ftypqt  ", "video/quicktime"],
  [null, "\0\0\0\x14ftypM4A ", "audio/mp4"],
  [null, "\0\0\x01\0ftypisom", "video/mp4"],
  ["a.constructor", "nothing known", null],
])("an untyped entry named %s that begins with %j reads as %s", async (name, content, mime) => {
  stubResponseCache();
  await putCachedFileBlob("1", "a", bytes(content), { name, mime: "application/octet-stream" });
  const cached = await getCachedFileBlob("1", "a");
  expect(cached?.mime).toBe(mime);
  if (mime) expect(cached?.blob.type).toBe(mime);
});

test("a full device evicts the least recently used entries, no more than needed", async () => {
  stubResponseCache(100);
  await fill({ a: 30, b: 30, c: 30 });
  // The clock stands still since "c" was stored, so without this step reading "a" would not make
  // it newer than "c".
  vi.setSystemTime(Date.now() + 1);
  await getCachedFileBlob("1", "a");
  await fill({ d: 30 });
  // 90 of 100 bytes are in use and "d" needs 30, so one entry has to go. That is "b", as "a" has
  // just been read.
  expect(cachedIds()).toEqual(["d", "a", "c"]);

  // One byte more than the whole device holds, so no eviction could make room.
  await fill({ huge: 101 });
  expect(cachedIds()).not.toContain("huge");
});

// A limit of 0 is off. By size, "new" takes 60 of 100, "middle" would make 110 and goes, and "old"
// still fits with 90. By age, "middle" is exactly one day old and stays, while "old" with two days
// goes.
test.each([
  [{ maxBytes: 100, ttlMs: 0 }, ["new", "old"]],
  [{ maxBytes: 0, ttlMs: DAY_MS }, ["new", "middle"]],
])("a cleanup to %o keeps %j, and what is stored meanwhile", async (limits, kept) => {
  const entries = stubResponseCache();
  await fill({ old: 30, middle: 50, new: 60 });
  // Both run at once, so a cleanup that wrote back an index read earlier would lose "late".
  const [stats] = await Promise.all([
    cleanupFileBlobCache("1", limits),
    putCachedFileBlob("1", "late", bytes("x"), {}),
  ]);
  expect(stats.removed).toBe(1);
  expect(cachedIds()).toEqual(["late", ...kept]);
  expect(entries.size).toBe(3);
});

test("an entry whose bytes the platform dropped leaves the index when it is read", async () => {
  const entries = stubResponseCache();
  await fill({ a: 5, b: 7 });
  entries.clear();
  expect(await getCachedFileBlob("1", "a")).toBeNull();
  // The bytes of "b" are gone too, but its 7 bytes still count because it has not been read since.
  expect(getFileBlobCacheStats("1")).toMatchObject({ count: 1, totalBytes: 7 });
});

test("without a response cache nothing is stored, and an index of another version is removed", async () => {
  vi.stubGlobal("caches", undefined);
  // The content names version 2 under a key of version 3, and the next line adds a key of version
  // 1. Both must be gone in the end.
  localStorage.setItem("tolvira_file_blob_index_v3:2", JSON.stringify({ v: 2, entries: [{ fileId: "old" }] }));
  localStorage.setItem("tolvira_file_blob_index_v1:2", "{}");
  await putCachedFileBlob("2", "a", bytes("x"), {});
  expect(cachedIds("2")).toEqual([]);
  expect(localStorage.length).toBe(0);
});
