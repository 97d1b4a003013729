/** Small values that the worker must find when no page is open, kept as the answers to made-up addresses. */
import { CACHE_PREFIX } from "./protocol";

export const PREFS_CACHE = `${CACHE_PREFIX}prefs`;

export async function readPrefsEntry(url: string): Promise<unknown> {
  const entry = await (await caches.open(PREFS_CACHE)).match(url);
  return entry?.json();
}

export async function writePrefsEntry(url: string, value: unknown): Promise<void> {
  const entry = new Response(JSON.stringify(value), { headers: { "Content-Type": "application/json" } });
  await (await caches.open(PREFS_CACHE)).put(url, entry);
}
