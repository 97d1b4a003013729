/*
 * Turns right clicks, the menu keys and long presses on sidebar rows into calls of
 * `openContextMenu` with the row's target and a point on the screen. A right click passes through
 * several events: the press records the scroll position and starts holding it, and release and
 * contextmenu put that same position back. Right click and long press also arm the click filter,
 * so a click that ends the gesture does not open a chat. No menu is opened while the store already
 * holds a modal.
 */
import { closestToTarget } from "../../../core/dom/event-target";
import { isContextClick, isTouchContextMenu } from "../../../core/dom/gestures/context-click";
import { createDeadline } from "../../../core/dom/gestures/deadline";
import { createLongPress } from "../../../core/dom/gestures/long-press";
import { suppressRowClickFor } from "../../../core/dom/gestures/row-click";
import { createListenerSet } from "../../../core/dom/listener-set";
import { stopEvent } from "../../../core/dom/stop-event";
import type { OpenContextMenu } from "../../../core/model/dialogs/context-menu";
import { clamp } from "../../../core/numbers";
import type { Store } from "../../../core/store";
import type { SidebarClickSuppressionFeature } from "./click-filter";
import type { ScrollPosition } from "./scroll-restore-loop";
import { findSidebarRow } from "./sidebar-row";
import type { SidebarContextMenuScrollFeature } from "./sidebar-scroll";

const MOUSE_FALLBACK_MS = 250;
const SIDEBAR_SUPPRESSION_MS = 650;
/**
 * Longer than the sidebar-wide window on purpose of scope: from 650 ms to 1800 ms after the
 * contextmenu event, only the row that was clicked is still covered.
 */
const RIGHT_CLICK_SUPPRESSION_MS = 1800;
const LONG_PRESS_SUPPRESSION_MS = 400;
const MENU_FOCUS_WAIT_MS = 900;
const KEYBOARD_MENU_INSET_PX = { minLeft: 8, maxLeft: 24, bottom: 2 };

interface RowGestureOptions {
  store: Store;
  sidebar: HTMLElement;
  coarsePointerMq: Pick<MediaQueryList, "matches">;
  scroll: SidebarContextMenuScrollFeature;
  clicks: SidebarClickSuppressionFeature;
  openContextMenu: OpenContextMenu;
}

/**
 * Calls back at most once, when focus enters the menu. If that does not happen within the wait,
 * the timer removes the listener, so it can't react to a later menu. When the timer fires after a
 * callback, it finds nothing left to remove.
 */
function whenMenuTakesFocus(callback: () => void): void {
  const stop = () => document.removeEventListener("focusin", onFocus, true);
  function onFocus(event: FocusEvent): void {
    if (!closestToTarget(event, ".ctx-menu")) return;
    stop();
    callback();
  }
  document.addEventListener("focusin", onFocus, true);
  setTimeout(stop, MENU_FOCUS_WAIT_MS);
}

export function createSidebarRightClickFeature(options: RowGestureOptions) {
  const { store, sidebar, coarsePointerMq, scroll, clicks, openContextMenu } = options;
  /** A press is reported twice, as a pointer event and then as a mouse event. */
  const { arm: suppressMouseFallbackFor, isAhead: isMouseFallbackSuppressed } = createDeadline();

  const isOnRow = (event: MouseEvent) => isContextClick(event) && findSidebarRow(event) !== null;

  // Two layers: a few restores at set moments, then a loop that restores on every frame until it
  // is disarmed or times out.
  function holdStill(position: ScrollPosition): void {
    scroll.stabilizeSidebarScrollOnContextClick(position);
    scroll.armSidebarCtxScrollHold(position);
  }

  function claim(event: MouseEvent): void {
    stopEvent(event);
    clicks.armSidebarClickSuppression(SIDEBAR_SUPPRESSION_MS);
  }

  function onPress(event: MouseEvent): void {
    // The position is read before the event goes on to the browser's default action, which may
    // scroll the list. The later contextmenu event relies on this snapshot.
    holdStill(scroll.rememberSidebarCtxScroll());
    claim(event);
  }

  function onPointerDown(event: PointerEvent): void {
    // Other pointer types do not set the deadline, so a mousedown that follows one of them is
    // still handled by `onMouseDown`.
    if (event.pointerType !== "mouse" || !isOnRow(event)) return;
    suppressMouseFallbackFor(MOUSE_FALLBACK_MS);
    onPress(event);
  }

  function onMouseDown(event: MouseEvent): void {
    if (isOnRow(event) && !isMouseFallbackSuppressed()) onPress(event);
  }

  function onRelease(event: MouseEvent): void {
    if (isOnRow(event)) scroll.restoreSidebarCtxScroll(scroll.readSidebarCtxScrollSnapshot());
  }

  function onContextMenu(event: MouseEvent): void {
    const row = findSidebarRow(event);
    if (!row) return;
    // For touch, the long press opens the menu, so this event is only stopped and must not open a
    // second one.
    if (isTouchContextMenu(event, coarsePointerMq)) {
      stopEvent(event);
      return;
    }
    claim(event);
    // Normally the position from the press, say 300 ms ago. With no recent press it is the current
    // position.
    const position = scroll.readSidebarCtxScrollSnapshot();
    // With a modal already open, the press may still have started a hold. The list is put back
    // once and the hold released, as no new menu will come to end it.
    if (store.get().modal) {
      scroll.restoreSidebarCtxScroll(position);
      scroll.disarmSidebarCtxScrollHold();
      return;
    }
    holdStill(position);
    clicks.armRowClickSuppression(row.target, RIGHT_CLICK_SUPPRESSION_MS);
    // Registered before the menu is opened, because focus may move into it during that very call.
    whenMenuTakesFocus(() => scroll.restoreSidebarCtxScroll(position));
    openContextMenu(row.target, event.clientX, event.clientY);
  }

  return createListenerSet((signal) => {
    sidebar.addEventListener("pointerdown", onPointerDown, { signal, capture: true });
    sidebar.addEventListener("mousedown", onMouseDown, { signal, capture: true });
    sidebar.addEventListener("pointerup", onRelease, { signal, capture: true });
    sidebar.addEventListener("mouseup", onRelease, { signal, capture: true });
    sidebar.addEventListener("contextmenu", onContextMenu, { signal });
  });
}

export function createSidebarKeyboardMenuFeature({ store, sidebar, openContextMenu }: RowGestureOptions) {
  function onKeyDown(event: KeyboardEvent): void {
    const isMenuKey = event.key === "ContextMenu" || (event.shiftKey && event.key === "F10");
    // An open modal or a target outside the rows leaves `row` falsy, and the key keeps its default
    // action.
    const row = isMenuKey && !store.get().modal && findSidebarRow(event);
    if (!row) return;
    event.preventDefault();
    const { left, width, bottom } = row.element.getBoundingClientRect();
    const inset = KEYBOARD_MENU_INSET_PX;
    // The menu opens near the row's left edge, not at its middle. A row at left 10, 200 wide, with
    // its bottom at 120 has half width 100, limited to 24, so the point is (34, 118).
    const x = left + clamp(width / 2, inset.minLeft, inset.maxLeft);
    openContextMenu(row.target, Math.round(x), Math.round(bottom - inset.bottom));
  }

  return createListenerSet((signal) => sidebar.addEventListener("keydown", onKeyDown, { signal }));
}

export function createSidebarLongPressFeature({ store, sidebar, scroll, clicks, openContextMenu }: RowGestureOptions) {
  // The outer function decides at the press whether a long press can start, and null declines it.
  // The inner one does the work later and reuses the row found at the press.
  return createLongPress(sidebar, (event) => {
    const row = findSidebarRow(event);
    if (!row || store.get().modal) return null;
    return () => {
      const position = scroll.rememberSidebarCtxScroll();
      // Suppressed twice: once on the element itself, and once by kind and id, which still matches
      // if the row has been rendered anew as another element.
      suppressRowClickFor(row.element, LONG_PRESS_SUPPRESSION_MS);
      clicks.armRowClickSuppression(row.target, LONG_PRESS_SUPPRESSION_MS);
      openContextMenu(row.target, event.clientX, event.clientY);
      scroll.stabilizeSidebarScrollOnContextClick(position);
    };
  });
}
