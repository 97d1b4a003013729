import { characterStart } from "../../bounded-text";
import { clamp } from "../../numbers";

export interface TextSelection {
  value: string;
  selectionStart: number;
  selectionEnd: number;
}

export interface TextEdit {
  value: string;
  caret: number;
}

/** Replaces the selection, whichever way round it was made; the caret follows the inserted text. */
export function insertTextAtSelection({
  value,
  selectionStart,
  selectionEnd,
  insertText,
}: TextSelection & { insertText: string }): TextEdit {
  const start = clamp(Math.min(selectionStart, selectionEnd), 0, value.length);
  const end = clamp(Math.max(selectionStart, selectionEnd), 0, value.length);
  return { value: value.slice(0, start) + insertText + value.slice(end), caret: start + insertText.length };
}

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
