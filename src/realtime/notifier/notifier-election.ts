import { deviceStorage } from "../../core/platform/storage";
import { hasWebLocks, isPageHidden } from "../../core/platform/tab-probes";
import { asNumber, asRecord, asText } from "../../core/readers";
import type { Broadcast, TabStamp } from "./notify-bus";

/** Names the lock, and the stored lease that stands in for it where there are no locks. */
const LOCK_NAME = "tolvira_notify_leader_v1";
const REFRESH_MS = 5000;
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
    navigator.locks
      .request(LOCK_NAME, { ifAvailable: true }, async (lock) => {
        if (!lock) return;
        await new Promise<void>((release) => {
          releaseLock = release;
          announce();
        });
      })
      .catch(() => {
        // The next refresh asks again.
      });
  }

  function refreshByLock(): void {
    if (releaseLock) announce();
    else if (isStale(leader)) {
      broadcast({ type: "want_leader", payload: { ...ownStamp(), visible: !isPageHidden() } });
      tryLock();
    }
  }

  function refreshByLease(): void {
    const lease = readLease();
    // The holder renews too; a lapsed lease would give a second tab the lead.
    const mayWrite = isStale(lease) || lease?.instance_id === instanceId;
    if (mayWrite && !deviceStorage.setJson(LOCK_NAME, ownStamp())) return;
    // Another tab may have written at the same moment.
    leader = readLease();
    if (isLeader()) announce();
  }

  function start(): void {
    const byLock = hasWebLocks();
    setInterval(byLock ? refreshByLock : refreshByLease, REFRESH_MS);
    if (byLock) tryLock();
    else refreshByLease();
  }

  function follow(announced: TabStamp): void {
    leader = announced;
  }

  function yieldIfHidden(): void {
    if (!isLeader() || !isPageHidden()) return;
    releaseLock?.();
    releaseLock = null;
    leader = null;
  }

  return { start, isLeader, follow, yieldIfHidden };
}

function isStale(stamp: TabStamp | null): boolean {
  return !stamp || Date.now() - stamp.ts > LEADER_STALE_MS;
}

function readLease(): TabStamp | null {
  const lease = asRecord(deviceStorage.getJson(LOCK_NAME));
  const id = asText(lease.instance_id);
  return id ? { instance_id: id, ts: asNumber(lease.ts) ?? 0 } : null;
}
