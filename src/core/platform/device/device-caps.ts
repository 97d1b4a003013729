/*
 * Turns a few browser hints into one set of limits for downloads and history loading. The hints
 * first settle whether the network is slow and the device constrained; these two flags pick a row
 * of limits, and the slot counts are derived from that row and the number of cores.
 */
import { clamp } from "../../numbers";
import { getConnectionHints, getDeviceMemoryGb, isMobileLikeUi, readNavigatorHint } from "./device-traits";

const DEFAULT_CORES = 4;
const MIN_CORES = 2;
const MAX_CORES = 12;
/** A device that does not report its memory is taken to have exactly this much. */
const CONSTRAINED_MEMORY_GB = 4;
const PREFETCH_SHARE_OF_DOWNLOADS = 0.7;

const LIMITS = {
  slow: {
    fileGetMax: 5,
    fileGetTimeoutMs: 45_000,
    historyPrefetchLimit: 180,
    historyWarmupLimit: 220,
    historyWarmupQueueMax: 40,
    historyWarmupDelayMs: 160,
    historyRequestTimeoutMs: 18_000,
  },
  constrained: {
    fileGetMax: 7,
    fileGetTimeoutMs: 35_000,
    historyPrefetchLimit: 240,
    historyWarmupLimit: 280,
    historyWarmupQueueMax: 60,
    historyWarmupDelayMs: 110,
    historyRequestTimeoutMs: 14_000,
  },
  normal: {
    fileGetMax: 10,
    fileGetTimeoutMs: 25_000,
    historyPrefetchLimit: 320,
    historyWarmupLimit: 360,
    historyWarmupQueueMax: 80,
    historyWarmupDelayMs: 70,
    historyRequestTimeoutMs: 12_000,
  },
};

/** Sizes queues, time-outs and prefetching for this device and network. Called once per page. */
export function detectDeviceCaps() {
  const { saveData, effectiveType } = getConnectionHints();
  // Matches "slow-2g", "2g" and "3g". A type that is not reported is an empty string and does not
  // count as slow.
  const slowNetwork = saveData || /[23]g/.test(effectiveType);
  const lowMemory = (getDeviceMemoryGb() ?? CONSTRAINED_MEMORY_GB) <= CONSTRAINED_MEMORY_GB;
  const constrained = slowNetwork || lowMemory || isMobileLikeUi();
  const limits = slowNetwork ? LIMITS.slow : LIMITS[constrained ? "constrained" : "normal"];
  // 10 downloads give 7 slots, 7 give 4.9 and so 5, and 5 give 3.5 and so 4.
  const prefetchSlots = Math.round(limits.fileGetMax * PREFETCH_SHARE_OF_DOWNLOADS);
  // A phone with 4 cores gets 2.4, rounded to 2, which the lower bounds below raise to 5, or to 3
  // on a slow network.
  const warmupSlots = Math.round(countCores() * (constrained ? 0.6 : 0.75));

  return {
    constrained,
    saveData,
    slowNetwork,
    prefetchAllowed: !saveData,
    ...limits,
    fileGetPrefetch: slowNetwork ? clamp(prefetchSlots, 3, 4) : clamp(prefetchSlots, 5, 7),
    historyWarmupConcurrency: slowNetwork ? clamp(warmupSlots, 3, 5) : clamp(warmupSlots, 5, 7),
  };
}

export type DeviceCaps = ReturnType<typeof detectDeviceCaps>;

function countCores(): number {
  // A missing hint becomes NaN, which fails the comparison and leaves the default. A single core
  // counts as 2.
  const reported = Number(readNavigatorHint("hardwareConcurrency"));
  return reported > 0 ? clamp(reported, MIN_CORES, MAX_CORES) : DEFAULT_CORES;
}
