import { getUserAgent, isCoarsePointerUi } from "../../platform/device/device-traits";
import { focusElement } from "../focus";

/**
 * Puts a text in the place of the field's own. Undoing must not bring that one back, since it may have been meant for
 * somebody else. Browsers forget what can be undone when the field is moved, even to where it is.
 */
export function replaceText(input: HTMLTextAreaElement, text: string): void {
  const isNew = input.value !== text;
  // Assigning even the same text would move the caret.
  if (isNew) input.value = text;
  // A touch screen's keyboard is left in peace. Firefox forgets with the assignment, and a move would cost it the focus.
  if (isCoarsePointerUi() || (isNew && /firefox/i.test(getUserAgent()))) return;
  const hasFocus = document.activeElement === input;
  input.parentElement?.moveBefore?.(input, input.nextSibling);
  if (hasFocus && document.activeElement !== input) focusElement(input);
}
