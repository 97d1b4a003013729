import { getUserAgent, isCoarsePointerUi } from "../../platform/device/device-traits";
import type { TextField } from "../build-element";
import { focusElement } from "../focus";

/** Safari remembers what can be undone for as long as the page lives. */
export const canForgetUndo = (): boolean => /chrom|firefox/i.test(getUserAgent());

/** Other browsers, the oldest aside, forget it for a field that is moved, even to where it is. */
export function forgetUndo(field: TextField): void {
  const { parentElement, nextSibling } = field;
  if (parentElement?.moveBefore) {
    parentElement.moveBefore(field, nextSibling);
    return;
  }
  const { scrollTop } = field;
  parentElement?.insertBefore(field, nextSibling);
  field.scrollTop = scrollTop;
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
  if (isCoarsePointerUi() || !canForgetUndo() || (isNew && /firefox/i.test(getUserAgent()))) return;
  const hasFocus = document.activeElement === input;
  forgetUndo(input);
  if (hasFocus && document.activeElement !== input) focusElement(input);
}
