import { getUserAgent, isSafari } from "../../platform/device/device-traits";
import { isTextField, type TextField } from "../build-element";
import { forgetUndo } from "./replace-text";

/**
 * Chromium and Safari undo what was written last on the page, in whichever field, and take the focus there. To keep it in
 * the field in use, the others forget what can be undone in them.
 */
function undoInPlace(event: InputEvent): void {
  const { activeElement } = document;
  if (!event.inputType.startsWith("history") || !isTextField(activeElement)) return;
  // Up to version 126, Chromium names the field in use, whichever it is about to change.
  if (event.target === activeElement && !/Chrome\/1(1|2[0-6])/.test(getUserAgent())) return;
  event.preventDefault();
  // Safari would go through all that was ever written in other fields, and freeze. So each press passes over one step.
  if (isSafari()) return;
  for (const field of document.querySelectorAll<TextField>("input, textarea")) {
    if (field !== activeElement) forgetUndo(field);
  }
  document.execCommand(event.inputType === "historyUndo" ? "undo" : "redo");
}

export function keepUndoInPlace(): void {
  document.addEventListener("beforeinput", undoInPlace);
}
