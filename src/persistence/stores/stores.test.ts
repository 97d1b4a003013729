/*
 * Pins down what the per-user stores keep on the device, how they clean and limit what they read,
 * and how two tabs join their changes to one value. One contract test runs for seven stores, each
 * under a key that ends in the user's id. Later tests call the normalising, toggling and merging
 * functions directly on plain values. The sharing tests depend on order: a tab loads, adopts what
 * others have stored, and saves only then. Checks for an empty localStorage need it empty at the
 * start.
 */
import { describe, expect, test } from "vitest";
import { DAY_MS } from "../../core/units";
import { signedInState } from "../../testing/app-store";
import { loadBoardScheduleForUser, normalizeBoardSchedule, saveBoardScheduleForUser } from "./board-schedule";
import { loadChatFoldersForUser, normalizeChatFolders, saveChatFoldersForUser, setSidebarFolder } from "./chat-folders";
import {
  loadArchivedForUser,
  loadPinsForUser,
  normalizePins,
  saveArchivedForUser,
  savePinsForUser,
  sharePins,
  togglePinnedChat,
} from "./chat-lists";
import { loadDraftsForUser, normalizeDrafts, saveDraftsForUser, setDraft, shareDrafts } from "./drafts";
import { mergeEdits } from "./merge-edits";
import {
  loadPinnedBarHiddenForUser,
  loadPinnedMessagesForUser,
  mergePinnedMessages,
  normalizePinnedMessages,
  savePinnedBarHiddenForUser,
  savePinnedMessagesForUser,
  togglePinnedMessage,
} from "./pinned-messages";

const numbers = (length: number) => Array.from({ length }, (_, index) => index + 1);
const post = (id: string, overrides = {}) => ({
  id,
  boardId: "b",
  text: "t",
  scheduleAt: Date.now() + DAY_MS,
  createdAt: Date.now(),
  ...overrides,
});

function testContract<Value>(
  key: string,
  load: (userId: string) => Value,
  save: (userId: string, value: Value) => void,
  value: Value,
  stored: object,
) {
  test(`${key} keeps its format, is private to its user, ignores damage and goes when empty`, () => {
    // Taken before anything is saved, this is what a user without data gets and what damaged data
    // must fall back to. Saving it at the end has to remove the key.
    const empty = load("u");
    save("u", value);
    expect(JSON.parse(localStorage.getItem(`${key}:u`) ?? "")).toEqual(stored);
    expect([load("u"), load("other")]).toEqual([value, empty]);
    // The first is no JSON, the second no record, and the third has its version as a string, which
    // the strict comparison in `load` refuses.
    for (const damaged of ["{", "[]", JSON.stringify({ ...stored, v: "1" })]) {
      localStorage.setItem(`${key}:u`, damaged);
      expect(load("u")).toEqual(empty);
    }
    save("u", empty);
    expect(localStorage.length).toBe(0);
  });
}

describe("stored formats", () => {
  const drafts = { "dm:1": " hi " };
  const pinned = { "dm:1": [3] };
  const hidden = { "dm:1": "3" };
  const keys = ["dm:1"];
  const items = [post("p")];
  // There are no folders, yet this is not the empty value: the active id `archive` needs no folder
  // of that name and is worth storing.
  const folders = { v: 1 as const, active: "archive", folders: [] };
  testContract("tolvira_chat_drafts_v1", loadDraftsForUser, saveDraftsForUser, drafts, { v: 1, drafts });
  testContract("tolvira_pins_v1", loadPinsForUser, savePinsForUser, keys, { v: 1, pins: keys });
  testContract("tolvira_archived_v1", loadArchivedForUser, saveArchivedForUser, keys, { v: 1, archived: keys });
  testContract("tolvira_chat_folders_v1", loadChatFoldersForUser, saveChatFoldersForUser, folders, folders);
  testContract("tolvira_pinned_messages_v2", loadPinnedMessagesForUser, savePinnedMessagesForUser, pinned, {
    v: 2,
    pinned,
  });
  testContract("tolvira_pinned_bar_hidden_v1", loadPinnedBarHiddenForUser, savePinnedBarHiddenForUser, hidden, {
    v: 1,
    hidden,
  });
  testContract("tolvira_board_schedule_v1", loadBoardScheduleForUser, saveBoardScheduleForUser, items, { v: 1, items });

  test("loading pins sweeps away their older keys", () => {
    localStorage.setItem("tolvira_pinned_messages_v1:u", "{}");
    localStorage.setItem("tolvira_pinned_bar_hidden_v0:u", "{}");
    loadPinnedMessagesForUser("u");
    loadPinnedBarHiddenForUser("u");
    expect(localStorage.length).toBe(0);
  });
});

describe("drafts", () => {
  // Exactly as many drafts as are kept, so one more forces one out. Keys such as `dm:1` stay in
  // order of insertion, which whole-number keys would not.
  const full = Object.fromEntries(numbers(60).map((n) => [`dm:${n}`, "text"]));

  test("blank texts, overlong keys and entries beyond the limit are not loaded", () => {
    // The first three entries are refused and take up no place, so all 60 of `full` fit and only
    // `last` falls beyond the limit.
    expect(normalizeDrafts({ a: "  ", ["k".repeat(97)]: "x", b: 5, ...full, last: "x" })).toEqual(full);
  });

  test("at the limit the draft being typed is kept and the stalest one goes", () => {
    // Editing `dm:1` makes it fresh again. The new draft is the 61st, so the stalest one left,
    // `dm:2`, has to go.
    const drafts = normalizeDrafts(setDraft(setDraft(full, "dm:1", "edited"), "dm:new", "typing"));
    expect([drafts["dm:new"], drafts["dm:1"], drafts["dm:2"]]).toEqual(["typing", "edited", undefined]);
  });

  test("at the limit the draft being typed outlives one that another tab has just written", () => {
    saveDraftsForUser("u", full);
    const tab = shareDrafts();
    const shown = tab.load("u");
    // This goes past `tab`, as another tab's write would. Each side has given up a draft for its
    // new one, so the joined map is over the limit again.
    saveDraftsForUser("u", setDraft(full, "dm:theirs", "text"));
    expect(tab.adopt("u", setDraft(shown, "dm:mine", "typing"))).toMatchObject({ "dm:mine": "typing" });
  });

  test("a blank text removes the draft, and no change gives the same map", () => {
    expect(setDraft(full, "dm:1", " ")).not.toHaveProperty("dm:1");
    expect(setDraft(full, "dm:1", "text")).toBe(full);
    expect(setDraft(full, "dm:none", "")).toBe(full);
  });
});

test("folders are cleaned, unique and limited, and the active id must name one", () => {
  const first = { id: "Work", title: " ", emoji: " 💼 ", include: ["dm:1", "room:2", "x"], exclude: ["dm:1"] };
  // Two reserved ids, one with a space, one of 41 characters, and `work`, which repeats the first
  // folder once that is in lower case.
  const invalid = ["all", "archive", "a b", "x".repeat(41), "work"].map((id) => ({ id }));
  const { folders, active } = normalizeChatFolders({
    active: "f20",
    folders: [first, ...invalid, ...numbers(20).map((n) => ({ id: `f${n}` }))],
  });
  expect(folders[0]).toEqual({ id: "work", title: "Папка", emoji: "💼", include: ["room:2"], exclude: ["dm:1"] });
  // `work` and `f1` to `f19` fill the 20 places. `f20` is cut, so the active id names no folder
  // and falls back to `all`.
  expect([folders.length, folders[1]?.id, active]).toEqual([20, "f1", "all"]);

  const state = signedInState({ chatFolders: folders });
  expect(setSidebarFolder(state, "WORK").sidebarFolderId).toBe("work");
  expect(setSidebarFolder(state, "unknown")).toBe(state);
});

test("pinned chats are unique, and toggling puts a chat first or takes it out", () => {
  expect(normalizePins([" a ", "a", 5, "", "b"])).toEqual(["a", "b"]);
  expect([togglePinnedChat(["a"], "b"), togglePinnedChat(["a", "b"], "a")]).toEqual([["b", "a"], ["b"]]);
});

test("pinned messages are cleaned, toggled within their limit and merged newest first", () => {
  // The text "7" becomes 7 and 2.9 becomes 2, while 0, -3 and the repeated 5 go. A bare number
  // counts as a list of one, and an empty list loses its chat.
  expect(normalizePinnedMessages({ a: [5, "7", 5, 0, -3, 2.9, "x"], b: 4, c: [] })).toEqual({ a: [5, 7, 2], b: [4] });
  expect(togglePinnedMessage({ a: numbers(50) }, "a", 99)).toEqual({ a: [99, ...numbers(49)] });
  // The strict comparison matters: `toEqual` would also accept a chat left behind with an
  // undefined list.
  expect(togglePinnedMessage({ a: [1] }, "a", 1)).toStrictEqual({});
  expect(mergePinnedMessages({ a: [1, 2], c: [8] }, { a: [3, 1], b: [9] })).toEqual({ a: [3, 1, 2], b: [9], c: [8] });
});

test("scheduled posts that are too far ahead, blank or repeated are dropped; an overdue one comes first", () => {
  // The blank `a` must be dropped before ids are compared, or the good post behind it would be
  // lost as a repeat.
  const posts = [
    post("far", { scheduleAt: Date.now() + 8 * DAY_MS }),
    post("a", { text: " " }),
    post("a", { text: "kept \n" }),
    post("a"),
    post("overdue", { scheduleAt: 1, createdAt: 1 }),
  ];
  expect(normalizeBoardSchedule(posts)).toMatchObject([{ id: "overdue" }, { id: "a", text: "kept" }]);
  expect(normalizeBoardSchedule(numbers(50).map((n) => post(`p${n}`)))).toHaveLength(40);
});

describe("two tabs that keep one value", () => {
  const folder = (id: string, ...include: string[]) => ({ id, title: id, include, exclude: [] });

  test.each([
    ["adding to a list", ["a"], ["mine", "a"], ["theirs", "a"], ["mine", "theirs", "a"]],
    ["removing from a list", ["a", "b", "c"], ["b", "c"], ["a", "c"], ["c"]],
    ["unpinning a chat's only message and pinning another", { "dm:1": [1] }, {}, { "dm:1": [2, 1] }, { "dm:1": [2] }],
    ["and the other way round", { "dm:1": [1] }, { "dm:1": [2, 1] }, {}, { "dm:1": [2] }],
    ["writing in two chats", { a: "old" }, { a: "old", b: "mine" }, { a: "new" }, { a: "new", b: "mine" }],
    ["writing in one chat", { a: "old" }, { a: "mine" }, { a: "theirs" }, { a: "mine" }],
    ["filling one folder", [folder("f")], [folder("f", "dm:1")], [folder("f", "dm:2")], [folder("f", "dm:1", "dm:2")]],
  ])("both have their way when %s", (_, base, mine, theirs, merged) => {
    expect(mergeEdits(base, mine, theirs)).toEqual(merged);
  });

  test("a tab that has not seen another's change keeps it when it saves, and then shows it", () => {
    const [first, second] = [sharePins(), sharePins()];
    for (const tab of [first, second]) tab.load("u");
    first.save("u", ["theirs"]);
    // `second` last saw an empty list, so `theirs` counts as another tab's addition and is joined.
    // Saving without this step would overwrite it.
    const shown = second.adopt("u", ["mine"]);
    second.save("u", shown);
    expect([shown, loadPinsForUser("u")]).toEqual([
      ["mine", "theirs"],
      ["mine", "theirs"],
    ]);
    expect(first.adopt("u", ["theirs"])).toEqual(["mine", "theirs"]);
  });
});
