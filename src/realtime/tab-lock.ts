import { sleep } from "../core/async/sleep";
import { asNumber, asRecord } from "../core/readers";
import { openTabChannel } from "./tab-channel";

/** How long a tab waits for the holder's objection, and then before it asks again. */
const OBJECTION_MS = 400;
const RETRY_MS = 1000;
/** The timers of a hidden tab can be a second late, or a minute. A minute later its turn is over. */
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
 * A tab tells the others its turn, and has the lock unless somebody with an older claim objects. Where the browser
 * blocks the channel too, it also keeps the tabs' storage apart, so that they have nothing to share.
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
    // The other one may have begun to listen only after this tab spoke.
    else isTaken = true;
  });

  while (channel.isOpen) {
    isTaken = false;
    // No two tabs have the same turn.
    turn = Date.now() + Math.random();
    channel.post({ asks: turn });
    await sleep(OBJECTION_MS);
    if (!isTaken && isInTime()) break;
    if (ifAvailable) return channel.close();
    // Those who wait object to nobody, or they would keep each other waiting.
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
