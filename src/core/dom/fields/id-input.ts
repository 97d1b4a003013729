import { caretAfterDigits, digitsOf, formatIdDigitGroups } from "../../format/input/id-digits";

/** Groups the digits of an id while it is typed, keeping the caret behind the same digit. */
export function formatIdInputInPlace(field: HTMLInputElement): void {
  const { value, selectionStart } = field;
  const formatted = formatIdDigitGroups(value);
  if (formatted === value) return;

  field.value = formatted;
  // Some input types have no selection, and throw when one is set.
  if (selectionStart === null) return;
  const caret = caretAfterDigits(formatted, digitsOf(value.slice(0, selectionStart)).length);
  field.setSelectionRange(caret, caret);
}
