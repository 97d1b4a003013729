/*
 * Holds the numbers that pace uploads, requests, previews and caching, one set for each device
 * class. The retry policy sorts a device into a class, whose set is then merged with the retry
 * windows that all classes share.
 */
import type { DeviceCaps } from "../core/platform/device/device-caps";
import { MIB } from "../core/units";
import { deviceClassOf } from "./transfers/retry-policy";

/** `previewAutoOverscan` is the margin around the visible chat, in pixels. */
const LIMITS = {
  slow: {
    fileUploadMaxConcurrency: 1,
    httpJobs: 1,
    httpPrefetchJobs: 0,
    previewAutoMaxBytes: 12 * MIB,
    previewAutoRestoreMaxBytes: 18 * MIB,
    previewAutoOverscan: 90,
    cacheRestoreIntervalMs: 20_000,
    fileThumbMaxEntries: 120,
    posterMaxBytes: 40 * MIB,
    thumbPoll: { firstDelayMs: 1100, maxDelayMs: 9000, maxAttempts: 12, windowMs: 240_000 },
  },
  constrained: {
    fileUploadMaxConcurrency: 1,
    httpJobs: 2,
    httpPrefetchJobs: 1,
    previewAutoMaxBytes: 20 * MIB,
    previewAutoRestoreMaxBytes: 28 * MIB,
    previewAutoOverscan: 120,
    cacheRestoreIntervalMs: 12_000,
    fileThumbMaxEntries: 160,
    posterMaxBytes: 40 * MIB,
    thumbPoll: { firstDelayMs: 750, maxDelayMs: 8000, maxAttempts: 14, windowMs: 210_000 },
  },
  normal: {
    fileUploadMaxConcurrency: 2,
    httpJobs: 3,
    httpPrefetchJobs: 1,
    previewAutoMaxBytes: 32 * MIB,
    previewAutoRestoreMaxBytes: 40 * MIB,
    previewAutoOverscan: 160,
    cacheRestoreIntervalMs: 8000,
    fileThumbMaxEntries: 260,
    posterMaxBytes: 200 * MIB,
    thumbPoll: { firstDelayMs: 450, maxDelayMs: 8000, maxAttempts: 16, windowMs: 180_000 },
  },
};

/** The least time between two requests for one preview, usually and after it failed to decode. */
const PREVIEW_RETRY_WINDOWS = { previewAutoRetryMs: 15_000, previewAutoFailRetryMs: 3000 };

/**
 * Each call builds a new flat object, though `thumbPoll` inside it is still the table's own. A
 * slow device gets 12 MiB for `previewAutoMaxBytes` beside 15,000 for `previewAutoRetryMs`. A name
 * used in both tables would take its value from the windows.
 */
export function fileLimitsFor(deviceCaps: DeviceCaps) {
  return { ...LIMITS[deviceClassOf(deviceCaps)], ...PREVIEW_RETRY_WINDOWS };
}

/**
 * Inferred from the tables, so a limit can be read through this type only once all three classes
 * have it.
 */
export type FileLimits = ReturnType<typeof fileLimitsFor>;
