/*
 * Checks the history record of a chat: how missing fields are filled in, how the record and the
 * per-field maps follow each other, and what clearing leaves. The last table covers the request
 * that is built from a chat key.
 */
import { expect, test } from "vitest";
import { signedInState } from "../../testing/app-store";
import { PEER_KEY } from "../../testing/messages";
import { historyRequestForChatKey } from "./history-request";
import { clearHistorySync, getHistorySync, normalizeHistorySync, patchHistorySync } from "./history-sync";

/**
 * The slots and the start are out of bounds on purpose: 20 is cut to 12, and 7.9 to 7.
 */
const loadedChat = () =>
  patchHistorySync(signedInState(), PEER_KEY, {
    loaded: true,
    cursor: 7,
    hasMore: false,
    loading: true,
    loadingSlots: 20,
    virtualStart: 7.9,
  });

// The source follows from the flags, and a cached source makes the record pending. The last row
// shows that an explicit false is kept.
test.each([
  [{ previewOnly: true }, { source: "cache", reconcilePending: true }],
  [{ loaded: true }, { source: "server", reconcilePending: false }],
  [{ loaded: true, source: "cache", reconcilePending: false } as const, { source: "cache", reconcilePending: false }],
])("the record %j is completed to %j", (partial, expected) => {
  expect(normalizeHistorySync(partial)).toMatchObject(expected);
});

test("a patch keeps the per-field maps in step with the record", () => {
  const state = loadedChat();
  expect(getHistorySync(state, PEER_KEY)).toMatchObject({
    loaded: true,
    cursor: 7,
    hasMore: false,
    loadingSlots: 12,
    virtualStart: 7,
  });
  expect(state.historyHasMore).toStrictEqual({ [PEER_KEY]: false });
  // Null and 0 are what a missing entry reads as, so the maps drop the key instead of storing
  // them.
  const next = patchHistorySync(state, PEER_KEY, { hasMore: null, virtualStart: 0 });
  expect([next.historyHasMore, next.historyVirtualStart]).toStrictEqual([{}, {}]);
  expect(next.historyCursor).toBe(state.historyCursor);
  // Writing a value that is already there must keep the same object, hence `toBe`.
  expect(patchHistorySync(next, PEER_KEY, { cursor: 7 }).historySync).toBe(next.historySync);
});

test("where the maps and the record disagree, the maps hold", () => {
  // The missing map entry overrides the stored true, and is then filled in as false.
  expect(getHistorySync({ ...loadedChat(), historyLoaded: {} }, PEER_KEY).loaded).toBe(false);
});

test("clearing leaves no trace of the chat", () => {
  // A strict comparison also fails on a key left behind with the value undefined.
  expect(clearHistorySync(loadedChat(), PEER_KEY)).toStrictEqual(signedInState());
});

test.each([
  ["dm:5", { type: "history", peer: "5" }],
  [" room: g ", { type: "history", room: "g" }],
  ["dm: ", null],
  ["other:5", null],
])("the key %j asks for %j", (key, request) => {
  expect(historyRequestForChatKey(key)).toEqual(request);
});
