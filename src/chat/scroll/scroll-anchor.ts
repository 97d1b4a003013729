import { type ChatMessage, findSameMessage } from "../../core/model/message";
import { centredScrollTop, findMessageLine, firstIndexOfLine, locateLines } from "./drawn-lines";
import { isChatAtEnd, isRewrapped, stickToBottom } from "./sticky-bottom";
import {
  type AnchoredLine,
  getChatHistoryViewportRuntime,
  markViewportCompensated,
  type ScrollAnchor,
} from "./viewport-runtime";

const MIN_COMPENSATION_PX = 1;
const SHIFT_ANCHOR_TOLERANCE_PX = 2;

/**
 * The lines in view, or the nearest one when none is. A line is held by its lower edge where that shows:
 * what changes in the first line in view (its picture, or the name above it) then moves nothing below.
 */
export function captureScrollAnchor(host: Element): ScrollAnchor | null {
  const { drawn } = getChatHistoryViewportRuntime(host);
  const { visible, nearest } = locateLines(host);
  if (!drawn || !nearest) return null;
  const viewBottom = host.getBoundingClientRect().bottom;
  const lines = (visible.length > 0 ? visible : [nearest]).flatMap((line): AnchoredLine[] => {
    const index = firstIndexOfLine(line);
    const message = drawn.msgs[index];
    const box = line.getBoundingClientRect();
    const edge = box.bottom <= viewBottom || visible.length === 0 ? "bottom" : "top";
    return message ? [{ message, index, edge, y: box[edge] }] : [];
  });
  return { key: drawn.key, lines, scrollTop: host.scrollTop, width: host.clientWidth };
}

export function captureShiftAnchor(host: Element): void {
  getChatHistoryViewportRuntime(host).shiftAnchor = captureScrollAnchor(host);
}

/**
 * The first anchored line whose message is still in the conversation, with its index of today. One that the server has
 * goes before an unsent one, which can move: an older page may belong between it and the lines below.
 */
export function relocateAnchor(anchor: ScrollAnchor, msgs: readonly ChatMessage[]) {
  const stored = anchor.lines.filter(({ message }) => message.id);
  for (const line of [...stored, ...anchor.lines]) {
    const { message, index: was } = line;
    const index = msgs[was] === message ? was : findSameMessage(msgs, message);
    if (index >= 0) return { line: { ...line, index }, shift: index - was };
  }
  return null;
}

/** Scrolls by as much as the line has moved on the screen. */
export function restoreAnchoredLine(host: HTMLElement, { index, edge, y }: AnchoredLine): void {
  const line = findMessageLine(host, index);
  const delta = line ? line.getBoundingClientRect()[edge] - y : 0;
  if (Math.abs(delta) < MIN_COMPENSATION_PX) return;
  host.scrollTop += delta;
  markViewportCompensated(host);
}

/** Takes the anchor anew when the view has been scrolled since it was taken, and answers whether it had. */
export function refreshShiftAnchor(host: Element): boolean {
  const { shiftAnchor } = getChatHistoryViewportRuntime(host);
  if (isRewrapped(host)) return false;
  if (shiftAnchor && Math.abs(host.scrollTop - shiftAnchor.scrollTop) <= SHIFT_ANCHOR_TOLERANCE_PX) return false;
  captureShiftAnchor(host);
  return true;
}

/** For changes of size between redraws: a picture that has loaded, a composer that has grown. */
export function keepPlaceAfterResize(host: HTMLElement): void {
  const { drawn, shiftAnchor, jumpedTo } = getChatHistoryViewportRuntime(host);
  if (!drawn) return;
  if (isChatAtEnd(host, drawn.key)) {
    stickToBottom(host, drawn.key);
    return;
  }
  // A phone's keyboard comes up after the jump, and may cover its target.
  const target = jumpedTo && findMessageLine(host, findSameMessage(drawn.msgs, jumpedTo));
  if (target && target.getBoundingClientRect().bottom > host.getBoundingClientRect().bottom) {
    host.scrollTop = centredScrollTop(host, target);
    captureShiftAnchor(host);
    return;
  }
  const [line] = shiftAnchor?.lines ?? [];
  if (refreshShiftAnchor(host) || !line) return;
  restoreAnchoredLine(host, line);
  captureShiftAnchor(host);
}
