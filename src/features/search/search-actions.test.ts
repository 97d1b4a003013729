/*
 * Exercises the search page's typing, submitting, pinning and deleting against a signed-in store
 * and a fake `send`. The typing tests run on fake timers and count requests, which shows when a
 * query is remembered and when it is asked again. The deletion tests compare the remote mode,
 * which leaves the lines in place, with the local one, which removes them from the state.
 */
import { expect, test, vi } from "vitest";
import type { Send } from "../../core/model/frames/gateway-message";
import { signedInStore } from "../../testing/app-store";
import { incoming, outgoing, PEER_ID, PEER_KEY, unsent } from "../../testing/messages";
import { createSearchHistoryActionsFeature } from "./search-history-actions";
import { createSearchInputActionsFeature } from "./search-input-actions";

test.each([
  ["a trailing blank repeats nothing", ["@abc", "@abc "], true, 1],
  ["a query typed again after its results were cleared is sent again", ["@abc", "ab", "@abc"], true, 2],
  ["a query that could not be sent is not remembered", ["@abc", "@abc "], false, 2],
])("%s", (_, texts, accepted, requests) => {
  vi.useFakeTimers();
  const send = vi.fn<Send>(() => accepted);
  const store = signedInStore({ page: "search" });
  const { onSearchQueryChange } = createSearchInputActionsFeature({ store, send, markUserInput: vi.fn() });
  for (const text of texts) {
    onSearchQueryChange(text);
    // As long as the typing pause, so each text's search has fired or been skipped before the next
    // text arrives.
    vi.advanceTimersByTime(180);
  }
  expect(send.mock.calls.flat()).toEqual(Array(requests).fill({ type: "search", query: "@abc" }));
});

test("a query is sent again when its answer may have met another text in the field", () => {
  vi.useFakeTimers();
  const send = vi.fn<Send>(() => true);
  const store = signedInStore({ page: "search" });
  const { onSearchQueryChange, onSearchSubmit } = createSearchInputActionsFeature({
    store,
    send,
    markUserInput: vi.fn(),
  });
  function slipAndCorrect(): void {
    onSearchQueryChange("@abcd");
    onSearchQueryChange("@abc");
    vi.advanceTimersByTime(180);
  }
  onSearchSubmit("@abc");
  slipAndCorrect();
  expect(send).toHaveBeenCalledTimes(2);

  // With results on show the answer has evidently arrived, so the same slip no longer triggers a
  // request and the count stays at 2.
  store.set({ searchResults: [{ id: PEER_ID }] });
  slipAndCorrect();
  expect(send).toHaveBeenCalledTimes(2);
});

test("pinning adds the missing chats in front, unpins only when all are pinned, and tells the server", () => {
  const store = signedInStore({ pinned: ["dm:other", "dm:b"] });
  const send = vi.fn<Send>(() => true);
  const { onSearchPinToggle } = createSearchHistoryActionsFeature({ store, send, flushSaveOutbox() {} });
  const chats = ["a", "b", "c"].map((id) => ({ kind: "dm" as const, id }));
  // "b" is pinned already, so only "a" and "c" are added, the later one in front. The second call
  // finds all three pinned and removes them.
  onSearchPinToggle(chats);
  expect(store.get().pinned).toEqual(["dm:c", "dm:a", "dm:other", "dm:b"]);
  onSearchPinToggle(chats);
  expect(store.get().pinned).toEqual(["dm:other"]);
  expect(send).toHaveBeenLastCalledWith({ type: "prefs_set", values: { chat_pins: ["dm:other"] } });
});

test("deleting for everyone only asks the server; deleting here drops the lines, their pins and their sends", () => {
  const send = vi.fn<Send>(() => true);
  const store = signedInStore({
    conversations: { [PEER_KEY]: [incoming(1), incoming(2), unsent("w")] },
    outbox: { [PEER_KEY]: [{ localId: "w", ts: 1, text: "message", to: PEER_ID, status: "queued", attempts: 0 }] },
    pinnedMessages: { [PEER_KEY]: [1, 2] },
    pinnedMessageActive: { [PEER_KEY]: 1 },
  });
  const flushSaveOutbox = vi.fn();
  const { onSearchHistoryDelete } = createSearchHistoryActionsFeature({ store, send, flushSaveOutbox });
  // Index 0 is a message with a server ID, 2 is the unsent one, and 9 names no line at all.
  const hits = [0, 2, 9].map((idx) => ({ target: { kind: "dm" as const, id: PEER_ID }, idx }));

  onSearchHistoryDelete(hits, "remote");
  expect(store.get().conversations[PEER_KEY]).toHaveLength(3);
  onSearchHistoryDelete(hits, "local");
  // The unsent line has no ID to ask about, so only message 1 is requested, and the local deletion
  // adds no frame.
  expect(send.mock.calls.flat()).toEqual([{ type: "message_delete", id: 1 }]);
  expect(store.get().conversations[PEER_KEY]).toEqual([incoming(2)]);
  expect(store.get().pinnedMessageActive).toEqual({ [PEER_KEY]: 2 });
  expect(store.get().pinnedMessages).toEqual({ [PEER_KEY]: [2] });
  expect(store.get().outbox).toEqual({});
  expect(flushSaveOutbox).toHaveBeenCalledOnce();
});

test.each(["local", "remote"] as const)("an edit that waits in its chat ends with its message: %s", (mode) => {
  const store = signedInStore({
    selected: null,
    conversations: { [PEER_KEY]: [outgoing(1), outgoing(2)] },
    waitingEdits: { [PEER_KEY]: { id: 1, text: "changed" } },
  });
  const { onSearchHistoryDelete } = createSearchHistoryActionsFeature({
    store,
    send: () => true,
    flushSaveOutbox() {},
  });
  const target = { kind: "dm", id: PEER_ID } as const;
  // Index 1 goes first: the local mode removes that line at once, and index 0 still names message
  // 1 afterwards in both modes.
  onSearchHistoryDelete([{ target, idx: 1 }], mode);
  expect(store.get().waitingEdits).toHaveProperty(PEER_KEY);
  onSearchHistoryDelete([{ target, idx: 0 }], mode);
  expect(store.get().waitingEdits).toEqual({});
});
