/** The sound switch of the page, kept for pushes that arrive while no page is open. */
import { readPrefsEntry, writePrefsEntry } from "../../core/platform/service-worker/prefs-cache";
import type { NotifyPrefs } from "../../core/platform/service-worker/protocol";
import { asFlag, asRecord } from "../../core/readers";
import { orNull } from "./scope";

const PREFS_URL = "./__prefs__/notify.json";

/**
 * Null until the first load or save. It lives only as long as this worker does, after which the
 * stored entry is read again.
 */
let known: NotifyPrefs | null = null;

function asNotifyPrefs(value: unknown): NotifyPrefs {
  return { silent: asFlag(asRecord(value).silent) };
}

export async function loadNotifyPrefs(): Promise<NotifyPrefs> {
  if (known) return known;
  const stored = await orNull(readPrefsEntry(PREFS_URL));
  // A save may have set `known` while the read was pending, and that newer value must win over the
  // stored one.
  known ??= asNotifyPrefs(stored);
  return known;
}

export async function saveNotifyPrefs(prefs: unknown): Promise<void> {
  // Set before the write, so that the next push obeys it even if storing fails.
  known = asNotifyPrefs(prefs);
  await orNull(writePrefsEntry(PREFS_URL, known));
}
