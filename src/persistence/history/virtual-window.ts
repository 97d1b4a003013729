// A long conversation is drawn as a window of consecutive lines between two spacers.
import { clamp } from "../../core/numbers";
import type { DeviceCaps } from "../../core/platform/device/device-caps";

const MIN_ROW_HEIGHT_PX = 24;
const MAX_ROW_HEIGHT_PX = 140;
const UNMEASURED_ROW_HEIGHT_PX = 56;

export interface VirtualLimits {
  /** A chat with more lines than this is drawn as a window. */
  threshold: number;
  windowSize: number;
  /** Lines kept drawn above the visible area. */
  overscan: number;
}

export function virtualLimitsFor(device: Pick<DeviceCaps, "slowNetwork" | "constrained">): VirtualLimits {
  if (device.slowNetwork) return { threshold: 200, windowSize: 160, overscan: 45 };
  if (device.constrained) return { threshold: 240, windowSize: 200, overscan: 60 };
  return { threshold: 320, windowSize: 240, overscan: 80 };
}

export function shouldVirtualizeHistory(count: number, disabled: boolean, threshold: number): boolean {
  return !disabled && count > threshold;
}

export function clampAvgRowHeight(height: number | undefined): number {
  if (height === undefined || !Number.isFinite(height)) return UNMEASURED_ROW_HEIGHT_PX;
  return clamp(height, MIN_ROW_HEIGHT_PX, MAX_ROW_HEIGHT_PX);
}

export function maxVirtualStart(count: number, windowSize: number): number {
  return Math.max(0, count - windowSize);
}

/** Without a start, the last window. */
export function clampVirtualStart(count: number, start: number | undefined, windowSize: number): number {
  const last = maxVirtualStart(count, windowSize);
  return clamp(Math.floor(start ?? last), 0, last);
}

export function virtualWindowEnd(count: number, start: number, windowSize: number): number {
  return Math.min(count, Math.max(0, start) + windowSize);
}

/** The window that has the line in its middle. */
export function virtualStartForIndex(count: number, index: number, windowSize: number): number {
  return clampVirtualStart(count, index - Math.floor(windowSize / 2), windowSize);
}

/** Keeps the window on the same lines after `added` were put above them. */
export function shiftVirtualStart(start: number | undefined, added: number): number | null {
  return start === undefined ? null : start + Math.max(0, added);
}
