/*
 * Holds the sidebar list at a remembered scroll position while a menu opens. The press stores a
 * snapshot, and later steps read it back while it is fresh. A position is then restored once, in a
 * short burst, or on each frame by a loop. That loop runs until it is disarmed, or until a time
 * limit finds no menu open.
 */
import { createDebouncer } from "../../../core/async/debounce";
import { createScrollRestoreLoop, type ScrollPosition } from "./scroll-restore-loop";

const SNAPSHOT_MAX_AGE_MS = 1200;
const LATE_RESTORE_MS = 80;
const HOLD_WITHOUT_MENU_MS = 900;

interface SidebarScrollOptions {
  sidebarBody: HTMLElement;
  isContextMenuOpen: () => boolean;
}

/** Browsers scroll a list to whatever is pressed or focused in it; this keeps the list still while a row's menu opens. */
export function createSidebarContextMenuScrollFeature({ sidebarBody, isContextMenuOpen }: SidebarScrollOptions) {
  let snapshot: { position: ScrollPosition; takenAt: number } | null = null;
  const loop = createScrollRestoreLoop(restoreSidebarCtxScroll);
  const holdLimit = createDebouncer(() => {
    // Checked once per arming. If the menu is open at that moment the loop goes on, and ending it
    // is left to `disarmSidebarCtxScrollHold`.
    if (!isContextMenuOpen()) loop.stop();
  }, HOLD_WITHOUT_MENU_MS);

  function currentPosition(): ScrollPosition {
    return { top: sidebarBody.scrollTop, left: sidebarBody.scrollLeft };
  }

  function rememberSidebarCtxScroll(): ScrollPosition {
    snapshot = { position: currentPosition(), takenAt: Date.now() };
    return snapshot.position;
  }

  function readSidebarCtxScrollSnapshot(): ScrollPosition {
    // A snapshot 1199 ms old is still used; at 1200 ms the current position replaces it, so an old
    // press can't pull the list back.
    return snapshot && Date.now() - snapshot.takenAt < SNAPSHOT_MAX_AGE_MS ? snapshot.position : currentPosition();
  }

  function restoreSidebarCtxScroll({ top, left }: ScrollPosition): void {
    // Runs on every frame during a hold, so equal values are not written again.
    if (sidebarBody.scrollTop !== top) sidebarBody.scrollTop = top;
    if (sidebarBody.scrollLeft !== left) sidebarBody.scrollLeft = left;
  }

  /** Browsers differ in when they scroll: at once, with the next frame, or a little later. */
  function stabilizeSidebarScrollOnContextClick(position: ScrollPosition): void {
    const restore = () => restoreSidebarCtxScroll(position);
    restore();
    requestAnimationFrame(restore);
    setTimeout(restore, 0);
    setTimeout(restore, LATE_RESTORE_MS);
  }

  function armSidebarCtxScrollHold(position: ScrollPosition): void {
    // Arming again during a hold replaces the held position; no second loop is started.
    loop.start(position);
    holdLimit.schedule();
  }

  function disarmSidebarCtxScrollHold(): void {
    holdLimit.cancel();
    loop.stop();
  }

  return {
    rememberSidebarCtxScroll,
    readSidebarCtxScrollSnapshot,
    restoreSidebarCtxScroll,
    stabilizeSidebarScrollOnContextClick,
    armSidebarCtxScrollHold,
    disarmSidebarCtxScrollHold,
  };
}

export type SidebarContextMenuScrollFeature = ReturnType<typeof createSidebarContextMenuScrollFeature>;
