/**
 * An iPhone hides a suspended app from its worker, and brings it forward without a word of the notification that was
 * tapped. So the worker leaves the click in a cache, where the page looks when it comes into view.
 */
import { asNumber, asRecord } from "../../readers";
import { PREFS_CACHE, readPrefsEntry, writePrefsEntry } from "./prefs-cache";

const CLICK_URL = "./__prefs__/click.json";
/** A page that comes into view later than this was not brought forward by the click. */
const CLICK_LIFETIME_MS = 60_000;

export function keepClick(payload: unknown): Promise<void> {
  return writePrefsEntry(CLICK_URL, { payload, at: Date.now() });
}

/** Answers each click once, with the data of its notification. */
export async function takeKeptClick(): Promise<unknown> {
  const { payload, at } = asRecord(await readPrefsEntry(CLICK_URL));
  const isFirst = await (await caches.open(PREFS_CACHE)).delete(CLICK_URL);
  return isFirst && Date.now() - (asNumber(at) ?? 0) < CLICK_LIFETIME_MS ? payload : null;
}
