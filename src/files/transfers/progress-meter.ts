/** Every report redraws the screen, and on a fast link a hundred of them would take longer than the bytes. */
const MIN_REPORT_INTERVAL_MS = 200;

/** What a transfer's record last heard of its progress. */
export interface ProgressMeter {
  lastProgress: number;
  lastProgressAt: number;
}

export const NO_PROGRESS: Readonly<ProgressMeter> = { lastProgress: 0, lastProgressAt: 0 };

/** Moves the meter on, and answers whether its new percentage is to be shown. */
export function advanceProgress(meter: ProgressMeter, movedBytes: number, size: number): boolean {
  const progress = size > 0 ? Math.min(100, Math.round((movedBytes * 100) / size)) : 0;
  const now = Date.now();
  const isTooSoon = now - meter.lastProgressAt < MIN_REPORT_INTERVAL_MS && progress < 100;
  if (progress === meter.lastProgress || isTooSoon) return false;
  meter.lastProgress = progress;
  meter.lastProgressAt = now;
  return true;
}
