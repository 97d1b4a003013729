// The few shapes that the page's cards are made of.

import { buildBlock, buildElement, type Child } from "../../core/dom/build-element";

/**
 * Turns plain text into the heading that `renderCard` puts on a card. A caller whose head holds
 * more, such as a counter, places this heading in an element of its own and passes that.
 */
export function renderSectionTitle(title: string): HTMLElement {
  return buildElement("h2", { class: "pane-section" }, [title]);
}

export function renderCard(head: string | HTMLElement, ...content: readonly Child[]): HTMLElement {
  // Only a string is wrapped in a heading. An element goes in as it is, so the caller keeps its
  // references to the parts inside.
  return buildBlock("page-card files-section", typeof head === "string" ? renderSectionTitle(head) : head, ...content);
}

export function renderEmpty(title: string, sub: string): HTMLElement {
  return buildBlock("page-empty", buildBlock("page-empty-title", title), buildBlock("page-empty-sub", sub));
}

export function renderOption(label: string, value: string | number): HTMLOptionElement {
  return buildElement("option", { value }, [label]);
}

/** A labelled choice among numbers. */
export function createSetting(
  id: string,
  label: string,
  choices: readonly { label: string; value: number }[],
  onChange: (value: number) => void,
) {
  const options = choices.map((choice) => renderOption(choice.label, choice.value));
  const select = buildElement("select", { id }, options);
  // A select holds its value as text, so "30" is turned back into 30 before the caller gets it.
  select.addEventListener("change", () => onChange(Number(select.value)));
  const element = buildBlock("field", buildElement("label", { class: "modal-label", for: id }, [label]), select);

  /** Writing the same value would still close an open list. */
  function show(value: number): void {
    // Both sides are compared as text because `select.value` is a string. Setting it from code
    // fires no change event, so `show` does not call `onChange`.
    if (select.value !== String(value)) select.value = String(value);
  }

  return { element, select, show };
}
