/*
 * Keeps one list element and fills it with either the whole result or, past 120 rows, 80 of them
 * between two spacers. A scroll or a draw schedules a frame that works out the wanted first row;
 * if the move is worth it, `start` changes and `redraw` is called, which must come back to `draw`.
 * The drawn rows are measured as well, since spacer heights and scroll positions both rest on the
 * estimated row height.
 */
import { oncePerFrame } from "../../../core/async/next-frame";
import { createSpacing } from "../../../core/async/spacing";
import { buildElement } from "../../../core/dom/build-element";
import { setChildren } from "../../../core/dom/reconcile";
import { clamp } from "../../../core/numbers";

const SEARCH_VIRTUAL_THRESHOLD = 120;
const SEARCH_VIRTUAL_WINDOW = 80;
const SEARCH_OVERSCAN_ROWS = 24;
const SEARCH_VIRTUAL_MIN_MOVE = 12;
const SEARCH_VIRTUAL_THROTTLE_MS = 80;
const SEARCH_ROW_HEIGHT_ESTIMATE = 64;
const MIN_ROW_HEIGHT_PX = 40;
const MAX_ROW_HEIGHT_PX = 120;

function buildSpacer(side: "top" | "bottom", heightPx: number): HTMLElement | false {
  // At either end of the list there is nothing to stand for, and false leaves the spacer out.
  if (heightPx <= 0) return false;
  const spacer = buildElement("div", {
    class: "search-virtual-spacer",
    "data-virtual-spacer": side,
    "aria-hidden": true,
  });
  spacer.style.height = `${heightPx}px`;
  return spacer;
}

/** The list of found messages. Of a long one it draws the rows around the viewport; spacers stand for the rest. */
export function createHistoryWindow(redraw: () => void) {
  const list = buildElement("div", { class: "search-history-list" });
  const moves = createSpacing(SEARCH_VIRTUAL_THROTTLE_MS);
  let rowCount = 0;
  let start = 0;
  let rowHeightPx = SEARCH_ROW_HEIGHT_ESTIMATE;

  const isVirtual = () => rowCount > SEARCH_VIRTUAL_THRESHOLD;
  // With 200 rows the last start is 120, so a long list gets its full 80 rows even at the bottom.
  // A short list starts at 0.
  const clampStart = (row: number) => (isVirtual() ? clamp(row, 0, rowCount - SEARCH_VIRTUAL_WINDOW) : 0);

  /** Small moves are skipped, except to either end: no further scrolling could reach the rows left out there. */
  function isWorthMoving(wanted: number): boolean {
    const isAtEnd = wanted === 0 || wanted === rowCount - SEARCH_VIRTUAL_WINDOW;
    return Math.abs(wanted - start) >= (isAtEnd ? 1 : SEARCH_VIRTUAL_MIN_MOVE);
  }

  const syncSearchVirtualWindow = oncePerFrame((): void => {
    const scroller = list.closest(".chat-host");
    if (!scroller || !isVirtual()) return;
    const scrolledPastPx = scroller.getBoundingClientRect().top - list.getBoundingClientRect().top;
    // Scrolled 3000 px past the top of the list at 64 px a row, the viewport begins at row 46;
    // less the overscan, the window starts at 22. Above the list the result is negative and is
    // clamped to 0.
    const wanted = clampStart(Math.floor(scrolledPastPx / rowHeightPx) - SEARCH_OVERSCAN_ROWS);
    if (!isWorthMoving(wanted)) return;
    // Asked last, so that a skipped move does not use up the spacing for one that matters.
    if (moves.pass("window")) {
      start = wanted;
      redraw();
    } else {
      // This may have been the last scroll, so a move that comes too soon is put off, not dropped.
      syncSearchVirtualWindow.schedule();
    }
  });

  const measureRows = oncePerFrame(() => {
    if (!list.isConnected || !isVirtual()) return;
    // Counts on `drawRow` giving its rows the class `row-history`. Without such rows the average
    // would be 0 divided by 0.
    const heights = [...list.querySelectorAll(".row-history")].map((row) => row.getBoundingClientRect().height);
    const averagePx = heights.reduce((sum, height) => sum + height, 0) / heights.length;
    const measuredPx = clamp(averagePx, MIN_ROW_HEIGHT_PX, MAX_ROW_HEIGHT_PX);
    // Ends the circle of draw, measure and redraw once the estimate is within a pixel.
    if (Math.abs(measuredPx - rowHeightPx) < 1) return;
    rowHeightPx = measuredPx;
    redraw();
  });

  function draw<Row>(rows: readonly Row[], drawRow: (row: Row) => Node): HTMLElement {
    rowCount = rows.length;
    // The list may have shrunk since the last draw: a start of 120 becomes 70 when 150 rows are
    // left.
    start = clampStart(start);
    const end = isVirtual() ? start + SEARCH_VIRTUAL_WINDOW : rowCount;
    setChildren(list, [
      buildSpacer("top", start * rowHeightPx),
      ...rows.slice(start, end).map(drawRow),
      buildSpacer("bottom", (rowCount - end) * rowHeightPx),
    ]);
    if (isVirtual()) {
      // Both wait for a frame, when the new rows can be measured in place. The position is checked
      // again because a changed row count or height can put other rows in view without a scroll.
      measureRows.schedule();
      syncSearchVirtualWindow.schedule();
    }
    return list;
  }

  return { draw, followScroll: syncSearchVirtualWindow.schedule };
}
