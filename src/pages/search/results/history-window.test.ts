/*
 * Checks when the history window moves its drawn rows, using 200 rows, fake timers and a faked
 * list position in place of real scrolling. The expected numbers are the first drawn row, which is
 * the scrolled row less 24 rows of overscan, kept between 0 and 120.
 */
import { expect, test, vi } from "vitest";
import { buildElement } from "../../../core/dom/build-element";
import { createHistoryWindow } from "./history-window";

/**
 * The least row height the window accepts. Rows that measure 0 px high bring its estimate down to
 * this, so positions convert back to whole rows.
 */
const ROW_PX = 40;
const FRAME_MS = 16;

function showRows() {
  vi.useFakeTimers();
  const rows = Array.from({ length: 200 }, (_, index) => String(index));
  const draw = () => historyWindow.draw(rows, (text) => buildElement("div", { class: "row-history" }, [text]));
  const historyWindow = createHistoryWindow(draw);
  const list = draw();
  document.body.append(buildElement("div", { class: "chat-host" }, [list]));
  // Lets the first measuring run, so the scrolls that follow are counted in 40 px rows and not in
  // the 64 px estimate.
  vi.advanceTimersByTime(100);

  function scrollToRow(row: number, waitMs: number): void {
    list.getBoundingClientRect = () => new DOMRect(0, -row * ROW_PX);
    historyWindow.followScroll();
    vi.advanceTimersByTime(waitMs);
  }

  return { scrollToRow, firstDrawnRow: () => Number(list.querySelector(".row-history")?.textContent) };
}

// Row 60 starts the window at 36; row 70 asks for 46, and 10 rows are under the 12 needed. The
// other cases also end with a step of 10, from 10 to 0 and from 110 to 120, but those reach an
// end.
test.each([
  ["a small move is skipped", [60, 70], 36],
  ["but not one to the first row", [50, 34, 0], 0],
  ["nor one to the last row", [134, 190], 120],
])("%s", (_, scrolls, expected) => {
  const { scrollToRow, firstDrawnRow } = showRows();
  for (const row of scrolls) scrollToRow(row, 100);
  expect(firstDrawnRow()).toBe(expected);
});

test("a move that comes too soon after the last one is made later, without another scroll", () => {
  const { scrollToRow, firstDrawnRow } = showRows();
  scrollToRow(40, FRAME_MS);
  // One frame after the move to 16, so 116 has to wait until the 80 ms spacing is over.
  scrollToRow(140, FRAME_MS);
  expect(firstDrawnRow()).toBe(16);
  vi.advanceTimersByTime(100);
  expect(firstDrawnRow()).toBe(116);
});
