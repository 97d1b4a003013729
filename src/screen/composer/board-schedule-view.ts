/*
 * Draws the part of the board editor that schedules posts: the time field, its two buttons and the
 * list of waiting posts. Each draw moves the field's bounds to the present, judges the chosen time
 * against them and sets the buttons by the result. The list is rebuilt when the posts or the board
 * change. Whether the field is disabled also depends on the on-screen keyboard, so an observer on
 * the root element's class updates that between draws, using the open state that the last draw
 * left behind.
 */
import { buildElement } from "../../core/dom/build-element";
import { setAttribute, setDisabled } from "../../core/dom/reconcile";
import { ellipsize } from "../../core/format/ellipsize";
import { formatDatetimeLocal, parseDatetimeLocal } from "../../core/format/time/datetime-local";
import type { AppLayout } from "../../core/layout/app-layout";
import type { AppState } from "../../core/model/app-state";
import type { BoardScheduledPost } from "../../core/model/composer";
import { createChangeDetector } from "../../core/same-inputs";
import { maxBoardScheduleDelayMs } from "../../persistence/stores/board-schedule";
import type { ComposerModel } from "./composer-model";

const POSTS_SHOWN = 12;
const TITLE_MAX = 72;
const POST_TIME = { day: "2-digit", month: "short", hour: "2-digit", minute: "2-digit" } as const;

function postTitle(text: string): string {
  // Trimming first keeps leading blank lines from giving an empty title: "\n\nПривет\nвсем"
  // becomes "Привет". The dash stands for a text of nothing but whitespace.
  const line = text.trim().split("\n")[0] || "—";
  return ellipsize(line, TITLE_MAX);
}

function renderPost({ id, scheduleAt, text }: BoardScheduledPost): HTMLElement {
  const cancel = {
    type: "button",
    "data-action": "board-schedule-cancel",
    "data-sched-id": id,
    "aria-label": "Отменить",
  };
  return buildElement("div", { class: "board-sched-item" }, [
    buildElement("div", { class: "board-sched-meta" }, [
      buildElement("div", { class: "board-sched-time" }, [new Date(scheduleAt).toLocaleString("ru-RU", POST_TIME)]),
      buildElement("div", { class: "board-sched-text ellipsis" }, [postTitle(text)]),
    ]),
    buildElement("button", { class: "btn btn-icon board-sched-cancel", ...cancel }, ["×"]),
  ]);
}

function renderPosts(allPosts: readonly BoardScheduledPost[], boardId: string | null): HTMLElement[] {
  // `filter` makes a new array, so sorting it does not reorder the one in the state.
  const posts = allPosts.filter((post) => post.boardId === boardId).sort((a, b) => a.scheduleAt - b.scheduleAt);
  if (posts.length === 0) {
    return [
      buildElement("div", { class: "board-editor-preview-empty" }, [boardId && "Нет запланированных публикаций."]),
    ];
  }
  const rows = posts.slice(0, POSTS_SHOWN).map(renderPost);
  // With 20 posts, 12 rows are drawn and `rest` is 8; with 12 or fewer it is 0 and the closing
  // line is left out.
  const rest = posts.length - rows.length;
  return rest > 0 ? [...rows, buildElement("div", { class: "board-sched-more" }, [`И ещё ${rest}…`])] : rows;
}

/** The board editor's time field with its two buttons, and the posts that wait for their time. */
export function createBoardScheduleView(layout: AppLayout) {
  const field = layout.boardScheduleInput;
  const root = document.documentElement;
  const postsChanged = createChangeDetector();
  let isEditorOpen = false;

  /** With the on-screen keyboard up for another field, iOS would offer to tab into this one. */
  function syncDisabled(): void {
    // The field stays enabled while it has the focus itself, as disabling it would interrupt the
    // user's own input.
    const isKeyboardElsewhere = root.classList.contains("kbd-open") && document.activeElement !== field;
    setDisabled(field, !isEditorOpen || isKeyboardElsewhere);
  }

  // The keyboard opens and closes without a redraw.
  new MutationObserver(syncDisabled).observe(root, { attributeFilter: ["class"] });

  /** Moves the field's bounds along with the clock and answers whether its value lies inside them. */
  function syncBounds(): boolean {
    // One reading of the clock serves both bounds and the check. An empty field parses to null and
    // counts as outside.
    const now = Date.now();
    const latest = now + maxBoardScheduleDelayMs();
    setAttribute(field, "min", formatDatetimeLocal(now));
    setAttribute(field, "max", formatDatetimeLocal(latest));
    const chosen = parseDatetimeLocal(field.value);
    return chosen !== null && chosen >= now && chosen <= latest;
  }

  return function renderBoardSchedule(state: AppState, { boardEditorOpen: open, sendable, target }: ComposerModel) {
    // The first such field costs the browser some 10 ms, which the start of the page must not wait for.
    if (open) setAttribute(field, "type", "datetime-local");
    const valid = open && syncBounds();
    // An empty field is not valid, but it is not marked as an error either: both buttons are
    // merely disabled.
    const filled = open && field.value !== "";
    // Must be set before `syncDisabled`, which reads it here and again when the observer fires.
    isEditorOpen = open;
    syncDisabled();
    field.classList.toggle("is-invalid", filled && !valid);
    setAttribute(field, "aria-invalid", filled && !valid ? "true" : null);
    setDisabled(layout.boardScheduleBtn, !(valid && sendable));
    setDisabled(layout.boardScheduleClearBtn, !filled);

    // A closed editor counts as having no board, so closing it also takes the posts out of the
    // page.
    const boardId = open && target ? target.id : null;
    if (postsChanged(state.boardScheduledPosts, boardId)) {
      layout.boardScheduleList.replaceChildren(...renderPosts(state.boardScheduledPosts, boardId));
    }
  };
}
