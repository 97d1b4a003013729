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
