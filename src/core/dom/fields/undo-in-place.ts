import { isTextField } from "../build-element";

/**
 * Chromium undoes what was written last on the page, in whichever field, and takes the focus there. To keep it in the field
 * in use, the others are moved to where they are, since browsers forget what can be undone in a field that moves.
 */
function undoInPlace(event: InputEvent): void {
  const { activeElement } = document;
  if (!event.inputType.startsWith("history") || event.target === activeElement || !isTextField(activeElement)) return;
  event.preventDefault();
  for (const field of document.querySelectorAll("input, textarea")) {
    if (field !== activeElement) field.parentElement?.moveBefore(field, field.nextSibling);
  }
  document.execCommand(event.inputType === "historyUndo" ? "undo" : "redo");
}

export function keepUndoInPlace(): void {
  if ("moveBefore" in document) document.addEventListener("beforeinput", undoInPlace);
}
