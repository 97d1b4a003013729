/*
 * Feeds history answers to a signed-in client and checks the lines in memory, the paging record,
 * the message cache, the outbox, the transfers and the read marks. Many tests start from
 * `loadedChat`, whose first answer fixes what the chat holds, so that a second one can join it,
 * leave a gap or delete from it. The IndexedDB substitute is imported first, as the cached rows
 * are read back from it.
 */
import "fake-indexeddb/auto";
import { expect, test } from "vitest";
import type { AppState } from "../../../core/model/app-state";
import { getHistorySync } from "../../../persistence/history/history-sync";
import { createLiveChanges } from "../../../persistence/history/live-changes";
import { readCachedHistoryTail } from "../../../persistence/message-cache/history-cache";
import { loadLastReadForUser } from "../../../persistence/stores/last-read";
import { fileTransfer } from "../../../testing/file-transfers";
import { wireRow } from "../../../testing/history-rig";
import { incoming, outboxEntry, outgoing, PEER_ID, PEER_KEY, SELF_ID } from "../../../testing/messages";
import { signedIn } from "../../../testing/signed-in";

/** A chat whose newest page held the messages 10 and 11. */
function loadedChat(overrides: Partial<AppState> = {}) {
  const { store, receive } = signedIn(overrides);
  // `fields` is spread last, so a test can replace the rows made from `ids` with its own.
  const answer = (ids: number[], fields: object) =>
    receive({ type: "history_result", peer: PEER_ID, rows: ids.map((id) => wireRow(id)), ...fields });
  answer([10, 11], { before_id: 0, has_more: true });
  return { store, answer, lines: () => store.get().conversations[PEER_KEY] ?? [] };
}

test.each([
  ["an older page", [8, 9], { before_id: 10 }, [8, 9, 10, 11], { cursor: 8, hasMore: true }],
  ["the first page", [9], { before_id: 10, has_more: false }, [9, 10, 11], { cursor: 9, hasMore: false }],
  ["a page with nothing older", [], { before_id: 10, has_more: true }, [10, 11], { hasMore: false }],
  ["a page already passed", [10], { before_id: 11, has_more: false }, [10, 11], { hasMore: true }],
  ["a page below a gap", [1, 2], { before_id: 3, has_more: false }, [10, 11], { cursor: 10, hasMore: true }],
  ["a newest page that joins", [11, 12], { before_id: 0, has_more: true }, [10, 11, 12], { cursor: 10 }],
  ["a newest page above a gap", [20, 21], { before_id: 0, has_more: true }, [20, 21], { cursor: 20 }],
  [
    "another tab's preview",
    [20],
    { before_id: 0, preview: true },
    [10, 11, 20],
    { previewOnly: false, contiguousTo: 11 },
  ],
  ["a delta with deletions", [12, 13], { since_id: 11, deleted_ids: [10, "13", "x"] }, [11, 12], { contiguousTo: 11 }],
])("%s", (_, ids, fields, expectedIds, record) => {
  const { store, answer, lines } = loadedChat();
  answer(ids, fields);
  expect(lines().map((line) => line.id)).toEqual(expectedIds);
  expect(getHistorySync(store.get(), PEER_KEY)).toMatchObject(record);
});

test("an older page of a chat that is not open stays out of memory", () => {
  const { answer, lines } = loadedChat({ selected: null });
  answer([9], { before_id: 10 });
  expect(lines()).toHaveLength(2);
});

test("messages that were deleted only here stay away, while paging goes on below them", () => {
  const { store, answer, lines } = loadedChat({ hiddenMessages: [8, 11] });
  answer([8, 9], { before_id: 10, has_more: true });
  expect(lines().map((line) => line.id)).toEqual([9, 10]);
  // The hidden ids still count for paging: the cursor is 8, not the lowest visible 9, and
  // `contiguousTo` stays 11. Otherwise the hidden row 8 would be asked for again.
  expect(getHistorySync(store.get(), PEER_KEY)).toMatchObject({ cursor: 8, contiguousTo: 11, hasMore: true });
});

test("own rows carry their delivery mark and edits, and rows without a sender are skipped", () => {
  const { answer, lines } = loadedChat();
  const own = { from: SELF_ID, to: PEER_ID };
  const rows = [
    wireRow(12, { ...own, read: true, edited: true, edited_ts: 5 }),
    wireRow(13, { ...own, delivered: true }),
    wireRow(14, own),
    wireRow(15, { from: "" }),
  ];
  // These rows replace the empty list made from `ids`. The first two statuses belong to 10 and 11,
  // which are not the user's own; 15 has no sender and gives no line.
  answer([], { since_id: 11, rows });
  expect(lines().map((line) => line.status)).toEqual([undefined, undefined, "read", "sent", "queued"]);
  expect(lines()[2]).toMatchObject({ kind: "out", edited: true, edited_ts: 5 });
});

test("every field of a row reaches its line, and comes back from the cache", async () => {
  const { store, receive } = signedIn();
  const plain = {
    ...{ id: 70, from: SELF_ID, ts: 100.5, text: " подпись ", edited: true, edited_ts: 120 },
    reply: { id: 3, from: PEER_ID, text: "вопрос" },
    forward: { from: PEER_ID, via_bot: "bot", post_author: "Автор", hidden_profile: true },
    reactions: { counts: { "👍": 2 }, mine: "👍" },
  };
  const file = { kind: "file", name: "a.png", size: 9, mime: "image/png" };
  // The row names another room and says it was read. The room of the frame must win, and a line of
  // a room gets no delivery mark.
  const row = { ...plain, room: "other", read: true, attachment: { ...file, file_id: "f" } };
  receive({ type: "history_result", room: "full", before_id: 0, rows: [row] });

  const line = { ...plain, kind: "out", room: "full", attachment: { ...file, fileId: "f" } };
  expect(store.get().conversations["room:full"]).toEqual([line]);
  // The handler does not wait for its cache write, yet the row must be found here, with spaces,
  // fractional time and reactions intact.
  expect((await readCachedHistoryTail(SELF_ID, "room:full", { limit: 1 })).rows).toEqual([line]);
});

test.each([
  ["an older message with the same text does not stand in for one that is in doubt", 7, "queued", true],
  ["an accepted message is known by its row, whatever the clocks say", 60, "sent", false],
] as const)("%s", (_, id, status, isWaiting) => {
  // The entry was made after message 50. Row 7 is older, so its equal text proves nothing and the
  // entry waits on; row 60 can be the message itself.
  const entry = outboxEntry("a", { status, attempts: 1, afterId: 50 });
  const serverAheadSeconds = status === "sent" ? 0 : null;
  const { store, receive } = signedIn({ serverAheadSeconds, outbox: { [PEER_KEY]: [entry] } });
  // The row is stamped a whole day after the entry, which must not stop an accepted message from
  // being recognised.
  const row = wireRow(id, { from: SELF_ID, to: PEER_ID, text: entry.text, ts: entry.ts + 86_400 });
  receive({ type: "history_result", peer: PEER_ID, before_id: 80, rows: [row] });
  expect(PEER_KEY in store.get().outbox).toBe(isWaiting);
});

test("the row of a file that has arrived is not given to a failed file of the same name", () => {
  const file = { kind: "file", name: "a.png", size: 9 } as const;
  const ownFile = (fields: object) => outgoing(0, { id: null, text: "", attachment: { ...file, ...fields } });
  const failed = ownFile({ localId: "ft-2" });
  // Both lines have the same name and size and lack a message id; only file id `f` tells them
  // apart. The row must go to the first line, while the failed one keeps its null id.
  const lines = [ownFile({ localId: "ft-1", fileId: "f" }), { ...failed, status: "error" as const }];
  const { store, receive } = signedIn({ conversations: { [PEER_KEY]: lines } });
  const row = wireRow(1, {
    from: SELF_ID,
    to: PEER_ID,
    delivered: true,
    text: "",
    attachment: { ...file, file_id: "f" },
  });
  receive({ type: "history_result", peer: PEER_ID, before_id: 0, rows: [row] });
  expect(store.get().conversations[PEER_KEY]?.map(({ id, status }) => [id, status])).toEqual([
    [null, "error"],
    [1, "sent"],
  ]);
});

test.each([
  ["uploading", [1, 2, 3]],
  ["uploaded", [1, 3]],
  ["error", [1, 3]],
] as const)("a file that the whole chat lacks, and whose transfer is %s", (status, expectedIds) => {
  const attachment = { kind: "file", fileId: "f1", name: "report.pdf", size: 10 } as const;
  const { store, receive } = signedIn({
    conversations: { [PEER_KEY]: [incoming(1), outgoing(2, { attachment })] },
    fileTransfers: [fileTransfer({ direction: "out", status })],
  });
  receive({
    type: "history_result",
    peer: PEER_ID,
    before_id: 0,
    has_more: false,
    rows: [1, 3].map((id) => wireRow(id)),
  });
  expect(store.get().conversations[PEER_KEY]?.map(({ id }) => id)).toEqual(expectedIds);
  // The transfer goes with its line: three expected ids leave one record, two leave none.
  expect(store.get().fileTransfers).toHaveLength(expectedIds.length - 2);
});

test("a page undoes no edit or deletion that came after its request, and a later page tells the text again", async () => {
  // Only the tracking of live changes is real here; the rest of the history feature is stubbed to
  // do nothing.
  const history = {
    awaitsWholePage: () => false,
    heldUpTo: () => 0,
    noteMissed() {},
    refreshAfterDeletion() {},
    ...createLiveChanges(),
  };
  const { store, receive } = signedIn({}, { history });
  const ask = () => history.onPageAsked({ key: PEER_KEY, beforeId: 0, preview: false });
  const answer = () => {
    receive({ type: "history_result", peer: PEER_ID, before_id: 0, rows: [wireRow(80), wireRow(81)] });
    return store.get().conversations[PEER_KEY]?.map(({ text }) => text);
  };
  // The request must be noted before the edit and the deletion, since the test is about changes
  // that overtake an answer. Neither message is in memory yet, so the changes can only be applied
  // to the page itself.
  ask();
  receive({ type: "message_edited", id: 80, text: "new" });
  receive({ type: "message_deleted", id: 81, from: PEER_ID });
  expect(answer()).toEqual(["new"]);
  expect((await readCachedHistoryTail(SELF_ID, PEER_KEY, { limit: 2 })).rows).toMatchObject([{ text: "new" }]);
  // This request comes after the edit, so the page's own text for 80 counts again. Message 81
  // stays away all the same.
  ask();
  expect(answer()).toEqual(["message 80"]);
});

test("a room's read mark is raised and saved, never lowered", () => {
  const { store, receive } = signedIn({ lastRead: { "room:r": { id: 5, ts: 9 } } });
  // Answers without rows still carry the mark. 7 raises it from 5, the later 6 changes nothing,
  // and the stored `ts` of 9 is kept.
  for (const read_up_to_id of [7, 6]) receive({ type: "history_result", room: "r", before_id: 0, read_up_to_id });
  expect(store.get().lastRead).toEqual({ "room:r": { id: 7, ts: 9 } });
  expect(loadLastReadForUser(SELF_ID)).toEqual(store.get().lastRead);
});
