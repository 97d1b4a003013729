/*
 * Runs the whole local search on small hand-made states and checks matching, ranking, cutting,
 * counting and remembering. `search` creates a fresh searcher for each call, so no remembered
 * answer passes from one case to another. `foundIds` narrows this to one direct chat with Борис
 * and gives the ids of the found messages, newest first.
 */
import { expect, test } from "vitest";
import type { AppState } from "../../../core/model/app-state";
import type { ChatMessage } from "../../../core/model/message";
import { signedInState } from "../../../testing/app-store";
import { incoming, PEER_ID, PEER_KEY, SELF_ID } from "../../../testing/messages";
import { createLocalSearch } from "./local-search";

const friend = (id: string, display_name: string | null, handle?: string) => ({
  id,
  display_name,
  handle,
  online: false,
  unread: 0,
  last_seen_at: null,
});
const room = (id: string, name: string | null, handle: string | null = null) => ({
  id,
  name,
  handle,
  owner_id: null,
  description: null,
  rules: null,
});
/**
 * The text is empty by default, so such a message can be found only by its file name.
 */
const file = (id: number, name: string, mime: string, text = "") =>
  incoming(id, { text, attachment: { kind: "file", name, mime, size: 1 } });
const series = (count: number) => Array.from({ length: count }, (_, index) => incoming(index + 1));

function search(searchQuery: string, overrides: Partial<AppState>, day = "") {
  return createLocalSearch()(signedInState({ ...overrides, searchQuery }), day);
}

function foundIds(query: string, lines: ChatMessage[], day = "") {
  const state = { friends: [friend(PEER_ID, "Борис", "boris")], conversations: { [PEER_KEY]: lines } };
  return search(query, state, day).history.map(({ message }) => message.id);
}

test.each([
  ["петр", ["Пётр 140", "Петра 90", "Петрович 90", "Иван Петров 40"]],
  ["gtnh", ["Пётр 140", "Петра 90", "Петрович 90", "Иван Петров 40"]],
  ["@шмфт", ["Иван Петров 140"]],
  ["петров, иван", ["Иван Петров 10"]],
  ["123", ["Пётр 70", "Петра 30"]],
  ["123-456-789", ["Пётр 80"]],
  ["from:ivan", []],
  ["  ", []],
])("contacts for %j are ranked by score, then by name", (query, ranked) => {
  const friends = [
    friend("500-000-000", "Иван Петров", "@ivan"),
    friend("600-000-000", "Петрович"),
    friend("701-230-000", "Петра"),
    friend("123-456-789", null),
  ];
  // The friend entry has no name, so the profile must supply "Пётр".
  const profiles = { "123-456-789": { id: "123-456-789", display_name: "Пётр" } };
  expect(search(query, { friends, profiles }).contacts.map(({ title, score }) => `${title} ${score}`)).toEqual(ranked);
});

test("a room is found by its handle, which never becomes its title, and a hit in it names the sender", () => {
  const { boards, history } = search("news", {
    friends: [friend(PEER_ID, "Борис")],
    boards: [room("b-1", null, "news")],
    conversations: { "room:b-1": [incoming(1, { text: `news${"!".repeat(200)}` })] },
  });
  expect(boards).toMatchObject([{ title: "b-1", sub: "@news" }]);
  // The snippet is cut to 140 characters: "news", 135 exclamation marks and the ellipsis.
  expect(history).toMatchObject([{ target: { kind: "board" }, sub: `От: Борис · news${"!".repeat(135)}…` }]);
});

// "смета готова" needs one word from the file name and one from the text. "#work" matches the
// start of "#Workshop", but with "#home" added both tags are required. "(.*)" must not act as a
// pattern that matches everything.
test.each([
  ["мой ежик", [1]],
  ["привет ЁЖ", [1]],
  ["ghbdtn", [2, 1]],
  ["смета готова", [3]],
  ["#work", [2]],
  ["#ежик", [1]],
  ["#work #home", []],
  ["from:@boris", [4, 3, 1]],
  ["привет from:100000", [2]],
  ["новый отчет", [4]],
  ["(.*)", []],
])("messages for %j", (query, ids) => {
  // NFD splits "Й" and "Ё" into a letter and a mark, so the queries must match decomposed text
  // too.
  const lines = [
    incoming(1, { text: "ПРИВЕТ, МОЙ #Ёжик!".normalize("NFD") }),
    incoming(2, { text: "привет #Workshop", from: SELF_ID }),
    file(3, "Смета.pdf", "application/pdf", "готова"),
    file(4, "Новый отчёт.zip", "application/zip"),
  ];
  expect(foundIds(query, lines)).toEqual(ids);
});

test("a chat gives its four newest hits among its last 400 messages", () => {
  expect(foundIds("message", series(9))).toEqual([9, 8, 7, 6]);
  const needles = [incoming(1001, { text: "needle" }), incoming(1002, { text: "needle" })];
  // There are 401 lines and the scan covers the last 400. The first needle, at index 0, falls
  // outside it.
  expect(foundIds("needle", [...needles, ...series(399)])).toEqual([1002]);
});

test("the day filter runs from local midnight to midnight; an invalid day is ignored", () => {
  // Message times are in seconds, hence the division.
  const midnight = new Date(2026, 2, 5).getTime() / 1000;
  const lines = [-1, 0, 86_399, 86_400].map((offset, index) => incoming(index + 1, { ts: midnight + offset }));
  // Offsets 0 and 86,399 lie within the day; -1 is before it, and 86,400 is already the next
  // midnight.
  expect(foundIds("message", lines, "2026-03-05")).toEqual([3, 2]);
  expect(foundIds("message", lines, "2026-00-05")).toHaveLength(4);
});

test("the lists are cut while the counts stay whole", () => {
  // Four files per chat, as many as a chat may give, so the per-chat limit drops none. The first
  // is both media and a link.
  const lines = [
    file(1, "a.jpg", "image/jpeg", "a www.example.org"),
    file(2, "a.ogg", "audio/ogg"),
    file(3, "a.mp3", "audio/mpeg"),
    file(4, "a.zip", "application/zip"),
  ];
  const friends = Array.from({ length: 61 }, (_, index) => friend(String(index), "a"));
  const found = search("a", {
    friends,
    conversations: Object.fromEntries(friends.map(({ id }) => [`dm:${id}`, lines])),
  });
  expect([found.contacts.length, found.history.length]).toEqual([60, 200]);
  // 61 chats with 4 hits each make 244. The five kinds add up to 305 because the first file counts
  // twice.
  expect(found.totals).toMatchObject({ contacts: 61, history: 244 });
  expect(found.historyCounts).toEqual({ all: 244, media: 61, links: 61, voice: 61, music: 61, files: 61 });
});

test("the answer is remembered until the data change", () => {
  const runLocalSearch = createLocalSearch();
  const state = signedInState({ searchQuery: "message", conversations: { [PEER_KEY]: series(1) } });
  const first = runLocalSearch(state, "");
  // A new state object with the same searched parts must return the very same result object.
  expect(runLocalSearch({ ...state, pinned: [] }, "")).toBe(first);
  expect(runLocalSearch({ ...state, conversations: {} }, "").history).toEqual([]);
});

test("a forwarded file is found by its name, whatever was written to it", () => {
  // The name sits only in the forwarded attachment, and the message's own text does not contain
  // it.
  const { attachment } = file(1, "sea.jpg", "image/jpeg");
  expect(foundIds("sea", [incoming(2, { text: "Наш отпуск", forward: { attachment } })])).toEqual([2]);
});
