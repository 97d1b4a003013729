import { isIosDevice } from "../../core/platform/device/device-traits";
import { deviceStorage } from "../../core/platform/storage";
import { asNumber, asRecord } from "../../core/readers";
import { DAY_MS, GIB, MIB } from "../../core/units";
import { userStoreKey } from "../stores/user-store";

export interface FileCachePrefs {
  maxBytes: number;
  /** How often the cache is cleaned, and how long an unused entry stays; 0 means never and for ever. */
  autoCleanMs: number;
  lastCleanAt: number;
  userSetMaxBytes: boolean;
  userSetAutoCleanMs: boolean;
}

export const FILE_CACHE_SIZE_OPTIONS = [
  { label: "50 МБ", value: 50 * MIB },
  { label: "100 МБ", value: 100 * MIB },
  { label: "200 МБ", value: 200 * MIB },
  { label: "500 МБ", value: 500 * MIB },
  { label: "1 ГБ", value: GIB },
  { label: "5 ГБ", value: 5 * GIB },
  { label: "10 ГБ", value: 10 * GIB },
  { label: "30 ГБ", value: 30 * GIB },
];

export const FILE_CACHE_AUTO_CLEAN_OPTIONS = [
  { label: "Не очищать", value: 0 },
  { label: "Раз в сутки", value: DAY_MS },
  { label: "Раз в неделю", value: 7 * DAY_MS },
  { label: "Раз в месяц", value: 30 * DAY_MS },
];

/**
 * Some stored records lack the flag that tells whether the user has chosen the value. In those, `unflaggedDefault`
 * counts as the default, and every other value as the user's choice.
 */
const SIZE_SETTING = { options: FILE_CACHE_SIZE_OPTIONS, usual: GIB, ios: 200 * MIB, unflaggedDefault: 5 * GIB };
const CLEANING_SETTING = {
  options: FILE_CACHE_AUTO_CLEAN_OPTIONS,
  usual: 7 * DAY_MS,
  ios: DAY_MS,
  unflaggedDefault: 7 * DAY_MS,
};

/** iOS gives a web app little storage, so there only the user's own choice may exceed the default. */
function readSetting(stored: unknown, flag: unknown, setting: typeof SIZE_SETTING) {
  const ios = isIosDevice();
  const fallback = ios ? setting.ios : setting.usual;
  const number = Math.round(asNumber(stored ?? fallback) ?? -1);
  const differsFromDefault = stored !== undefined && number >= 0 && number !== setting.unflaggedDefault;
  const chosen = typeof flag === "boolean" ? flag : differsFromDefault;
  const value = setting.options.some((option) => option.value === number) ? number : fallback;
  return { chosen, value: ios && !chosen ? Math.min(value, fallback) : value };
}

function normalizeFileCachePrefs(value: unknown): FileCachePrefs {
  const stored = asRecord(value);
  const size = readSetting(stored.maxBytes, stored.userSetMaxBytes, SIZE_SETTING);
  const cleaning = readSetting(stored.autoCleanMs, stored.userSetAutoCleanMs, CLEANING_SETTING);
  return {
    maxBytes: size.value,
    autoCleanMs: cleaning.value,
    lastCleanAt: Math.max(0, Math.round(asNumber(stored.lastCleanAt) ?? 0)),
    userSetMaxBytes: size.chosen,
    userSetAutoCleanMs: cleaning.chosen,
  };
}

function fileCachePrefsKey(userId: string): string {
  return userStoreKey("tolvira_file_cache_prefs_v1", userId);
}

/** Without a user these are the device's defaults. */
export function loadFileCachePrefs(userId: string | null): FileCachePrefs {
  return normalizeFileCachePrefs(userId && deviceStorage.getJson(fileCachePrefsKey(userId)));
}

export function saveFileCachePrefs(userId: string, prefs: FileCachePrefs): void {
  if (userId) deviceStorage.setJson(fileCachePrefsKey(userId), normalizeFileCachePrefs(prefs));
}
