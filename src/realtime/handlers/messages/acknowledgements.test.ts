/*
 * Runs server answers and history rows against a signed-in client and checks what becomes of chat
 * lines, outbox entries, the status text and file transfers. Many tests start from `waiting`,
 * which builds one chat with its outbox and reports some messages as written to the socket. A test
 * then feeds frames through `receive`, or hands rows straight to `settleRows`, and reads the
 * outcome from the store. The order of the written ids matters, because the answers carry no local
 * id and are matched by that order.
 */
import { expect, test } from "vitest";
import type { ChatMessage } from "../../../core/model/message";
import { settleRows } from "../../../persistence/outbox/match-rows";
import { listOutbox } from "../../../persistence/outbox/outbox-records";
import { saveFileTransfersForUser } from "../../../persistence/stores/file-transfers";
import { fileTransfer } from "../../../testing/file-transfers";
import { BASE_TS, outboxEntry, outgoing, PEER_ID, PEER_KEY, SELF_ID, unsent } from "../../../testing/messages";
import { signedIn } from "../../../testing/signed-in";

/** Every line without a server id has its entry; the `written` ones are on the socket, in that order. */
function waiting(lines: ChatMessage[], written: string[]) {
  // A line that has a server id needs no entry, so `flatMap` drops it. A written line gets an
  // entry that is `sending` with one attempt behind it.
  const entries = lines.flatMap(({ id, localId = "", text, ts }) =>
    id ? [] : outboxEntry(localId, { text, ts, ...(written.includes(localId) && { status: "sending", attempts: 1 }) }),
  );
  // No chat is selected, so each test built on this also shows that answers reach a chat that is
  // not open.
  const state = { conversations: { [PEER_KEY]: lines }, outbox: { [PEER_KEY]: entries }, selected: null };
  const { store, receive, delivery } = signedIn(state);
  // An id without a line here, such as "other tab", is reported as well: it takes its place in the
  // order of answers.
  for (const localId of written) delivery.onSendWritten({ localId, chatKey: PEER_KEY, own: true });
  return {
    store,
    receive,
    // A line without a status prints only its text, which is how the system notes show up below. A
    // line that still lacks a server id prints as `null`.
    marks: () =>
      store.get().conversations[PEER_KEY]?.map(({ id, status, text }) => (status ? `${id} ${status}` : text)),
    left: () => listOutbox(store.get().outbox).map(({ localId }) => localId),
  };
}

const delivered = (id: number) => ({ type: "message_delivered", to: PEER_ID, id });

test("answers go to messages in the order of writing, past waiting lines and other tabs' messages", () => {
  const { receive, marks, left } = waiting([unsent("scheduled"), unsent("a"), unsent("b")], ["b", "other tab", "a"]);
  // Written first, `b` takes 10 although `a` stands above it in the chat. Its entry goes even
  // though the server has only queued the message.
  receive({ type: "message_queued", to: PEER_ID, id: 10 });
  // 11 belongs to "other tab", which has no line or entry here, so nothing visible changes.
  // Without that place in the order, `a` would wrongly take 11 instead of 12.
  receive(delivered(11));
  expect(left()).toEqual(["scheduled", "a"]);
  receive(delivered(12));
  expect([marks(), left()]).toEqual([["null queued", "10 queued", "12 sent"], ["scheduled"]]);
});

// The chat holds row 6. Report 4 matches no line and changes nothing; report 6 raises that row
// from queued to sent. In neither case may `a`, which is written and unanswered, take the id.
test.each([
  ["that is not in memory", 4, "6 queued"],
  ["that was loaded after the last one was written", 6, "6 sent"],
])("a late report about a message %s answers nothing else", (_, id, mark) => {
  const { receive, marks, left } = waiting([outgoing(6, { status: "queued" }), unsent("a")], ["a"]);
  receive(delivered(id));
  expect([marks(), left()]).toEqual([[mark, "null queued"], ["a"]]);
});

test("the entry is settled although its line is gone", () => {
  const { store, receive, left } = waiting([unsent("a")], ["a"]);
  // The lines vanish between the writing and the answer. The entry must be found without them, or
  // it would stay in the outbox.
  store.set({ conversations: {} });
  receive(delivered(10));
  expect(left()).toEqual([]);
});

test("a server copy that came ahead of the answer becomes one line with the local one", () => {
  const { receive, marks } = waiting([unsent("a")], ["a"]);
  // This copy has the server id but no local id, while `a` has only the local one. After both
  // frames exactly one line with id 10 may be left.
  receive({ type: "message", id: 10, from: SELF_ID, to: PEER_ID, text: "message a" });
  receive(delivered(10));
  expect(marks()).toEqual(["10 sent"]);
});

test("a message that gets through on an earlier socket is not sent again, though another one is on its way", () => {
  // Built without `waiting`, since `late` needs an attempt behind it while not being on the socket
  // now. The copy must be matched to `late` by its content; going by the order of writing would
  // settle `a` instead.
  const entries = [outboxEntry("late", { attempts: 1 }), outboxEntry("a", { attempts: 1, status: "sending" })];
  const { store, receive } = signedIn({
    conversations: { [PEER_KEY]: [unsent("late"), unsent("a")] },
    outbox: { [PEER_KEY]: entries },
  });
  receive({ type: "message", id: 10, ts: BASE_TS + 10, from: SELF_ID, to: PEER_ID, text: "message late" });
  expect(store.get().outbox).toEqual({ [PEER_KEY]: entries.slice(1) });
});

test("marks only ever advance", () => {
  const { receive, marks } = waiting([outgoing(1), outgoing(2), outgoing(3), unsent("a")], []);
  receive({ type: "message_read_ack", peer: PEER_ID, up_to_id: 1 });
  for (const id of [1, 2]) receive({ type: "message_delivered_to_device", to: PEER_ID, id });
  for (const id of [1, 2]) receive(delivered(id));
  expect(marks()).toEqual(["1 read", "2 delivered", "3 sent", "null queued"]);
});

test.each([
  [{ type: "message_blocked", to: PEER_ID }, "Сообщение не отправлено: blocked", "[blocked] blocked"],
  [
    { type: "message_blocked", to: PEER_ID, reason: "not_authorized" },
    "Сообщение не отправлено: not_authorized",
    "[blocked] not_authorized",
  ],
  [
    { type: "error", message: "group_post_forbidden" },
    "Ошибка: В этом чате вам запрещено писать",
    "[ошибка] В этом чате вам запрещено писать",
  ],
])("%o fails the oldest written message, though its chat is not open", (frame, status, note) => {
  const { store, receive, marks, left } = waiting([unsent("a"), unsent("b")], ["a", "b"]);
  // The refusal takes `a` out of the order of writing, so the acceptance that follows gives 10 to
  // `b`. Both entries leave the outbox, the refused one too, whose line stays with the mark
  // `error`.
  receive(frame);
  receive(delivered(10));
  expect([store.get().status, marks(), left()]).toEqual([status, ["null error", "10 sent", note], []]);
});

// `forbidden` is not among the codes that refuse a message, so it leaves `a` alone although `a` is
// waiting. `bad_text` is one, but nothing is on the socket that it could refuse. The entry
// survives both.
test.each([
  ["answers another request", "forbidden", ["a"], "Ошибка: forbidden"],
  ["comes with nothing on the socket", "bad_text", [], "Ошибка: Некорректный текст сообщения"],
])("an error that %s sets at most the status", (_, message, written, status) => {
  const { store, receive, left } = waiting([unsent("a")], written);
  receive({ type: "error", message });
  expect([store.get().status, left()]).toEqual([status, ["a"]]);
});

test.each([
  ["a row close in time", ["a"], outgoing(10, { text: "да" }), []],
  ["a row from 13 seconds before the message", ["a"], outgoing(10, { text: "да", ts: BASE_TS - 13 }), ["a"]],
  ["a row that is stamped long after the writing", ["a"], outgoing(900, { text: "да" }), []],
  ["a row from after the longest stall", ["a"], outgoing(913, { text: "да" }), ["a"]],
  ["a row that is on screen already", ["a"], outgoing(1, { text: "да" }), ["a"]],
  ["a row for a message that was never written", [], outgoing(10, { text: "да" }), ["a"]],
])("history's echo: %s", (_, written, row, expected) => {
  const { store, left } = waiting([outgoing(1, { text: "да" }), unsent("a", { text: "да", ts: BASE_TS })], written);
  store.set((state) => settleRows(state, PEER_KEY, [row]));
  expect(left()).toEqual(expected);
});

test.each([
  ["that answers another message", { id: 3 }, false],
  ["that answers the same message", { id: 2 }, true],
  ["whose answered message the server leaves out", undefined, true],
])("a reply that waits or has failed meets a row with its text %s", (_, reply, isTaken) => {
  const question = unsent("a", { text: "да", ts: BASE_TS, reply: { id: 2 } });
  const row = outgoing(10, { text: "да", ...(reply && { reply }) });
  const { store, left } = waiting([question], ["a"]);
  store.set((state) => settleRows(state, PEER_KEY, [row]));
  expect(left()).toEqual(isTaken ? [] : ["a"]);

  // The same rule for a line that has failed and has no entry any more. `settleRows` gives the
  // line an id but adds no row itself, so there is one line in both outcomes.
  store.set({ outbox: {}, conversations: { [PEER_KEY]: [{ ...question, status: "error" }] } });
  store.set((state) => settleRows(state, PEER_KEY, [row]));
  expect(store.get().conversations[PEER_KEY]).toMatchObject([{ id: isTaken ? 10 : null }]);
});

test("history names the message of a file whose offer got no answer, for the second try to replace", () => {
  const file = { kind: "file", name: "a.zip", size: 3 } as const;
  const { store } = signedIn({
    conversations: { [PEER_KEY]: [outgoing(0, { id: null, text: "", attachment: { ...file, localId: "ft-1" } })] },
    fileTransfers: [fileTransfer({ ...file, localId: "ft-1", id: null, direction: "out", status: "error" })],
  });
  // The local line has no server file id, so name, size and caption must decide. Row 4 differs in
  // size and row 5 in caption; 6 and 7 both fit, and the earlier one is taken.
  const rows = [outgoing(4, { text: "", attachment: { ...file, fileId: "other", size: 4 } })];
  rows.push(
    outgoing(5, { text: "другая подпись", attachment: { ...file, fileId: "other" } }),
    outgoing(6, { text: "", attachment: { ...file, fileId: "f" } }),
    outgoing(7, { text: "", attachment: { ...file, fileId: "g" } }),
  );
  store.set((state) => settleRows(state, PEER_KEY, rows));
  expect(store.get().conversations[PEER_KEY]).toMatchObject([{ id: 6 }]);
  // The transfer learns the file id of row 6 but stays failed.
  expect(store.get().fileTransfers).toMatchObject([{ id: "f", status: "error" }]);
});

test.each([
  ["becomes the message that the server has made of it", 12, [], [6], [{ id: "f", peer: PEER_ID, status: "error" }]],
  ["is not taken for the same file, sent again later", 13, [], [null], []],
  [
    "is not taken for the same file, sent again at once from another tab",
    1,
    [fileTransfer({ id: "f", direction: "out", status: "uploaded" })],
    [null],
    [],
  ],
])("a file whose page has ended %s", (_, delay, stored, ids, records) => {
  // The record is saved for the user and not passed to the state, whose transfers stay empty in
  // that case. With a delay of 1 the row would fit, so only this stored record keeps it from being
  // taken.
  saveFileTransfersForUser(SELF_ID, stored);
  const file = { kind: "file", name: "a.zip", size: 3 } as const;
  const left = outgoing(0, { id: null, text: "", status: "error", attachment: { ...file, localId: "ft-1" } });
  const { store } = signedIn({ conversations: { [PEER_KEY]: [left] } });
  // A delay of 12 seconds is still accepted and 13 is not. The text that repeats the file name
  // counts as no caption, since the local line has an empty text.
  const row = outgoing(6, { text: "[file] a.zip", ts: BASE_TS + delay, attachment: { ...file, fileId: "f" } });
  store.set((state) => settleRows(state, PEER_KEY, [row]));
  expect(store.get().conversations[PEER_KEY]?.map(({ id }) => id)).toEqual(ids);
  expect(store.get().fileTransfers).toMatchObject(records);
});
