import { sleep } from "../core/async/sleep";
import { asNumber, asRecord } from "../core/readers";
import { openTabChannel } from "./tab-channel";

/** How long a tab waits for the holder's objection, and then before it asks again. */
const OBJECTION_MS = 400;
const RETRY_MS = 1000;
/**
 * How long a claim to the lock is valid. The timer of a hidden tab can fire a second late, which this allows for, or a
 * minute late. By then another tab may have taken the lock, so the claim must be made anew.
 */
const TURN_MS = 2000;

interface LockOptions {
  /** Gives up at once when another tab holds the lock. */
  ifAvailable?: boolean;
}

/** Runs `hold` while no other tab of this origin does so under the same name. The lock is kept until `hold` settles. */
export async function holdTabLock(name: string, hold: () => unknown, options: LockOptions = {}): Promise<void> {
  let isAnswered = false;
  try {
    await navigator.locks.request(name, options, (lock) => {
      isAnswered = true;
      return lock && hold();
    });
  } catch (error) {
    if (isAnswered) throw error;
    // Pages on plain http have no locks, and a browser that blocks cookies refuses them.
    await holdByChannel(name, hold, options);
  }
}

/**
 * The lock for browsers without one. A tab posts the time of its claim to the others, and has the lock unless the
 * holder or a tab with an older claim objects. Where the browser blocks the channel too, every tab gets the lock. That
 * does no harm: such a browser keeps the tabs' storage apart as well, so they have nothing to share.
 */
async function holdByChannel(name: string, hold: () => unknown, { ifAvailable }: LockOptions): Promise<void> {
  let turn = 0;
  let isHeld = false;
  let isTaken = false;
  const isInTime = () => Date.now() - turn < TURN_MS;

  const channel = openTabChannel(name, (data) => {
    const { asks, refused } = asRecord(data);
    const other = asNumber(asks);
    if (refused === turn) isTaken = true;
    if (other === null) return;
    if (isHeld || (isInTime() && turn < other)) channel.post({ refused: other });
    // The other tab's claim is older, but it may have begun to listen too late to object to this one. So this tab
    // yields.
    else isTaken = true;
  });

  while (channel.isOpen) {
    isTaken = false;
    // The random fraction makes every claim different, so that of two tabs one is always the older.
    turn = Date.now() + Math.random();
    channel.post({ asks: turn });
    await sleep(OBJECTION_MS);
    if (!isTaken && isInTime()) break;
    if (ifAvailable) return channel.close();
    // A tab that waits to ask again must not object to the others, or the tabs would keep each other waiting for ever.
    turn = Number.POSITIVE_INFINITY;
    await sleep(RETRY_MS);
  }
  isHeld = true;
  try {
    await hold();
  } finally {
    channel.close();
  }
}
