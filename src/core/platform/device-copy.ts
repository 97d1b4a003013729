import { sleep } from "../async/sleep";
import { asPositiveInteger } from "../readers";
import { resultOf } from "./database-result";
import {
  AVATAR_PREFIX,
  AVATAR_REVISION_PREFIX,
  FILE_INDEX_PREFIX,
  HISTORY_SNAPSHOT_PREFIX,
} from "./replaceable-values";
import type { SafeStorage } from "./storage";

const DATABASE_NAME = "tolvira-device-copy-v1";
const COPIES = "copies";
/**
 * When the storage was last copied. It is part of the storage and written behind the copied values, so a storage that
 * has kept this time has also kept all that was copied by then.
 */
const COPIED_AT_KEY = "tolvira_copied_at_v1";
/** These are large, and the server can send them again, except for pictures that the user has chosen for a chat. */
const NOT_COPIED = [HISTORY_SNAPSHOT_PREFIX, AVATAR_PREFIX, AVATAR_REVISION_PREFIX, FILE_INDEX_PREFIX, COPIED_AT_KEY];
/**
 * A slow disk, busy with the start of the computer, can take seconds. Only a database that hangs takes this long: the app
 * then starts with what the storage has, before the boot watchdog loses patience.
 */
const LONGEST_WAIT_MS = 5000;
/** By then, a page has heard of what another tab has written to the storage. */
const TABS_LAG_MS = 50;

interface Copy {
  key: string;
  /** Null when the value was removed. */
  value: string | null;
  copiedAt: number;
}

/**
 * Browsers keep what a page writes to `localStorage` in memory, for a minute or much longer, and lose that when the
 * computer is shut down with the app open. A database has its data at once. So every change is copied there, and the
 * next start gets back what is newer than the storage. Nothing may read or write the storage before this has ended.
 */
export async function restoreLostValues(storage: SafeStorage): Promise<void> {
  let opening = openDatabase();
  const copies = (await Promise.race([opening.then(readCopies).catch(() => []), sleep(LONGEST_WAIT_MS)])) ?? [];
  // What looks lost may come from another tab that is open: its copies can be seen here sooner than what it has stored.
  if (copies.some(({ copiedAt }) => copiedAt > readCopiedAt(storage))) await sleep(TABS_LAG_MS);
  const keptUntil = readCopiedAt(storage);
  for (const { key, value, copiedAt } of copies) {
    if (copiedAt <= keptUntil) continue;
    if (value === null) storage.remove(key);
    else storage.set(key, value);
  }
  // The storage is right from here on: no later start may give these copies back over what this page will write.
  noteCopied(storage, Math.max(keptUntil, ...copies.map(({ copiedAt }) => copiedAt)));

  const changed = new Set<string>();
  /** Copies at the end of the task, since the page may be about to close. What is refused goes with the next change. */
  async function copyChanged(): Promise<void> {
    // A page without a database at its start has not read the copies, and must not write over them.
    const database = await opening;
    if (!database || changed.size === 0) return;
    const keys = [...changed];
    changed.clear();
    if (await copyValues(storage, keys, database)) return;
    // The browser may have closed the database for good: the disk is full, or the user clears the site's data.
    database.close();
    const anew = await openDatabase();
    if (anew) opening = Promise.resolve(anew);
    if (!anew || !(await copyValues(storage, keys, anew))) for (const key of keys) changed.add(key);
  }
  storage.tellChanges((key) => {
    if (NOT_COPIED.some((prefix) => key.startsWith(prefix))) return;
    changed.add(key);
    void copyChanged();
  });
}

function readCopiedAt(storage: SafeStorage): number {
  return asPositiveInteger(storage.get(COPIED_AT_KEY)) ?? 0;
}

/** Notes a time after all former ones, also when the device's clock has been put back. */
function noteCopied(storage: SafeStorage, latest: number): number {
  const now = Math.max(Date.now(), latest + 1);
  storage.set(COPIED_AT_KEY, String(now));
  return now;
}

/** Answers whether the database has taken the values. */
async function copyValues(storage: SafeStorage, keys: string[], database: IDBDatabase): Promise<boolean> {
  const copiedAt = noteCopied(storage, readCopiedAt(storage));
  try {
    // Otherwise the system writes the data to the disk only later, and a power cut takes the last half minute.
    const transaction = database.transaction(COPIES, "readwrite", { durability: "strict" });
    for (const key of keys)
      transaction.objectStore(COPIES).put({ key, value: storage.get(key), copiedAt } satisfies Copy);
    transaction.commit();
    return await new Promise((resolve) => {
      transaction.oncomplete = () => resolve(true);
      transaction.onabort = () => resolve(false);
    });
  } catch {
    return false;
  }
}

async function openDatabase(): Promise<IDBDatabase | null> {
  try {
    const request = indexedDB.open(DATABASE_NAME, 1);
    request.onupgradeneeded = () => request.result.createObjectStore(COPIES, { keyPath: "key" });
    return await resultOf(request);
  } catch {
    return null;
  }
}

function readCopies(database: IDBDatabase | null): Promise<Copy[]> | Copy[] {
  return database ? resultOf(database.transaction(COPIES).objectStore(COPIES).getAll()) : [];
}
