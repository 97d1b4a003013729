import { getUserAgent, isCoarsePointerUi, isSafari } from "../../platform/device/device-traits";
import type { TextField } from "../build-element";
import { focusElement } from "../focus";

/**
 * Browsers forget what can be undone in a field that is moved, even to where it is. Safari forgets it only as a frame goes,
 * and then on the whole page.
 */
export function forgetUndo(field: TextField): void {
  const { parentElement, nextSibling } = field;
  if (isSafari()) {
    const frame = document.createElement("iframe");
    document.body.append(frame);
    frame.remove();
  } else if (parentElement?.moveBefore) {
    parentElement.moveBefore(field, nextSibling);
  } else {
    const { scrollTop } = field;
    parentElement?.insertBefore(field, nextSibling);
    field.scrollTop = scrollTop;
  }
}

/**
 * Puts a text in the place of the field's own. Undoing must not bring that one back, since it may have been meant for
 * somebody else.
 */
export function replaceText(input: HTMLTextAreaElement, text: string): void {
  const isNew = input.value !== text;
  // Assigning even the same text would move the caret.
  if (isNew) input.value = text;
  // A touch screen's keyboard is left in peace. Firefox forgets with the assignment, and a move would cost it the focus.
  if (isCoarsePointerUi() || (isNew && /firefox/i.test(getUserAgent()))) return;
  const hasFocus = document.activeElement === input;
  forgetUndo(input);
  if (hasFocus && document.activeElement !== input) focusElement(input);
}
