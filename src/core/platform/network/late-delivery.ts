import { sleep } from "../../async/sleep";
import { MINUTE_MS } from "../../units";

const LOCK_NAME = "tolvira_closing_socket_v1";
/** The system may have been repeating something earlier by then, such as a ping, which goes out every ten seconds. */
const SLACK_MS = 10_000;
/** At each look, since who has changed to another network may wait in vain. */
const MAX_WAIT_MS = 20_000;

/** When what was written at a certain time counts as lost. A look at another tab must not begin its wait anew. */
const lossTimes = new Map<number, number>();

/**
 * A socket still delivers what it holds when it has been closed, and only then reports its end. Until that comes, its tab
 * holds a lock, so that every tab can wait for it. One that has lost its network may never end, and counts for a minute:
 * who looks at the app again and again must not wait each time. Where pages have no locks, nobody waits.
 */
export function announceClosing(closed: Promise<unknown> | undefined): void {
  const end = Promise.race([closed, sleep(MINUTE_MS)]);
  void navigator.locks?.request(LOCK_NAME, () => end).catch(() => {});
}

/**
 * Resolves when the sockets have ended that any tab has closed before, or when what was written at this time has more
 * likely been lost. The system tries again after pauses that double, and so mostly delivers before as much time has passed
 * again as the outage took. The time is 0 if it isn't known.
 */
export function whenSocketsEnd(writtenAt: number): Promise<unknown> {
  const now = Date.now();
  const lostAt = lossTimes.get(writtenAt) ?? now + (now - writtenAt) + SLACK_MS;
  if (writtenAt) lossTimes.set(writtenAt, lostAt);
  const waitMs = Math.min(lostAt - now, MAX_WAIT_MS);
  return Promise.race([navigator.locks?.request(LOCK_NAME, () => {}).catch(() => {}), sleep(waitMs)]);
}

/** The system's pauses go on growing in another outage, so what was written before waits anew. */
export function noteOutage(): void {
  lossTimes.clear();
}
