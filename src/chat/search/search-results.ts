/*
 * Draws the list of search hits as buttons, each with a preview, a time and, where it helps, a
 * sender. The render function cuts a window of hits around the current one, turns each into a row
 * through a cache, and returns the list, preceded by a hint when the hits exceed the window. The
 * elements and the cache are shared by all renders of one instance.
 */
import { buildElement } from "../../core/dom/build-element";
import { createElementCache, setAttribute, setChildren, setText } from "../../core/dom/reconcile";
import { getSenderLabel } from "../../core/format/labels";
import { getMessagePreviewText, truncatePreviewText } from "../../core/format/message-preview";
import { formatTimeHm } from "../../core/format/time/time-of-day";
import type { ChatMessage } from "../../core/model/message";
import { clamp } from "../../core/numbers";
import type { ChatSearchSurfaceRequest } from "../bars/aux-mounts";

const MAX_ROWS = 200;

function buildResultRow(message: ChatMessage, sender: string): HTMLElement {
  const text = truncatePreviewText(getMessagePreviewText(message));
  return buildElement("button", { class: "chat-search-result", type: "button", "data-action": "chat-search-result" }, [
    buildElement("div", { class: "chat-search-result-body" }, [
      buildElement("div", { class: "chat-search-result-text ellipsis" }, [text]),
      buildElement("div", { class: "chat-search-result-meta" }, [
        sender !== "" && buildElement("span", { class: "chat-search-result-from ellipsis" }, [sender]),
        buildElement("span", { class: "chat-search-result-time" }, [formatTimeHm(message.ts)]),
      ]),
    ]),
  ]);
}

/** The list of hits; of a long one, only the rows around the current hit. */
export function createSearchResults() {
  const hint = buildElement("div", { class: "chat-search-results-hint" });
  const list = buildElement("div", { class: "chat-search-results-list", role: "list" });
  const empty = buildElement("div", { class: "chat-search-results-empty" }, ["Ничего не найдено"]);
  const keptRows = createElementCache();

  // Here index is the line in msgs and position the place among all hits, not within the window. A
  // hit whose line is missing yields no row.
  function renderRow({ state, msgs, activePos }: ChatSearchSurfaceRequest, index: number, position: number) {
    const message = msgs[index];
    if (!message) return [];
    const showsSender = state.selected?.kind !== "dm" && message.kind !== "sys";
    const sender = showsSender ? getSenderLabel(state, message.from) : "";
    // The content is built from the message and sender only. Whatever else can change, such as the
    // active mark and the hit position, is set below on each render, because a kept row does not
    // pass through the builder again.
    const row = keptRows.get(String(index), [message, sender], () => buildResultRow(message, sender));
    row.classList.toggle("is-active", position === activePos);
    setAttribute(row, "data-msg-idx", String(index));
    setAttribute(row, "data-hit-pos", String(position));
    setAttribute(row, "aria-current", position === activePos ? "true" : null);
    return [row];
  }

  return function renderSearchResults(request: ChatSearchSurfaceRequest): HTMLElement[] {
    const { hits, activePos } = request;
    // With 500 hits and activePos 250 the window starts at 150 and the hint reads 151-350. At
    // activePos 490 the start is held at 300, so the last window is still full.
    const start = clamp(activePos - MAX_ROWS / 2, 0, hits.length - MAX_ROWS);
    const shown = hits.slice(start, start + MAX_ROWS);
    const rows = shown.flatMap((index, offset) => renderRow(request, index, start + offset));
    keptRows.sweep();
    setChildren(list, rows.length > 0 ? rows : [empty]);
    setText(hint, `Показаны ${start + 1}-${start + rows.length} из ${hits.length}`);
    return hits.length > MAX_ROWS ? [hint, list] : [list];
  };
}
