/*
 * Exercises the text tools of the board editor, the form that schedules a post and the publishing
 * of due posts, on a fake clock. Buttons are pressed by calling a handler from a feature's action
 * table, with no rendered page. The schedule tests fill the storage, open one or more tabs on it,
 * list the boards and move the clock. They then check the sent texts, the toasts, the status line
 * or what is left in storage.
 */
import { beforeEach, describe, expect, test, vi } from "vitest";
import type { ButtonActions } from "../../core/dom/action-clicks";
import { buildElement } from "../../core/dom/build-element";
import { formatDatetimeLocal } from "../../core/format/time/datetime-local";
import type { BoardScheduledPost } from "../../core/model/composer";
import type { BoardRecord } from "../../core/model/directory";
import { DAY_MS, HOUR_MS, MINUTE_MS } from "../../core/units";
import { loadBoardScheduleForUser, saveBoardScheduleForUser } from "../../persistence/stores/board-schedule";
import { signedInStore } from "../../testing/app-store";
import { SELF_ID } from "../../testing/messages";
import { createBoardPostFeature } from "./board-post";
import { createBoardToolsFeature } from "./board-tools";
import { createBoardScheduleInputFeature } from "./schedule-input";
import { createSharedSchedule } from "./shared-schedule";

beforeEach(() => {
  vi.useFakeTimers({ now: new Date(2026, 4, 13, 9, 30, 10) });
  // The lock is always free, so every update of the schedule runs at once.
  vi.stubGlobal("navigator", {
    locks: { request: async (_: string, __: object, hold: (lock: object) => unknown) => hold({}) },
  });
});

function press(actions: ButtonActions, action: string, id?: string): void {
  // An action the feature doesn't have is skipped silently, so a misspelt name shows only in a
  // later expectation.
  actions[action]?.(buildElement("button", { "data-sched-id": id }), new MouseEvent("click"));
}

// Square brackets mark the selection before the press, and the bar marks where it must start
// afterwards.
test.each([
  ["heading", "a\nb[]c", "a\n# b|c"],
  ["list", "[a\n\nb]\nc", "• a\n•\n• b|\nc"],
  ["quote", "[]\na", "> |\na"],
  ["divider", "a[b]", "a\n—\n|"],
  ["kind-added", "a\n[]", "a\n\n##+ |\n- "],
  ["kind-fixed", "[]", "##! |\n- "],
])("the %s tool turns %j into %j", (tool, before, after) => {
  const input = document.createElement("textarea");
  input.value = before.replace(/[[\]]/g, "");
  // Removing the opening bracket shifts the closing one by a place, hence the minus one: in
  // "a\nb[]c" they stand at 3 and 4, which gives a caret at 3.
  input.setSelectionRange(before.indexOf("["), before.indexOf("]") - 1);
  press(createBoardToolsFeature({ input }), `board-tool-${tool}`);
  expect([input.value, input.selectionStart]).toEqual([after.replace("|", ""), after.indexOf("|")]);
});

describe("scheduled posts", () => {
  // A negative `inMs` makes the post overdue. The text equals the id, so published texts tell
  // which posts went out.
  function post(id: string, inMs: number, boardId = "b-1"): BoardScheduledPost {
    return { id, boardId, text: id, scheduleAt: Date.now() + inMs, createdAt: Date.now() };
  }

  /** A signed-in tab that has loaded the stored schedule but not yet heard of the boards. */
  function openTab() {
    const store = signedInStore({
      selected: { kind: "board", id: "b-1" },
      boardScheduledPosts: loadBoardScheduleForUser(SELF_ID),
    });
    const [published, toasts]: [string[], string[]] = [[], []];
    const shared = { store, schedule: createSharedSchedule(store), showToast: (text: string) => toasts.push(text) };
    const { onBoardsListed } = createBoardPostFeature({
      ...shared,
      // `push` returns the new length, which is above zero, so each sending is reported as
      // successful.
      sendChat: ({ text = "" } = {}) => published.push(text) > 0,
    });

    function listBoards(): void {
      // Only "b-1" is listed, so a post for any other board has nowhere to go.
      store.set({ boards: [{ id: "b-1", owner_id: SELF_ID } as BoardRecord] });
      onBoardsListed();
    }

    function editor(text = "", inMs = 0) {
      return createBoardScheduleInputFeature({
        ...shared,
        boardScheduleInput: buildElement("input", { value: formatDatetimeLocal(Date.now() + inMs) }),
        composerInputStateFeature: { getComposerText: () => text, applyComposerInput: vi.fn() },
        scheduleFocusComposer: vi.fn(),
      });
    }

    return { store, published, toasts, listBoards, editor };
  }

  // Each row holds the text, the time from now, the number of posts already waiting and the
  // expected status.
  test.each([
    ["x".repeat(4001), DAY_MS, 0, "Слишком длинный пост (4001/4000)"],
    ["x", 0, 0, "Время уже прошло — выберите будущее"],
    ["x", 7 * DAY_MS + 60_000, 0, "Максимум — 7 дней вперёд"],
    ["x", DAY_MS, 40, "Лимит запланированных постов: 40"],
  ])("refusal %# leaves the schedule as it was", (text, inMs, waiting, status) => {
    saveBoardScheduleForUser(
      SELF_ID,
      Array.from({ length: waiting }, (_, index) => post(`p${index}`, DAY_MS)),
    );
    const { store, editor } = openTab();
    press(editor(text, inMs), "board-schedule-add");
    expect([store.get().status, loadBoardScheduleForUser(SELF_ID).length]).toEqual([status, waiting]);
  });

  test("a post of full length gives up leading blanks, not its end", () => {
    // The body has 3999 characters and three blanks make it 4002, so two blanks must go to fit the
    // limit of 4000.
    const body = `${"x".repeat(3998)}!`;
    press(openTab().editor(`   ${body}`, DAY_MS), "board-schedule-add");
    expect(loadBoardScheduleForUser(SELF_ID)).toMatchObject([{ text: ` ${body}` }]);
  });

  test("overdue posts wait for the list of boards; then only the one whose board is gone is dropped", () => {
    saveBoardScheduleForUser(SELF_ID, [post("a", -5), post("lost", -1, "b-2"), post("b", 2000), post("c", 9000)]);
    const { published, toasts, listBoards } = openTab();
    vi.advanceTimersByTime(1000);
    // Until the boards are listed, a missing board proves nothing, so "lost" must not be reported
    // yet.
    expect(toasts).toEqual([]);
    listBoards();
    // Advancing by zero runs the timers that are due now without moving the clock.
    vi.advanceTimersByTime(0);
    // One second has passed, so "b" is still a second ahead and goes out along with "a", while
    // "c", eight seconds ahead, stays stored.
    expect(published).toEqual(["a", "b"]);
    expect(toasts).toEqual(["Запланированный пост: доска не найдена (b-2)", "Опубликовано запланированных постов: 2"]);
    expect(loadBoardScheduleForUser(SELF_ID)).toMatchObject([{ id: "c" }]);
  });

  test("a post is published up to a week late, whenever it was written, and never dropped without a word", () => {
    // Both were written two weeks ago, so a limit counted from the writing would wrongly stop
    // "late" too.
    const written = { createdAt: Date.now() - 14 * DAY_MS };
    saveBoardScheduleForUser(SELF_ID, [
      { ...post("late", -7 * DAY_MS), ...written },
      { ...post("stale", -8 * DAY_MS), ...written },
    ]);
    const { published, toasts, listBoards } = openTab();
    listBoards();
    vi.advanceTimersByTime(0);
    // Exactly seven days late still counts as in time.
    expect(published).toEqual(["late"]);
    expect(toasts.at(-1)).toBe("Не опубликовано, срок прошёл больше недели назад: stale");
  });

  test("a post that falls due during a drop goes out after the next sign-in", () => {
    const { store, published, listBoards, editor } = openTab();
    listBoards();
    press(editor("news", 60_000), "board-schedule-add");
    store.set({ authed: false });
    vi.advanceTimersByTime(60_000);
    store.set({ authed: true });
    vi.advanceTimersByTime(1000);
    // Being signed in again is not enough: the overdue post waits until the boards are listed
    // anew.
    expect(published).toEqual([]);
    listBoards();
    vi.advanceTimersByTime(0);
    expect(published).toEqual(["news"]);
  });

  test("a post that fell due while the laptop slept, and its timers with it, goes out in the minute after", () => {
    saveBoardScheduleForUser(SELF_ID, [post("news", HOUR_MS), post("later", DAY_MS)]);
    const { published, listBoards } = openTab();
    listBoards();
    vi.advanceTimersByTime(1000);
    // This moves the clock but fires no timers, as sleep does. "news" is now about an hour
    // overdue, and "later" still some 22 hours ahead.
    vi.setSystemTime(Date.now() + 2 * HOUR_MS);
    vi.advanceTimersByTime(MINUTE_MS);
    expect(published).toEqual(["news"]);
  });

  test("two tabs publish a post once, and never one that either of them cancelled", () => {
    saveBoardScheduleForUser(SELF_ID, [post("kept", 5000), post("cancelled", 9000)]);
    // Both tabs load the schedule before the cancellation, so the first one starts out with the
    // post that the second cancels.
    const [first, second] = [openTab(), openTab()];
    first.listBoards();
    second.listBoards();
    press(second.editor(), "board-schedule-cancel", "cancelled");
    vi.advanceTimersByTime(10_000);
    // Either tab may publish "kept", so the two lists are checked as one.
    expect([...first.published, ...second.published]).toEqual(["kept"]);
  });
});
