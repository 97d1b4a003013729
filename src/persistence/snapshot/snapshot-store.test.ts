/*
 * Saves chat histories to the browser's storage and loads them again, to check what survives the
 * limits on age, number of chats, number of lines and storage space. The expected numbers follow
 * from the limits for devices other than iOS: 45 days, 400 chats and 2800 lines. Loading is part
 * of what is tested, since it removes an outdated snapshot and makes the next save try the full
 * limits again.
 */
import { expect, test, vi } from "vitest";
import { DAY_MS } from "../../core/units";
import { signedInState } from "../../testing/app-store";
import { limitDeviceStorage } from "../../testing/fakes/storage-quota";
import { incoming, PEER_KEY, unsent } from "../../testing/messages";
import { patchHistorySync } from "../history/history-sync";
import { buildHistoryCacheSnapshot } from "./history-snapshot";
import { loadHistoryCacheForUser, saveHistoryCacheForUser } from "./snapshot-store";

/**
 * Ids run from 1 to `length`, oldest first, so an expected cursor can be read off the number of
 * lines.
 */
function chatOf(length: number) {
  return signedInState({ conversations: { [PEER_KEY]: Array.from({ length }, (_, index) => incoming(index + 1)) } });
}

test("the newest lines come back as a preview that knows where older pages continue", () => {
  // The second chat has no lines and is stored only because it counts as loaded. Its cursor 9
  // comes from its sync record, while the other chat's cursor is the lowest id kept: 3000 - 2800 +
  // 1 = 201.
  saveHistoryCacheForUser(
    "u",
    patchHistorySync(chatOf(3000), "room:empty", { loaded: true, cursor: 9, hasMore: false }),
  );
  const { conversations, historySync } = loadHistoryCacheForUser("u");
  expect(conversations[PEER_KEY]).toHaveLength(2800);
  const preview = { loaded: true, previewOnly: true, source: "cache", reconcilePending: true };
  expect(historySync).toMatchObject({
    [PEER_KEY]: { ...preview, cursor: 201, hasMore: true },
    "room:empty": { ...preview, cursor: 9, hasMore: false },
  });
});

test("a failed message is kept however many newer ones there are", () => {
  const failed = unsent("a", { status: "error" });
  const state = chatOf(3000);
  // The list is changed in place, so this has to happen before the first save, which remembers the
  // cleaned form of each list object. The failed line does not count towards the 2800, hence 2801.
  state.conversations[PEER_KEY]?.unshift(failed);
  saveHistoryCacheForUser("u", state);
  const { conversations } = loadHistoryCacheForUser("u");
  expect([conversations[PEER_KEY]?.length, conversations[PEER_KEY]?.[0]]).toEqual([2801, failed]);
});

test("a changed list is written anew, and an empty history removes the snapshot", () => {
  saveHistoryCacheForUser("u", chatOf(1));
  saveHistoryCacheForUser("u", chatOf(2));
  expect(loadHistoryCacheForUser("u").conversations).toEqual(chatOf(2).conversations);
  saveHistoryCacheForUser("u", signedInState());
  expect(localStorage.length).toBe(0);
});

test.each([
  [44, 1],
  [46, 0],
])("after %i days %i snapshot is left", (days, left) => {
  saveHistoryCacheForUser("u", chatOf(1));
  vi.setSystemTime(Date.now() + days * DAY_MS);
  // The load must come first in this array: it is what removes the snapshot after 46 days, before
  // the length is read.
  expect([Object.keys(loadHistoryCacheForUser("u").conversations).length, localStorage.length]).toEqual([left, left]);
});

test("chats that end in a failed line are kept first, then those with the newest messages", () => {
  const state = signedInState({
    conversations: { old: [incoming(900)], recent: [incoming(1200)], failed: [unsent("a", { status: "error" })] },
  });
  // The failed line has no id and ranks by its time in seconds, far above 1200. With room for two
  // chats, the one ending in 900 is left out.
  expect(buildHistoryCacheSnapshot(state, { maxConversations: 2, maxMessages: 50 })?.loaded).toEqual([
    "failed",
    "recent",
  ]);
});

test("a snapshot that does not fit is shrunk until it does, at last to what nobody could send again", () => {
  const monitor = { push: vi.fn(), pushError: vi.fn() };
  vi.stubGlobal("__tolvira_debug_monitor", monitor);
  const failed = unsent("a", { status: "error" });
  const state = chatOf(3000);
  state.conversations[PEER_KEY]?.unshift(failed);
  limitDeviceStorage(200_000);
  saveHistoryCacheForUser("v", state);
  // The first retry allows 2800 * 0.6 = 1680 lines, and the failed one is kept besides. The chat
  // limit shrinks likewise: 400 * 0.65 = 260.
  expect(loadHistoryCacheForUser("v").conversations[PEER_KEY]).toHaveLength(1681);
  expect(monitor.push).toHaveBeenCalledWith(
    "history_cache.save.recovered",
    expect.objectContaining({ attempt: 1, maxConversations: 260 }),
  );

  limitDeviceStorage(1000);
  localStorage.setItem("tolvira_avatar:dm:a", "data:image/png;fetched=1;base64,".padEnd(900, "A"));
  monitor.pushError.mockClear();
  // The load above reset the remembered limits, so the first save fails with 2800, 1680, 1008 and
  // 604 lines and succeeds with the failed line alone. The second save starts from those last
  // limits and adds no error, which leaves four. The picture has to give way, so one stored value
  // remains.
  for (let saves = 0; saves < 2; saves++) saveHistoryCacheForUser("v", state);
  expect([monitor.pushError.mock.calls.length, localStorage.length]).toEqual([4, 1]);
  expect(loadHistoryCacheForUser("v").conversations[PEER_KEY]).toEqual([failed]);
});
