import {
  clampAvgRowHeight,
  clampVirtualStart,
  maxVirtualStart,
  shouldVirtualizeHistory,
  type VirtualLimits,
  virtualStartForIndex,
  virtualWindowEnd,
} from "../../persistence/history/virtual-window";
import { spacerLines } from "./drawn-lines";
import type { ReaderPlace } from "./reader-place";
import { getChatHistoryViewportRuntime } from "./viewport-runtime";

const MIN_MOVE_ROWS = 8;
/** Every new line moves the average a little. Following that would lay the chat out again for a mere redraw. */
const ROW_PX_TOLERANCE = 1;
/** Enough to fill a tall screen. */
export const TAIL_MESSAGES = 50;

interface WindowPosition {
  msgsLength: number;
  currentStart: number;
  /** The message at the top of the view. */
  readerIndex: number;
}

/** The window stays where it is until the reader has drifted by half the overscan, so scrolling redraws rarely. */
export function computeVirtualStart(position: WindowPosition, limits: VirtualLimits): number {
  const { msgsLength, currentStart, readerIndex } = position;
  const { windowSize, overscan } = limits;
  const current = clampVirtualStart(msgsLength, currentStart, windowSize);
  const targetStart = clampVirtualStart(msgsLength, readerIndex - overscan, windowSize);
  // Near either end the target stops short, and a small move is all that is left to make.
  const atEitherEnd = targetStart === 0 || targetStart === maxVirtualStart(msgsLength, windowSize);
  const minMove = atEitherEnd ? 1 : Math.max(MIN_MOVE_ROWS, Math.floor(overscan / 2));
  return Math.abs(targetStart - current) < minMove ? current : targetStart;
}

function startFor(place: ReaderPlace, count: number, drawnStart: number, limits: VirtualLimits): number {
  if (place.kind === "end") return maxVirtualStart(count, limits.windowSize);
  if (place.kind === "jump") return virtualStartForIndex(count, place.index, limits.windowSize);
  const currentStart = drawnStart + (place.kind === "line" ? place.shift : 0);
  return computeVirtualStart({ msgsLength: count, currentStart, readerIndex: place.index }, limits);
}

interface WindowOptions {
  key: string;
  count: number;
  /** A search draws every message. */
  searchActive: boolean;
  place: ReaderPlace;
  /** Only the newest messages, for the first frame of a chat that opens at its end. */
  tailOnly: boolean;
  limits: VirtualLimits;
}

/** The messages to draw, which always hold the reader's place, and the spacers that stand for the rest. */
export function chooseWindow(host: Element, { key, count, searchActive, place, tailOnly, limits }: WindowOptions) {
  const { drawn, virtualAvgHeights } = getChatHistoryViewportRuntime(host);
  const virtual = shouldVirtualizeHistory(count, searchActive, limits.threshold);
  const start = virtual ? startFor(place, count, drawn?.start ?? 0, limits) : 0;
  const virtualEnd = virtual ? virtualWindowEnd(count, start, limits.windowSize) : count;
  const virtualStart = tailOnly ? Math.max(start, count - TAIL_MESSAGES) : start;
  const rowPx = clampAvgRowHeight(virtualAvgHeights.get(key));
  const [topSpacerPx, bottomSpacerPx] = [Math.round(virtualStart * rowPx), Math.round((count - virtualEnd) * rowPx)];
  return { virtualStart, virtualEnd, topSpacerPx, bottomSpacerPx };
}

/** Measures the drawn lines for the spacers of the next redraw. */
export function measureAverageRowHeight(host: Element, lines: HTMLElement): void {
  const { drawn, virtualAvgHeights } = getChatHistoryViewportRuntime(host);
  const spacers = spacerLines(host);
  if (!drawn || spacers.length === 0) return;
  const linesPx = spacers.reduce((rest, spacer) => rest - spacer.offsetHeight, lines.scrollHeight);
  const rowPx = clampAvgRowHeight(linesPx / Math.max(1, lines.childElementCount - spacers.length));
  const knownPx = virtualAvgHeights.get(drawn.key) ?? 0;
  if (Math.abs(rowPx - knownPx) >= ROW_PX_TOLERANCE) virtualAvgHeights.set(drawn.key, rowPx);
}
