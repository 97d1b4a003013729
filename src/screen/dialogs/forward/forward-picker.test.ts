/*
 * Runs the picker together with the real search feature, on fake timers and with a spy in place of
 * the sending. Typed text travels through the feature to the spy, and the tests play the server by
 * handing results back. Filtering, choice and keys are judged by what the dialog shows and by the
 * actions it calls.
 */
import { afterEach, expect, test, vi } from "vitest";
import type { AppState } from "../../../core/model/app-state";
import { createMembersChipsFeature } from "../../../features/member-chips/members-chips";
import { dispatchForwardSearch } from "../../../features/member-chips/search-events";
import { find, openDialog, press, shownTexts, typeInto } from "../../../testing/dialog-screen";
import { incoming } from "../../../testing/messages";

const friend = (id: string, display_name: string) => ({
  id,
  display_name,
  online: false,
  unread: 0,
  last_seen_at: null,
});
/**
 * «Архивный» has a message at 50 and «Яна» a top-peer time of 20, so the recents run in that
 * order. «Закреплённый» is pinned and leads the other chats, although it is archived too.
 */
const CONTACTS: Partial<AppState> = {
  friends: [
    friend("1", "Яна"),
    friend("2", "Борис"),
    friend("3", "Архивный"),
    friend("4", "Закреплённый"),
    friend("5", "Вера"),
  ],
  conversations: { "dm:3": [{ ...incoming(1), ts: 50 }] },
  topPeers: [{ id: "1", last_ts: 20, msg_count: 1 }],
  pinned: ["dm:4"],
  archived: ["dm:3", "dm:4"],
};

async function openPicker(overrides = CONTACTS) {
  const dialog = await openDialog(
    { kind: "forward_select", forwardDraft: { key: "dm:1", id: 1, preview: "Привет" } },
    overrides,
  );
  // The clock is faked only after the dialog has opened, and before the search feature can set a
  // timer.
  vi.useFakeTimers();
  const sendSearch = vi.fn();
  const chips = createMembersChipsFeature({ store: dialog.store, chatHost: dialog.host, sendSearch });
  chips.installEventListeners();

  // The default wait is long enough for a query to be sent; the 50 ms used below for a slip are
  // not.
  function search(text: string, waitMs = 180): void {
    typeInto("#forward-search", text);
    vi.advanceTimersByTime(waitMs);
  }

  const answer = (query: string, results: object[]) =>
    chips.handleSearchResultMessage({ type: "search_result", query, results });
  return { ...dialog, sendSearch, search, answer };
}

const shownList = () => shownTexts(".forward-section-title, .forward-row-title, .forward-empty");

afterEach(() => {
  vi.useRealTimers();
});

test("recent chats stand on top until a query sorts everything into one list", async () => {
  const { search } = await openPicker();
  expect(shownList()).toEqual(["Недавние", "Архивный", "Яна", "Чаты", "Закреплённый", "Борис", "Вера"]);
  search("Н");
  expect(shownList()).toEqual(["Чаты", "Закреплённый", "Яна", "Архивный"]);
  search("никто");
  expect(shownList()).toEqual(["Ничего не найдено"]);
});

test("without chats it says so", async () => {
  await openPicker({});
  expect(shownList()).toEqual(["Чаты", "Нет чатов"]);
});

test("chats are chosen and sent from the keyboard, and the choice outlives a render", async () => {
  const { store, actions } = await openPicker();
  // Space ticks «Архивный», and Enter, two rows further down, ticks «Закреплённый».
  for (const key of ["ArrowDown", "ArrowUp", " ", "ArrowDown", "ArrowDown", "Enter"]) press(key);
  // The rows were made from the opening state, so emptying the contacts takes none away.
  store.set({ friends: [] });
  // The chips follow the order of the chat list, not the order of choosing, so the pinned chat
  // comes first.
  expect(shownTexts(".forward-chip-label, .btn-primary")).toEqual(["Закреплённый", "Архивный", "Отправить (2)"]);
  typeInto("#forward-comment", "Смотрите");
  find("#forward-show-sender").click();
  press("Enter", { ctrlKey: true });
  const targets = [
    { kind: "dm", id: "4" },
    { kind: "dm", id: "3" },
  ];
  const choices = { comment: "Смотрите", showSender: false, showCaption: true };
  expect(actions.onForwardSend).toHaveBeenCalledExactlyOnceWith(targets, choices);
});

test("the directory adds only new people, who stay chosen when the search moves on", async () => {
  const { actions, search, answer } = await openPicker();
  // Nothing is chosen yet, so the shortcut finds no targets and sends nothing.
  press("Enter", { ctrlKey: true });
  expect(actions.onForwardSend).not.toHaveBeenCalled();

  search("@egor");
  expect(shownList()).toEqual(["В сети", "Поиск в сети…"]);
  // An answer to a query that was not asked is refused.
  expect(answer("@other", [{ id: "8" }])).toBe(false);
  // Contact 2 already has a row, and the group and the board are not people, so 9 alone is added.
  answer("@egor", [{ id: "2", friend: true }, { id: "GRP-9" }, { id: "7", board: true }, { id: "9" }]);
  expect(shownTexts(".forward-row-sub")).toEqual(["не в контактах · 9"]);

  find(".forward-row-remote input").click();
  search("");
  expect(shownTexts(".forward-row-remote, #forward-count")).toEqual(["Выбрано: 1"]);
  // Pressing a chip takes its choice back, which leaves nobody to send to.
  find(".forward-chip").click();
  expect(find(".btn-primary").disabled).toBe(true);
});

test("a query is asked again after a slip, not after a blank, and a late answer replaces the time-out", async () => {
  const { sendSearch, search, answer } = await openPicker();
  search("@egor");
  search("@egorx", 50);
  search("@egor");
  // The blank changes nothing in the query, so it is not sent a third time, and the long wait runs
  // into the time-out.
  search("@egor ", 2500);
  expect(sendSearch.mock.calls).toEqual([["@egor"], ["@egor"]]);
  expect(shownList()).toEqual(["В сети", "Нет ответа от сервера"]);
  answer("@egor", []);
  expect(shownList()).toEqual(["В сети", "Ничего не найдено"]);
});

test("a closed picker no longer follows the directory search", async () => {
  const { store, search } = await openPicker();
  search("@egor");
  const closedPicker = find(".modal-forward");
  store.set({ modal: null });
  // Dispatched past the search feature, so the result shows whether the closed picker itself still
  // listens.
  dispatchForwardSearch("tolvira:forward-search-result", { query: "@egor", results: [{ id: "9" }] });
  expect(closedPicker.querySelector(".forward-row-remote")).toBeNull();
});
