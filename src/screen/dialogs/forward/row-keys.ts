/*
 * Gives the picker its keyboard control through two listeners on the root. Focus entering a row
 * makes it the active one; the arrows step from that remembered row even while the focus is
 * elsewhere, and the focus they move updates the mark in turn. Rows are looked up at each arrow
 * press, so rows added or hidden later need no registration.
 */
import { closestToTarget } from "../../../core/dom/event-target";
import { focusElement } from "../../../core/dom/focus";
import { stopEvent } from "../../../core/dom/stop-event";
import { clamp } from "../../../core/numbers";

const ROW = "[data-forward-focus='1']";
const ARROW_STEPS: Readonly<Record<string, number>> = { ArrowDown: 1, ArrowUp: -1 };

function rowAt(target: EventTarget | null): HTMLElement | null {
  return closestToTarget({ target }, ROW);
}

/** The arrows walk the shown rows from anywhere in the picker but its comment; Enter and Space choose one. */
export function installRowKeys(root: HTMLElement): void {
  let activeRow: HTMLElement | null = null;

  function nextRow(step: number): HTMLElement | undefined {
    const rows = [...root.querySelectorAll<HTMLElement>(ROW)].filter((row) => !row.closest(".hidden"));
    const place = activeRow ? rows.indexOf(activeRow) : -1;
    // With no active row, or one that is hidden by now, down starts at the first row and up at the
    // last. Without rows the result is undefined and the key is left alone.
    if (place < 0) return rows.at(step > 0 ? 0 : -1);
    return rows[clamp(place + step, 0, rows.length - 1)];
  }

  function handleKey(event: KeyboardEvent): void {
    const step = event.target instanceof HTMLTextAreaElement ? undefined : ARROW_STEPS[event.key];
    const next = step && nextRow(step);
    const row = rowAt(event.target);
    if (next) {
      stopEvent(event);
      focusElement(next);
      next.scrollIntoView({ block: "nearest" });
    } else if (row && (event.key === "Enter" || event.key === " ") && !event.defaultPrevented) {
      stopEvent(event);
      // A label gets no click from Enter or Space by itself.
      row.click();
    }
  }

  root.addEventListener("keydown", handleKey);
  root.addEventListener("focusin", (event) => {
    const row = rowAt(event.target);
    if (!row) return;
    activeRow?.classList.remove("is-active");
    row.classList.add("is-active");
    activeRow = row;
  });
}
