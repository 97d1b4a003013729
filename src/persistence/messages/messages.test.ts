/*
 * Checks how stored lines are read back, how two lists of a chat's messages become one, and how a
 * single line is replaced or added. Order is the main concern: server lines go by id and waiting
 * lines by time, so the tests set times that contradict the ids. Where toBe is used, the very same
 * object has to come back, because an unchanged line is not drawn again. Where toStrictEqual is
 * used, a dropped field has to be absent and not just undefined.
 */
import { expect, test } from "vitest";
import type { ChatMessage } from "../../core/model/message";
import { signedInState } from "../../testing/app-store";
import { BASE_TS, incoming, outgoing, PEER_ID, PEER_KEY, SELF_ID, unsent } from "../../testing/messages";
import {
  findListOverlapIndex,
  mergeConversations,
  mergeMessages,
  replaceInOrder,
  upsertConversationMessage,
} from "./merge-messages";
import { maxMessageId, minMessageId } from "./message-ids";
import { normalizeStoredMessage, normalizeStoredMessageList, normalizeStoredReactions } from "./stored-message";

test("a line with every field survives storage unchanged", () => {
  const file = { kind: "file", name: "a.png", size: 3, fileId: "f", localId: "t", mime: "image/png" } as const;
  const invite = {
    kind: "group_invite",
    groupId: "g",
    from: "5",
    name: "G",
    handle: null,
    description: "d",
    rules: null,
  } as const;
  // Required makes the type check fail when ChatMessage gets a field that is not listed here, so a
  // new field can't be forgotten in normalizeStoredMessage. The spaces around the texts show that
  // these are not trimmed, and the reply shows that an id of null is kept.
  const line: Required<ChatMessage> = {
    kind: "out",
    id: 5,
    ts: BASE_TS,
    from: SELF_ID,
    to: PEER_ID,
    room: "g",
    text: " t ",
    status: "sent",
    localId: "a",
    edited: true,
    edited_ts: 9,
    whenOnline: true,
    scheduleAt: 7,
    attachment: { kind: "action", payload: invite },
    reply: { id: null },
    forward: { id: 2, from: "5", text: " x ", attachment: file, via_bot: "b", post_author: "p", hidden_profile: true },
    reactions: { counts: { "👍": 2 }, mine: "👍" },
  };
  expect(normalizeStoredMessage(JSON.parse(JSON.stringify(line)))).toStrictEqual(line);
});

test("damaged fields are dropped and an overlong text is cut", () => {
  const stored = {
    kind: "sys",
    ts: "12.5",
    id: "5",
    text: "x".repeat(8001),
    status: "lost",
    edited: 1,
    reply: {},
    attachment: { kind: "file" },
    extra: 1,
  };
  // The time may be a numeric text, but the id may not, so "12.5" is read and "5" is dropped. An
  // empty sender is accepted only because this is a system line.
  expect(normalizeStoredMessage(stored)).toStrictEqual({ kind: "sys", ts: 12.5, from: "", text: "x".repeat(8000) });
  // The name is trimmed and 2.7 is cut to 2. An entry without a name or with a count of 0 goes.
  expect(normalizeStoredReactions({ counts: { " 🔥 ": 2.7, "": 3, "👍": 0 } })).toStrictEqual({ counts: { "🔥": 2 } });
  expect(normalizeStoredReactions({ counts: {} })).toBeNull();
});

test("a stored list loses its invalid lines and is put in time order", () => {
  const stored = [
    incoming(2),
    null,
    incoming(3, { from: "" }),
    incoming(4, { ts: 0 }),
    { ...incoming(5), kind: "x" },
    incoming(1),
  ];
  expect(normalizeStoredMessageList(stored)).toEqual([incoming(1), incoming(2)]);
});

test("the server's copy replaces a line but keeps its local id and reply, and leaves other lines the same objects", () => {
  const base = [incoming(1), outgoing(2, { localId: "a", reply: { id: 1 }, edited: true })];
  const merged = mergeMessages(base, [outgoing(2, { status: "read" })]);
  expect(merged[0]).toBe(base[0]);
  // The edited flag is not among the fields that a merge keeps, so it goes with the old copy.
  expect(merged[1]).toStrictEqual(outgoing(2, { status: "read", localId: "a", reply: { id: 1 } }));
});

test.each([
  ["the server, which does not know of the peer's device,", "delivered", "sent", "delivered"],
  ["the history of a room, which has no marks,", "delivered", undefined, "delivered"],
  ["a mark that went further meanwhile", "sent", "read", "read"],
  ["the acceptance of a message that had failed", "error", "sent", "sent"],
] as const)("%s never takes a delivery mark back", (_, held, told, shown) => {
  // The new text shows that the rest of the server's copy is taken even when its mark is not.
  const [line] = mergeMessages([outgoing(1, { status: held })], [outgoing(1, { status: told, text: "new" })]);
  expect(line).toMatchObject({ status: shown, text: "new" });
});

test("a row takes the place of one line that came without an id", () => {
  const file = { kind: "file", name: "a.png", size: 1, fileId: "f" } as const;
  const own = (id: number, fields = {}) => outgoing(id, { text: "", attachment: file, ...fields });
  // Three lines with the same text, two of them within second 50. Only whole seconds are compared,
  // so a row with time 50.1 could stand for either of those two, but not for 51.1.
  const live = [50.1, 50.2, 51.1].map((ts) => incoming(0, { id: null, text: "ok", ts }));
  const rows = [incoming(7, { text: "ok", ts: 50.1 }), own(8, { forward: { from: "x" } })];
  const idsAfter = (page: ChatMessage[]) =>
    mergeMessages([own(0, { id: null, ts: 1 }), ...live], page).map(({ id, ts }) => id ?? ts);
  // Row 7 takes the place of the first line of second 50 and is then used up, so 50.2 stays. Row 8
  // has the same file as the line with time 1, but it is a forward and that line is not, so both
  // stay.
  expect(idsAfter(rows)).toEqual([1, 7, 50.2, 51.1, 8]);
  // Row 6 is no forward and has the same file id, so it replaces the line with time 1. The two
  // lines left over are older than row 6 and come before it.
  expect(idsAfter([own(6), ...rows])).toEqual([50.2, 51.1, 6, 7, 8]);
});

test("of two edits of a message, the later one is shown", () => {
  const [late, early] = [outgoing(1, { text: "late", edited_ts: 9 }), outgoing(1, { text: "early", edited_ts: 8 })];
  // Both directions are checked, since the incoming copy would otherwise win whatever its edit
  // time.
  expect(mergeMessages([late], [early])).toEqual([late]);
  expect(mergeMessages([early], [late])).toEqual([late]);
});

test("a copy that says nothing new leaves the list as it is", () => {
  const base = [incoming(1, { reactions: { counts: { "👍": 1 } } }), outgoing(2, { localId: "a", status: "read" })];
  // The reactions are a new object with equal content, and the local id and the mark are carried
  // over before the copies are compared. Both lines thus stay the same objects, and then the list
  // does too.
  expect(mergeMessages(base, [incoming(1, { reactions: { counts: { "👍": 1 } } }), outgoing(2)])).toBe(base);
});

test("server lines are ordered by id whatever their times, and local lines by time", () => {
  const local = unsent("a", { ts: BASE_TS + 11 });
  expect(mergeMessages([local], [incoming(12), incoming(10)])).toEqual([incoming(10), local, incoming(12)]);
  // Message 2 has by far the earlier time and still comes second.
  expect(mergeMessages([incoming(2, { ts: 1 })], [incoming(1)]).map((line) => line.id)).toEqual([1, 2]);
});

test("merged conversations keep the chats of both sides", () => {
  // Chat b gets an empty list, which must not wipe the lines it has.
  const merged = mergeConversations(
    { a: [incoming(1)], b: [incoming(1)] },
    { a: [incoming(2)], b: [], c: [incoming(3)] },
  );
  expect(merged).toEqual({ a: [incoming(1), incoming(2)], b: [incoming(1)], c: [incoming(3)] });
});

test("the overlap tells how many lines came before the old first one", () => {
  expect(findListOverlapIndex([incoming(3)], [incoming(1), incoming(2), incoming(3)])).toBe(2);
  // An empty old list gives 0, while null tells that its first line is no longer found.
  expect(findListOverlapIndex([], [incoming(1)])).toBe(0);
  expect(findListOverlapIndex([incoming(3)], [])).toBeNull();
});

test("an upsert replaces a known id in place and appends everything else", () => {
  const state = signedInState({ conversations: { [PEER_KEY]: [outgoing(5, { localId: "a" }), unsent("b")] } });
  const upserted = [outgoing(5, { text: "new" }), incoming(1), unsent("c")].reduce(
    (next, line) => upsertConversationMessage(next, PEER_KEY, line),
    state,
  );
  const lines = upserted.conversations[PEER_KEY] ?? [];
  // Message 1 is looked for, because its id is not above the highest one, 5. It is not found and
  // goes to the end, not before 5. The local id of message 5 survives the replacement.
  expect(lines).toEqual([outgoing(5, { text: "new", localId: "a" }), unsent("b"), incoming(1), unsent("c")]);
  expect([minMessageId(lines), maxMessageId(lines), minMessageId([unsent("b")])]).toEqual([1, 5, null]);
});

test("a waiting line never disturbs the order of the server's lines", () => {
  // By time the order would be 3, a, 2, but by id 2 comes before 3, so no single rule fits all
  // three. The server lines are sorted first, and the waiting line, at +1, then goes before
  // message 2, at +2.
  const held = [outgoing(3, { ts: BASE_TS }), unsent("a", { ts: BASE_TS + 1 })];
  const merged = mergeMessages(held, [incoming(2, { ts: BASE_TS + 2 })]);
  expect(merged.flatMap(({ id }) => id ?? [])).toEqual([2, 3]);
});

test.each([
  [1, [1, 2, 4, 6]],
  [3, [2, 3, 4, 6]],
  [7, [2, 4, 6, 7]],
])("a line that gets the id %i takes its place among the others", (id, order) => {
  const line = unsent("a");
  const lines = [incoming(2), line, incoming(4), incoming(6)];
  // The line starts at index 1. Id 1 moves it before 2, id 3 leaves it where it is, and id 7 moves
  // it behind 6, the last line with a lower id.
  expect(replaceInOrder(lines, line, { ...line, id }).map((placed) => placed.id)).toEqual(order);
});

test("a line that gets its server id is no older than the message before it", () => {
  const [earlier, line] = [outgoing(1, { ts: 20.02 }), unsent("b", { ts: 20.01 })];
  // The line's own time of 20.01 is raised to the 20.02 of the message before it.
  expect(replaceInOrder([earlier, line], line, { ...line, id: 2 }).map(({ ts }) => ts)).toEqual([20.02, 20.02]);
});

test("waiting files stay behind the one sent before them, and no other line moves", () => {
  const attachment = { kind: "file", name: "a.png", size: 1 } as const;
  const file = (localId: string, second: number) => unsent(localId, { ts: BASE_TS + second, attachment });
  const [first, second, third, lost] = [file("1", 1), file("2", 2), file("3", 3), file("lost", 0)];
  const namesOf = (lines: ChatMessage[]) => lines.map(({ localId, id }) => localId ?? id);

  // Id 9 has to go behind 8, which carries the line past two waiting files and the text. The files
  // are then put behind it in their old order, while the text and 8 keep their places.
  const accepted = { ...first, id: 9 };
  const lines = replaceInOrder(
    [first, second, third, unsent("text", { ts: BASE_TS + 4 }), incoming(8)],
    first,
    accepted,
  );
  expect(namesOf(lines)).toEqual(["text", 8, "1", "2", "3"]);
  const row = outgoing(9, { ts: BASE_TS + 60, attachment });
  // The row's time is 60 seconds on, so the waiting files, at 2 and 3, count as sent just after it
  // and stay last. The failed file waits no longer, so it is sorted by its own time, 0, and comes
  // first.
  const merged = mergeMessages([...lines, { ...lost, status: "error" }], [row]);
  expect(namesOf(merged)).toEqual(["lost", "text", 8, "1", "2", "3"]);
});
