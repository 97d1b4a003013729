import { clamp } from "../../../core/numbers";
import type { DeviceCaps } from "../../../core/platform/device/device-caps";

export const PAGE_ROWS = 200;
/** On a slow connection. */
export const SMALL_PAGE_ROWS = 25;
export const MAX_DELTA_ROWS = 2000;

/** A budget is the least time between two requests of one kind for one chat. */
export function historyLimitsFor({ slowNetwork, historyWarmupLimit }: DeviceCaps) {
  return {
    deltaBudgetMs: slowNetwork ? 300_000 : 180_000,
    newestBudgetMs: slowNetwork ? 720_000 : 480_000,
    backgroundBudgetMs: slowNetwork ? 1_200_000 : 720_000,
    cacheTailRows: clamp(historyWarmupLimit, 200, 420),
  };
}
