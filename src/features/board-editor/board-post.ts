import type { ShowToast } from "../../core/appearance/toast-feature";
import { createDebouncer } from "../../core/async/debounce";
import { ellipsize } from "../../core/format/ellipsize";
import type { ChatTarget } from "../../core/model/chat-target";
import type { BoardScheduledPost, SendChat } from "../../core/model/composer";
import { getPostingRefusal } from "../../core/model/state/account/posting-rights";
import type { Store } from "../../core/store";
import { MINUTE_MS } from "../../core/units";
import { isBoardPostExpired } from "../../persistence/stores/board-schedule";
import type { SharedSchedule } from "./shared-schedule";

/** Posts due this soon go out with the one that woke the timer. */
const DUE_WINDOW_MS = 1200;
/** Enough of a post to know it by. */
const SHOWN_TEXT_LENGTH = 80;

interface BoardPostOptions {
  store: Store;
  schedule: SharedSchedule;
  sendChat: SendChat;
  showToast: ShowToast;
}

/** Publishes scheduled posts when they fall due. */
export function createBoardPostFeature({ store, schedule, sendChat, showToast }: BoardPostOptions) {
  const timer = createDebouncer(() => {
    if (armedFor !== null && armedFor > Date.now()) waitUntil(armedFor);
    else schedule.update(publishDuePosts);
  });
  let armedFor: number | null = null;
  /** Until this sign-in's list of boards has come, every board would look deleted and its posts be dropped. */
  let boardsListed = false;

  function publishBoardPost(boardId: string, text: string): boolean {
    const state = store.get();
    const board: ChatTarget = { kind: "board", id: boardId };
    const refusal = state.boards.some(({ id }) => id === boardId)
      ? getPostingRefusal(state, board) && "Запланированный пост: писать может только владелец"
      : `Запланированный пост: доска не найдена (${boardId})`;
    if (!refusal)
      return sendChat({ target: board, text, replyDraft: null, forwardDraft: null, preserveComposer: true });
    showToast(refusal, { kind: "warn" });
    return false;
  }

  function publishDuePosts(posts: BoardScheduledPost[], replace: (posts: BoardScheduledPost[]) => void): void {
    armedFor = null;
    if (!boardsListed) return;
    const due = posts.filter((post) => post.scheduleAt <= Date.now() + DUE_WINDOW_MS);
    replace(posts.filter((post) => !due.includes(post)));

    const published = due.filter(
      (post) => !isBoardPostExpired(post) && publishBoardPost(post.boardId, post.text),
    ).length;
    if (published > 0) {
      const text =
        published > 1 ? `Опубликовано запланированных постов: ${published}` : "Опубликован запланированный пост";
      showToast(text, { kind: "success" });
    }
    // Last, because one notice takes the place of another, and the published posts can be seen on their boards.
    const expired = due.filter(isBoardPostExpired).map(({ text }) => ellipsize(text, SHOWN_TEXT_LENGTH));
    if (expired.length > 0)
      showToast(`Не опубликовано, срок прошёл больше недели назад: ${expired.join("; ")}`, { kind: "warn" });
  }

  function clearBoardScheduleTimer(): void {
    armedFor = null;
    timer.cancel();
  }

  /**
   * Timers stand still while a laptop sleeps, so the clock is read again each minute. The stored posts are not: by a clock
   * that is days behind, they would lie too far ahead to be kept.
   */
  function waitUntil(time: number): void {
    armedFor = time;
    timer.schedule(Math.min(time - Date.now(), MINUTE_MS));
  }

  /** Keeps one timer on the earliest post, for as long as it could be published. */
  function armBoardScheduleTimer(): void {
    const { authed, boardScheduledPosts } = store.get();
    if (!authed) boardsListed = false;
    const earliest = boardsListed ? (boardScheduledPosts[0]?.scheduleAt ?? null) : null;
    if (earliest === armedFor) return;
    clearBoardScheduleTimer();
    if (earliest !== null) waitUntil(earliest);
  }

  function onBoardsListed(): void {
    boardsListed = true;
    armBoardScheduleTimer();
  }

  // Loading, adding, cancelling, a lost connection and logout all show in the state.
  store.subscribe(armBoardScheduleTimer);

  return { publishBoardPost, onBoardsListed };
}
