/*
 * Mounts the sidebar view on a fake device with a signed-in store and checks the text, rows,
 * badges and scroll position that come out. A store change reaches the view through a subscribed
 * redraw, so most tests set some state and read the DOM straight afterwards. The list arrives
 * after the first draw; tests that need it go through a helper that waits until nothing is marked
 * busy, while the loading test skips that wait on purpose. Fixtures are small patches over the
 * store's own defaults.
 */
import { afterEach, expect, test, vi } from "vitest";
import { createAppLayout } from "../../core/layout/app-layout";
import type { AppState } from "../../core/model/app-state";
import type { FriendEntry, GroupRecord } from "../../core/model/directory";
import { withoutInterruption } from "../../core/model/state/account/online";
import { signedInStore } from "../../testing/app-store";
import { fakeDevice, USER_AGENTS } from "../../testing/fakes/fake-device";
import { incoming, SELF_ID } from "../../testing/messages";
import { createSidebarView } from "./sidebar-view";

/**
 * Handed to mount as the queries of the fake device, this makes the view choose the layout with
 * the sticky mobile header; an empty list gives the desktop one.
 */
const PHONE = ["(max-width: 600px)"];

function friend(id: string, display_name: string, overrides: Partial<FriendEntry> = {}): FriendEntry {
  return { id, display_name, online: false, unread: 0, last_seen_at: null, ...overrides };
}

function room(id: string, name: string): GroupRecord {
  return { id, name, owner_id: null, handle: null, description: null, rules: null };
}

/**
 * Starting the number at 1000 keeps it at four digits up to 9,000 entries, so sorting by name
 * gives the same order as sorting by index: u0 is "Имя 1000" and u1500 is "Имя 2500".
 */
const crowd = (count: number) => Array.from({ length: count }, (_, n) => friend(`u${n}`, `Имя ${1000 + n}`));

/**
 * Returns right after the first draw, when the list may still be loading. The fake device has to
 * be set up before the view is created, because the view asks about iOS once, at creation. The
 * given state is spread last, so a test can still open with a selected chat.
 */
function mount(state: Partial<AppState>, queries: string[] = [], userAgent = USER_AGENTS.windows) {
  fakeDevice({ userAgent }, queries);
  const store = signedInStore({ selected: null, ...state });
  const layout = createAppLayout(document.body, { iosStandalone: false });
  const actions = {
    onSelectTarget: vi.fn(),
    onOpenUser: vi.fn(),
    onSetPage: vi.fn(),
    onOpenGroupCreate: vi.fn(),
    onOpenBoardCreate: vi.fn(),
    onAuthOpen: vi.fn(),
    onAuthLogout: vi.fn(),
    onOpenSidebarToolsMenu: vi.fn(),
    onSetMobileSidebarTab: vi.fn(),
    onSetSidebarQuery: vi.fn(),
    onToggleSidebarArchive: vi.fn(),
  };
  // Names renderSidebar before it is declared, which works because the body runs only when called,
  // and the first call comes after the view exists.
  const redraw = () => renderSidebar(withoutInterruption(store.get()));
  const renderSidebar = createSidebarView({ layout, actions, redraw });
  store.subscribe(redraw);
  redraw();

  // Queries the DOM afresh on each call, so a result shows the rows as they are now. Searching
  // inside this sidebar keeps out whatever else stands in the document body.
  const all = (selector: string) => [...layout.sidebar.querySelectorAll<HTMLElement>(selector)];
  const texts = (selector: string) => all(selector).map((element) => element.textContent);
  // Headings and row titles come in document order, so a whole list can be compared as one string
  // joined with bars.
  return { store, layout, actions, all, texts, lines: () => texts(".pane-section, .row-title") };
}

/**
 * Retries until no element carries aria-busy, that is, until the placeholders of the loading parts
 * are gone.
 */
async function mountLoaded(...args: Parameters<typeof mount>) {
  const sidebar = mount(...args);
  await vi.waitFor(() => expect(sidebar.all("[aria-busy]")).toEqual([]));
  return sidebar;
}

// Waits for imports that a test has started but not awaited, so that a late module does not redraw
// a sidebar in the middle of the next test.
afterEach(() => vi.dynamicImportSettled());

/**
 * Holds the awkward cases on purpose: a pinned and a top peer that are not friends, a top peer
 * listed twice, a top peer that is also pinned, and pending requests from a stranger, from a
 * friend and from the user. The expected list shows each friend once, leaves out "gone" and the
 * user, and puts only the stranger "9" under the attention heading.
 */
const CONTACTS: Partial<AppState> = {
  friends: [
    friend("1", "яна"),
    friend("2", "Анна"),
    friend("3", "Вера", { last_seen_at: "2024-03-05T10:00:00Z" }),
    friend("4", "Глеб", { online: true }),
    friend("5", "Дарья"),
    friend("6", "Егор"),
  ],
  profiles: { "3": { id: "3", handle: "vera9" } },
  pinned: ["dm:6", "dm:gone"],
  topPeers: ["6", "5", "5", "gone"].map((id) => ({ id, last_ts: null, msg_count: 1 })),
  pendingIn: ["9", "2", SELF_ID],
};
/**
 * Room w is both pinned and archived, and the pin wins: it stands above the channels heading and
 * is not counted in the archive. The pinned group d, by contrast, stays under the groups heading
 * as its first row. Groups a and e come next for having a message and a draft, ahead of b, which
 * has neither.
 */
const ROOMS: Partial<AppState> = {
  groups: [room("a", "Яблоки"), room("b", "Астры"), room("c", "Старое"), room("d", "Главное"), room("e", "Черешня")],
  boards: [room("x", "Новости"), room("y", "Афиша"), room("z", "Старости"), room("w", "Важное")],
  pinned: ["room:d", "room:w"],
  archived: ["room:c", "room:z", "room:w"],
  drafts: { "room:e": "привет" },
  conversations: { "room:a": [incoming(1)] },
};
const GROUPS: Partial<AppState> = { ...ROOMS, mobileSidebarTab: "groups" };
const BOARDS: Partial<AppState> = { ...ROOMS, mobileSidebarTab: "boards" };

// Each row gives a name, a state and the expected lines. The query " 9 " is trimmed and finds the
// stranger by id and Вера by the handle vera9; "ЕГ" matches regardless of case. A search for "ст"
// reaches into the archive, while closing the archive hides its heading as well as its rows.
test.each<[string, Partial<AppState>, string]>([
  ["contacts", CONTACTS, "Егор|Внимание|9|Топ|Дарья|Контакты|Глеб|Вера|Анна|яна"],
  ["contacts found by id and handle", { ...CONTACTS, sidebarQuery: " 9 " }, "Результаты (2)|9|Вера"],
  ["a pinned contact found alone", { ...CONTACTS, sidebarQuery: "ЕГ" }, "Егор"],
  ["no contacts", {}, ""],
  ["groups", GROUPS, "Архив (1)|Старое|Группы|Главное|Яблоки|Черешня|Астры"],
  ["groups with the archive closed", { ...GROUPS, sidebarArchiveOpen: false }, "Группы|Главное|Яблоки|Черешня|Астры"],
  ["groups found, archived or not", { ...GROUPS, sidebarQuery: "ст" }, "Результаты|Астры|Старое"],
  ["no groups", { mobileSidebarTab: "groups" }, "(пока нет групп)"],
  ["boards", BOARDS, "Важное|Каналы|Архив (1)|Старости|Новости|Афиша"],
  ["a pinned board alone", { ...BOARDS, boards: [room("w", "Важное")] }, "Важное|Каналы"],
  ["no board found", { ...BOARDS, sidebarQuery: "щ" }, "Результаты|(ничего не найдено)"],
  ["no boards", { mobileSidebarTab: "boards" }, "Каналы|(пока нет каналов)"],
])("every layout lists %s alike", async (_, state, expected) => {
  // Mounts a fresh sidebar for the desktop, the phone and the standalone display in turn, and
  // expects the very same string from the three.
  for (const queries of [[], PHONE, ["(display-mode: standalone)"]]) {
    expect((await mountLoaded(state, queries)).lines().join("|")).toBe(expected);
  }
});

// Seven rows yield only three second lines. Егор, Дарья, Анна and яна are offline with no last
// visit and no message, so they get none, and Анна's pending request adds nothing because she is a
// friend already.
test("a row with nothing to preview tells of presence, and a stranger's row says why it is there", async () => {
  const { texts } = await mountLoaded(CONTACTS);
  expect(texts(".row-sub")).toEqual(["Запрос авторизации", "в сети", "был(а) 05.03 · @vera9"]);
});

test("a room's badges follow its read mark, its draft and its menu at once", async () => {
  const { store, all } = await mountLoaded({
    mobileSidebarTab: "groups",
    groups: [room("a", "Дача")],
    muted: ["a"],
    profiles: { [SELF_ID]: { id: SELF_ID, handle: "@anna" } },
    conversations: { "room:a": Array.from({ length: 101 }, (_, n) => incoming(n + 1, { text: "эй, @ANNA" })) },
    lastRead: { "room:a": { id: 1, ts: 0 } },
  });
  // Pairs the visible text with the accessible label, so a badge that looks right but is announced
  // wrongly fails too.
  const badges = () =>
    all(".row-tail-bottom > *").map((badge) => `${badge.textContent} ${badge.getAttribute("aria-label")}`);
  expect(badges()).toEqual(["@ Упоминание", "99+ Непрочитано: 100", "M Звук отключён"]);

  // Moving the mark to the last message clears the counter and the mention together. The draft
  // badge then appears, and the mute badge stays because it does not depend on reading.
  store.set({ lastRead: { "room:a": { id: 101, ts: 0 } } });
  store.set({ drafts: { "room:a": "да" } });
  expect(badges()).toEqual(["черновик Есть черновик", "M Звук отключён"]);

  // Opening a context menu changes neither the friends nor the rooms, yet the row it belongs to
  // must be marked on the same update.
  store.set({
    modal: { kind: "context_menu", payload: { target: { kind: "group", id: "a" }, title: "", x: 0, y: 0, items: [] } },
  });
  expect(all(".row-menu-open")).toHaveLength(1);
});

test("a click opens the chat, on the avatar the profile, and after a long press or with Ctrl nothing", async () => {
  const { all, actions } = await mountLoaded({ friends: [friend("1", "Анна")] });
  const [row] = all(".row");
  // The mark lies a minute ahead, yet the last click of the test opens the chat. Suppression
  // therefore has to be spent by a click and not merely run out with time.
  row?.setAttribute("data-ctx-suppress-until", String(Date.now() + 60_000));
  row?.click();
  row?.dispatchEvent(new MouseEvent("click", { ctrlKey: true }));
  // This click bubbles from the avatar to the row, so the row's handler must tell the two apart:
  // the profile opens and the chat does not.
  all(".avatar")[0]?.click();
  expect(actions.onOpenUser.mock.calls).toEqual([["1"]]);
  expect(actions.onSelectTarget).not.toHaveBeenCalled();

  row?.click();
  expect(actions.onSelectTarget.mock.calls).toEqual([[{ kind: "dm", id: "1" }]]);
});

// Pins the threshold from both sides. At 80 the rows move into the virtual container, where more
// than 6 have to be present without a scroll event and fewer than 30 may exist in the whole
// sidebar.
test("79 contacts are drawn in full, 80 as a window that is filled from the first pass", async () => {
  const { store, all } = await mountLoaded({ friends: crowd(79) });
  expect(all(".row")).toHaveLength(79);
  store.set({ friends: crowd(80) });
  expect(all(".chatlist-virtual-items .row").length).toBeGreaterThan(6);
  expect(all(".row").length).toBeLessThan(30);
});

// Of 81 groups one is archived, so the closed archive leaves 80 rows, just enough for a window.
// The heading has to stay a direct child of the list, and the window has to begin with a row. With
// the archive open, all 81 rows are drawn in place.
test("a long list of groups keeps its heading out of the window, and is drawn in full under an open archive", async () => {
  const groups = Array.from({ length: 81 }, (_, n) => room(`g${n}`, `Группа ${n}`));
  const { store, all, texts } = await mountLoaded({
    mobileSidebarTab: "groups",
    groups,
    archived: ["room:g0"],
    sidebarArchiveOpen: false,
  });
  expect(texts(".chatlist > .pane-section")).toEqual(["Группы"]);
  expect(all(".chatlist-virtual-items > :first-child.row")).toHaveLength(1);

  store.set({ sidebarArchiveOpen: true });
  expect(all(".chatlist > .row")).toHaveLength(81);
});

// The last contact has a getter for a name, which records any look at it. "Яков" sorts after the
// "Имя" entries, so that contact lies far outside the window.
test("a message or a keystroke among 2,000 contacts keeps every row and looks at no contact out of view", async () => {
  const friends = crowd(2000);
  const readName = vi.fn(() => "Яков");
  friends.push(Object.defineProperty(friend("last", ""), "display_name", { get: readName }));
  const { store, all, texts } = await mountLoaded({ friends });
  const before = all(".row");
  // The first draw has to read the names in order to sort them; only reads after this point count
  // against the view.
  readName.mockClear();

  // Copies u0 alone. The other entries keep their identity, and the getter is not triggered by the
  // spread.
  store.set({
    friends: friends.map((entry) => (entry.id === "u0" ? { ...entry, unread: 1 } : entry)),
    conversations: { "dm:u0": [incoming(1, { text: "Привет" })] },
  });
  store.set({ drafts: { "dm:u1": "п" } });

  expect(texts(".row-sub, .row-unread")).toEqual(["Привет", "1", "Черновик: п"]);
  // Compares elements by identity and position, so a row that was rebuilt with equal content would
  // still be reported.
  expect(all(".row").filter((row, index) => row !== before[index])).toEqual([]);
  expect(readName).not.toHaveBeenCalled();

  // Coming online does change the order: u1500 rises from deep in the list to the first row. The
  // getter was checked before this step, so a new sort is free to read names here.
  store.set({ friends: friends.map((entry) => (entry.id === "u1500" ? { ...entry, online: true } : entry)) });
  expect(texts(".row-title")[0]).toBe("Имя 2500");
});

test("the open chat's counter does not flash while a receipt is on its way, but shows when it stays", async () => {
  const withUnread = (unread: number) => ({ friends: [friend("1", "Анна", { unread })] });
  const { store, texts } = await mountLoaded({ ...withUnread(0), selected: { kind: "dm", id: "1" } });
  // Timers are faked only after the list has loaded, which leaves the wait above on real time.
  vi.useFakeTimers();

  // The chat is open, so a count of 1 is held back. It returns to 0 before the delay is over, and
  // even a second later no counter may appear.
  store.set(withUnread(1));
  expect(texts(".row-unread")).toEqual([]);
  store.set(withUnread(0));
  vi.advanceTimersByTime(1000);
  expect(texts(".row-unread")).toEqual([]);

  // Here the count stays above zero. After the delay the row shows the latest value, 2, and not
  // the 1 that started the wait.
  store.set(withUnread(1));
  store.set(withUnread(2));
  vi.advanceTimersByTime(1000);
  expect(texts(".row-unread")).toEqual(["2"]);
});

// The columns are the case, the device queries, the starting state, the change and the expected
// scroll position. The list is moved to 300 before the change, so 300 means the position was kept
// and 0 means the list went back to the top.
test.each<[string, string[], Partial<AppState>, Partial<AppState>, number]>([
  ["a redraw", [], {}, { presenceTick: 1 }, 300],
  ["another tab", [], {}, { mobileSidebarTab: "groups" }, 0],
  ["the menu tab, which the desktop lacks,", [], {}, { mobileSidebarTab: "menu" }, 300],
  ["coming back from a page", [], { page: "files" }, { page: "main" }, 0],
  ["leaving a chat on the desktop", [], { selected: { kind: "dm", id: "1" } }, { selected: null }, 300],
  ["leaving a chat on a phone", PHONE, { selected: { kind: "dm", id: "1" } }, { selected: null }, 0],
])("after %s the list is scrolled as it should be", async (_, queries, state, change, top) => {
  const { store, layout } = await mountLoaded(state, queries);
  layout.sidebarBody.scrollTop = 300;
  store.set(change);
  expect(layout.sidebarBody.scrollTop).toBe(top);
});

// The first round finds the mark and goes to 0; the second has no mark and stays at 300. The state
// is the same in both, so the mark has to be honoured even when there is nothing to redraw.
test("a reset mark is obeyed once", async () => {
  const { store, layout } = await mountLoaded({});
  layout.sidebarBody.setAttribute("data-sidebar-reset-scroll", "1");
  for (const top of [0, 300]) {
    layout.sidebarBody.scrollTop = 300;
    store.notify();
    expect(layout.sidebarBody.scrollTop).toBe(top);
  }
});

// Uses the mount that does not wait, since the placeholders exist only until the modules arrive.
// The device then turns into a phone while the desktop list is still on its way.
test("the desktop header is usable while its list loads, and a late list does not replace another layout", async () => {
  const { store, texts, all } = mount({ mobileSidebarTab: "boards" });
  expect(texts(".sidebar-tab, [role=status]")).toEqual(["Контакты", "Группы", "Каналы", "Загрузка вкладки… (каналы)"]);

  fakeDevice({}, PHONE);
  // No state has changed here; the new layout kind alone has to cause the redraw.
  store.notify();
  expect(texts("[role=status]")).toEqual(["Загрузка панели…"]);
  await vi.waitFor(() => expect(all(".sidebar-mobile-sticky")).toHaveLength(1));
  expect(all(".sidebar-header")).toEqual([]);
});

// The second column is the account section with its trailing bar, so an empty string removes the
// section from the expected text without leaving a stray separator.
test.each<[Partial<AppState>, string]>([
  [{}, "Аккаунт|Выход|"],
  [{ authed: false, selfId: null }, "Аккаунт|Войти|"],
  [{ authed: false, selfId: null, conn: "disconnected" }, ""],
])("the phone's menu offers what the session allows: %o", async (state, account) => {
  const { lines, texts } = await mountLoaded({ ...state, mobileSidebarTab: "menu", page: "sessions" }, PHONE);
  expect(lines().join("|")).toBe(
    `Навигация|Профиль|Поиск|Файлы|${account}Создание|Создать группу|Создать канал|Справка|Info`,
  );
  // One selector asks for the selected row and the search bar together, so the single result also
  // proves that the menu tab has no search bar.
  expect(texts(".row-sel .row-title, .sidebar-searchbar")).toEqual(["Профиль"]);
});

// The second column is the number of disabled inputs expected while the composer has the focus.
// After blur it must be zero on both systems.
test.each([
  [USER_AGENTS.iphone, 1],
  [USER_AGENTS.android, 0],
])("the search field is locked while the composer has the focus, on iOS only", async (userAgent, locked) => {
  const { layout, all } = await mountLoaded({}, PHONE, userAgent);
  layout.input.dispatchEvent(new FocusEvent("focus"));
  expect(all("input[disabled]")).toHaveLength(locked);
  layout.input.dispatchEvent(new FocusEvent("blur"));
  expect(all("input[disabled]")).toHaveLength(0);
});

// The search ignores the trailing blank, but the field must not lose it, or a second word could
// not be typed. Emptying the friends forces one more redraw with the text in place.
test("the search field keeps its element and a trailing blank through redraws", async () => {
  const { store, all } = await mountLoaded(CONTACTS);
  const [field] = all(".sidebar-search-input");
  store.set({ sidebarQuery: "анна " });
  store.set({ friends: [] });
  expect(all(".sidebar-search-input")[0]).toBe(field);
  expect(field).toHaveProperty("value", "анна ");
});
