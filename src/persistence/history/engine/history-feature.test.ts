/*
 * Runs the history engine from end to end against a simulated server, a fake clock and an
 * in-memory IndexedDB, which the first import installs globally. Answers wait in transit until a
 * test delivers them, drops them or lets everything settle, so a test decides what overtakes what
 * and how late an answer is. The checks look at three things: the requests that went out, the rows
 * and flags in the store, and what the cache holds afterwards. The later tests first make the
 * connection count as slow and then watch how page sizes and background work adapt.
 */
import "fake-indexeddb/auto";
import { beforeEach, expect, test, vi } from "vitest";
import { detectDeviceCaps } from "../../../core/platform/device/device-caps";
import { asList, asRecord } from "../../../core/readers";
import { withUserLoggedOut } from "../../../realtime/sign-in/signed-out-state";
import { cacheSettled, historyRig, idRange, useFakeClock, wireRow } from "../../../testing/history-rig";
import { BASE_TS, incoming, outboxEntry, PEER, PEER_ID, PEER_KEY, SELF_ID, unsent } from "../../../testing/messages";
import { room } from "../../../testing/rooms";
import {
  clearHistoryCacheForUser,
  countCachedHistory,
  readCachedHistoryTail,
  readHistoryCacheMeta,
  writeHistoryCachePage,
} from "../../message-cache/history-cache";
import { upsertConversationMessage } from "../../messages/merge-messages";
import { seekHistoryToMessage } from "../history-seek";

/**
 * The peer is a contact here, but no chat is selected, so whatever happens to its chat is
 * background work.
 */
const CLOSED = { selected: null, friends: [{ id: PEER_ID, online: true, unread: 0, last_seen_at: null }] };
const REQUEST_TIMEOUT_MS = detectDeviceCaps().historyRequestTimeoutMs;

beforeEach(async () => {
  useFakeClock();
  // The in-memory database outlives a single test, so rows left by one test would show up in the
  // next.
  await clearHistoryCacheForUser(SELF_ID);
});

function cacheNewestPage(ids: number[], hasMore: boolean) {
  // The server's rows read "message 1" and so on. The different text lets a test tell which source
  // a shown row came from.
  const lines = ids.map((id) => incoming(id, { text: "cached" }));
  return writeHistoryCachePage(SELF_ID, PEER_KEY, lines, { beforeId: 0, hasMore });
}

async function openedRig(serverIds: number[]) {
  const rig = historyRig(serverIds);
  rig.open();
  await rig.settle();
  // The requests of the opening itself are dropped, so the tests list only what follows.
  rig.requests.length = 0;
  return rig;
}

test("a chat shows its cached rows at once, and the newest page then confirms them", async () => {
  await cacheNewestPage(idRange(101, 300), true);
  const rig = historyRig(idRange(1, 300));
  rig.history.requestHistory(PEER);
  await cacheSettled();
  expect(rig.ids()).toEqual(idRange(101, 300));
  // Cached rows count as a preview until the server has confirmed them, and so the chat goes on
  // loading although it already shows 200 rows.
  expect(rig.record()).toMatchObject({ previewOnly: true, source: "cache", loading: true });
  expect(rig.requests).toEqual([{ type: "history", peer: PEER_ID, before_id: 0, limit: 200 }]);
  expect(rig.scrollToBottom).toHaveBeenCalledExactlyOnceWith(PEER_KEY);

  rig.deliverNext();
  // The page brought nothing new, which is no sign that the history ends here.
  expect(rig.record()).toMatchObject({ loaded: true, previewOnly: false, hasMore: true, loading: false });
});

test("cached rows that land after the server's page do not overwrite it", async () => {
  await cacheNewestPage([1, 2], false);
  const rig = historyRig([1, 2]);
  rig.open();
  // Delivered before the cache read has had time to finish, so the older source lands last.
  rig.deliverNext();
  await rig.settle();
  expect(rig.store.get().conversations[PEER_KEY]?.map(({ text }) => text)).toEqual(["message 1", "message 2"]);
  expect(rig.record()).toMatchObject({ previewOnly: false, loading: false });
});

test("older pages come from the cache without a request, and keep the window on the reader's lines", async () => {
  await cacheNewestPage(idRange(1, 700), false);
  const rig = await openedRig(idRange(1, 700));
  // How many rows the opening has loaded is read here rather than assumed. The window moves by the
  // number of rows put above it: with 200 held, 500 come in and the start goes from 5 to 505.
  const held = rig.ids().length;
  rig.store.set({ historyVirtualStart: { [PEER_KEY]: 5 } });
  await rig.pageToTop();
  expect(rig.ids()).toEqual(idRange(1, 700));
  expect(rig.record()).toMatchObject({ hasMore: false, virtualStart: 5 + 700 - held });
  expect(rig.requests).toEqual([]);
});

test("messages that were deleted only here do not come back from the cache", async () => {
  await cacheNewestPage(idRange(1, 700), false);
  const rig = historyRig(idRange(1, 700));
  // Message 650 lies in the newest page and 5 in an older one, so both ways out of the cache are
  // covered. Of the newest 100 ids one is hidden, which leaves 99.
  const isShown = (id: number) => id !== 5 && id !== 650;
  rig.store.set({ hiddenMessages: [5, 650] });
  rig.history.requestHistory(PEER);
  await cacheSettled();
  expect(rig.ids().slice(-99)).toEqual(idRange(601, 700).filter(isShown));
  await rig.settle();
  await rig.pageToTop();
  expect(rig.ids()).toEqual(idRange(1, 700).filter(isShown));
});

test("cached rows that end below the chat's lines are not paged into it", async () => {
  const rig = await openedRig(idRange(1, 900));
  await clearHistoryCacheForUser(SELF_ID);
  // The stored rows end at 2, far below the oldest line on screen. Put directly above it, they
  // would hide the gap between, so the older pages have to come from the server.
  await cacheNewestPage([1, 2], false);
  await rig.pageToTop();
  expect(rig.ids()).toEqual(idRange(1, 900));
});

test("messages missed while disconnected are fetched however many they are, and then the newest page for what changed", async () => {
  const serverIds = idRange(1, 10);
  const rig = await openedRig(serverIds);
  rig.store.set({ selected: null });
  rig.disconnect();
  serverIds.push(...idRange(11, 2500));
  rig.reconnect();
  // A live message must not move the starting point. The delta still begins at 10, or 11 to 2499
  // would never be asked for.
  rig.receive({ type: "message", ...wireRow(2500) });
  rig.open();
  expect(rig.record().reconcilePending).toBe(true);
  await rig.settle();
  expect(rig.record().reconcilePending).toBe(false);
  // The delta from 10 brings 11 to 2010, and the request before 11 proves that they join on to 10.
  // The same happens for 2011 to 2500. The delta from 2500 is empty, and the newest page then
  // brings edits and deletions.
  expect(rig.requests.map((request) => request.since_id ?? request.before_id)).toEqual([10, 11, 2010, 2011, 2500, 0]);
  expect(rig.ids()).toEqual(serverIds);
  expect(await readHistoryCacheMeta(SELF_ID, PEER_KEY)).toMatchObject({ min_id: 1, max_id: 2500 });
  rig.open();
  expect(rig.requests).toHaveLength(6);
});

test.each([
  ["ends a delta early", { maxRows: 100 }, 1],
  ["begins a delta late", { maxRows: 200, sendsNewest: true }, 161],
])("no message is missing between those held when the server %s", async (_, liberties, oldestId) => {
  // With at most 100 rows, the delta from 30 ends at 130 and the next one goes on from there. A
  // server that sends the newest 200 answers with 161 to 360. The message before them is 160, not
  // 30, so the run is broken and the chat starts anew at 161.
  const serverIds = idRange(1, 30);
  const rig = historyRig(serverIds, {}, liberties);
  rig.open();
  await rig.settle();
  rig.disconnect();
  serverIds.push(...idRange(31, 360));
  rig.reconnect();
  rig.open();
  await rig.settle();
  expect(rig.ids()).toEqual(idRange(oldestId, 360));
});

test("missed messages come later when the server has refused them, and a refused newest page is not asked for for ever", async () => {
  const serverIds = [1];
  const rig = await openedRig(serverIds);
  const refuse = () => {
    rig.inTransit.length = 0;
    rig.history.clearPendingRequests();
    // Moves past the time-out as well, so that whatever the engine repeats later has its chance to
    // go out.
    vi.advanceTimersByTime(REQUEST_TIMEOUT_MS);
  };
  rig.disconnect();
  serverIds.push(2);
  rig.reconnect();
  refuse();
  for (let round = 0; round < 9; round++) {
    // Everything but the newest page is answered, so the missed message arrives while the page is
    // refused in each round.
    while (rig.inTransit[0] && rig.inTransit[0].before_id !== 0) rig.deliverNext();
    refuse();
  }
  expect(rig.ids()).toEqual([1, 2]);
  expect(rig.requests.filter(({ before_id }) => before_id === 0)).toHaveLength(2);
});

test("a return never shows a complete chat as loading", async () => {
  const rig = await openedRig([1, 2]);
  // The lines are far shorter than the view of 600 px, which would normally call for older pages.
  // A complete chat has none, so nothing may start to load.
  sizeHost(rig, 100);
  const loading = new Set<boolean>();
  // Collects every value that the flag takes on the way, since a short flicker would not show in
  // the final state.
  rig.store.subscribe(() => loading.add(rig.record().loading));
  rig.disconnect();
  rig.reconnect();
  await rig.settle();
  vi.advanceTimersByTime(1000);
  await rig.settle();
  expect(rig.requests.map((request) => request.since_id)).toEqual([2, null]);
  expect([...loading]).toEqual([false]);
});

test("a chat that is closed before its delta has come gets its newest page when it is opened again", async () => {
  const rig = await openedRig([1, 2]);
  rig.disconnect();
  rig.reconnect();
  rig.open();
  // The delta still arrives, but the newest page is fetched only for a selected chat. The chat is
  // noted instead, and the next opening asks for a delta and then the page.
  rig.store.set({ selected: null });
  await rig.settle();
  expect(rig.requests.map((request) => request.before_id)).toEqual([undefined]);
  rig.open();
  await rig.settle();
  expect(rig.requests.map((request) => request.before_id)).toEqual([undefined, undefined, 0]);
});

test("a chat that was cleared meanwhile keeps only what still waits and what has just come", async () => {
  const serverIds = [1, 2, 3];
  const rig = await openedRig(serverIds);
  rig.disconnect();
  // An empty page that comes after the connection was lost does not wipe the rows on screen.
  rig.receive({ type: "history_result", peer: PEER_ID, before_id: 0, rows: [] });
  expect(rig.ids()).toEqual([1, 2, 3]);

  rig.disconnect();
  // The rig reads this array at each request, so emptying it clears the chat on the server.
  serverIds.length = 0;
  rig.reconnect();
  rig.store.set((state) => upsertConversationMessage(state, PEER_KEY, unsent("a")));
  rig.history.requestHistory(PEER, { force: true });
  rig.deliverNext();
  // Overtakes the page, which was put together before this message was written.
  rig.receive({ type: "message", ...wireRow(4) });
  await rig.settle();
  // When the page was asked for, the highest id held was 3. So 1 to 3 count as deleted, while 4 is
  // newer than the request and stays. The unsent message has no id yet and shows as null.
  expect(rig.ids()).toEqual([null, 4]);
  expect((await readCachedHistoryTail(SELF_ID, PEER_KEY, { limit: 9 })).rows.map(({ id }) => id)).toEqual([4]);
});

test("a loaded chat is not asked again within its budget, unless forced", async () => {
  const rig = await openedRig(idRange(1, 300));
  rig.open();
  expect(rig.requests).toEqual([]);
  // Force passes over the budget, but not over the largest delta: 5000 is cut to 2000.
  rig.history.requestHistory(PEER, { force: true, deltaLimit: 5000 });
  expect(rig.requests).toEqual([{ type: "history", peer: PEER_ID, since_id: 300, limit: 2000 }]);
  expect(rig.history.hasPendingActivityForUpdate()).toBe(true);
  await rig.settle();
  expect(rig.history.hasPendingActivityForUpdate()).toBe(false);
});

test("a chat that the server confirmed empty stays loaded when it is opened again", async () => {
  const rig = await openedRig([]);
  rig.open();
  await rig.settle();
  // A chat without rows could be mistaken for one that was never loaded. The answer counts, not
  // the number of rows.
  rig.open();
  expect(rig.record()).toMatchObject({ loaded: true, loading: false });
});

test("the answer to a reset ends it: no time-out follows", async () => {
  const rig = historyRig([1, 2, 3], { conversations: { [PEER_KEY]: [incoming(3)] } });
  rig.history.requestHistory(PEER);
  // No cursor is known, so there is nothing for a delta to start from. The request asks for the
  // newest page but is timed as a delta, and the page's answer has to stop that timer.
  expect(rig.requests[0]).toMatchObject({ since_id: null, before_id: 0 });
  await rig.settle();
  vi.advanceTimersByTime(60_000);
  expect(rig.reportIncident).not.toHaveBeenCalled();
  expect(rig.ids()).toEqual([1, 2, 3]);
});

test("an unanswered page is asked for twice more, and then given up", async () => {
  const rig = historyRig([1]);
  rig.open();
  await cacheSettled();
  const statuses: string[] = [];
  for (let attempt = 0; attempt < 4; attempt++) {
    vi.advanceTimersByTime(REQUEST_TIMEOUT_MS);
    await cacheSettled();
    statuses.push(rig.store.get().status);
  }
  // The second time-out still announces a repeat and the third gives up. The fourth round sends
  // nothing more, which leaves three requests and three reports.
  expect(statuses.slice(1, 3)).toEqual(["История не отвечает, повторяем…", "История не отвечает. Повторите позже."]);
  expect(rig.requests).toHaveLength(3);
  expect(rig.reportIncident).toHaveBeenCalledTimes(3);
  expect(rig.record().loading).toBe(false);
});

test("that the history does not answer is told in the chat that waits for it, and until it does", async () => {
  const rig = historyRig([1]);
  rig.open();
  await cacheSettled();
  vi.advanceTimersByTime(REQUEST_TIMEOUT_MS);
  expect(rig.store.get().status).toBe("История не отвечает, повторяем…");
  await cacheSettled();
  // The request is still open, but nobody looks at the chat any more, so the next time-out must
  // leave the status line empty.
  rig.store.set({ selected: null, status: "" });
  vi.advanceTimersByTime(REQUEST_TIMEOUT_MS);
  expect(rig.store.get().status).toBe("");

  rig.open();
  await cacheSettled();
  vi.advanceTimersByTime(REQUEST_TIMEOUT_MS);
  // An answer for another chat proves nothing about this one and leaves the message standing. Only
  // the chat's own answer takes it away.
  rig.receive({ type: "history_result", peer: "5", before_id: 0, rows: [] });
  expect(rig.store.get().status).toContain("История не отвечает");
  await rig.settle();
  expect(rig.store.get().status).toBe("");
});

test("a chat whose first answers are lost goes on asking", async () => {
  const rig = historyRig([1, 2], { conversations: { [PEER_KEY]: [incoming(1)] }, historyCursor: { [PEER_KEY]: 1 } });
  void rig.history.catchUp(PEER_KEY);
  rig.store.set({ selected: PEER });
  // Drops the answers to the catch-up and to the selection alike. Only the time-out can set the
  // chat going again.
  rig.inTransit.length = 0;
  vi.advanceTimersByTime(REQUEST_TIMEOUT_MS);
  await rig.settle();
  expect(rig.ids()).toEqual([1, 2]);
});

test("who is let into a room again gets at once what was said meanwhile", async () => {
  const rig = historyRig([], { groups: [room("r")] });
  rig.store.set({ selected: { kind: "group", id: "r" } });
  // The server refuses a guest.
  for (let refusals = 0; refusals < 3; refusals++) {
    await cacheSettled();
    rig.inTransit.length = 0;
    rig.history.clearPendingRequests();
  }
  rig.requests.length = 0;
  // Being let in asks at once, although the refusals before it have used up attempts for the same
  // room.
  rig.receive({ type: "group_added", group: { id: "r" } });
  await rig.settle();
  expect(rig.requests).toMatchObject([{ room: "r", before_id: 0 }]);
});

test("catching up ends after the answer has settled the outbox, or with false when none comes", async () => {
  const rig = await openedRig([1]);
  // The attempt is in milliseconds and message times are in seconds. The echo below has the same
  // text and is one second later than the attempt, so it passes for this entry.
  const entry = outboxEntry("a", { attempts: 1, lastAttemptAt: (BASE_TS + 600) * 1000 });
  rig.store.set({ outbox: { [PEER_KEY]: [entry] }, conversations: { [PEER_KEY]: [incoming(1), unsent("a")] } });
  // The outbox is read in the callback, at the moment when the promise settles, so the test also
  // fixes the order: first the state, then whoever waits.
  const caughtUp = rig.history.catchUp(PEER_KEY).then((answered) => [answered, rig.store.get().outbox]);
  const echo = wireRow(2, { from: SELF_ID, to: PEER_ID, text: entry.text, ts: BASE_TS + 601 });
  rig.receive({ type: "history_result", peer: PEER_ID, since_id: 1, rows: [echo] });
  await rig.settle();
  expect(await caughtUp).toEqual([true, {}]);
  expect(rig.ids()).toEqual([1, 2]);

  const unanswered = rig.history.catchUp(PEER_KEY);
  // Nothing is delivered this time, and the wait ends with false instead of hanging.
  vi.advanceTimersByTime(REQUEST_TIMEOUT_MS);
  expect(await unanswered).toBe(false);
});

test("a second account gets nothing of the first, not even from a cache read that was under way", async () => {
  await cacheNewestPage([1, 2], false);
  const rig = historyRig([]);
  rig.history.requestHistory(PEER);
  // The cache read for the first account is still under way here. Its rows come back when the
  // second account is signed in and must be dropped.
  rig.history.onLogout();
  rig.store.set(withUserLoggedOut);
  rig.store.set({ authed: true, selfId: "300-000-003", modal: null });
  rig.open();
  await cacheSettled();
  expect(rig.ids()).toEqual([]);
  await rig.settle();
  expect(rig.record()).toMatchObject({ loaded: true, loading: false });
  // Signing out leaves the first account's stored rows where they are.
  expect(await countCachedHistory(SELF_ID, PEER_KEY)).toBe(2);
});

/**
 * Puts the heights in by hand, since they decide whether the lines overflow the view. With 5000 px
 * of lines in a view of 600 px, the lowest scroll position is 4400.
 */
function sizeHost({ chatHost }: ReturnType<typeof historyRig>, contentPx: number): void {
  Object.defineProperties(chatHost, { scrollHeight: { value: contentPx }, clientHeight: { value: 600 } });
}

test.each([
  ["upwards near the top", { scrollTop: 90, scrollingUp: true }, 0, true],
  ["downwards near the top", { scrollTop: 90, scrollingUp: false }, 0, false],
  ["in the middle", { scrollTop: 900, scrollingUp: true }, 0, false],
  ["long after the user's last", { scrollTop: 0, scrollingUp: true }, 2500, false],
])("a scroll %s pages up: %j, %d ms → %s", async (_, scroll, ageMs, pages) => {
  const rig = await openedRig(idRange(1, 900));
  sizeHost(rig, 5000);
  // All three conditions must hold: near the top, moving up, and soon after the user's own scroll.
  // A position that changes by itself, for instance through new layout, must not load pages.
  rig.history.maybeAutoLoadMoreOnScroll({ ...scroll, lastUserScrollAt: Date.now() - ageMs });
  expect(rig.record()).toMatchObject({ loading: pages, loadingSlots: pages ? 4 : 0 });
});

// The limit is 32 px more than the view and includes the limit itself: 632 still asks for older
// lines, 633 does not.
test.each([
  [632, true],
  [633, false],
])("%d px of lines in a view of 600 px are filled up from above: %s", async (contentPx, pages) => {
  const rig = await openedRig(idRange(1, 900));
  sizeHost(rig, contentPx);
  rig.history.maybeFillViewport();
  expect(rig.record().loading).toBe(pages);
});

test("coming back to the bottom by hand asks for what is new, but not at every scroll", async () => {
  const rig = await openedRig(idRange(1, 900));
  sizeHost(rig, 5000);
  // The first return to the bottom comes after five minutes and asks for a delta. The second
  // follows about a second later and finds the budget spent. At 4380 the view is 20 px from the
  // very bottom.
  for (const pauseMs of [300_000, 1000]) {
    vi.advanceTimersByTime(pauseMs);
    rig.history.maybeAutoLoadMoreOnScroll({ scrollTop: 4380, scrollingUp: false, lastUserScrollAt: Date.now() });
    await rig.settle();
  }
  expect(rig.requests).toEqual([{ type: "history", peer: PEER_ID, since_id: 900, limit: 2000 }]);
});

test("older pages go on coming after the device's clock was set back", async () => {
  const rig = await openedRig(idRange(1, 900));
  sizeHost(rig, 5000);
  for (const clockChangeMs of [0, -3_600_000]) {
    // Sets the date without running timers. After a step back of an hour, times noted before lie
    // in the future, and a wait measured against them would block paging for that hour.
    vi.setSystemTime(Date.now() + clockChangeMs);
    rig.history.maybeAutoLoadMoreOnScroll({ scrollTop: 0, scrollingUp: true, lastUserScrollAt: Date.now() });
    await rig.settle();
    vi.advanceTimersByTime(60_000);
  }
  expect(rig.requests).toHaveLength(2);
});

test("a reader who waits at the top gets the older page although the connection broke meanwhile", async () => {
  const rig = await openedRig(idRange(1, 900));
  sizeHost(rig, 5000);
  const [oldest = 0] = rig.ids();
  // With the cache empty, the older page can come only from the server, and the request for it is
  // lost with the connection below.
  await clearHistoryCacheForUser(SELF_ID);
  rig.history.maybeAutoLoadMoreOnScroll({ scrollTop: 0, scrollingUp: true, lastUserScrollAt: Date.now() });
  await cacheSettled();
  expect(rig.requests).toEqual([{ type: "history", peer: PEER_ID, before_id: oldest, limit: 200 }]);

  rig.disconnect();
  vi.advanceTimersByTime(60_000);
  rig.reconnect();
  // No further scroll event is sent. The reader already stands at the top, so the engine has to
  // take up the paging by itself.
  await rig.settle();
  vi.advanceTimersByTime(400);
  await rig.settle();
  expect(rig.ids()[0]).toBeLessThan(Number(oldest));
});

test("rows for a chat believed complete earn it one more try at paging, twice at most", async () => {
  const rig = await openedRig([1, 2, 3]);
  sizeHost(rig, 5000);
  // With the delta budget spent, no prefetch can take the try away from the reader.
  rig.history.requestHistory(PEER);
  await rig.settle();
  async function triesToPage(): Promise<boolean> {
    rig.history.requestMoreHistory();
    // Read before anything settles: the flag shows whether this very call has started a page.
    const { loading } = rig.record();
    await rig.settle();
    return loading;
  }
  const tries = [await triesToPage()];
  for (let answer = 0; answer < 3; answer++) {
    // The rows contradict the belief that the chat is complete, so each such answer earns one try.
    // The first two do, the third earns nothing, which gives true, false, true, false, false,
    // false after the initial false.
    rig.receive({ type: "history_result", peer: PEER_ID, before_id: 2, has_more: false, rows: [wireRow(1)] });
    tries.push(await triesToPage(), await triesToPage());
  }
  expect(tries).toEqual([false, true, false, true, false, false, false]);
});

test("while the server keeps silent, the reader of the cached rows is not thrown back to the bottom", async () => {
  await cacheNewestPage(idRange(101, 300), true);
  const rig = historyRig(idRange(1, 300));
  rig.history.requestHistory(PEER);
  await cacheSettled();
  vi.advanceTimersByTime(REQUEST_TIMEOUT_MS);
  await cacheSettled();
  // The repeat has gone out, and its answer must not scroll either. The one scroll belongs to the
  // cached rows.
  expect(rig.requests).toHaveLength(2);
  await rig.settle();
  expect(rig.scrollToBottom).toHaveBeenCalledOnce();
});

async function runBackground(rig: ReturnType<typeof historyRig>): Promise<void> {
  rig.history.scheduleWarmup();
  await vi.dynamicImportSettled();
  // Ten rounds make 8 seconds. Each round wakes the store's subscribers, lets the timers run and
  // answers what was asked.
  for (let tick = 0; tick < 10; tick++) {
    rig.store.notify();
    vi.advanceTimersByTime(800);
    await rig.settle();
  }
}

test("warm-up shows a closed chat's newest cached message without asking the server", async () => {
  await cacheNewestPage([1, 2], false);
  const rig = historyRig([1, 2], CLOSED);
  await runBackground(rig);
  expect(rig.ids()).toEqual([2]);
  // One row was read, so the chat counts as a preview and not as loaded. That nothing lies above
  // is known from the stored page, which was marked as the whole chat.
  expect(rig.record()).toMatchObject({ loaded: false, previewOnly: true, hasMore: false });
  expect(rig.requests).toEqual([]);
});

test.each([
  [true, ["tail", "delta", "before"]],
  [false, []],
])("after a preview, backfill fills a closed chat's cache in the owning tab only (%s)", async (netLeader, modes) => {
  const rig = historyRig(idRange(1, 400), { ...CLOSED, netLeader });
  rig.history.refreshPreviews();
  await vi.dynamicImportSettled();
  // The delay of the preview queue. The preview goes out in both tabs, because the chat has
  // nothing to show.
  vi.advanceTimersByTime(120);
  await rig.settle();
  await runBackground(rig);
  const [preview, ...rest] = rig.requests;
  expect(preview).toMatchObject({ limit: 1, preview: true });
  // The newest page has before_id 0, which is falsy and so falls through to "tail".
  expect(rest.map(({ since_id, before_id }) => (since_id ? "delta" : before_id ? "before" : "tail"))).toEqual(modes);
  expect(await countCachedHistory(SELF_ID, PEER_KEY)).toBe(netLeader ? 400 : 0);
});

test.each([
  [3, { status: "found", idx: 2 }],
  [850, { status: "not_found" }],
])("a seek for message %d answers %j", async (msgId, result) => {
  // Message 850 is missing on the server while its neighbours are there, so the seek can tell that
  // it does not exist. Message 3 is found at index 2, counted from zero, once the chat is loaded
  // from 1 on.
  const rig = await openedRig(idRange(1, 900).filter((id) => id !== 850));
  const seek = seekHistoryToMessage({ store: rig.store, send: rig.send, chatKey: PEER_KEY, msgId });
  await rig.settle();
  expect(await seek).toEqual(result);
});

const LATE_MS = 6000;

/** After a late answer. The device holds the messages 1 to `cachedId`. */
async function slowRig(serverIds: number[], cachedId: number, overrides = {}) {
  await cacheNewestPage(idRange(1, cachedId), false);
  const rig = historyRig(serverIds, { ...CLOSED, ...overrides });
  // No answer ever comes. Six seconds of waiting that end with the connection are enough for the
  // next requests to be small.
  void rig.history.catchUp(PEER_KEY);
  vi.advanceTimersByTime(LATE_MS);
  rig.disconnect();
  rig.reconnect();
  rig.requests.length = 0;
  return rig;
}

/** Answers with the ids that have come. */
async function settleLate(rig: ReturnType<typeof historyRig>): Promise<number[]> {
  const ids: number[] = [];
  await cacheSettled();
  while (rig.inTransit.length > 0) {
    // The ids are noted before the delivery, which takes the answer out of transit. An answer may
    // set off a further request, so the loop runs until none is left.
    ids.push(...asList(rig.inTransit[0]?.rows).map((row) => Number(asRecord(row).id)));
    vi.advanceTimersByTime(LATE_MS);
    rig.deliverNext();
    await cacheSettled();
  }
  return ids;
}

test("after a late answer, a chat's pages are small until one of them has come quickly", async () => {
  const rig = await openedRig(idRange(1, 2000));
  // Each delay shapes the request after it. The first page goes out whole and comes late, the
  // second is small and late, the third is small and quick, and so the fourth is whole again.
  for (const ms of [LATE_MS, LATE_MS, 0, 0]) {
    vi.advanceTimersByTime(3000);
    rig.history.requestMoreHistory();
    await cacheSettled();
    vi.advanceTimersByTime(ms);
    await rig.settle();
  }
  expect(rig.requests.map(({ limit }) => limit)).toEqual([200, 25, 25, 200]);
  expect(rig.ids()).toEqual(idRange(Number(rig.ids()[0]), 2000));
});

test.each([
  [300, [200]],
  // Answers that always take a moment don't make the connection slow.
  [2000, [25, 200]],
  [6000, [25]],
])("if answers take %i ms, what has changed during an absence is asked for in pages of %j rows", async (ms, limits) => {
  // After 300 ms the whole page is asked for directly. After 2 seconds a small page goes first,
  // and as it comes in time the whole one follows. After 6 seconds it stays at the small page.
  const rig = await openedRig(idRange(1, 300));
  rig.disconnect();
  rig.reconnect();
  rig.open();
  while (rig.inTransit.length > 0) {
    vi.advanceTimersByTime(ms);
    rig.deliverNext();
    await cacheSettled();
  }
  expect(rig.requests.filter(({ before_id }) => before_id === 0).map(({ limit }) => limit)).toEqual(limits);
});

test("an answer that comes just after its request was repeated doesn't pass for a quick one", async () => {
  const rig = await openedRig(idRange(1, 2000));
  const pageUp = async () => {
    rig.history.requestMoreHistory();
    await cacheSettled();
  };
  await pageUp();
  vi.advanceTimersByTime(REQUEST_TIMEOUT_MS);
  await cacheSettled();
  // Delivers the answer to the first request just after the repeat went out. Measured from the
  // repeat it would look instant and bring back pages of 200 rows.
  rig.deliverNext();
  vi.advanceTimersByTime(3000);
  await pageUp();
  expect(rig.requests.map(({ limit }) => limit)).toEqual([200, 25, 25]);
});

test("a whole page that comes just after it was asked for again doesn't pass for a quick one", async () => {
  const rig = await slowRig(idRange(1, 300), 200);
  rig.open();
  // The small page comes after 2 seconds and calls for the whole one. That one is repeated at its
  // time-out, and the first answer arrives 100 ms after the repeat.
  for (const ms of [2000, REQUEST_TIMEOUT_MS + 100]) {
    await cacheSettled();
    vi.advanceTimersByTime(ms);
    await cacheSettled();
    rig.deliverNext();
  }
  // Another chat is asked, because slowness belongs to the connection and not to one chat.
  rig.history.requestHistory({ kind: "dm", id: "5" });
  await cacheSettled();
  expect(rig.requests.map(({ peer, limit }) => [peer, limit])).toEqual([
    [PEER_ID, 25],
    [PEER_ID, 200],
    [PEER_ID, 200],
    ["5", 25],
  ]);
});

test.each([
  [50_000, false],
  [65_000, true],
])(
  "a page that brings the connection down after %i ms makes the next one small (owning tab: %s)",
  async (ms, netLeader) => {
    const rig = await openedRig(idRange(1, 2000));
    rig.store.set({ netLeader });
    rig.history.scheduleWarmup();
    await vi.dynamicImportSettled();
    rig.history.requestMoreHistory();
    await cacheSettled();
    // Nobody waits for the page any more, yet the time it has taken must still count when the
    // connection breaks.
    rig.store.set({ selected: null });
    vi.advanceTimersByTime(ms);
    rig.disconnect();
    rig.reconnect();
    rig.history.requestHistory({ kind: "dm", id: "5" });
    await cacheSettled();
    expect(rig.requests.at(-1)).toMatchObject({ peer: "5", limit: 25 });
  },
);

test("a request that was refused doesn't make the connection slow", async () => {
  const rig = await openedRig(idRange(1, 900));
  rig.history.requestMoreHistory();
  await cacheSettled();
  rig.inTransit.length = 0;
  rig.history.clearPendingRequests();
  // The refusal has ended the request, so the seconds after it are no waiting time and the next
  // page is whole.
  vi.advanceTimersByTime(LATE_MS);
  rig.history.requestMoreHistory();
  await cacheSettled();
  expect(rig.requests.map(({ limit }) => limit)).toEqual([200, 200]);
});

test("what has changed below a small page that another tab has asked for is still asked for", async () => {
  const rig = await openedRig(idRange(1, 200));
  rig.store.set({ selected: null });
  rig.disconnect();
  rig.reconnect();
  // The page covers 176 to 200 only. Edits and deletions among 1 to 175 would stay unseen if it
  // passed for the whole newest page.
  const rows = idRange(176, 200).map((id) => wireRow(id));
  rig.receive({ type: "history_result", peer: PEER_ID, before_id: 0, has_more: true, rows });
  rig.requests.length = 0;
  rig.open();
  await rig.settle();
  expect(rig.requests.map(({ before_id, limit }) => [before_id, limit])).toContainEqual([0, 200]);
});

/**
 * Sent past the engine, so this tab hears an answer that it has no record of asking for.
 */
const OTHER_TABS_PAGE = { type: "history", peer: PEER_ID, before_id: 0, limit: 25 } as const;

test("after a late answer, a chat loses nothing of what it shows and stores, also while another tab asks for it", async () => {
  // The small page brings 636 to 660 while the device holds 1 to 600. The gap from 601 to 635 must
  // not lead to the older rows being dropped.
  const rig = await slowRig(idRange(1, 660), 600);
  rig.open();
  await cacheSettled();
  rig.send(OTHER_TABS_PAGE);
  const counts = [rig.ids().length];
  while (rig.inTransit.length > 0) {
    rig.deliverNext();
    counts.push(rig.ids().length);
    await cacheSettled();
  }
  expect(rig.requests.map(({ limit }) => limit)).toEqual([25, 25, 200]);
  // The sorted copy equals the list only if the number of shown rows never went down.
  expect(counts).toEqual(counts.toSorted((a, b) => a - b));
  expect(await countCachedHistory(SELF_ID, PEER_KEY)).toBe(660);
  expect(await readHistoryCacheMeta(SELF_ID, PEER_KEY)).toMatchObject({ min_id: 1, max_id: 660 });
});

test("a whole page that never follows the small one is asked for three times, and not for another tab", async () => {
  const rig = await openedRig(idRange(1, 660));
  void rig.history.catchUp("dm:5");
  vi.advanceTimersByTime(LATE_MS);
  rig.disconnect();
  rig.reconnect();
  rig.open();
  for (let round = 0; round < 20; round++) {
    await cacheSettled();
    while (rig.inTransit.length > 0) {
      // Answers with more than 100 rows are whole pages. They are lost each time, while small ones
      // and deltas get through.
      if (asList(rig.inTransit[0]?.rows).length > 100) rig.inTransit.shift();
      rig.deliverNext();
    }
    // Twenty rounds of a quarter each make five time-outs, more than the three attempts need.
    vi.advanceTimersByTime(REQUEST_TIMEOUT_MS / 4);
  }
  const wholePages = () => rig.requests.filter(({ since_id, limit }) => since_id === null && limit === 200);
  expect(wholePages()).toHaveLength(3);
  expect(rig.history.hasPendingActivityForUpdate()).toBe(false);
  rig.send(OTHER_TABS_PAGE);
  // The other tab's small page must not start the attempts over.
  rig.deliverNext();
  expect(wholePages()).toHaveLength(3);
});

test("after a late answer, the caches of closed chats are filled slowly until a small page comes quickly", async () => {
  // The first chat needs nothing, and so takes no minute.
  await writeHistoryCachePage(SELF_ID, "dm:7", [incoming(7)], { beforeId: 0, hasMore: false });
  const friends = ["7", "8", "9"].map((id) => ({ id, online: true, unread: 0, last_seen_at: null }));
  const rig = historyRig(idRange(1, 60), { selected: null, friends });
  void rig.history.catchUp("dm:5");
  vi.advanceTimersByTime(LATE_MS);
  for (const { id } of friends) rig.receive({ type: "message", ...wireRow(60, { from: id }) });
  await runBackground(rig);
  // This is the catch-up request from above. In the first 8 seconds the background has asked for
  // nothing.
  expect(rig.requests).toHaveLength(1);
  vi.advanceTimersByTime(60_000);
  await runBackground(rig);
  // The small page for chat 8 comes quickly, so its whole page and the one for chat 9 follow
  // without another minute between them.
  expect(rig.requests.slice(1).map(({ peer, limit }) => [peer, limit > 25])).toEqual([
    ["8", false],
    ["8", true],
    ["9", true],
  ]);
});

test("a closed chat loses none of its messages while the caches are filled over a slow connection", async () => {
  const rig = await slowRig(idRange(1, 300), 0);
  const rows = idRange(221, 300).map((id) => wireRow(id));
  rig.receive({ type: "history_result", peer: PEER_ID, since_id: 220, preview: true, rows });
  // A new boards array counts as the room lists having come on this connection.
  rig.store.set({ boards: [] });
  const counts = [rig.ids().length];
  rig.store.subscribe(() => counts.push(rig.ids().length));
  await runBackground(rig);
  vi.advanceTimersByTime(60_000);
  await runBackground(rig);
  // The chat starts with the 80 messages 221 to 300. A small newest page holds just 25 of them,
  // and at no moment may the chat shrink to that.
  expect(Math.min(...counts)).toBe(80);
});

test("a chat that was left while its whole page was under way doesn't load for ever when the connection is lost", async () => {
  const rig = await slowRig(idRange(1, 300), 200);
  rig.open();
  await cacheSettled();
  // The small page has come and the whole one is asked for. Its answer would have ended the
  // loading, so the disconnect must do it instead.
  rig.deliverNext();
  rig.store.set({ selected: null });
  expect(rig.record().loading).toBe(true);
  rig.disconnect();
  expect(rig.record().loading).toBe(false);
});

test("the caches of closed chats wait until the open chat has its news, unless the answer before was quick", async () => {
  const rig = await openedRig(idRange(1, 300));
  rig.history.scheduleWarmup();
  await vi.dynamicImportSettled();
  rig.disconnect();
  rig.reconnect();
  rig.open();
  // An answer after 1.3 seconds is not quick, so the background has to hold back while the newest
  // page is still under way.
  vi.advanceTimersByTime(1300);
  rig.deliverNext();
  rig.store.set((state) => ({
    ...state,
    boards: [],
    friends: [{ id: "5", online: true, unread: 0, last_seen_at: null }],
    conversations: { ...state.conversations, "dm:5": [incoming(1)] },
  }));
  for (let tick = 0; tick < 4; tick++) {
    rig.store.notify();
    vi.advanceTimersByTime(800);
    // Only the cache settles here. Delivering the page would give the open chat its news and let
    // the background start.
    await cacheSettled();
  }
  expect(new Set(rig.requests.map(({ peer }) => peer))).toEqual(new Set([PEER_ID]));
});

test("what has changed below a small page shows as soon as the connection is quick", async () => {
  const rig = await slowRig(idRange(1, 200), 200);
  rig.open();
  await settleLate(rig);
  // Counts the rows that the server has sent, since stored ones still carry the text "cached".
  const changed = () => rig.store.get().conversations[PEER_KEY]?.filter(({ text }) => text !== "cached").length;
  expect(changed()).toBe(25);
  vi.advanceTimersByTime(600_000);
  rig.open();
  await rig.settle();
  expect(changed()).toBe(200);
});

test("who waits for a chat to be up to date gets also the messages below a small page", async () => {
  const rig = await slowRig(idRange(1, 300), 100);
  rig.open();
  await cacheSettled();
  const caughtUp = vi.fn();
  void rig.history.catchUp(PEER_KEY).then(caughtUp);
  const ids = await settleLate(rig);
  expect(caughtUp).toHaveBeenCalledExactlyOnceWith(true);
  // The device held 1 to 100 and the small page brings 276 to 300. The whole page has to follow,
  // or 101 to 275 would be missing when the wait ends.
  expect(new Set(ids)).toEqual(new Set(idRange(101, 300)));
});

test("who waits for a chat to be up to date needs no more than a small page that reaches the stored messages", async () => {
  // The small page reaches down to 276 and the stored run ends at 280. They overlap, so nothing
  // can be missing between them.
  const rig = await slowRig(idRange(1, 300), 280);
  rig.open();
  await cacheSettled();
  const caughtUp = rig.history.catchUp(PEER_KEY);
  await settleLate(rig);
  expect(await caughtUp).toBe(true);
  expect(rig.requests.map(({ limit }) => limit)).not.toContain(200);
});

test("who waits for a chat to be up to date does not take another tab's small page for all that was missed", async () => {
  const serverIds = idRange(1, 100);
  const rig = await openedRig(serverIds);
  serverIds.push(...idRange(101, 300));
  const caughtUp = vi.fn();
  void rig.history.catchUp(PEER_KEY).then(caughtUp);
  const rows = idRange(276, 300).map((id) => wireRow(id));
  rig.receive({ type: "history_result", peer: PEER_ID, before_id: 0, has_more: true, rows });
  await cacheSettled();
  // The foreign page begins at 276 and this chat ends at 100. With 101 to 275 still missing, the
  // wait must go on until this tab's own delta has come.
  expect(caughtUp).not.toHaveBeenCalled();
  await rig.settle();
  expect(caughtUp).toHaveBeenCalledExactlyOnceWith(true);
});

test("a seek ends when it is cancelled, and when a page does not come", async () => {
  const { store, send } = await openedRig(idRange(1, 900));
  let isCancelled = false;
  const cancelled = seekHistoryToMessage({ store, send, chatKey: PEER_KEY, msgId: 1, shouldCancel: () => isCancelled });
  const unanswered = seekHistoryToMessage({ store, send, chatKey: PEER_KEY, msgId: 1 });
  isCancelled = true;
  // The first seek notices its cancellation when the store notifies. The second gets no answer and
  // gives up within the 2400 ms below.
  store.notify();
  vi.advanceTimersByTime(2400);
  expect([await cancelled, await unanswered]).toEqual([{ status: "cancelled" }, { status: "timeout" }]);
});
