import { cutText } from "../../core/bounded-text";
import { isContextClick, isTouchContextMenu } from "../../core/dom/gestures/context-click";
import { createListenerSet } from "../../core/dom/listener-set";
import { stopEvent } from "../../core/dom/stop-event";
import type { MessageGestureOptions } from "./gesture-options";
import { findMessageAt } from "./message-target";

const MAX_SELECTED_TEXT_LENGTH = 2000;

/** Empty when the highlight reaches beyond the line. */
function highlightedTextIn(line: Element): string {
  const selection = document.getSelection();
  if (!selection || !line.contains(selection.anchorNode) || !line.contains(selection.focusNode)) return "";
  const text = selection.toString().trim();
  return text.length > MAX_SELECTED_TEXT_LENGTH ? `${cutText(text, MAX_SELECTED_TEXT_LENGTH)}…` : text;
}

/** A right click on a message opens its menu. */
export function createMessageContextClickFeature(options: MessageGestureOptions) {
  const { store, layout, coarsePointerMq, setMsgContextSelection, openContextMenu } = options;

  /** What was highlighted when the press came that opens a menu. A key opens one without a press. */
  let highlightAtPress: string | null = null;

  function notePress(event: PointerEvent): void {
    highlightAtPress = isContextClick(event) ? String(document.getSelection()) : null;
  }

  /** Browsers on Macs highlight the word under the pointer before they tell of the click. */
  function dropWordHighlight(): void {
    const selection = document.getSelection();
    if (highlightAtPress !== null && highlightAtPress !== String(selection)) selection?.removeAllRanges();
    highlightAtPress = null;
  }

  /** Left alone, the press would move the focus and drop the highlight that the menu is about to copy. */
  function keepHighlight(event: MouseEvent): void {
    if (isContextClick(event) && findMessageAt(store.get(), event)) event.preventDefault();
  }

  function onContextMenu(event: MouseEvent): void {
    const clicked = findMessageAt(store.get(), event);
    if (!clicked) return;
    if (isTouchContextMenu(event, coarsePointerMq)) {
      stopEvent(event);
      return;
    }
    dropWordHighlight();
    const text = highlightedTextIn(clicked.element);
    setMsgContextSelection(text ? { key: clicked.key, idx: clicked.index, text } : null);
    event.preventDefault();
    const { index, message } = clicked;
    openContextMenu({ kind: "message", id: String(index), message }, event.clientX, event.clientY);
  }

  return createListenerSet((signal) => {
    const { chat } = layout;
    const capturing = { capture: true, signal };
    // Also one beside an open menu, which it closes first.
    window.addEventListener("pointerdown", notePress, { signal });
    chat.addEventListener("pointerdown", (event) => event.pointerType === "mouse" && keepHighlight(event), capturing);
    chat.addEventListener("mousedown", keepHighlight, capturing);
    chat.addEventListener("contextmenu", onContextMenu, { signal });
  });
}
