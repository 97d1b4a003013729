import { resultOf } from "../core/platform/database-result";

/** How soon a tab must get a lock that it wants only if no other tab has it. */
const AVAILABLE_WITHIN_MS = 2000;

interface LockOptions {
  /** Does nothing when another tab holds the lock. */
  ifAvailable?: boolean;
  /** Takes the tab out of the line, where the browser can do that. */
  signal?: AbortSignal;
}

/** Runs `hold` while no other tab of this origin does so under the same name. The lock is kept until `hold` settles. */
export async function holdTabLock(name: string, hold: () => unknown, options: LockOptions = {}): Promise<void> {
  let isAnswered = false;
  try {
    await navigator.locks.request(name, options, (lock) => {
      isAnswered = lock !== null || options.ifAvailable === true;
      return lock && hold();
    });
  } catch (error) {
    if (isAnswered) throw error;
  }
  // Pages on plain http have no locks, and a browser that blocks cookies refuses them. On a full disk, Chromium can answer
  // without a lock even a tab that would wait for one.
  if (!isAnswered && !options.signal?.aborted) await holdByDatabase(name, hold, options);
}

/**
 * The lock for browsers without one: whoever creates an empty database has the lock for as long as it stays open. The
 * browser itself watches over that, and closes the database when the tab ends. So no tab can take the lock from another
 * that is merely slow to answer. Where there are no databases either, every tab gets the lock. That does no harm where
 * the browser blocks them: it keeps the tabs' storage apart as well, so they have nothing to share. On a full disk, two
 * visible tabs may both send what waits, but without the lock the app would not even start.
 */
async function holdByDatabase(name: string, hold: () => unknown, { ifAvailable }: LockOptions): Promise<void> {
  const askedAt = Date.now();
  const database = await createDatabase(name).catch(() => null);
  try {
    // A tab cannot leave the line, so one that did not want to wait passes the lock on.
    if (!ifAvailable || Date.now() - askedAt < AVAILABLE_WITHIN_MS) await hold();
  } finally {
    database?.close();
  }
}

/** The browser deletes a database only once no tab has it open, and lets the other requests for it wait in line. */
async function createDatabase(name: string): Promise<IDBDatabase> {
  for (;;) {
    await resultOf(indexedDB.deleteDatabase(name));
    const opening = indexedDB.open(name);
    let isNew = false;
    opening.onupgradeneeded = () => {
      isNew = true;
    };
    await resultOf(opening);
    if (isNew) return opening.result;
    // Another tab has created it since it was deleted.
    opening.result.close();
  }
}
