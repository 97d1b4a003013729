import { closestToTarget } from "../../core/dom/event-target";
import { createListenerSet } from "../../core/dom/listener-set";
import { isChatMessageSelectable, messageSelectionKey } from "../../core/model/message";
import { type HeldMessage, locateHeldMessage } from "../selection/held-message";
import { getSelectedKeys, hasChatSelection } from "../selection/selectable";
import type { MessageGestureOptions } from "./gesture-options";
import { findMessageAt, pointedAt, SELECT_TOGGLE } from "./message-target";

const START_PX = 6;
const TOGGLE_SUPPRESSION_MS = 600;

interface Drag {
  press: PointerEvent;
  first: HeldMessage;
  /** Whether the lines on the way are selected or deselected: the opposite of what the first one was. */
  selects: boolean;
  /** The line reached last; null until the pointer has moved far enough. */
  lastIdx: number | null;
}

/** Dragging the mouse from a selection toggle selects, or deselects, every line that it passes. */
export function createDragSelectFeature({ store, layout: { chat }, clickGuard, selection }: MessageGestureOptions) {
  let drag: Drag | null = null;

  function onPointerDown(press: PointerEvent): void {
    if (press.pointerType !== "mouse" || press.button !== 0 || !closestToTarget(press, SELECT_TOGGLE)) return;
    const state = store.get();
    const pressed = findMessageAt(state, press);
    if (!pressed || !hasChatSelection(state, pressed.key) || !isChatMessageSelectable(pressed.message)) return;
    const wasSelected = getSelectedKeys(state, pressed.key).includes(messageSelectionKey(pressed.message) ?? "");
    drag = { press, first: pressed, selects: !wasSelected, lastIdx: null };
  }

  function reachLine(current: Drag, index: number): void {
    current.lastIdx = index;
    selection.setChatSelectionValueAtIdx(current.first.key, index, current.selects);
    selection.setChatSelectionAnchorIdx(index);
  }

  function maybeStart(current: Drag, { clientX, clientY, pointerId, buttons }: PointerEvent): boolean {
    const { press, first } = current;
    // Nothing is captured yet, so a release outside the chat goes unheard.
    if (buttons === 0) drag = null;
    if (!drag || Math.hypot(clientX - press.clientX, clientY - press.clientY) < START_PX) return false;
    const place = locateHeldMessage(store.get(), first);
    if (!place) return false;
    // Not at the press: the click of a captured pointer goes to the chat instead of the toggle.
    chat.setPointerCapture(pointerId);
    clickGuard.suppressMsgSelectToggleClickFor(TOGGLE_SUPPRESSION_MS);
    reachLine(current, place.index);
    return true;
  }

  function onPointerMove(event: PointerEvent): void {
    const current = drag;
    if (event.pointerId !== current?.press.pointerId) return;
    if (current.lastIdx === null && !maybeStart(current, event)) return;
    const passed = findMessageAt(store.get(), pointedAt(event));
    if (passed?.key !== current.first.key || passed.index === current.lastIdx) return;
    event.preventDefault();
    reachLine(current, passed.index);
  }

  /** The browser releases the capture by itself. */
  function onPointerEnd({ pointerId }: PointerEvent): void {
    if (pointerId !== drag?.press.pointerId) return;
    if (drag.lastIdx !== null) clickGuard.suppressMsgSelectToggleClickFor(TOGGLE_SUPPRESSION_MS);
    drag = null;
  }

  function forget(): void {
    drag = null;
  }

  return createListenerSet((signal) => {
    const capturing = { capture: true, signal };
    chat.addEventListener("pointerdown", onPointerDown, capturing);
    chat.addEventListener("pointermove", onPointerMove, capturing);
    chat.addEventListener("pointerup", onPointerEnd, capturing);
    chat.addEventListener("pointercancel", onPointerEnd, capturing);
  }, forget);
}
