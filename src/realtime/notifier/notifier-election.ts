/*
 * Elects one tab by a lock that the browser's tabs compete for, and tells the others by broadcast.
 * The holder announces itself on every refresh; a tab whose known leader has gone stale asks for
 * one and tries the lock itself.
 */
import { isPageHidden } from "../../core/platform/tab-probes";
import { holdTabLock } from "../tab-lock";
import type { Broadcast, TabStamp } from "./notify-bus";

const LOCK_NAME = "tolvira_notify_leader_v1";
const REFRESH_MS = 5000;
/**
 * Longer than two refreshes, so one missed announcement does not unseat the leader.
 */
const LEADER_STALE_MS = 12_000;

/** Picks the one tab that alerts while none has the focus. Unlike the socket's leader, it may be hidden. */
export function createNotifierElection(instanceId: string, broadcast: Broadcast) {
  let leader: TabStamp | null = null;
  let releaseLock: (() => void) | null = null;

  const ownStamp = (): TabStamp => ({ instance_id: instanceId, ts: Date.now() });
  const isLeader = (): boolean => leader?.instance_id === instanceId;

  function announce(): void {
    leader = ownStamp();
    broadcast({ type: "leader", payload: leader });
  }

  function tryLock(): void {
    // The lock is held for as long as this promise is pending; calling `releaseLock` resolves it.
    const hold = () =>
      new Promise<void>((release) => {
        releaseLock = release;
        announce();
      });
    void holdTabLock(LOCK_NAME, hold, { ifAvailable: true });
  }

  function refresh(): void {
    if (releaseLock) announce();
    else if (isStale(leader)) {
      broadcast({ type: "want_leader", payload: { ...ownStamp(), visible: !isPageHidden() } });
      tryLock();
    }
  }

  function start(): void {
    setInterval(refresh, REFRESH_MS);
    tryLock();
  }

  function follow(announced: TabStamp): void {
    leader = announced;
  }

  function yieldIfHidden(): void {
    if (!isLeader() || !isPageHidden()) return;
    releaseLock?.();
    releaseLock = null;
    // Forgetting the leader makes this tab's next refresh try for the lock again.
    leader = null;
  }

  return { start, isLeader, follow, yieldIfHidden };
}

function isStale(stamp: TabStamp | null): boolean {
  return !stamp || Date.now() - stamp.ts > LEADER_STALE_MS;
}
