/*
 * Builds the search page's two input rows: the query form and the day filter. Both report what the
 * user enters through callbacks. The query field is handed out to the caller as an element, while
 * the date field is written through `draw`, which takes the day that applies.
 */
import { buildElement } from "../../core/dom/build-element";
import { buildButton } from "../../core/dom/button";
import { isInputMethodKey } from "../../core/dom/composition";
import { setHidden } from "../../core/dom/reconcile";
import { groupTypedId } from "./query-input";
import type { SearchPageOptions } from "./search-options";

export function buildQueryForm({ onQueryChange, onSubmit }: SearchPageOptions) {
  const field = buildElement("input", {
    class: "modal-input",
    type: "text",
    placeholder: "Имя, @логин, ID, текст, from:@логин, #тег",
    "aria-label": "Поиск",
    "data-ios-assistant": "off",
    enterkeyhint: "search",
  });
  // The submitted query is trimmed; the one reported while typing is passed as it stands.
  const submit = () => onSubmit(field.value.trim());

  // Comes before the listeners below, so the field is already regrouped when they read it: nine
  // typed digits reach `onQueryChange` as "123-456-789".
  groupTypedId(field);
  for (const type of ["input", "compositionend"]) field.addEventListener(type, () => onQueryChange(field.value));
  field.addEventListener("keydown", (event) => {
    // Enter may also confirm a word in an input method; that press must not start a search.
    if (event.key !== "Enter" || isInputMethodKey(event)) return;
    event.preventDefault();
    submit();
  });

  const button = buildButton("btn btn-primary", "Искать", submit);
  return { root: buildElement("div", { class: "page-form", role: "search" }, [field, button]), field };
}

export function createDateRow(onDayChange: (day: string) => void) {
  const field = buildElement("input", {
    class: "modal-input search-date-input",
    type: "date",
    "aria-label": "Фильтр по дате",
  });
  field.addEventListener("input", () => onDayChange(field.value));

  // The reset button reports an empty day and leaves the field alone. The field is emptied when
  // the owner calls `draw` with that day.
  const root = buildElement("div", { class: "search-date hidden" }, [
    buildElement("span", { class: "search-date-label" }, ["Дата"]),
    field,
    buildButton("btn btn-small", "Сброс", () => onDayChange("")),
  ]);

  /** Null hides the row. */
  function draw(day: string | null): void {
    // Hiding also empties the field, so the owner has to keep the day and pass it again when the
    // row returns.
    setHidden(root, day === null);
    // A half-typed date reads as empty; writing that back would wipe it.
    if (field.value !== (day ?? "")) field.value = day ?? "";
  }

  return { root, draw };
}
