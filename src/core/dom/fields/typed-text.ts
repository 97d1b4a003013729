import { characterStart } from "../../bounded-text";
import { isCoarsePointerUi } from "../../platform/device/device-traits";
import { replaceText } from "./replace-text";

/** Chromium types line by line, ever more slowly: a thousand lines freeze the page for seconds. */
const MAX_TYPED_LINES = 100;

/** The characters that differ between two texts: what to replace in the first, and by what. Each emoji stays whole. */
export function findDifference(before: string, after: string) {
  const isParted = (text: string, place: number) => characterStart(text, place) === place;
  const growth = after.length - before.length;

  let start = 0;
  while (start < before.length && before[start] === after[start]) start += 1;
  while (!isParted(before, start) || !isParted(after, start)) start -= 1;

  let end = before.length;
  while (end > start && end + growth > start && before[end - 1] === after[end + growth - 1]) end -= 1;
  while (!isParted(before, end) || !isParted(after, end + growth)) end += 1;

  return { start, end, insertText: after.slice(start, end + growth) };
}

/** Only what was typed can be undone. */
function typeDifference(input: HTMLTextAreaElement, text: string): void {
  const { start, end, insertText } = findDifference(input.value, text);
  if (insertText.split("\n").length > MAX_TYPED_LINES) return;
  input.setSelectionRange(start, end);
  document.execCommand("insertText", false, insertText);
  // What is typed next is undone apart from it.
  input.setSelectionRange(input.selectionEnd, input.selectionEnd);
}

/**
 * Changes the field's text so that the user can undo it, which needs the focus in the field. The keyboard of a touch screen
 * would write the word that it composes over a typed change, so there the text is assigned.
 */
export function writeText(input: HTMLTextAreaElement, text: string): void {
  if (document.activeElement === input && !isCoarsePointerUi()) typeDifference(input, text);
  if (input.value !== text) replaceText(input, text);
}
