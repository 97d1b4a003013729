/*
 * Cancels one-finger moves that are clearly horizontal while the host is scrolled to its top or
 * bottom. The start of a touch stores the origin that later moves are measured from, and its end
 * or cancellation clears it.
 */
import { closestToTarget } from "../../core/dom/event-target";
import { getMaxScrollTop } from "../scroll/sticky-bottom";

const MIN_MOVE_PX = 12;
const HORIZONTAL_LEAD_PX = 10;
const CONTROLS = "input, textarea, [contenteditable], button, a";

function onlyTouch({ touches }: TouchEvent): Touch | undefined {
  return touches.length === 1 ? touches[0] : undefined;
}

/** At either end of the chat, a browser takes a sideways swipe for its own back and forward gesture. */
export function installEdgeSwipeGuard(host: HTMLElement): void {
  let start: { x: number; y: number } | null = null;

  function onTouchStart(event: TouchEvent): void {
    const touch = onlyTouch(event);
    const onControl = closestToTarget(event, CONTROLS);
    // A second finger also lands here and clears the origin, so a pinch is left to the browser.
    start = touch && !onControl ? { x: touch.clientX, y: touch.clientY } : null;
  }

  function onTouchMove(event: TouchEvent): void {
    const touch = onlyTouch(event);
    if (!start || !touch || !event.cancelable) return;
    const [dx, dy] = [Math.abs(touch.clientX - start.x), Math.abs(touch.clientY - start.y)];
    // With 20 px down, 30 px across is still left alone, because 30 is not more than 20 + 10,
    // while 31 px counts.
    if (Math.hypot(dx, dy) < MIN_MOVE_PX || dx <= dy + HORIZONTAL_LEAD_PX) return;
    if (host.scrollTop <= 0 || host.scrollTop >= getMaxScrollTop(host) - 1) event.preventDefault();
  }

  function stopTracking(): void {
    start = null;
  }

  host.addEventListener("touchstart", onTouchStart, { passive: true });
  // A passive listener could not cancel the move, so this one has to be active.
  host.addEventListener("touchmove", onTouchMove, { passive: false });
  host.addEventListener("touchend", stopTracking, { passive: true });
  host.addEventListener("touchcancel", stopTracking, { passive: true });
}
