import { sleep } from "../../core/async/sleep";
import type { BoardScheduledPost } from "../../core/model/composer";
import type { Store } from "../../core/store";
import {
  boardScheduleKeyFor,
  loadBoardScheduleForUser,
  saveBoardScheduleForUser,
} from "../../persistence/stores/board-schedule";
import { holdTabLock } from "../../realtime/tab-lock";

/** A write to local storage reaches the other tabs a moment later, so the lock is kept until it has. */
const WRITE_SETTLE_MS = 250;

/**
 * The scheduled posts that all of a user's tabs have in common. The stored list is the truth and the
 * state only shows it: a post that another tab has published or cancelled must not go out from here.
 */
export function createSharedSchedule(store: Store) {
  /** While the device refuses to store the list, this tab's copy is all there is. */
  let stored = true;

  function read(): BoardScheduledPost[] {
    const { selfId, boardScheduledPosts } = store.get();
    return selfId && stored ? loadBoardScheduleForUser(selfId) : boardScheduledPosts;
  }

  /** Runs `task` with no other tab in between; it gets the current list and the way to replace it. */
  function update(task: (posts: BoardScheduledPost[], replace: (posts: BoardScheduledPost[]) => void) => void): void {
    const { selfId } = store.get();
    if (!selfId) return;
    const replace = (posts: BoardScheduledPost[]) => {
      stored = saveBoardScheduleForUser(selfId, posts);
      store.set({ boardScheduledPosts: posts });
    };
    const run = () => store.get().selfId === selfId && task(read(), replace);
    void holdTabLock(boardScheduleKeyFor(selfId), () => {
      run();
      return sleep(WRITE_SETTLE_MS);
    });
  }

  function followOtherTabs(): void {
    window.addEventListener("storage", ({ key }) => {
      const { selfId } = store.get();
      if (selfId && key === boardScheduleKeyFor(selfId)) store.set({ boardScheduledPosts: read() });
    });
  }

  return { read, update, followOtherTabs };
}

export type SharedSchedule = ReturnType<typeof createSharedSchedule>;
