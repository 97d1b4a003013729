/** The sound switch of the page, kept for pushes that arrive while no page is open. */
import { CACHE_PREFIX, type NotifyPrefs } from "../../core/platform/service-worker/protocol";
import { asFlag, asRecord } from "../../core/readers";
import { orNull } from "./scope";

export const PREFS_CACHE = `${CACHE_PREFIX}prefs`;
const PREFS_URL = "./__prefs__/notify.json";

let known: NotifyPrefs | null = null;

function asNotifyPrefs(value: unknown): NotifyPrefs {
  return { silent: asFlag(asRecord(value).silent) };
}

export async function loadNotifyPrefs(): Promise<NotifyPrefs> {
  if (known) return known;
  const stored = await orNull(caches.match(PREFS_URL, { cacheName: PREFS_CACHE }).then((entry) => entry?.json()));
  known ??= asNotifyPrefs(stored);
  return known;
}

export async function saveNotifyPrefs(prefs: unknown): Promise<void> {
  known = asNotifyPrefs(prefs);
  const entry = new Response(JSON.stringify(known), { headers: { "Content-Type": "application/json" } });
  await orNull(caches.open(PREFS_CACHE).then((cache) => cache.put(PREFS_URL, entry)));
}
