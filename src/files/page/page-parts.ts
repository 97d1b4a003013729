// The few shapes that the page's cards are made of.

import { buildElement, type Child } from "../../core/dom/build-element";

export function part(classes: string, ...children: readonly Child[]): HTMLElement {
  return buildElement("div", { class: classes }, children);
}

export function renderSectionTitle(title: string): HTMLElement {
  return buildElement("h2", { class: "pane-section" }, [title]);
}

export function renderCard(head: string | HTMLElement, ...content: readonly Child[]): HTMLElement {
  return part("page-card files-section", typeof head === "string" ? renderSectionTitle(head) : head, ...content);
}

export function renderEmpty(title: string, sub: string): HTMLElement {
  return part("page-empty", part("page-empty-title", title), part("page-empty-sub", sub));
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
  select.addEventListener("change", () => onChange(Number(select.value)));
  const element = part("field", buildElement("label", { class: "modal-label", for: id }, [label]), select);

  /** Writing the same value would still close an open list. */
  function show(value: number): void {
    if (select.value !== String(value)) select.value = String(value);
  }

  return { element, select, show };
}
