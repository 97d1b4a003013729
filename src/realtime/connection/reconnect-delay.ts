const BASE_MS = 400;
const MAX_MS = 30_000;
const JITTER = 0.15;

// A server may accept connections and drop them at once. Then the client waits longer than after an ordinary loss.
const SHORT_LIVED_MS = 1200;
const SHORT_LIVED_FLOOR_MS = 2000;

/** `attempts` counts the reconnects since the last stable connection. */
export function reconnectDelayMs(attempts: number, sinceLastOpenMs: number): number {
  const backoff = Math.min(MAX_MS, BASE_MS * 2 ** attempts);
  const floor = sinceLastOpenMs > 0 && sinceLastOpenMs < SHORT_LIVED_MS ? SHORT_LIVED_FLOOR_MS : 0;
  return Math.round(Math.max(backoff, floor) * (1 - JITTER + Math.random() * 2 * JITTER));
}
