/*
 * Runs the whole search page against a signed-in store and checks what the user sees and which
 * callbacks are called. State goes one way: a test sets the store, the subscription updates the
 * page, and the page answers through mocks. Since the mocks write nothing back, a test that needs
 * the result of an action puts it into the store itself. Tabs, filters, the day and the selection
 * are the page's own state, so clicks change those directly.
 */
import { expect, type Mock, test, vi } from "vitest";
import { membersOnDemand } from "../../core/async/late-bound";
import type { AppState } from "../../core/model/app-state";
import { bareFriend } from "../../realtime/handlers/people/roster";
import { signedInStore } from "../../testing/app-store";
import { find, shownTexts, typeInto } from "../../testing/dialog-screen";
import { BASE_TS, incoming, outgoing, PEER, PEER_KEY, SELF_ID, unsent } from "../../testing/messages";
import type { SearchPageOptions } from "./search-options";
import { createSearchPage } from "./search-page";

function openSearch(overrides: Partial<AppState>) {
  // The query "message" matches the text of the test messages, so a test that names no query still
  // gets hits.
  const store = signedInStore({ searchQuery: "message", ...overrides });
  const options = membersOnDemand<Record<keyof SearchPageOptions, Mock>>(() => vi.fn());
  const page = createSearchPage(options);
  // Replaces the page of the test before, so that selectors find elements of this one alone.
  document.body.replaceChildren(page.root);
  store.subscribe(() => page.update(store.get()));
  page.update(store.get());
  return { store, options };
}

const all = (selector: string) => [...document.querySelectorAll<HTMLElement>(selector)];

function click(text: string): void {
  // Compares the beginning, since tab labels end in a count: "Чаты" finds "Чаты75". The first such
  // button in the document is taken.
  const button = all("button").find(({ textContent }) => textContent.startsWith(text));
  if (!button) throw new Error(`No button reads ${text}`);
  button.click();
}

function chatsWithLinks(count: number): AppState["conversations"] {
  // One message that fits the default query and has a link, so that each chat gives one hit under
  // both the chats and the links tab.
  const lines = [incoming(1, { text: "message www.example.org" })];
  return Object.fromEntries(Array.from({ length: count }, (_, index) => [`dm:${index}`, lines]));
}

test("an id is grouped as it is typed, and an empty result says whether the server was asked", () => {
  const { store, options } = openSearch({ searchQuery: "" });
  expect(shownTexts(".page-empty-title, [role=tab]")).toEqual(["Введите имя, @логин или ID"]);
  typeInto(".page-form input", "123456789");
  expect(options.onQueryChange).toHaveBeenCalledWith("123-456-789");

  // Two digits are too few for the server and three are enough, which is what the two texts tell
  // apart.
  store.set({ searchQuery: "12" });
  expect(find(".page-empty-sub").textContent).toMatch(/^Локально ничего не найдено/);
  store.set({ searchQuery: "123" });
  expect(find(".page-empty-sub").textContent).toMatch(/^Проверьте запрос/);
});

test("the history unfolds, grows by pages, and starts over on another tab or query", () => {
  const { store } = openSearch({ conversations: chatsWithLinks(75) });
  const rowsAfter = (step: string) => {
    click(step);
    return all(".row-history").length;
  };
  expect(all(".row-history")).toHaveLength(6);
  // Unfolding gives 30 rows and the next page 60. Pressing the tab that is already open keeps
  // those 60, and one more page reaches the end at 75. The links tab starts at a full page of 30;
  // back on the chats the list is folded to 6 again.
  const steps = ["Показать все", "Показать еще", "Чаты", "Показать еще", "Ссылки", "Чаты", "Показать все"];
  expect(steps.map(rowsAfter)).toEqual([30, 60, 60, 75, 30, 6, 30]);
  store.set({ searchQuery: "messag" });
  expect(all(".row-history")).toHaveLength(6);
});

test("a tab or a filter with nothing left gives way, and the day outlives its row", () => {
  const { store } = openSearch({ conversations: chatsWithLinks(1), searchResults: [{ id: "b-1", board: true }] });
  all(".search-filter")[3]?.click();
  click("Ссылки");
  // The new message has no link, so the links tab is left with nothing. The page falls back to the
  // chats and to the filter for everything.
  store.set({ conversations: { [PEER_KEY]: [incoming(1)] } });
  expect(shownTexts(".is-active")).toEqual(["Чаты1", "Все1"]);

  // No message is from this day. The channels tab hides the date row, yet the chats are still
  // narrowed by the day afterwards, until the reset button clears it.
  typeInto(".search-date-input", "2001-01-01");
  click("Каналы");
  expect(shownTexts(".search-date-label")).toEqual([]);
  click("Чаты");
  expect([find(".search-date-input").value, all(".row-history").length]).toEqual(["2001-01-01", 0]);
  click("Сброс");
  expect(all(".row-history")).toHaveLength(1);
});

test("the first tab with results is shown, until the user chooses one", () => {
  const board = { id: "b-1", name: "message", owner_id: null, handle: null, description: null, rules: null };
  const lines = { [PEER_KEY]: [incoming(1)] };
  const { store } = openSearch({ boards: [board] });
  expect(shownTexts(".search-tab.is-active, .page-empty-title")).toEqual(["Каналы1"]);
  // The chats now have a result and come first, but the query and the server's answer are the
  // same, so the open tab stays.
  store.set({ conversations: lines });
  expect(shownTexts(".search-tab.is-active")).toEqual(["Каналы1"]);
  // A new answer from the server lets the tab be picked again. The count of 2 is one message and
  // one user.
  store.set({ searchResults: [{ id: "one" }] });
  expect(shownTexts(".search-tab.is-active")).toEqual(["Чаты2"]);

  // Two clicks, so that the chats are a choice of the user and no longer just the first tab with
  // results. That choice then outlasts an answer that leaves them empty.
  click("Каналы");
  click("Чаты");
  store.set({ conversations: {}, searchResults: [] });
  expect(shownTexts(".search-tab.is-active")).toEqual(["Чаты0"]);
  // A blank query drops the choice, so the same query typed again picks the first tab with
  // results.
  store.set({ searchQuery: "" });
  store.set({ searchQuery: "message" });
  expect(shownTexts(".search-tab.is-active")).toEqual(["Каналы1"]);
});

// The channels still have a result, but their tab has no date row. Going there would leave the
// user without the field that emptied the links.
test("a day that empties the chosen tab leads to the chats, where the day can be changed", () => {
  const board = { id: "b-1", name: "message", owner_id: null, handle: null, description: null, rules: null };
  openSearch({ conversations: chatsWithLinks(1), boards: [board] });
  click("Ссылки");
  typeInto(".search-date-input", "2001-01-01");
  expect(shownTexts(".search-tab.is-active, .search-date-label")).toEqual(["Чаты0", "Дата"]);
});

// The hyphen splits "202-5" into two words that may stand with nothing between them, so "2025" is
// found. "ghbdtn" is "привет" typed in the other layout, and a comma between two words does not
// part the phrase. Words in another order than in the text make no phrase, so the typed query is
// passed on.
test.each([
  ["202-5", "Отчёт за 2025 год", "2025"],
  ["ghbdtn", "Всем привет", "привет"],
  ["елка иван", "Ёлка, Иван!", "Ёлка, Иван"],
  ["ПРИВЕТ", "Всем привет", "ПРИВЕТ"],
  ["елка", "Наша Ёлка", "елка"],
  ["год отчет", "Отчёт за год", "год отчет"],
])("a hit for «%s» in «%s» opens the chat with «%s»", (searchQuery, text, expected) => {
  const { options } = openSearch({ searchQuery, conversations: { [PEER_KEY]: [incoming(1, { text })] } });
  find(".row-history").click();
  expect(options.onOpenHistoryHit).toHaveBeenCalledWith(PEER, expected, 0);
});

// The older message goes in front, which moves the hit from index 0 to 1 while its row is kept;
// the click must still give the new index. The query is passed on with its plain words first and
// the filters after them, with the tag in lower case.
test("a row stays the same element while older history loads, and opens its message at the new index", () => {
  const { store, options } = openSearch({ searchQuery: "#Tag  from:200 message" });
  const line = incoming(5, { text: "message #tag" });
  store.set({ conversations: { [PEER_KEY]: [line] } });
  const row = find(".row-history");
  store.set({ conversations: { [PEER_KEY]: [incoming(4), line] } });
  expect(find(".row-history")).toBe(row);
  row.click();
  expect(options.onOpenHistoryHit).toHaveBeenCalledWith(PEER, "message from:200 #tag", 1);
});

// The second state has new message objects throughout, so the selection cannot rest on identity.
// Message 6 is gone, and the unsent one is back as message 9 with the same local id. That leaves
// two selected, at indexes 3 and 2 now that messages 3 and 4 have come in front.
test("selected hits follow their messages through a confirmation, an older page and a deletion", () => {
  const waiting = unsent("a", { ts: BASE_TS + 9 });
  const { store, options } = openSearch({ conversations: { [PEER_KEY]: [incoming(5), incoming(6), waiting] } });
  click("Выбрать");
  for (const row of all(".row-history")) row.click();
  store.set({ conversations: { [PEER_KEY]: [incoming(3), incoming(4), incoming(5), outgoing(9, { localId: "a" })] } });

  expect(shownTexts(".row-sel .row-sub, .search-selection-count")).toEqual(["Выбрано: 2", "message 9", "message 5"]);
  click("Удалить у всех");
  const hits = [3, 2].map((idx) => ({ target: PEER, idx }));
  expect(options.onSearchHistoryDelete).toHaveBeenCalledWith(hits, "remote");
  // Deleting ends the selection, which leaves just the button that starts one.
  expect(shownTexts(".search-selection button")).toEqual(["Выбрать"]);
});

/**
 * Has a friend who can be opened, two strangers, a request in each direction, a group and a board,
 * so that each kind of obstacle occurs.
 */
const SERVER_STATE = {
  searchResults: [
    { id: "friend", friend: true },
    { id: "one" },
    { id: "two" },
    { id: "asking" },
    { id: "asked" },
    { id: "grp-1", group: true },
    { id: "b-1", board: true },
  ],
  pendingIn: ["asking"],
  pendingOut: ["asked"],
  pinned: ["dm:friend"],
};

test("each server result offers what fits it", () => {
  // The user's own id comes first and expects an empty list: nobody sends a contact request to
  // themselves.
  const { options } = openSearch({ ...SERVER_STATE, searchResults: [{ id: SELF_ID }, ...SERVER_STATE.searchResults] });
  expect(
    all(".result-item").map((item) => [...item.querySelectorAll(".result-meta, .btn")].map((part) => part.textContent)),
  ).toEqual([
    [],
    [],
    ["Запросить контакт"],
    ["Запросить контакт"],
    ["Входящий запрос", "Принять", "Отклонить"],
    ["Ожидает подтверждения", "Отменить запрос"],
    ["Доступ по запросу", "Запросить вступление"],
  ]);
  // A click on a disabled row does nothing, so of the rows shown just the friend's opens a chat.
  for (const row of all(".row")) row.click();
  expect(options.onSelectTarget.mock.calls).toEqual([[{ kind: "dm", id: "friend" }]]);
  click("Каналы");
  click("Вступить");
  expect(options.onBoardJoin).toHaveBeenCalledWith("b-1");
});

// "accepted" joins the contact list and "removed" leaves it, so for these two the list overrules
// the server. "stale" is listed before and after; nothing has changed, and the server's "no" still
// holds. The second state leaves out `searchResults` on purpose: the classifier remembers the
// first listing by result object, and new objects would start afresh.
test("the server's word on a contact holds until the contact list changes", () => {
  const searchResults = [
    { id: "accepted", friend: false },
    { id: "removed", friend: true },
    { id: "stale", friend: false },
  ];
  const contacts = (...ids: string[]) => ids.map((id) => bareFriend(id, false));
  const { store } = openSearch({ searchResults, friends: contacts("removed", "stale"), pendingIn: ["accepted"] });
  store.set({ friends: contacts("accepted", "stale"), pendingIn: [] });
  expect(shownTexts(".row:not(:disabled) .row-id")).toEqual(["accepted"]);
  expect(shownTexts(".result-item .btn")).toEqual(["Запросить контакт", "Запросить контакт"]);
});

test("selected server results are served together, and dropped when they leave the page", () => {
  const { options } = openSearch(SERVER_STATE);
  const selectAll = () => {
    click("Выбрать");
    for (const row of all(".row")) row.click();
  };
  selectAll();
  // A request that fits several of the selected rows carries their number, here the two strangers.
  // The board is on another tab, so there is no button to join it.
  expect(shownTexts(".search-selection-actions button").join()).toBe(
    "Открепить,Запросить контакт (2),Принять,Отклонить,Отменить запрос,Запросить вступление,Переслать ID",
  );
  click("Запросить контакт (2)");
  // The action is called once for each selected user, not once with a list.
  expect(options.onAuthRequest.mock.calls).toEqual([["one"], ["two"]]);

  // Selecting has to be started again, as the request before ended it.
  selectAll();
  // None of the selected rows is on the channels tab, so the count drops to 0 while selecting goes
  // on.
  click("Каналы");
  expect(shownTexts(".search-selection-count")).toEqual(["Выбрано: 0"]);
});
