/*
 * While the composer has the focus on an iOS device, the page's other enabled fields are disabled,
 * and on blur they are enabled again.
 */
import { isIosDevice } from "../../core/platform/device/device-traits";

type FormField = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement;

/** iOS puts arrows to the other fields above its keyboard, unless all of them are disabled. */
export function createIosInputLock({ input }: { input: HTMLTextAreaElement }) {
  let locked: FormField[] = [];

  function restoreLock(): void {
    for (const field of locked) field.disabled = false;
    locked = [];
  }

  function applyLock(): void {
    if (!isIosDevice()) return;
    // Without this, a second focus would find the fields already disabled, leave them out of the
    // new list, and no blur would enable them again.
    restoreLock();
    const fields = document.querySelectorAll<FormField>("input, textarea, select");
    locked = [...fields].filter((field) => field !== input && !field.disabled);
    for (const field of locked) field.disabled = true;
  }

  function bind(): void {
    input.addEventListener("focus", applyLock);
    input.addEventListener("blur", restoreLock);
  }

  return { bind };
}
