/*
 * Builds the bottom row of the chat search, holding hit counter, date field and step buttons, and
 * returns a function that brings that same row up to date. The elements live in the closure, so a
 * redraw changes them in place and hands back the same node. The buttons have no listeners here
 * and only carry data-action names.
 */
import { buildElement } from "../../core/dom/build-element";
import { setAttribute, setDisabled, setText } from "../../core/dom/reconcile";
import type { ChatSearchSurfaceRequest } from "../bars/aux-mounts";

function buildStepButton(action: string, label: string, glyph: string): HTMLButtonElement {
  return buildElement(
    "button",
    { class: "btn btn-icon chat-search-nav", type: "button", "data-action": action, "aria-label": label },
    [glyph],
  );
}

/**
 * With 12 hits and activePos 2 this gives "3/12". A query without hits gives "0/0", because the
 * minimum holds the position down to the count, and a blank query without hits gives an empty
 * text.
 */
function counterText(hitCount: number, activePos: number, hasQuery: boolean): string {
  return hitCount > 0 || hasQuery ? `${Math.min(activePos + 1, hitCount)}/${hitCount}` : "";
}

/** The row is built once: a date that is half typed lives only in its field. */
export function createSearchFooter() {
  const counter = buildElement("span", { class: "chat-search-count icon", "aria-live": "polite" });
  const date = buildElement("input", {
    class: "modal-input chat-search-date",
    id: "chat-search-date",
    type: "date",
    "aria-label": "Перейти к дате",
  });
  const clearDate = buildElement(
    "button",
    {
      class: "btn btn-icon chat-search-date-clear",
      type: "button",
      title: "Сбросить дату",
      "data-action": "chat-search-date-clear",
    },
    ["×"],
  );
  const steps = [
    buildStepButton("chat-search-prev", "Предыдущий результат", "↑"),
    buildStepButton("chat-search-next", "Следующий результат", "↓"),
  ];
  const row = buildElement("div", { class: "chat-search-footer-row", "data-action": "chat-search-results-toggle" }, [
    counter,
    date,
    clearDate,
    buildElement("div", { class: "chat-search-controls" }, steps),
  ]);

  return function renderSearchFooter({ state, hits, activePos, searchResultsOpen }: ChatSearchSurfaceRequest) {
    const hasQuery = state.chatSearchQuery.trim() !== "";
    setText(counter, counterText(hits.length, activePos, hasQuery));
    counter.classList.toggle("is-empty", !hasQuery);
    // A half-typed date reads as "", which equals an unset date in the state, so no write happens.
    // Assigning regardless would wipe the parts already typed.
    if (date.value !== state.chatSearchDate) date.value = state.chatSearchDate;
    setDisabled(clearDate, state.chatSearchDate === "");
    for (const step of steps) setDisabled(step, hits.length === 0);
    row.classList.toggle("is-open", searchResultsOpen);
    setAttribute(row, "aria-expanded", String(searchResultsOpen));
    return row;
  };
}
