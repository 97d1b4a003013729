/**
 * Works out the usable height and the state of the on-screen keyboard. No browser reports the keyboard, and
 * mobile ones contradict themselves while it moves, so it is inferred from how the heights differ.
 */
import { clamp } from "../../numbers";

/** How much of the layout must be covered to mean a keyboard: with a focused field, and on iOS just before. */
const KEYBOARD_GAP_PX = 32;
export const IOS_KEYBOARD_GAP_PX = 96;
/** A height below this is a glitch of the keyboard's animation. */
const MIN_PLAUSIBLE_HEIGHT_PX = 200;
const IOS_TOOLBAR_MIN_PX = 2;
/** Installed iOS may report a window that stops short of the screen's bottom by a strip of this size. */
const MIN_BOTTOM_STRIP_PX = 6;
const MAX_BOTTOM_STRIP_PX = 120;
const MAX_BOTTOM_GAP_PX = 44;

/** Sizes are whole pixels, and 0 when unknown. */
export interface ViewportReading {
  ios: boolean;
  standalone: boolean;
  windowHeight: number;
  documentHeight: number;
  screenHeight: number;
  visualHeight: number;
  visualTop: number;
  scale: number;
  safeBottomRaw: number;
  /** The window's height when the keyboard was last closed. */
  stableHeight: number;
  lastAppliedHeight: number;
  focused: boolean;
  /** iOS starts to move the viewport before the tapped field has the focus. */
  justTouchedField: boolean;
}

export function computeViewportMetrics(reading: ViewportReading) {
  const { ios, focused, windowHeight, documentHeight, screenHeight, visualHeight, stableHeight } = reading;
  const baseHeight = windowHeight || documentHeight || stableHeight || screenHeight;
  const { vvTop, vvBottom, coveredPx } = measureCoveredArea(reading);
  const keyboard = isKeyboardOpen(reading, coveredPx);
  const height =
    chooseHeight(reading, baseHeight, keyboard) || stableHeight || reading.lastAppliedHeight || screenHeight;

  return {
    height,
    keyboard,
    // What is too small for the app is left to the browser, which pans to the field.
    vvTop: height === visualHeight ? vvTop : 0,
    vvBottom,
    gapBottom: measureBottomGap(reading, baseHeight),
    safeBottomRaw: reading.safeBottomRaw,
    vhHeight: (keyboard && visualHeight) || baseHeight || height,
    // iOS at times leaves the page moved up when its keyboard has gone. Whoever has zoomed in may have moved it.
    leftMovedUp: ios && !focused && reading.scale <= 1 && reading.visualTop > 0 && coveredPx < IOS_KEYBOARD_GAP_PX,
  };
}

export type ViewportMetrics = ReturnType<typeof computeViewportMetrics>;

/** Where the visual viewport lies, what is left below it, and how much shorter it is than without a keyboard. */
function measureCoveredArea(reading: ViewportReading) {
  const { visualHeight } = reading;
  const currentHeight = Math.max(reading.windowHeight, reading.documentHeight);
  const layoutHeight = Math.max(currentHeight, reading.stableHeight);
  const limitHeight = Math.max(layoutHeight, reading.ios ? reading.screenHeight : 0);
  const vvTop = clamp(reading.visualTop, 0, limitHeight - visualHeight);
  return {
    vvTop,
    vvBottom: visualHeight && Math.max(0, (currentHeight || layoutHeight) - visualHeight - vvTop),
    coveredPx: visualHeight && layoutHeight - visualHeight,
  };
}

function isKeyboardOpen(reading: ViewportReading, coveredPx: number): boolean {
  const { focused, ios, justTouchedField, stableHeight, windowHeight } = reading;
  if (focused && coveredPx >= KEYBOARD_GAP_PX) return true;
  const shrinkPx = windowHeight ? stableHeight - windowHeight : 0;
  return ios && (focused || justTouchedField) && Math.max(coveredPx, shrinkPx) >= IOS_KEYBOARD_GAP_PX;
}

function chooseHeight({ ios, standalone, visualHeight }: ViewportReading, baseHeight: number, keyboard: boolean) {
  const underIosToolbar = ios && !standalone && baseHeight - visualHeight >= IOS_TOOLBAR_MIN_PX;
  const chosen = keyboard || underIosToolbar ? visualHeight || baseHeight : baseHeight;
  return chosen < MIN_PLAUSIBLE_HEIGHT_PX && baseHeight >= MIN_PLAUSIBLE_HEIGHT_PX ? baseHeight : chosen;
}

function measureBottomGap({ ios, standalone, screenHeight, safeBottomRaw }: ViewportReading, baseHeight: number) {
  if (!ios || !standalone) return 0;
  if (!screenHeight) return safeBottomRaw <= MAX_BOTTOM_STRIP_PX ? clamp(safeBottomRaw, 0, MAX_BOTTOM_GAP_PX) : 0;
  const strip = screenHeight - baseHeight;
  if (strip < MIN_BOTTOM_STRIP_PX || strip > MAX_BOTTOM_STRIP_PX) return 0;
  return Math.min(strip, safeBottomRaw || strip, MAX_BOTTOM_GAP_PX);
}
