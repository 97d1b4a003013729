/** Counts the automatic reloads into one build, across reloads and tabs, so that a broken release cannot loop. */
import { BOTH_STORAGES, deviceStorage, type SafeStorage, tabStorage } from "../../core/platform/storage";
import { asPositiveInteger, asRecord, asText } from "../../core/readers";
import { MINUTE_MS } from "../../core/units";
import { appendPwaUpdateLog } from "./update-log";

const GUARD_KEY = "tolvira_pwa_auto_apply_guard_v1";
const RESET_KEY = "tolvira_pwa_auto_reset_v1";
const GUARD_WINDOW_MS = 10 * MINUTE_MS;
const TRIES_PER_WINDOW = 3;
const MAX_STORED_TRIES = 9;

interface AutoApplyGuard {
  buildId: string;
  tries: number;
  /** The time of the last try. */
  ts: number;
}

function readAutoApplyGuard(storage: SafeStorage): AutoApplyGuard | null {
  const stored = asRecord(storage.getJson(GUARD_KEY));
  const buildId = asText(stored.buildId);
  const ts = asPositiveInteger(stored.ts);
  return buildId && ts ? { buildId, tries: asPositiveInteger(stored.tries) ?? 0, ts } : null;
}

function currentGuard(): AutoApplyGuard | null {
  const ofTab = readAutoApplyGuard(tabStorage);
  const ofDevice = readAutoApplyGuard(deviceStorage);
  return ofTab && ofTab.ts >= (ofDevice?.ts ?? 0) ? ofTab : ofDevice;
}

function recentTries(buildId: string): number {
  const guard = currentGuard();
  return guard?.buildId === buildId && Date.now() - guard.ts <= GUARD_WINDOW_MS ? guard.tries : 0;
}

export function recordAutoApplyTry(buildId: string): void {
  const guard = { buildId, tries: Math.min(recentTries(buildId) + 1, MAX_STORED_TRIES), ts: Date.now() };
  for (const storage of BOTH_STORAGES) storage.setJson(GUARD_KEY, guard);
  appendPwaUpdateLog("auto_try", `${buildId}#${guard.tries}`);
}

export function isAutoApplyGuardExhausted(buildId: string): boolean {
  return recentTries(buildId) >= TRIES_PER_WINDOW;
}

/** Only its own build ends a guard: the old one is confirmed anew after every failed try. */
export function clearAutoApplyGuard(runningBuildId: string): void {
  if (currentGuard()?.buildId !== runningBuildId) return;
  for (const storage of BOTH_STORAGES) storage.remove(GUARD_KEY);
}

/** A tab resets the installation by itself once for each build, and never when it cannot remember having done so. */
export function claimAutomaticReset(releasedId: string): boolean {
  return tabStorage.get(RESET_KEY) !== releasedId && tabStorage.set(RESET_KEY, releasedId);
}
