/*
 * Plays server frames about contacts, requests, preferences, read marks and searches to a
 * signed-in test client and compares the state that results. Several tests send two or more frames
 * in a row, because the rules concern what a later frame may undo, repeat or leave alone. Request
 * lines are checked through the conversations, where each open or settled request appears as an
 * entry.
 */
import { expect, test } from "vitest";
import { dmKey } from "../../../core/model/chat-target";
import { loadLastReadForUser } from "../../../persistence/stores/last-read";
import { incoming, PEER_ID, PEER_KEY, SELF_ID } from "../../../testing/messages";
import { signedIn } from "../../../testing/signed-in";
import { bareFriend } from "./roster";

test("a roster brings contacts and their names, and one line for each request however often it comes", () => {
  const { store, receive } = signedIn();
  // One entry of each shape: a bare id, a record, and a record with an empty id, which is dropped.
  const friends = ["a", { id: "b", unread: 2, display_name: "Борис" }, { id: "" }];
  const roster = { type: "roster_full", friends, online: ["a"], pending_in: ["c"], pending_out: ["d"] };
  receive(roster);
  // The repeat must find the lines of the first roster by their `localId` and add no second one.
  receive(roster);

  const state = store.get();
  expect(state.friends).toMatchObject([
    { id: "a", online: true },
    { id: "b", online: false, unread: 2 },
  ]);
  // "a" came as a bare id, which says nothing of a profile, so no empty one is created for it.
  expect(Object.keys(state.profiles)).toEqual(["b"]);
  expect(state.conversations).toMatchObject({
    [dmKey("c")]: [{ localId: "action:auth_in:c", text: "Входящий запрос на контакт: c" }],
    [dmKey("d")]: [{ localId: "action:auth_out:d", text: "Ожидает подтверждения: d" }],
  });
});

test("of the requests that a later roster no longer lists, only accepted ones leave a line", () => {
  const { store, receive } = signedIn();
  receive({ type: "roster_full", pending_in: ["c"], pending_out: ["d"] });
  // This roster has no request lists. "d" is now a contact, so its request is settled, whereas
  // nothing is known of "c", which stays pending.
  receive({ type: "roster_full", friends: ["d"] });
  expect(store.get()).toMatchObject({ pendingIn: ["c"], pendingOut: [] });
  // An empty list does say something: the request of "c" is gone. As "c" is no contact either, its
  // line disappears, and its conversation with it.
  receive({ type: "roster_full", friends: ["d"], pending_in: [] });
  const { conversations } = store.get();
  expect(Object.keys(conversations)).toEqual([dmKey("d")]);
  expect(conversations[dmKey("d")]?.map((line) => [line.text, line.attachment])).toEqual([
    ["Запрос принят: d", undefined],
  ]);
});

test("a list of ids keeps what is known of each contact, and later counts and presence reach it", () => {
  const { store, receive } = signedIn({ friends: [{ ...bareFriend("b", true), unread: 3 }] });
  // The ids arrive unsorted and without details. "b" keeps its presence and count, and "a" starts
  // offline with nothing unread.
  receive({ type: "friends", friends: ["b", "a"] });
  expect(store.get().friends).toMatchObject([
    { id: "a", online: false },
    { id: "b", online: true, unread: 3 },
  ]);

  // "b" is missing from the counts, which means zero, so its 3 unread messages are cleared.
  receive({ type: "unread_counts", counts: { a: 5 } });
  receive({ type: "presence_update", id: "a", online: true });
  expect(store.get().friends).toMatchObject([{ online: true, unread: 5 }, { unread: 0 }]);

  // The frame carries no time, so the moment of receipt becomes the last visit; a lower bound is
  // all that can be checked.
  const leftAt = Date.now();
  receive({ type: "presence_update", id: "a", online: false });
  expect(store.get().friends[0]?.last_seen_at).toBeGreaterThanOrEqual(leftAt);
});

test("preferences that the server lacks are offered once, and those it has replace the local ones", () => {
  const selfId = "100-000-777";
  const { store, receive, sent } = signedIn({ selfId, pinned: [PEER_KEY], archived: ["room:grp-1"] });
  // `chat_pins` is present but empty, so it replaces the local pin. `chat_archived` is absent, so
  // the local value is offered to the server.
  receive({ type: "prefs", muted: ["a"], chat_pins: [] });
  // Still without the archive, yet `sent` must hold a single offer after it.
  receive({ type: "prefs", muted: ["a"] });

  expect(sent).toEqual([{ type: "prefs_set", values: { chat_archived: ["room:grp-1"] } }]);
  expect(store.get()).toMatchObject({ muted: ["a"], pinned: [], archived: ["room:grp-1"] });
});

test("room read marks only rise", () => {
  const { store, receive } = signedIn({ lastRead: { "room:a": { id: 5, ts: 9 } } });
  const before = store.get();
  receive({ type: "room_reads", reads: { a: 4, b: 0 } });
  // Identity is compared, not content: 4 is below the known 5 and 0 marks nothing, so not even a
  // new state object may appear.
  expect(store.get()).toBe(before);

  receive({ type: "room_reads", reads: { a: 6 } });
  // The higher id is stored for the user as well, while the time 9 stays, since the frame brings
  // none.
  expect(loadLastReadForUser(SELF_ID)).toEqual({ "room:a": { id: 6, ts: 9 } });
});

test.each([
  [
    { type: "mute_set_result", ok: true, value: true },
    { muted: ["a"], status: "Заглушено: a" },
  ],
  [
    { type: "block_set_result", ok: true, value: false },
    { blocked: [], status: "Разблокировано: a" },
  ],
  [
    { type: "block_set_result", ok: false },
    { blocked: ["a"], status: "Не удалось изменить блокировку: a" },
  ],
  [
    { type: "blocked_by_update", value: true },
    { blockedBy: ["a"], status: "Вы заблокированы пользователем: a" },
  ],
])("%j gives %j", (frame, expected) => {
  // "a" starts out blocked, so the accepted unblocking has something to remove and the refused
  // change something to leave in place. The last case has no `ok` field and must still apply.
  const { store, receive } = signedIn({ blocked: ["a"] });
  receive({ ...frame, peer: "a" });
  expect(store.get()).toMatchObject(expected);
});

test("a settled request loses its buttons, and the same user's next request gets new ones at the end", () => {
  const { store, receive } = signedIn();
  const lines = () => store.get().conversations[PEER_KEY] ?? [];
  receive({ type: "authz_request", from: PEER_ID });
  // A message is placed after the request, so that the position of the next request can be told
  // from that of the first.
  store.set({ conversations: { [PEER_KEY]: [...lines(), incoming(1)] } });

  receive({ type: "authz_cancelled", peer: PEER_ID });
  expect(store.get().pendingIn).toEqual([]);
  expect(lines()[0]?.text).toBe(`Запрос отменён: ${PEER_ID}`);
  expect(lines()[0]).not.toHaveProperty("attachment");

  receive({ type: "authz_request", from: PEER_ID });
  expect(store.get().pendingIn).toEqual([PEER_ID]);
  // The settled line has given way to the new request, which stands after the message instead of
  // in the old place.
  expect(lines()).toMatchObject([{ id: 1 }, { attachment: { payload: { kind: "auth_in", peer: PEER_ID } } }]);
});

test("a search result counts only while its query is the one in the field", () => {
  const { store, receive } = signedIn({ searchQuery: "Boris" });
  receive({ type: "search_result", query: "@bor", results: [{ id: "a" }] });
  expect(store.get().searchResults).toEqual([]);

  // The flag 1 is read as true, flags that were not sent stay absent, and the hit without an id is
  // dropped.
  receive({ type: "search_result", query: "@boris", results: [{ id: "b", friend: 1 }, {}] });
  expect(store.get().searchResults).toEqual([{ id: "b", friend: true }]);
});
