/*
 * Turns the composer's text and the time field into a scheduled post, and cancels waiting ones.
 * Adding runs only on a board where the user may write; a draft is then checked, and either
 * refused in the status line or put into the list shared by the tabs. The field and the composer
 * are emptied only after a draft has passed, so a refusal loses nothing.
 */
import type { ShowToast } from "../../core/appearance/toast-feature";
import type { ButtonActions } from "../../core/dom/action-clicks";
import { CHOOSE_TIME, parseDatetimeLocal, TIME_HAS_PASSED } from "../../core/format/time/datetime-local";
import type { BoardScheduledPost } from "../../core/model/composer";
import { appMsgMaxLen } from "../../core/model/message";
import type { Store } from "../../core/store";
import { MAX_SCHEDULED_POSTS, maxBoardScheduleDelayMs } from "../../persistence/stores/board-schedule";
import type { ComposerInputStateFeature } from "../composer/composer-input";
import { onOwnBoard } from "./own-board";
import type { SharedSchedule } from "./shared-schedule";

interface ScheduleInputOptions {
  store: Store;
  boardScheduleInput: HTMLInputElement;
  schedule: SharedSchedule;
  composerInputStateFeature: Pick<ComposerInputStateFeature, "getComposerText" | "applyComposerInput">;
  scheduleFocusComposer: () => void;
  showToast: ShowToast;
}

function newPostId(nowMs: number): string {
  const [random = 0] = crypto.getRandomValues(new Uint32Array(1));
  // The random part keeps apart two posts made in the same millisecond. It is padded to eight hex
  // digits, so 255 becomes 000000ff.
  return `sched-${nowMs}-${random.toString(16).padStart(8, "0")}`;
}

/** The post to schedule, or the status line that refuses it. */
function draftPost(boardId: string, text: string, time: string, waiting: number): BoardScheduledPost | string {
  const { length } = text.trim();
  const scheduleAt = parseDatetimeLocal(time);
  const createdAt = Date.now();
  if (length > appMsgMaxLen) return `Слишком длинный пост (${length}/${appMsgMaxLen})`;
  // An empty field asks for a time, while a filled one that cannot be parsed is called incorrect.
  if (scheduleAt === null) return time ? "Некорректная дата" : CHOOSE_TIME;
  if (scheduleAt < createdAt) return TIME_HAS_PASSED;
  if (scheduleAt > createdAt + maxBoardScheduleDelayMs()) return "Максимум — 7 дней вперёд";
  if (waiting >= MAX_SCHEDULED_POSTS) return `Лимит запланированных постов: ${MAX_SCHEDULED_POSTS}`;
  // Leading blanks do not count here, but they do in the store, which would cut the end of the post for them.
  return { id: newPostId(createdAt), boardId, text: text.slice(-appMsgMaxLen), scheduleAt, createdAt };
}

/** The buttons that add posts to a board's schedule and take them off. */
export function createBoardScheduleInputFeature(options: ScheduleInputOptions): ButtonActions {
  const { store, boardScheduleInput, schedule, composerInputStateFeature, scheduleFocusComposer, showToast } = options;
  // The render root derives the scheduler's buttons from the field, which is not part of the state.
  const redraw = () => store.notify();
  for (const type of ["input", "change"]) boardScheduleInput.addEventListener(type, redraw);

  function clearTime(): void {
    // Setting the value from code fires neither input nor change, so the redraw has to be asked
    // for.
    boardScheduleInput.value = "";
    redraw();
  }

  function schedulePost(boardId: string): void {
    const text = composerInputStateFeature.getComposerText().trimEnd();
    if (!text) return;
    const post = draftPost(boardId, text, boardScheduleInput.value, schedule.read().length);
    if (typeof post === "string") {
      store.set({ status: post });
      return;
    }
    // Adds to the list handed over under the lock rather than to the one read for the limit, so a
    // post that another tab has just added is kept. The order by time matters: the publishing
    // timer looks only at the first entry.
    schedule.update((posts, replace) => replace([...posts, post].sort((a, b) => a.scheduleAt - b.scheduleAt)));
    clearTime();
    composerInputStateFeature.applyComposerInput("");
    scheduleFocusComposer();
    showToast("Пост запланирован", { kind: "success" });
  }

  function cancelPost(id: string | undefined): void {
    schedule.update((posts, replace) => {
      // An id that is no longer in the list, perhaps because the post has just gone out, removes
      // nothing, and then no cancellation is announced.
      const kept = posts.filter((post) => post.id !== id);
      replace(kept);
      if (kept.length < posts.length) showToast("Запланированная публикация отменена", { kind: "info" });
    });
  }

  return {
    "board-schedule-add": () => onOwnBoard(store, schedulePost),
    "board-schedule-clear": clearTime,
    "board-schedule-cancel": (button) => cancelPost(button.dataset.schedId),
  };
}
