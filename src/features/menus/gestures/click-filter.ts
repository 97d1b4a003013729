/*
 * Cancels sidebar clicks left over from a gesture, by two means that gestures arm separately. One
 * is bound to a row's kind and id and lives in `rowSuppression`; the other covers the whole
 * sidebar while a debouncer is pending, and is mirrored as an attribute on the root element. The
 * click listener consults both and swallows the click if either applies. A press that is no
 * context click drops both, so its own click gets through.
 */
import { createDebouncer } from "../../../core/async/debounce";
import {
  armClickSuppression,
  consumeClickSuppression,
  NO_CLICK_SUPPRESSION,
} from "../../../core/dom/gestures/click-suppression";
import { isContextClick } from "../../../core/dom/gestures/context-click";
import { clearRowClickSuppression } from "../../../core/dom/gestures/row-click";
import { createListenerSet } from "../../../core/dom/listener-set";
import { stopEvent } from "../../../core/dom/stop-event";
import type { ContextMenuTarget } from "../../../core/model/dialogs/context-menu";
import { findSidebarRow } from "./sidebar-row";

const SIDEBAR_MARK = "data-sidebar-click-suppress-until";

/** Swallows the click that ends a gesture, which would otherwise open the chat of the row under it. */
export function createSidebarClickSuppressionFeature(sidebar: HTMLElement) {
  let rowSuppression = NO_CLICK_SUPPRESSION;
  const sidebarWide = createDebouncer(() => document.documentElement.removeAttribute(SIDEBAR_MARK));
  // Running the debouncer early is the way to disarm: its callback takes the attribute off the
  // root element.
  const { isPending: isSidebarClickSuppressed, runNow: disarmSidebarClickSuppression } = sidebarWide;

  function armRowClickSuppression({ kind, id }: ContextMenuTarget, ms: number): void {
    rowSuppression = armClickSuppression(rowSuppression, kind, id, ms);
  }

  /** For a gesture that may end on any row. */
  function armSidebarClickSuppression(ms: number): void {
    document.documentElement.setAttribute(SIDEBAR_MARK, String(Date.now() + ms));
    sidebarWide.schedule(ms);
  }

  /** A new press is meant: its click is no leftover of the gesture before. */
  function onPointerDown(event: PointerEvent): void {
    // The press of a right click must not undo the suppression that the same gesture arms.
    if (isContextClick(event)) return;
    rowSuppression = NO_CLICK_SUPPRESSION;
    disarmSidebarClickSuppression();
  }

  function onClick(event: MouseEvent): void {
    const row = findSidebarRow(event);
    // A click made with Enter or Space has `detail` 0. It ends no pointer gesture, so it passes
    // and uses up nothing.
    const byKeyboard = event.detail === 0;
    if (!row || byKeyboard) return;
    const { suppressed, state } = consumeClickSuppression(rowSuppression, row.target.kind, row.target.id);
    // Stored even when the click goes through, since the check itself may change the state.
    rowSuppression = state;
    if (!suppressed && !isSidebarClickSuppressed()) return;
    stopEvent(event);
    clearRowClickSuppression(row.element);
    disarmSidebarClickSuppression();
  }

  const listeners = createListenerSet((signal) => {
    sidebar.addEventListener("pointerdown", onPointerDown, { signal, capture: true });
    sidebar.addEventListener("click", onClick, { signal, capture: true });
  });

  return { ...listeners, armRowClickSuppression, armSidebarClickSuppression };
}

export type SidebarClickSuppressionFeature = ReturnType<typeof createSidebarClickSuppressionFeature>;
