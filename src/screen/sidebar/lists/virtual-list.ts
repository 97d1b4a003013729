import { oncePerFrame } from "../../../core/async/next-frame";
import { buildElement } from "../../../core/dom/build-element";
import { setChildren } from "../../../core/dom/reconcile";
import { clamp } from "../../../core/numbers";
import { createChangeDetector } from "../../../core/same-inputs";

const VIRTUAL_CHATLIST_OVERSCAN = 6;
const FALLBACK_ROW_HEIGHT_PX = 56;

type DrawRows = (start: number, end: number) => HTMLElement[];

/** In pixels. */
interface Viewport {
  /** How far the first row has been scrolled past. */
  top: number;
  height: number;
  rowHeight: number;
}

/** The rows to keep on the page, from `start` up to but without `end`. */
function visibleRange({ top, height, rowHeight }: Viewport, count: number) {
  // A list that has just shrunk is about to be scrolled back to its new end.
  const y = clamp(top, 0, count * rowHeight - height);
  return {
    start: Math.max(0, Math.floor(y / rowHeight) - VIRTUAL_CHATLIST_OVERSCAN),
    end: Math.min(count, Math.ceil((y + height) / rowHeight) + VIRTUAL_CHATLIST_OVERSCAN),
  };
}

function buildSpacer(): HTMLElement {
  return buildElement("div", { class: "chatlist-virtual-spacer", "aria-hidden": true });
}

/**
 * Keeps only the rows near the scroller's viewport on the page, between two spacers. Drawing reads no layout:
 * it goes by the last measurement. When the block may have moved, it is measured again before the next paint.
 */
export function createVirtualChatlist(scroller: HTMLElement) {
  const above = buildSpacer();
  const below = buildSpacer();
  const items = buildElement("div", { class: "chatlist-virtual-items" });
  const block = buildElement("div", { class: "chatlist-virtual-block" }, [above, items, below]);
  const placeChanged = createChangeDetector();
  let count = 0;
  let drawRows: DrawRows = () => [];
  let viewport: Viewport | null = null;
  let drawn = { start: -1, end: -1 };

  function guessViewport(): Viewport {
    const styled = Number.parseFloat(getComputedStyle(scroller).getPropertyValue("--row-min-h"));
    return { top: 0, height: innerHeight, rowHeight: styled || FALLBACK_ROW_HEIGHT_PX };
  }

  function draw(view: Viewport): void {
    drawn = visibleRange(view, count);
    setChildren(items, drawRows(drawn.start, drawn.end));
    above.style.height = `${drawn.start * view.rowHeight}px`;
    below.style.height = `${(count - drawn.end) * view.rowHeight}px`;
  }

  // Offsets, not bounding boxes: a tab swipe scales the scroller.
  const measure = oncePerFrame(() => {
    if (!viewport || !block.isConnected) return;
    const first = items.firstElementChild;
    const rowHeight = (first instanceof HTMLElement && first.offsetHeight) || viewport.rowHeight;
    const resized = rowHeight !== viewport.rowHeight;
    viewport = { top: scroller.scrollTop - block.offsetTop, height: scroller.clientHeight, rowHeight };
    const { start, end } = visibleRange(viewport, count);
    if (resized || start !== drawn.start || end !== drawn.end) draw(viewport);
  });

  scroller.addEventListener("scroll", measure.schedule, { passive: true });
  const sizes = new ResizeObserver(measure.schedule);
  for (const element of [scroller, items]) sizes.observe(element);

  /** `rowsAbove` are those of the same scroller that are always drawn. */
  function render(rowsAbove: number, rowCount: number, drawRange: DrawRows): HTMLElement {
    if (placeChanged(rowsAbove, rowCount, block.isConnected)) measure.schedule();
    count = rowCount;
    drawRows = drawRange;
    viewport ??= guessViewport();
    draw(viewport);
    return block;
  }

  /** The scroller was put back to its top: the next drawing must not go by the old position. */
  function rewind(): void {
    if (viewport) viewport.top = 0;
  }

  /** Those at the places that are on the page. */
  function pickDrawn<Row>(rows: readonly Row[]): readonly Row[] {
    return rows.slice(drawn.start, drawn.end);
  }

  return { render, rewind, pickDrawn };
}
