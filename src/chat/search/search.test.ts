/*
 * Tests the search through its feature object and a real store, with scrolling, jumping, toasts
 * and composer focus replaced by mocks. Most tests open a search on a small conversation, act on
 * it, then compare the state and the recorded calls. The query parser and the sync feature are
 * also driven directly.
 */
import { expect, test, vi } from "vitest";
import type { AppState } from "../../core/model/app-state";
import { CLOSED_CHAT_SEARCH } from "../../core/model/chat-view";
import type { ChatMessage } from "../../core/model/message";
import { signedInStore } from "../../testing/app-store";
import { incoming, outgoing, PEER_ID, PEER_KEY } from "../../testing/messages";
import { createChatSearchUiFeature } from "./search-feature";
import { formatChatSearchQuery, parseChatSearchQuery } from "./search-query";
import { createChatSearchSyncFeature } from "./search-sync";

/**
 * The text is empty, so a hit on such a message can come only from the file name or the sender.
 */
const file = (id: number, name: string, mime?: string) =>
  incoming(id, { text: "", attachment: { kind: "file", name, mime, size: 1 } });
/**
 * The month is zero-based, so 2 is March. Local time is needed because the date search takes its
 * day bounds from local midnight.
 */
const localTime = (day: number, hour: number) => new Date(2024, 2, day, hour).getTime() / 1000;

const CHAT = [
  incoming(1, { text: "Привет,\n  мир #Work" }),
  outgoing(2, { text: "приветствую: WWW.example.org" }),
  incoming(3, { text: "привет www. и всё #Ёлка" }),
  ...["отчёт #work.pdf", "отчёт.jpg", "отчёт.mp3".normalize("NFD")].map((name, index) => file(4 + index, name)),
  file(7, "отчёт.oga", "audio/basic"),
];

function openSearch(messages: ChatMessage[] = CHAT, overrides: Partial<AppState> = {}) {
  const store = signedInStore({
    chatSearchOpen: true,
    conversations: { [PEER_KEY]: messages },
    friends: [
      { id: PEER_ID, online: true, unread: 0, last_seen_at: null, display_name: "Борис Волков", handle: "wolf" },
    ],
    ...overrides,
  });
  // The toast mock also writes the status, since the last tests check that the message is cleared
  // from the state.
  const effects = {
    showToast: vi.fn((status: string) => store.set({ status })),
    scheduleFocusComposer: vi.fn(),
    jumpToChatMsgIdx: vi.fn(),
    scrollToChatMsgIdx: vi.fn(),
    ensureIndexVisible: vi.fn(),
  };
  const whenChatDrawn = (callback: () => void) => callback();
  const options = { store, chatRoot: document.body, whenChatDrawn, ...effects };
  return { store, ...effects, search: createChatSearchUiFeature(options) };
}

// Only the first sender word counts; a later one stays in the text. Repeated tags merge, while a
// bare "#", a bare "from:" and a tag of 65 characters, one above the limit, remain plain words.
test.each([
  [" привет  from:@anna #Work #work", "привет from:@anna #work"],
  ["ОТ:Анна from:boris #Ёлка", "from:boris from:Анна #ёлка"],
  [`#a # from: #${"x".repeat(65)}`, `# from: #${"x".repeat(65)} #a`],
])("the query %j is read as %j", (typed, canonical) => {
  expect(formatChatSearchQuery(parseChatSearchQuery(typed))).toBe(canonical);
});

test.each([
  ["ПРИВЕТ", [0, 1, 2]],
  ["привет, мир", [0]],
  ["привет от:вол", [0, 2]],
  ["привет from:@wolf", [0, 2]],
  ["#work", [0]],
  ["отчёт.", [4, 5, 6]],
  ["ОТЧЕТ.", [4, 5, 6]],
  ["#елка", [2]],
  ["   ", []],
])("%j finds the lines %j", (query, hits) => {
  const { store, search, scrollToChatMsgIdx } = openSearch();
  search.setChatSearchQuery(query);
  expect(store.get().chatSearchHits).toEqual(hits);
  // Only the first hit is scrolled to, and a blank query scrolls nowhere.
  expect(scrollToChatMsgIdx.mock.calls.flat()).toEqual(hits.slice(0, 1));
});

test("a filter narrows the hits, and gives way when it has none", () => {
  const { store, search } = openSearch();
  search.setChatSearchQuery("т");
  // All seven lines contain "т". Two have no flag, which is why the five filters add up to 5.
  expect(store.get().chatSearchCounts).toEqual({ all: 7, media: 1, files: 1, links: 1, music: 1, voice: 1 });
  search.setChatSearchFilter("voice");
  expect(store.get()).toMatchObject({ chatSearchFilter: "voice", chatSearchHits: [6] });
  search.setChatSearchQuery("привет");
  expect(store.get()).toMatchObject({ chatSearchFilter: "all", chatSearchHits: [0, 1, 2] });
});

test("steps wrap around both ends, and closing resets everything", async () => {
  const { store, search, scrollToChatMsgIdx, scheduleFocusComposer } = openSearch();
  search.setChatSearchQuery("отчёт");
  search.stepChatSearch(-1);
  search.stepChatSearch(1);
  expect(scrollToChatMsgIdx.mock.calls.flat()).toEqual([3, 6, 3]);
  search.closeChatSearch();
  // Closing puts off the focus of the composer to a microtask, so the test lets that run first.
  await Promise.resolve();
  expect(store.get()).toMatchObject(CLOSED_CHAT_SEARCH);
  expect(scheduleFocusComposer).toHaveBeenCalledOnce();
});

test("an open search follows the conversation and then settles", () => {
  const { store } = openSearch(CHAT, { chatSearchQuery: "привет", chatSearchFilter: "links", chatSearchPos: 5 });
  const { maybeSyncChatSearchState } = createChatSearchSyncFeature({ store });
  // The second call must answer false: the state written by the first already equals what is
  // derived from it.
  expect([maybeSyncChatSearchState(), maybeSyncChatSearchState()]).toEqual([true, false]);
  expect(store.get()).toMatchObject({ chatSearchFilter: "links", chatSearchHits: [1], chatSearchPos: 0 });
  // Deleting the only message with a link empties that filter, so "all" takes over, and the third
  // message moves up to index 1.
  store.set({ conversations: { [PEER_KEY]: CHAT.filter(({ id }) => id !== 2) } });
  maybeSyncChatSearchState();
  expect(store.get()).toMatchObject({ chatSearchFilter: "all", chatSearchHits: [0, 1] });
});

/**
 * Index 1 falls exactly on midnight, which shows that the start of a day belongs to it. 6 March is
 * a gap between loaded messages, whereas 3 March lies before the first one.
 */
const DAYS = [localTime(4, 23), localTime(5, 0), localTime(5, 9), localTime(7, 0)].map((ts, n) => incoming(n, { ts }));

// Day 0 and a year below 1000 are not taken as dates, so they cause neither a jump nor a toast,
// though the field's value is still stored.
test.each([
  ["2024-03-05", DAYS, [1], []],
  ["2024-03-06", DAYS, [], ["Сообщений за эту дату нет"]],
  ["2024-03-05", [], [], ["Сообщения пока не загружены"]],
  ["2024-03-03", DAYS, [], ["Сообщения пока не загружены"]],
  ["2024-03-00", DAYS, [], []],
  ["0202-03-06", DAYS, [], []],
])("the date %s leads to its first message or tells why not", (date, messages, jumps, toasts) => {
  const { store, search, jumpToChatMsgIdx, showToast } = openSearch(messages);
  search.setChatSearchDate(date);
  expect(store.get().chatSearchDate).toBe(date);
  expect(jumpToChatMsgIdx.mock.calls.flat()).toEqual(jumps);
  expect(showToast.mock.calls.map(([text]) => text)).toEqual(toasts);
});

test("a day before the first message of a chat that is loaded whole has none", () => {
  const { search, showToast } = openSearch(DAYS, { historyHasMore: { [PEER_KEY]: false } });
  search.setChatSearchDate("2024-03-03");
  expect(showToast).toHaveBeenCalledWith("Сообщений за эту дату нет", { kind: "info" });
});

test.each<[string, (search: ReturnType<typeof openSearch>["search"]) => void]>([
  ["another date", (search) => search.setChatSearchDate("2024-03-05")],
  ["the end of the search", (search) => search.closeChatSearch()],
])("what was said of a date does not outlast %s", (_, leave) => {
  const { store, search } = openSearch(DAYS);
  search.setChatSearchDate("2024-03-06");
  expect(store.get().status).toBe("Сообщений за эту дату нет");
  leave(search);
  expect(store.get().status).toBe("");
});
