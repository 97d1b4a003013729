// The shapes that pictures and videos turned out to have, so that their previews reserve the right space next time.

import { createDebouncer } from "../../core/async/debounce";
import { clamp } from "../../core/numbers";
import { deviceStorage } from "../../core/platform/storage";
import { asList, asNumber, asRecord, asText } from "../../core/readers";

/**
 * The entries are stored under this key as one object with a version beside them.
 */
const STORAGE_KEY = "tolvira_media_aspect_cache_v1";
const VERSION = 1;
/**
 * The limit holds for each of the two maps on its own, both while loading and while adding.
 */
const MAX_ENTRIES = 2000;
const SAVE_DELAY_MS = 900;
const MIN_RATIO = 0.4;
const MAX_RATIO = 3.2;

type Ratios = Map<string, number>;

let byFileId: Ratios | undefined;
const byLocalId: Ratios = new Map();

/**
 * Keeps odd shapes from making a preview absurdly wide or tall: 5 becomes 3.2 and 0.1 becomes 0.4.
 * Zero, negative, infinite and NaN ratios become 1, a square.
 */
export function clampMediaAspectRatio(ratio: number): number {
  return Number.isFinite(ratio) && ratio > 0 ? clamp(ratio, MIN_RATIO, MAX_RATIO) : 1;
}

function loadRatios(): Ratios {
  const stored = asRecord(deviceStorage.getJson(STORAGE_KEY));
  const ratios: Ratios = new Map();
  // Entries saved under a different version are ignored as a whole, so the map then starts empty.
  for (const entry of stored.v === VERSION ? asList(stored.entries) : []) {
    const id = asText(asList(entry)[0]);
    const ratio = asNumber(asList(entry)[1]) ?? 0;
    // Stored data is read with distrust: a pair without a usable id or a positive ratio is
    // skipped, and the rest are clamped again in case the limits have changed.
    if (id && ratio > 0) ratios.set(id, clampMediaAspectRatio(ratio));
    if (ratios.size === MAX_ENTRIES) break;
  }
  return ratios;
}

function fileRatios(): Ratios {
  // Storage is read on first use only; from then on this map is what gets read and changed.
  byFileId ??= loadRatios();
  return byFileId;
}

/**
 * Writes the whole map as it stands when the delay ends, so ratios added in the meantime go along.
 * The pairs keep their order, which the eviction after a reload depends on.
 */
const saver = createDebouncer(() => {
  deviceStorage.setJson(STORAGE_KEY, { v: VERSION, entries: [...fileRatios()] });
}, SAVE_DELAY_MS);

function remember(ratios: Ratios, id: string, ratio: number): number | null {
  if (!id) return null;
  const kept = clampMediaAspectRatio(ratio);
  ratios.set(id, kept);
  // A map lists its keys in the order of their first insertion, and setting a known id again
  // doesn't move it. So what goes at entry 2001 is the id added longest ago, not the one used
  // least recently. A call adds one id at most, so one deletion is enough.
  const [oldest] = ratios.keys();
  if (oldest && ratios.size > MAX_ENTRIES) ratios.delete(oldest);
  return kept;
}

export function getCachedMediaAspectRatio(fileId: string | null): number | null {
  return fileId ? (fileRatios().get(fileId) ?? null) : null;
}

export function setCachedMediaAspectRatio(fileId: string, ratio: number): number | null {
  const kept = remember(fileRatios(), fileId, ratio);
  if (kept !== null) saver.scheduleOnce();
  return kept;
}

/** For uploads that have no file id yet; forgotten with the page. */
export function getCachedLocalMediaAspectRatio(localId: string | undefined): number | null {
  return localId ? (byLocalId.get(localId) ?? null) : null;
}

export function setCachedLocalMediaAspectRatio(localId: string, ratio: number): number | null {
  return remember(byLocalId, localId, ratio);
}
