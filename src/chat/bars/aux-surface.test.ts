/*
 * Draws the pinned bar and the search regions through the real surface, into detached elements,
 * and reads the resulting text and rows back. Each table row is one case: the pins or hits with
 * the active one, then the expected counter, hint and number of buttons or rows. No module loading
 * is involved, because the surface is created directly.
 */
import { expect, test } from "vitest";
import { buildElement } from "../../core/dom/build-element";
import { formatTimeHm } from "../../core/format/time/time-of-day";
import { signedInState } from "../../testing/app-store";
import { BASE_TS, incoming } from "../../testing/messages";
import { createChatAuxSurface } from "./aux-surface";

const textOf = (root: Element, selector: string) => root.querySelector(selector)?.textContent;

function drawPins(pinnedIds: number[], activeRaw: number | null): HTMLElement {
  // The text is one letter over 140, so the expected preview is 137 letters plus three dots. The
  // file's 1536 bytes are 1.5 KB, which the summary rounds to 2 KB.
  const msgs = [
    incoming(5, { text: "я".repeat(141) }),
    incoming(9, { attachment: { kind: "file", name: "план.pdf", size: 1536 } }),
  ];
  const mount = buildElement("div");
  createChatAuxSurface().renderPinnedSurface({ mount, msgs, pinnedIds, activeRaw });
  return mount;
}

// An active id outside the list (40) or null counts as the first pin. A single pin has no counter
// and one button.
test.each([
  [[5, 9, 12], 9, "2/3", 4],
  [[5, 9, 12], 40, "1/3", 4],
  [[5, 9], null, "1/2", 3],
  [[5], 5, undefined, 1],
])("pins %j with the active one %j count %s and offer %i buttons", (ids, active, counter, buttons) => {
  const bar = drawPins(ids, active);
  expect(textOf(bar, ".chat-pinned-count")).toBe(counter);
  expect(bar.querySelectorAll(".chat-pinned-actions button")).toHaveLength(buttons);
});

// Pin 12 has no message among those drawn, so its summary is made from the id alone.
test.each([
  [5, ["Закреплено", `${"я".repeat(137)}...`, `#5 · ${formatTimeHm(BASE_TS + 5)}`]],
  [9, ["PDF закреплён", "план.pdf", `PDF · 2 KB · ${formatTimeHm(BASE_TS + 9)}`]],
  [12, ["Закреплено", "Сообщение #12", "#12"]],
])("pin %i is summarised", (id, texts) => {
  const bar = drawPins([id], id);
  expect(["label", "preview", "meta"].map((part) => textOf(bar, `.chat-pinned-${part}`))).toEqual(texts);
});

// Positions count from zero, so 10 reads as 11. At most 200 rows are drawn: position 400 of 450
// moves the window to the last 200, 251-450.
test.each([
  [450, 10, "11/450", "Показаны 1-200 из 450", 200],
  [450, 400, "401/450", "Показаны 251-450 из 450", 200],
  [3, 2, "3/3", undefined, 3],
  [0, 0, "0/0", undefined, 0],
])("%i hits at position %i read %s", (count, activePos, counter, hint, rows) => {
  const layout = { chatSearchFooter: buildElement("div"), chatSearchResults: buildElement("div") };
  // Ids equal positions here, which lets the check of the current row name its message by
  // activePos.
  const hits = Array.from({ length: count }, (_, index) => index);
  const state = signedInState({ chatSearchOpen: true, chatSearchQuery: "message" });
  const request = { layout, state, hits, activePos, searchResultsOpen: true, mobileUi: false };
  createChatAuxSurface().renderSearchDeferredSurface({ ...request, msgs: hits.map((id) => incoming(id)) });
  expect(textOf(layout.chatSearchFooter, ".chat-search-count")).toBe(counter);
  expect(textOf(layout.chatSearchResults, ".chat-search-results-hint")).toBe(hint);
  expect(layout.chatSearchResults.querySelectorAll(".chat-search-result")).toHaveLength(rows);
  const current = textOf(layout.chatSearchResults, "[aria-current] .chat-search-result-text");
  expect(current).toBe(rows > 0 ? `message ${activePos}` : undefined);
});
