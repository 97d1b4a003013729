import { formatIdInputInPlace } from "../../core/dom/fields/id-input";

/** An id as this field shows it, and as users type it: with dashes only behind every third digit. */
const GROUPED_ID = /^(\d{3}-)*\d{1,3}$/;
const TYPED_ID = /^(\d{3}-?)*\d{0,3}$/;

/** How many characters the two texts have in common, counted from the start. */
function commonStart(a: string, b: string): number {
  let length = 0;
  while (length < a.length && a[length] === b[length]) length += 1;
  return length;
}

/** The text up to the caret and behind it, without the dashes that the field itself has put into the former text. */
function readTyped({ value, selectionStart }: HTMLInputElement, former: string): [string, string] {
  const caret = selectionStart ?? value.length;
  const [before, after] = [value.slice(0, caret), value.slice(caret)];
  if (!GROUPED_ID.test(former)) return [before, after];
  const kept = before.slice(0, commonStart(before, former));
  return [kept.replaceAll("-", "") + before.slice(kept.length), after.replaceAll("-", "")];
}

/**
 * Groups an id while it is typed into the search field. "2025" looks like the start of one, and becomes "202-5";
 * with "2025 год" or "2025-07" it turns out to be none, and stands as it was typed.
 */
export function groupTypedId(field: HTMLInputElement): void {
  let former = "";
  field.addEventListener("beforeinput", () => {
    former = field.value;
  });
  field.addEventListener("input", () => {
    const [before, after] = readTyped(field, former);
    if (TYPED_ID.test(before + after)) {
      formatIdInputInPlace(field);
    } else if (before + after !== field.value) {
      field.value = before + after;
      field.setSelectionRange(before.length, before.length);
    }
  });
}
