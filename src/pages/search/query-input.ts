import { listenToComposedText } from "../../core/dom/composition";
import { formatIdInputInPlace } from "../../core/dom/fields/id-input";
import { digitsOf } from "../../core/format/input/id-digits";

const WHOLE_ID = /^\d{9}$/;

/** Groups the nine digits of an id once all are typed. With more text behind them they were none, and stand as typed. */
export function groupTypedId(field: HTMLInputElement): void {
  let grouped = "";
  listenToComposedText(field, () => {
    const { value } = field;
    if (value === grouped) return;
    if (grouped && value.startsWith(grouped)) field.value = digitsOf(grouped) + value.slice(grouped.length);
    grouped = "";
    if (!WHOLE_ID.test(field.value)) return;
    formatIdInputInPlace(field);
    grouped = field.value;
  });
}
