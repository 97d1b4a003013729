/*
 * Draws a row of tabs with counts and reports which one is chosen. Each draw takes the buttons
 * from a cache by tab id, refreshes their state and count, and puts them in the given order. The
 * row keeps no active tab of its own: the caller passes it to every draw.
 */
import { buildElement } from "../../core/dom/build-element";
import { buildButton } from "../../core/dom/button";
import {
  createElementCache,
  setAttribute,
  setChildren,
  setDisabled,
  setHidden,
  setText,
} from "../../core/dom/reconcile";
import { scrollMatchIntoView } from "../../core/dom/scroll-match";
import { createChangeDetector } from "../../core/same-inputs";

export interface CountedTab<Id> {
  id: Id;
  label: string;
  count: number;
  disabled?: boolean;
}

/** A sideways-scrolling row of counted tabs. Its buttons outlive their counts, so a press on one is never lost. */
export function createTabRow<Id extends string>(name: "search-tab" | "search-filter", onChoose: (id: Id) => void) {
  const root = buildElement("div", { class: `${name}s hidden`, role: "tablist" });
  const buttons = createElementCache<{ button: HTMLButtonElement; counter: HTMLElement }>();
  const hasMoved = createChangeDetector();

  function buildTab({ id, label }: CountedTab<Id>) {
    const counter = buildElement("span", { class: `${name}-count` });
    // The class is checked at the press, since the button serves many draws; pressing the active
    // tab does nothing.
    const button = buildButton(name, label, () => !button.matches(".is-active") && onChoose(id), { role: "tab" });
    button.append(counter);
    return { button, counter };
  }

  function drawTab(tab: CountedTab<Id>, isActive: boolean): HTMLElement {
    const { button, counter } = buttons.get(tab.id, [], () => buildTab(tab));
    button.classList.toggle("is-active", isActive);
    setAttribute(button, "aria-selected", String(isActive));
    setDisabled(button, tab.disabled ?? false);
    setText(counter, String(tab.count));
    return button;
  }

  /** Without tabs the row is hidden. */
  function draw(tabs: readonly CountedTab<Id>[], activeId: Id): void {
    setHidden(root, tabs.length === 0);
    setChildren(
      root,
      tabs.map((tab) => drawTab(tab, tab.id === activeId)),
    );
    // Sweeping comes after every tab has asked for its button, so that those in use are kept.
    buttons.sweep();
    // A changed count alone does not scroll the row, only another active tab or another set or
    // order of tabs. The new class must already be on the button to be found.
    if (hasMoved(activeId, ...tabs.map(({ id }) => id))) scrollMatchIntoView(root, ".is-active");
  }

  return { root, draw };
}
