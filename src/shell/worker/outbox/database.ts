/** No operation fails: without a database, reads find nothing and writes do nothing. */
import { resultOf } from "../../../core/platform/database-result";
import { orNull } from "../scope";
import type { ServiceWorkerOutboxRecord } from "./records";

const OUTBOX_DB = "tolvira-pwa-outbox-v1";
const OUTBOX_STORE = "outbox";

/** Not kept open: on a full disk, the browser closes a database for good. */
async function openOutboxDb(): Promise<IDBDatabase> {
  const request = indexedDB.open(OUTBOX_DB, 1);
  request.onupgradeneeded = () => request.result.createObjectStore(OUTBOX_STORE, { keyPath: "id" });
  return resultOf(request);
}

/** Runs `work` in one transaction and waits until that has ended, well or badly. */
async function transact(mode: IDBTransactionMode, work: (store: IDBObjectStore) => void): Promise<void> {
  const db = await orNull(openOutboxDb());
  if (!db) return;
  await orNull(
    new Promise((resolve) => {
      const transaction = db.transaction(OUTBOX_STORE, mode);
      transaction.oncomplete = resolve;
      transaction.onabort = resolve;
      work(transaction.objectStore(OUTBOX_STORE));
    }),
  );
  db.close();
}

function readAll(store: IDBObjectStore, use: (records: ServiceWorkerOutboxRecord[]) => void): void {
  const request = store.getAll();
  request.onsuccess = () => use(request.result);
}

export async function getAllOutboxItems(): Promise<ServiceWorkerOutboxRecord[]> {
  let found: ServiceWorkerOutboxRecord[] = [];
  await transact("readonly", (store) =>
    readAll(store, (records) => {
      found = records;
    }),
  );
  return found;
}

export async function getOutboxItemsForUser(userId: string): Promise<ServiceWorkerOutboxRecord[]> {
  return (await getAllOutboxItems()).filter((record) => record.userId === userId);
}

/** Finds, deletes and puts in one transaction, so that of two quick mirrors the later sees the earlier's records. */
export function replaceOutboxForUser(userId: string, records: readonly ServiceWorkerOutboxRecord[]): Promise<void> {
  return transact("readwrite", (store) =>
    readAll(store, (stored) => {
      for (const old of stored) if (old.userId === userId) store.delete(old.id);
      for (const record of records) store.put(record);
    }),
  );
}

export function clearOutboxForUser(userId: string): Promise<void> {
  return replaceOutboxForUser(userId, []);
}

export async function updateOutboxItems(records: readonly ServiceWorkerOutboxRecord[]): Promise<void> {
  if (records.length === 0) return;
  await transact("readwrite", (store) => {
    for (const record of records) store.put(record);
  });
}
