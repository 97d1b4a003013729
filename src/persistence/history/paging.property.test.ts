/*
 * Plays random scripts of user actions, network events and storage losses against one simulated
 * chat, then opens it, pages to the top and compares the ids held with those the server has. A
 * world owns the list of server ids and the current rig, which is given that same array, so a post
 * is on the server at once while the client still has to hear of it. A reload swaps the rig, but
 * the list and the device's storage go on.
 */
import "fake-indexeddb/auto";
import fc from "fast-check";
import { expect, test, vi } from "vitest";
import { cacheSettled, historyRig, type Liberties, useFakeClock, wireRow } from "../../testing/history-rig";
import { outgoing, PEER_ID, PEER_KEY, SELF_ID } from "../../testing/messages";
import { clearHistoryCacheForUser } from "../message-cache/history-cache";
import { upsertConversationMessage } from "../messages/merge-messages";
import { loadHistoryCacheForUser, saveHistoryCacheForUser } from "../snapshot/snapshot-store";
import { SMALL_PAGE_ROWS } from "./engine/history-limits";
import { patchHistorySync } from "./history-sync";

const CLOSED = { selected: null, friends: [{ id: PEER_ID, online: true, unread: 0, last_seen_at: null }] };

/** One chat on one device, and everything that can happen to it. No step waits for another unless it says so. */
function createWorld(liberties: Liberties) {
  const serverIds: number[] = [];
  // Replaced by every reload, so the steps and the returned accessor look it up when called; a rig
  // kept from before would be a stopped one.
  let rig = historyRig(serverIds, CLOSED, liberties);

  /** Ids are shared by all chats, so those of one chat are not consecutive. */
  function post(): number {
    // The gap cycles through 1, 2 and 3 with the length of the list: the first ids are 1, 3, 6 and
    // 7.
    const id = (serverIds.at(-1) ?? 0) + 1 + (serverIds.length % 3);
    serverIds.push(id);
    return id;
  }

  function miss(count: number): void {
    rig.disconnect();
    for (let index = 0; index < count; index++) post();
    rig.reconnect();
  }

  async function reload(count: number, keepsSnapshot: boolean): Promise<void> {
    saveHistoryCacheForUser(SELF_ID, rig.store.get());
    rig.disconnect();
    rig.stop();
    // The old rig's cache work has to end before the next messages and the new rig come, or it
    // would run into the new session.
    await cacheSettled();
    for (let index = 0; index < count; index++) post();
    rig = historyRig(serverIds, { ...CLOSED, ...(keepsSnapshot && loadHistoryCacheForUser(SELF_ID)) }, liberties);
  }

  /** An own message gets its id from an acknowledgement, after all earlier frames, and misses the cache. */
  function own(): void {
    const id = post();
    for (let earlier = rig.inTransit.length; earlier > 0; earlier--) rig.deliverNext();
    rig.store.set((state) => upsertConversationMessage(state, PEER_KEY, outgoing(id)));
  }

  function trim(keep: number): void {
    const lines = rig.store.get().conversations[PEER_KEY] ?? [];
    const kept = lines.slice(-keep);
    if (rig.store.get().selected || kept.length === lines.length) return;
    // The cursor only moves up, to the oldest line kept, and more history is announced because the
    // lines cut off now lie below it.
    const sync = { cursor: Math.max(rig.record().cursor ?? 0, kept[0]?.id ?? 0), hasMore: true };
    rig.store.set((state) => patchHistorySync({ ...state, conversations: { [PEER_KEY]: kept } }, PEER_KEY, sync));
  }

  async function wait(ms: number): Promise<void> {
    vi.advanceTimersByTime(ms);
    await cacheSettled();
  }

  const steps = {
    miss,
    reload: (count: number) => reload(count, true),
    reloadWithoutSnapshot: (count: number) => reload(count, false),
    live: () => rig.inTransit.push({ type: "message", ...wireRow(post()) }),
    own,
    async preview() {
      rig.history.refreshPreviews();
      await vi.dynamicImportSettled();
      vi.advanceTimersByTime(120);
    },
    open: () => rig.open(),
    close: () => rig.store.set({ selected: null }),
    pageUp: () => rig.history.requestMoreHistory(),
    deliver: () => rig.deliverNext(),
    settle: () => rig.settle(),
    /** After a late answer, pages are small. */
    async settleLate(count: number) {
      // A count of 200 makes the answer 4 seconds late, 450 makes it 9, and 0 adds no delay.
      await wait(20 * count);
      await rig.settle();
    },
    /** Every tab hears the answer to another's request. */
    otherTab: () => rig.send({ type: "history", peer: PEER_ID, before_id: 0, limit: SMALL_PAGE_ROWS }),
    error: () => rig.history.clearPendingRequests(),
    waitBriefly: () => wait(4000),
    waitLong: () => wait(3_600_000),
    clearCache: () => clearHistoryCacheForUser(SELF_ID),
    // One is added because slice(-0) would keep the whole list; a count of 0 thus keeps one line.
    trim: (count: number) => trim(count + 1),
  };

  return { steps, serverIds, rig: () => rig };
}

type StepName = keyof ReturnType<typeof createWorld>["steps"];

const COMMON: StepName[] = ["miss", "reload", "live", "open", "settle", "pageUp", "waitBriefly"];
const RARE: StepName[] = [
  "reloadWithoutSnapshot",
  "own",
  "preview",
  "close",
  "deliver",
  "settleLate",
  "otherTab",
  "error",
  "waitLong",
  "clearCache",
  "trim",
];
// Around the page size, where a page just does or does not reach what is held.
const count = fc.constantFrom(0, 1, 30, 199, 200, 201, 450);
/**
 * Common steps are listed twice, which makes each about twice as likely as a rare one: 2 in 25
 * against 1 in 25.
 */
const step = fc.tuple(fc.constantFrom(...COMMON, ...COMMON, ...RARE), count);
/**
 * The size lets scripts really grow to 22 steps; by default fast-check keeps arrays shorter.
 */
const script = fc.array(step, { maxLength: 22, size: "max" });
const liberties = fc.constantFrom<Liberties>({}, { maxRows: 100, sendsNewest: true });

test("paging up from any mix of snapshot, cache, previews and live messages reaches the first message with no hole and no repeat", async () => {
  useFakeClock();
  const property = fc.asyncProperty(count, script, liberties, async (initial, steps, server) => {
    vi.clearAllTimers();
    localStorage.clear();
    await clearHistoryCacheForUser(SELF_ID);
    const world = createWorld(server);
    world.steps.miss(initial);
    for (const [name, amount] of steps) await world.steps[name](amount);

    const rig = world.rig();
    rig.open();
    await rig.pageToTop();
    rig.stop();
    expect(rig.ids()).toEqual(world.serverIds);
    expect(rig.record()).toMatchObject({ loaded: true, previewOnly: false, loading: false, hasMore: false });
  });
  await fc.assert(property, { numRuns: 150 });
}, 120_000);
