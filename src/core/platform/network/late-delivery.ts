import { sleep } from "../../async/sleep";

const LOCK_NAME = "tolvira_closing_socket_v1";
/** For the way itself, and because the system may have been repeating something that was written a little earlier. */
const SLACK_MS = 5000;
/** What takes longer has more likely been lost. */
const MAX_MS = 20_000;

/**
 * How long something that was written to a silent network may still take to arrive, now that the network is back. The
 * system tries again after pauses that double, and so has mostly delivered it before as much time has passed again.
 */
export function msUntilLost(writtenAt: number): number {
  return Math.min(Date.now() - writtenAt + SLACK_MS, MAX_MS);
}

/**
 * A socket still delivers what it holds when it has been closed, and only then reports its end. Until that comes, its tab
 * holds a lock, so that every tab can wait for it. Where pages have no locks, nobody waits.
 */
export function announceClosing(closed: Promise<unknown> | undefined): void {
  void navigator.locks?.request(LOCK_NAME, () => closed).catch(() => {});
}

/** Resolves when the sockets have ended that any tab has closed before, or after this time. */
export function whenSocketsEnd(maxMs: number): Promise<unknown> {
  return Promise.race([navigator.locks?.request(LOCK_NAME, () => {}).catch(() => {}), sleep(maxMs)]);
}
