import { randomBytes } from "node:crypto";
import { type Figure, median } from "./figures";
import type { PageMeter } from "./page-meter";

export const FILE_BYTES = 100_000_000;
export const ROUNDS = 3;

export const bigFile = () => randomBytes(FILE_BYTES);

export async function elapsedMs(action: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await action();
  return performance.now() - start;
}

/** Times one of the app's own transfers, and watches the page's heap meanwhile. */
export async function watchTransfer(meter: PageMeter, transfer: () => Promise<unknown>) {
  let app = 0;
  const heapGrowth = await meter.peakHeapGrowth(async () => {
    app = await elapsedMs(transfer);
  });
  return { app, heapGrowth };
}

export function speedFigure(measure: string, times: number[]): Figure {
  return { measure, value: FILE_BYTES / 1000 / median(times), unit: "MB/s" };
}

/** The app and its baseline take turns, so each round compares two transfers on an equally busy machine. */
export function shareFigure(measure: string, shares: number[]): Figure {
  return { measure, value: median(shares) * 100, unit: "%", atLeast: 70 };
}

/** Holding the file would take at least its size; half of that leaves no doubt. */
export function heapFigure(measure: string, rounds: { heapGrowth: number }[]): Figure {
  const peak = Math.max(...rounds.map(({ heapGrowth }) => heapGrowth));
  return { measure, value: peak / 1e6, unit: "MB", atMost: FILE_BYTES / 2 / 1e6 };
}
