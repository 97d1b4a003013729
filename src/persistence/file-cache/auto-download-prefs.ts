/*
 * Keeps each user's size limits for automatic downloads of photos, videos and files on the device.
 * Loading and saving both go through the same normalization, so limits out of range are corrected
 * in either direction.
 */
import type { AutoDownloadPrefs } from "../../core/model/files";
import { clamp } from "../../core/numbers";
import { deviceStorage } from "../../core/platform/storage";
import { asNumber, asRecord } from "../../core/readers";
import { MIB } from "../../core/units";
import { userStoreKey } from "../stores/user-store";

const MAX_LIMIT_BYTES = 250 * MIB;

export const DEFAULT_AUTO_DOWNLOAD_PREFS: Readonly<AutoDownloadPrefs> = {
  photoMaxBytes: MIB,
  videoMaxBytes: 15 * MIB,
  fileMaxBytes: 3 * MIB,
};

/**
 * Repairs each field on its own: one without a number gets its default, and 300 MiB becomes 250
 * MiB. A stored 0 is kept, since `??` replaces only null and undefined.
 */
function normalizeAutoDownloadPrefs(value: unknown): AutoDownloadPrefs {
  const stored = asRecord(value);
  const read = (field: keyof AutoDownloadPrefs) =>
    clamp(Math.round(asNumber(stored[field]) ?? DEFAULT_AUTO_DOWNLOAD_PREFS[field]), 0, MAX_LIMIT_BYTES);
  return {
    photoMaxBytes: read("photoMaxBytes"),
    videoMaxBytes: read("videoMaxBytes"),
    fileMaxBytes: read("fileMaxBytes"),
  };
}

export function autoDownloadPrefsKey(userId: string): string {
  return userStoreKey("tolvira_auto_download_prefs_v1", userId);
}

export function loadAutoDownloadPrefs(userId: string | null): AutoDownloadPrefs {
  // Without a user nothing is read from storage, and all three fields get their defaults.
  return normalizeAutoDownloadPrefs(userId && deviceStorage.getJson(autoDownloadPrefsKey(userId)));
}

export function saveAutoDownloadPrefs(userId: string, prefs: AutoDownloadPrefs): void {
  if (userId) deviceStorage.setJson(autoDownloadPrefsKey(userId), normalizeAutoDownloadPrefs(prefs));
}
