/*
 * Settles how many messages of each conversation stay on the device for one user, and keeps that
 * choice in device storage under a key of that user. Loading and saving go through the same
 * normalizing step, so a number that is not offered is replaced by the device's default both ways.
 * Pruning loads the preferences anew for each run, so a saved change reaches it without a notice.
 */
import { isIosDevice } from "../../core/platform/device/device-traits";
import { deviceStorage } from "../../core/platform/storage";
import { asNumber, asRecord } from "../../core/readers";
import { userStoreKey } from "../stores/user-store";

export interface HistoryCachePrefs {
  /** How many of each conversation's newest messages stay on the device. */
  keepLatestPerConvo: number;
  userSetKeepLatestPerConvo: boolean;
}

export const HISTORY_CACHE_KEEP_OPTIONS = [
  { label: "1 000 сообщений", keep: 1000 },
  { label: "3 000 сообщений", keep: 3000 },
  { label: "6 000 сообщений", keep: 6000 },
  { label: "15 000 сообщений", keep: 15_000 },
] as const;

const DEFAULT_KEEP = 3000;
const IOS_DEFAULT_KEEP = 1000;

const keyFor = (userId: string) => userStoreKey("tolvira_history_cache_prefs_v1", userId);

function normalizeHistoryCachePrefs(value: unknown): HistoryCachePrefs {
  const { keepLatestPerConvo: storedKeep, userSetKeepLatestPerConvo: storedFlag } = asRecord(value);
  const defaultKeep = isIosDevice() ? IOS_DEFAULT_KEEP : DEFAULT_KEEP;
  const wanted = Math.round(asNumber(storedKeep) ?? defaultKeep);
  // Without a stored flag, a number other than the default counts as the user's choice.
  const userSet = typeof storedFlag === "boolean" ? storedFlag : wanted !== defaultKeep;
  // On iOS a number stands only if the user chose it: 6000 with a false flag becomes 1000.
  const isAllowed = HISTORY_CACHE_KEEP_OPTIONS.some(({ keep }) => keep === wanted) && (userSet || !isIosDevice());
  return { keepLatestPerConvo: isAllowed ? wanted : defaultKeep, userSetKeepLatestPerConvo: userSet };
}

export function loadHistoryCachePrefs(userId: string): HistoryCachePrefs {
  return normalizeHistoryCachePrefs(userId && deviceStorage.getJson(keyFor(userId)));
}

/** A smaller number takes effect in each conversation after its next write. */
export function saveHistoryCachePrefs(userId: string, prefs: HistoryCachePrefs): void {
  if (userId) deviceStorage.setJson(keyFor(userId), normalizeHistoryCachePrefs(prefs));
}
