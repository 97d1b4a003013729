/*
 * Exercises the message cache through its exported functions against an in-memory IndexedDB, and
 * calls transact directly where a test needs the raw record or the connection. The tests share one
 * database, and a fake clock lets them compare timestamps and set off pruning. Several operations
 * are started without awaiting them, so the reads that follow also prove that operations take
 * effect in the order of the calls.
 */
import "fake-indexeddb/auto";
import { beforeEach, expect, test, vi } from "vitest";
import { resultOf } from "../../core/platform/database-result";
import { fakeDevice, USER_AGENTS } from "../../testing/fakes/fake-device";
import { cacheSettled, idRange, useFakeClock } from "../../testing/history-rig";
import { incoming, PEER_KEY, SELF_ID } from "../../testing/messages";
import { transact } from "./cache-database";
import type { PageOrigin } from "./cache-meta";
import { loadHistoryCachePrefs, saveHistoryCachePrefs } from "./cache-prefs";
import {
  clearHistoryCacheForUser,
  deleteCachedMessages,
  getHistoryCacheStats,
  readCachedHistoryTail,
  readHistoryCacheMeta,
  updateCachedMessage,
  writeHistoryCachePage,
} from "./history-cache";

type Write = [ids: number[], origin: PageOrigin];

const newest = (ids: number[], hasMore = true): Write => [ids, { beforeId: 0, hasMore }];

function write([ids, origin]: Write, key = PEER_KEY, userId = SELF_ID) {
  const lines = ids.map((id) => incoming(id));
  return writeHistoryCachePage(userId, key, lines, origin);
}

// Only the rows of SELF_ID are cleared. What a test writes for another user stays for the tests
// after it.
beforeEach(async () => {
  useFakeClock();
  await clearHistoryCacheForUser(SELF_ID);
});

// Each case starts from a complete run of 1 and 2, then makes its own writes; the last three
// columns are the stored ids, max_id and backfilled. Loose rows are stored without moving max_id:
// after the small page 8 and 9 are there, but the run still ends at 2. When a page replaces the
// run, min_id rises from 1 to 8 and the rows up to 7 are deleted.
test.each<[string, Write[], number[], number, boolean]>([
  ["a newest page that reaches the run extends it", [newest([2, 3, 4])], [1, 2, 3, 4], 4, true],
  ["one that does not replaces it", [newest([8, 9])], [8, 9], 9, false],
  ["a small one is kept loose", [[[8, 9], { beforeId: 0, hasMore: true, isSmall: true }]], [1, 2, 8, 9], 2, true],
  ["a live message does not bridge the gap", [[[8], {}], newest([8, 9])], [8, 9], 9, false],
  ["a preview is kept loose", [[[9], { beforeId: 0, hasMore: true, preview: true }]], [1, 2, 9], 2, true],
  ["another tab's late copy of an old page is ignored", [newest([8, 9]), newest([1, 2], false)], [8, 9], 9, false],
  ["an older page below a gap is ignored", [newest([8, 9]), [[3], { beforeId: 4, hasMore: false }]], [8, 9], 9, false],
])("%s", async (_, writes, ids, max_id, backfilled) => {
  for (const page of [newest([1, 2], false), ...writes]) void write(page);
  const { rows, meta } = await readCachedHistoryTail(SELF_ID, PEER_KEY, { limit: 10 });
  expect(rows.map((line) => line.id)).toEqual(ids);
  expect(meta).toMatchObject({ min_id: ids[0], max_id, backfilled });
});

// Message 5 comes without an origin, so the run still ends at 2. The timestamps match only while
// the fake clock stands still, and toEqual fails on an extra field, which toMatchObject would let
// pass.
test("a conversation's meta is stored with these fields and no others", async () => {
  await write(newest([1, 2]));
  await write([[5], {}]);
  const now = Date.now();
  expect(await transact("readonly", ({ convos }) => resultOf(convos.get([SELF_ID, PEER_KEY])))).toEqual({
    ...{ uid: SELF_ID, convo: PEER_KEY, min_id: 1, max_id: 2, backfilled: false },
    ...{ updated: now, tail_checked_at: now, delta_checked_at: now },
  });
});

// Both users store the ids 1 and 2, so only the user id in the row's key keeps them apart.
test("edits, deletions and clearing touch one user's rows only", async () => {
  await write(newest([1, 2]));
  await write(newest([1, 2]), PEER_KEY, "other");
  void updateCachedMessage(SELF_ID, 1, (line) => ({ ...line, text: "edited" }));
  void deleteCachedMessages(SELF_ID, PEER_KEY, new Set([2]));
  const texts = async (userId: string) =>
    (await readCachedHistoryTail(userId, PEER_KEY, { limit: 10 })).rows.map((line) => line.text);
  expect(await texts(SELF_ID)).toEqual(["edited"]);

  await clearHistoryCacheForUser(SELF_ID);
  expect(await getHistoryCacheStats(SELF_ID)).toEqual({ messages: 0, convos: 0 });
  expect(await texts("other")).toEqual(["message 1", "message 2"]);
});

test("messages are stored and found again after the browser has closed the database", async () => {
  await write(newest([1, 2]));
  // A closed connection finishes its running transaction but refuses new ones, so the next write
  // succeeds only over a new connection.
  await transact("readonly", ({ messages }) => messages.transaction.db.close());
  void write([[3], {}]);
  const { rows } = await readCachedHistoryTail(SELF_ID, PEER_KEY, { limit: 10 });
  expect(rows.map(({ id }) => id)).toEqual([1, 2, 3]);
});

test("of a long list of deleted messages, only those that are stored for the chat cost time", async () => {
  await write(newest([1, 2, 3]));
  await write(newest([4]), "room:other");
  const deletions = vi.spyOn(IDBObjectStore.prototype, "delete");
  void write([[5], {}]);
  await deleteCachedMessages(SELF_ID, PEER_KEY, new Set(idRange(2, 30_000)));
  // The list is longer than 300, so the chat's stored keys are looked up first: of 1, 2, 3 and 5,
  // the last three are in it. Message 4 belongs to the other chat and stays.
  expect(deletions).toHaveBeenCalledTimes(3);
  const idsOf = async (key: string) =>
    (await readCachedHistoryTail(SELF_ID, key, { limit: 10 })).rows.map(({ id }) => id);
  expect([await idsOf(PEER_KEY), await idsOf("room:other")]).toEqual([[1], [4]]);
});

test("pruning goes in steps down to the keep limit, and lets the pruned messages be asked for again", async () => {
  saveHistoryCachePrefs(SELF_ID, { keepLatestPerConvo: 1000, userSetKeepLatestPerConvo: true });
  await write(newest(idRange(1, 2300), false), "room:long");
  // With 2300 rows and 1000 to keep, 1300 are too many, but a run deletes at most 1200, which
  // leaves 1201 as the oldest. That full run schedules another 450 ms later, which deletes the
  // remaining 100.
  for (const [delayMs, min_id] of [
    [1400, 1201],
    [450, 1301],
  ] as const) {
    // The timer only starts the prune. It must finish before the meta is read and the clock moves
    // on, because the next timer is set after it.
    vi.advanceTimersByTime(delayMs);
    await cacheSettled();
    expect(await readHistoryCacheMeta(SELF_ID, "room:long")).toMatchObject({ min_id, backfilled: false });
  }
  // 1000 rows are left, but one read gives at most 800.
  expect((await readCachedHistoryTail(SELF_ID, "room:long", { limit: 5000 })).rows).toHaveLength(800);
}, 30_000);

test.each([
  ["windows", { keepLatestPerConvo: 6000 }, 6000, true],
  ["windows", { keepLatestPerConvo: 3000 }, 3000, false],
  ["windows", { keepLatestPerConvo: 2000 }, 3000, true],
  ["iphone", { keepLatestPerConvo: 6000, userSetKeepLatestPerConvo: false }, 1000, false],
] as const)(
  "on %s the stored preferences %j keep %d",
  (device, stored, keepLatestPerConvo, userSetKeepLatestPerConvo) => {
    fakeDevice({ userAgent: USER_AGENTS[device] });
    // Written past saveHistoryCachePrefs, which would normalize the value before it is stored.
    localStorage.setItem(`tolvira_history_cache_prefs_v1:${SELF_ID}`, JSON.stringify(stored));
    expect(loadHistoryCachePrefs(SELF_ID)).toEqual({ keepLatestPerConvo, userSetKeepLatestPerConvo });
  },
);
