import { isIosDevice } from "../platform/device/device-traits";
import { isTextField } from "./build-element";

/** No sentence can begin after this, so it was the user. Or they have just begun a line, and may want another one. */
const LEAVES_SHIFT_TO_USER = /([\p{L}\p{N},:;] *|[\p{P}\n])$/u;

/**
 * Where a sentence can begin, iOS switches Shift on by itself. It reports that with the keyboard's "Отправить" too, which
 * would then start a new line. So there, Shift counts only if its key was pressed, which real keyboards alone tell of.
 */
export function ignoreAutomaticShift(): void {
  if (!isIosDevice()) return;
  let isKeyDown = false;

  function check(event: KeyboardEvent): void {
    const { key, shiftKey, target } = event;
    isKeyDown = key === "Shift" || (isKeyDown && shiftKey);
    if (key !== "Enter" || isKeyDown || !isTextField(target)) return;
    const textBefore = target.value.slice(0, target.selectionStart ?? undefined);
    if (!LEAVES_SHIFT_TO_USER.test(textBefore)) Object.defineProperty(event, "shiftKey", { value: false });
  }

  window.addEventListener("keydown", check, true);
}
