import { deviceStorage } from "../../core/platform/storage";
import { asRecord } from "../../core/readers";
import { MINUTE_MS } from "../../core/units";

const LOOP_KEY = "tolvira_boot_loop_v1";
const LOOP_RESET_MS = 2 * MINUTE_MS;
const LOOP_MAX = 3;

/** The watchdog's reloads, counted across tabs, and the time of the last one. */
interface BootLoopRecord {
  count: number;
  ts: number;
}

function countRecentReloads(): number {
  const { count, ts } = asRecord(deviceStorage.getJson(LOOP_KEY));
  return Date.now() - Number(ts) <= LOOP_RESET_MS ? Number(count) || 0 : 0;
}

export function isReloadLoop(): boolean {
  return countRecentReloads() >= LOOP_MAX;
}

export function bumpLoopState(): void {
  deviceStorage.setJson(LOOP_KEY, { count: countRecentReloads() + 1, ts: Date.now() } satisfies BootLoopRecord);
}

export function clearLoopState(): void {
  deviceStorage.remove(LOOP_KEY);
}
