import { formatIdInputInPlace } from "../../core/dom/fields/id-input";
import { isIdDigitsText } from "../../core/format/input/id-digits";

const isTypedId = (text: string) => isIdDigitsText(text) && !/\s/.test(text);

/** How many characters the two texts have in common, counted from the start. */
function commonStart(a: string, b: string): number {
  let length = 0;
  while (length < a.length && a[length] === b[length]) length += 1;
  return length;
}

/** Takes out the dashes that stand before what was just typed or pasted, which ends at the caret, or behind it. */
function dropDashes(field: HTMLInputElement, grouped: string): void {
  const { value, selectionStart } = field;
  const caret = selectionStart ?? value.length;
  const start = Math.min(commonStart(value, grouped), caret);
  const before = value.slice(0, start).replaceAll("-", "") + value.slice(start, caret);
  field.value = before + value.slice(caret).replaceAll("-", "");
  field.setSelectionRange(before.length, before.length);
}

/**
 * Groups an id while it is typed into the search field. "2025" looks like the start of one, and becomes "202-5";
 * with "2025 год" it turns out to be none, so the dashes go again.
 */
export function groupTypedId(field: HTMLInputElement): void {
  let former = "";
  field.addEventListener("beforeinput", () => {
    former = field.value;
  });
  field.addEventListener("input", () => {
    if (isTypedId(field.value)) formatIdInputInPlace(field);
    else if (former.includes("-") && isTypedId(former)) dropDashes(field, former);
  });
}
