import { isIosStandalone } from "../platform/device/device-traits";
import { isTextField } from "./build-element";

/** An empty field, a sentence and a blank, or an emoji. */
const BEFORE_SENTENCE = /(^|[.!?]["»”)]* +|(\p{Emoji_Presentation}|\uFE0F) *)$/u;

/**
 * Where a sentence can begin, an iPhone's keyboard switches Shift on by itself. It reports that with "Отправить" too, which
 * would then start a new line. So there, Shift counts only if its key was pressed, which real keyboards alone tell of.
 * Elsewhere it was the user, who has no other way to a new line.
 */
export function ignoreAutomaticShift(): void {
  // In a browser's tab, the fields ask for no capital letters.
  if (!isIosStandalone()) return;
  let isKeyDown = false;

  function check(event: KeyboardEvent): void {
    const { key, shiftKey, target } = event;
    isKeyDown = key === "Shift" || (isKeyDown && shiftKey);
    if (key !== "Enter" || isKeyDown || !isTextField(target)) return;
    const { value, selectionStart } = target;
    const isAutomatic = selectionStart === value.length && BEFORE_SENTENCE.test(value);
    if (isAutomatic) Object.defineProperty(event, "shiftKey", { value: false });
  }

  window.addEventListener("keydown", check, true);
}
