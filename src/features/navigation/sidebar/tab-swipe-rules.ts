import { clamp } from "../../../core/numbers";

const LOCK_DISTANCE_PX = 14;
const LOCK_LEAD_PX = 6;
const RELEASE_WINDOW_MS = 900;
const DIRECTION_RATIO = 1.5;
const FLING_PX_PER_MS = 0.9;
const FLING_MIN_PX = 34;
const BAND_RESISTANCE = 0.22;

/** How far the finger has moved since the press, in pixels. */
export interface Travel {
  dx: number;
  dy: number;
}

/** How the panel is drawn. */
export interface SwipePose {
  x: number;
  scale: number;
  opacity: number;
}

/** The system's own back and forward gestures start at the screen's edges. */
export function isInEdgeZone(x: number, viewportWidth: number): boolean {
  const zone = clamp(Math.round(viewportWidth * 0.06), 18, 28);
  return x <= zone || x >= viewportWidth - zone;
}

/** Null while the movement could still become either. */
export function classifyTravel({ dx, dy }: Travel): "swipe" | "scroll" | null {
  const leads = (a: number, b: number) => Math.abs(a) > Math.max(LOCK_DISTANCE_PX, Math.abs(b) + LOCK_LEAD_PX);
  if (leads(dy, dx)) return "scroll";
  return leads(dx, dy) ? "swipe" : null;
}

/** The panel follows the finger at first, and then resists like a rubber band. */
export function dragPose(dx: number, panelWidth: number): SwipePose {
  const distance = Math.abs(dx);
  const bandStart = Math.max(72, Math.round(panelWidth * 0.28));
  const offset = Math.min(distance, bandStart) + Math.max(0, distance - bandStart) * BAND_RESISTANCE;
  const progress = Math.min(1, distance / panelWidth);
  return { x: Math.sign(dx) * offset, scale: 1 - 0.025 * progress, opacity: 1 - 0.1 * progress };
}

/** Whether a released swipe was quick, straight and long enough to turn the tab. */
export function isCommitted({ dx, dy }: Travel, elapsedMs: number, viewportWidth: number): boolean {
  const distance = Math.abs(dx);
  if (elapsedMs > RELEASE_WINDOW_MS || distance < DIRECTION_RATIO * Math.abs(dy)) return false;
  const isFling = distance > FLING_MIN_PX && distance / elapsedMs > FLING_PX_PER_MS;
  return isFling || distance >= Math.round(clamp(viewportWidth * 0.14, 50, 110));
}
