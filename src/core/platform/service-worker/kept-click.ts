/**
 * An iPhone brings a suspended app forward without a word of the notification that was tapped. It hides the app from its
 * worker (WebKit bug 259212), or loses what the worker posts there (WebKit bug 268797). So the worker leaves each click in
 * a cache, too, where the page looks when it comes into view.
 */
import { asRecord } from "../../readers";
import { readPrefsEntry, writePrefsEntry } from "./prefs-cache";

const CLICK_URL = "./__prefs__/click.json";
/** A page that comes into view later than this was not brought forward by the click. */
const CLICK_LIFETIME_MS = 15_000;

export function keepClick(payload: unknown): Promise<void> {
  return writePrefsEntry(CLICK_URL, { payload, at: Date.now() });
}

/** Answers each click once, with the data of its notification. */
export async function takeKeptClick(): Promise<unknown> {
  const { payload, at } = asRecord(await readPrefsEntry(CLICK_URL));
  // With nothing to take, nothing may be cleared: a click can have come meanwhile.
  if (!at) return null;
  await writePrefsEntry(CLICK_URL, null);
  return Date.now() - Number(at) < CLICK_LIFETIME_MS ? payload : null;
}
