/*
 * Turns pointer events on the image viewer into zooming, panning and steps through an album.
 * Pressing a pointer picks one gesture from the number of fingers and the zoom, moves feed that
 * gesture, and the release ends it or hands a pinch over to a pan. The handlers share the current
 * gesture, the map of fingers and a time until which clicks are ignored, because browsers may send
 * a click after a drag.
 */
import { stopEvent } from "../../../core/dom/stop-event";
import type { ImageZoom, Point } from "./image-zoom";

/**
 * A swipe of 60 px sideways and 40 down counts, since 60 reaches max(55, 48). With 60 down it
 * doesn't, since 72 would be needed.
 */
const VIEWER_SWIPE_MIN_PX = 55;
const SWIPE_DOMINANCE = 1.2;
/**
 * Lower than the final limits, so that a sideways move is claimed from the browser before it is
 * known whether it will be long enough to step.
 */
const EARLY_SWIPE_PX = 12;
const EARLY_SWIPE_DOMINANCE = 1.1;
const PAN_START_PX = 4;
/** How long after each gesture a click is taken for its tail. */
const QUIET_MS = { swipe: 650, pinch: 500, pan: 400 };

type ViewerGestureState =
  | { kind: "pan"; pointerId: number; start: Point; scroll: Point; moved: boolean }
  | { kind: "swipe"; pointerId: number; start: Point }
  | { kind: "pinch"; startDistance: number; startLevel: number };

/**
 * Null means that there is no image on that side. If both are null, no swipe begins.
 */
export interface AlbumSteps {
  onPrev: (() => void) | null;
  onNext: (() => void) | null;
}

const pointOf = ({ clientX, clientY }: MouseEvent): Point => ({ x: clientX, y: clientY });
const travelFrom = (start: Point, { clientX, clientY }: MouseEvent) => ({ x: clientX - start.x, y: clientY - start.y });
const isFingerOrPen = ({ pointerType }: PointerEvent) => pointerType === "touch" || pointerType === "pen";

function isOver(element: Element, { x, y }: Point): boolean {
  const { left, right, top, bottom } = element.getBoundingClientRect();
  return x >= left && x <= right && y >= top && y <= bottom;
}

/** A click zooms, a drag pans the zoomed image, two fingers pinch, and a swipe steps through the album. */
export function installImageGestures(image: HTMLElement, scroller: HTMLElement, zoom: ImageZoom, steps: AlbumSteps) {
  /** In the order in which they went down. */
  const fingers = new Map<number, Point>();
  let gesture: ViewerGestureState | null = null;
  let quietUntilMs = 0;

  function setGesture(next: ViewerGestureState | null): void {
    gesture = next;
    // A swipe leaves the scroller as it is, so the class marks only pans and pinches.
    scroller.classList.toggle("viewer-panning", next !== null && next.kind !== "swipe");
  }

  function suppressClicks(after: keyof typeof QUIET_MS): void {
    quietUntilMs = Date.now() + QUIET_MS[after];
  }

  function panFrom(pointerId: number, start: Point): ViewerGestureState {
    return { kind: "pan", pointerId, start, scroll: { x: scroller.scrollLeft, y: scroller.scrollTop }, moved: false };
  }

  function measurePinch() {
    // A map keeps its order when a finger's position is updated, so the same two fingers are
    // measured throughout and a third is ignored.
    const [a, b] = fingers.values();
    if (!a || !b) return null;
    return { distance: Math.hypot(a.x - b.x, a.y - b.y), middle: { x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 } };
  }

  // The order matters: two fingers pinch at any zoom, and a single pointer swipes only while the
  // image is not zoomed, since it pans otherwise.
  function gestureStartedBy(event: PointerEvent): ViewerGestureState | null {
    const pinch = isFingerOrPen(event) && measurePinch();
    if (pinch) return { kind: "pinch", startDistance: pinch.distance, startLevel: zoom.getLevel() };
    if (zoom.isZoomed()) return panFrom(event.pointerId, pointOf(event));
    return steps.onPrev || steps.onNext ? { kind: "swipe", pointerId: event.pointerId, start: pointOf(event) } : null;
  }

  function handleDown(event: PointerEvent): void {
    // Fingers are recorded before the gesture is chosen, or the second one would not be seen as a
    // pinch. A mouse counts only with its main button on a zoomed image.
    if (isFingerOrPen(event)) fingers.set(event.pointerId, pointOf(event));
    else if (event.pointerType !== "mouse" || event.button !== 0 || !zoom.isZoomed()) return;
    const started = gestureStartedBy(event);
    setGesture(started);
    if (started && started.kind !== "swipe") event.preventDefault();
    scroller.setPointerCapture(event.pointerId);
  }

  function movePinch({ startDistance, startLevel }: Extract<ViewerGestureState, { kind: "pinch" }>): boolean {
    const pinch = measurePinch();
    if (pinch && pinch.distance > 0 && startDistance > 0) {
      // Reckoned from the start and not from the last move, so that errors don't add up: fingers
      // going from 100 to 200 px apart at level 1.5 give level 3.
      zoom.applyViewerZoom((startLevel * pinch.distance) / startDistance, zoom.toImagePoint(pinch.middle));
      suppressClicks("pinch");
    }
    return true;
  }

  function moveSwipe({ x, y }: Point): boolean {
    const isSideways = Math.abs(x) > Math.max(EARLY_SWIPE_PX, Math.abs(y) * EARLY_SWIPE_DOMINANCE);
    if (isSideways) suppressClicks("swipe");
    return isSideways;
  }

  function movePan(pan: Extract<ViewerGestureState, { kind: "pan" }>, { x, y }: Point): boolean {
    // Once set, this stays set, so a drag that returns to its start is still not taken for a
    // click.
    pan.moved ||= Math.max(Math.abs(x), Math.abs(y)) > PAN_START_PX;
    // The content follows the pointer: from a scroll position of 200, a drag of 30 px to the right
    // leads to 170.
    scroller.scrollTo(Math.round(pan.scroll.x - x), Math.round(pan.scroll.y - y));
    return pan.moved;
  }

  /** Answers whether the move belongs to a gesture. */
  function followMove(event: PointerEvent): boolean {
    if (fingers.has(event.pointerId)) fingers.set(event.pointerId, pointOf(event));
    // Comes before the check of the pointer, because a pinch belongs to two of them and holds no
    // pointerId.
    if (gesture?.kind === "pinch") return movePinch(gesture);
    if (gesture?.pointerId !== event.pointerId) return false;
    const travel = travelFrom(gesture.start, event);
    return gesture.kind === "pan" ? movePan(gesture, travel) : moveSwipe(travel);
  }

  function endSwipe({ x, y }: Point): void {
    // The stricter limits apply here, and the zoom is looked at again, as it may have changed
    // since the swipe began.
    if (zoom.isZoomed() || Math.abs(x) < Math.max(VIEWER_SWIPE_MIN_PX, Math.abs(y) * SWIPE_DOMINANCE)) return;
    suppressClicks("swipe");
    // Moving to the left brings the next image. At the end of the album the step is null and
    // nothing happens.
    (x < 0 ? steps.onNext : steps.onPrev)?.();
  }

  function handleRelease(event: PointerEvent): void {
    const ended = gesture;
    if (!ended && fingers.size === 0) return;
    event.preventDefault();
    // Must precede the pinch branch, which counts the fingers that are left.
    fingers.delete(event.pointerId);
    if (ended?.kind === "pinch") {
      const [remaining, second] = fingers;
      // With two fingers still down the pinch goes on. A single one pans from its last known
      // position if the image is zoomed, so the picture doesn't jump.
      if (!second) setGesture(remaining && zoom.isZoomed() ? panFrom(...remaining) : null);
      return;
    }
    setGesture(null);
    if (ended?.kind === "pan" && ended.moved) suppressClicks("pan");
    // A cancelled pointer may report no position, which would read as a long swipe to the left.
    const isSwipe = ended?.kind === "swipe" && ended.pointerId === event.pointerId && event.type === "pointerup";
    if (isSwipe) endSwipe(travelFrom(ended.start, event));
  }

  // Heard on the scroller: once that has captured the pointer, the click is its own and not the image's.
  function handleClick(event: MouseEvent): void {
    // Ignores the tail of a gesture, the second click of a double click, which would undo the
    // first, and clicks beside the image.
    if (Date.now() < quietUntilMs || event.detail > 1 || !isOver(image, pointOf(event))) return;
    stopEvent(event);
    zoom.toggle(zoom.toImagePoint(pointOf(event)));
  }

  scroller.addEventListener("pointerdown", handleDown);
  // The browser's own handling is stopped only for moves that a gesture has claimed.
  scroller.addEventListener("pointermove", (event) => followMove(event) && event.preventDefault());
  scroller.addEventListener("pointerup", handleRelease);
  scroller.addEventListener("pointercancel", handleRelease);
  scroller.addEventListener("click", handleClick);
}
