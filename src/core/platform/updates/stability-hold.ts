/**
 * For a short while after trouble with history or files the client does not restart itself, so that a bad
 * moment is not made worse by a reload. The hold is stored, so it binds every tab and outlives the page.
 */
import { asPositiveInteger, asRecord } from "../../readers";
import { BOTH_STORAGES, deviceStorage, tabStorage } from "../storage";

export const STABILITY_HOLD_EVENT = "tolvira:pwa-stability-hold";

const HOLD_KEY = "tolvira_pwa_stability_hold_v1";

const MIN_HOLD_MS = 1000;
const DEFAULT_HOLD_MS = 30_000;
const HOLD_MS_BY_KIND = new Map([
  ["history_request_timeout", 45_000],
  ["file_download_failed", 35_000],
  ["file_download_open_failed", 35_000],
  ["media_preview_failed", 20_000],
]);

export interface StabilityHold {
  kind: string;
  ts: number;
  until: number;
}

function stabilityHoldMsForKind(kind: string): number {
  return HOLD_MS_BY_KIND.get(kind.trim().toLowerCase()) ?? DEFAULT_HOLD_MS;
}

/** Replaces any hold, also a longer one. */
export function setStabilityHold(kind: string, durationMs?: number): StabilityHold | null {
  if (!kind.trim()) return null;
  const ts = Date.now();
  const until = ts + Math.max(MIN_HOLD_MS, durationMs || stabilityHoldMsForKind(kind));
  const hold = { kind: kind.trim(), ts, until };
  writeStabilityHold(hold);
  window.dispatchEvent(new CustomEvent(STABILITY_HOLD_EVENT, { detail: hold }));
  return hold;
}

/** The stored hold that ends last, expired or not. */
export function readStabilityHold(): StabilityHold | null {
  const ofTab = parseStabilityHold(tabStorage.getJson(HOLD_KEY));
  const ofDevice = parseStabilityHold(deviceStorage.getJson(HOLD_KEY));
  return ofTab && ofTab.until >= (ofDevice?.until ?? 0) ? ofTab : ofDevice;
}

export function getStabilityHoldRemainingMs(now = Date.now()): number {
  const hold = readStabilityHold();
  if (!hold) return 0;
  if (hold.until > now) return hold.until - now;
  clearStabilityHold();
  return 0;
}

export function isStabilityHoldActive(): boolean {
  return getStabilityHoldRemainingMs() > 0;
}

function parseStabilityHold(value: unknown): StabilityHold | null {
  const record = asRecord(value);
  const kind = typeof record.kind === "string" ? record.kind.trim() : "";
  const until = asPositiveInteger(record.until);
  return kind && until ? { kind, ts: asPositiveInteger(record.ts) ?? 0, until } : null;
}

function writeStabilityHold(hold: StabilityHold): void {
  for (const storage of BOTH_STORAGES) storage.setJson(HOLD_KEY, hold);
}

function clearStabilityHold(): void {
  for (const storage of BOTH_STORAGES) storage.remove(HOLD_KEY);
}
