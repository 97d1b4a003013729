import { resultOf } from "../../core/platform/database-result";

const DATABASE_NAME = "tolvira-history-v1";
const DATABASE_VERSION = 1;
const MESSAGES = "messages";
const CONVOS = "convos";
const BY_CONVO = "by_convo_id";

export interface CacheStores {
  /** Keyed by [user, message id]. */
  messages: IDBObjectStore;
  /** The messages by [user, conversation, message id]. */
  byConvo: IDBIndex;
  /** Keyed by [user, conversation]. */
  convos: IDBObjectStore;
}

function createStores({ result: db, transaction }: IDBOpenDBRequest): void {
  if (!db.objectStoreNames.contains(CONVOS)) db.createObjectStore(CONVOS, { keyPath: ["uid", "convo"] });
  if (!db.objectStoreNames.contains(MESSAGES)) db.createObjectStore(MESSAGES, { keyPath: ["uid", "id"] });
  const messages = transaction?.objectStore(MESSAGES);
  if (!messages?.indexNames.contains(BY_CONVO)) messages?.createIndex(BY_CONVO, ["uid", "convo", "id"]);
}

async function open(): Promise<IDBDatabase> {
  const request = indexedDB.open(DATABASE_NAME, DATABASE_VERSION);
  request.onupgradeneeded = () => createStores(request);
  return resultOf(request);
}

let database: Promise<IDBDatabase | null> | undefined;

/** A database that is unavailable at first stays so until the page is reloaded. */
async function begin(mode: IDBTransactionMode): Promise<IDBTransaction | undefined> {
  database ??= open().catch(() => null);
  const former = database;
  try {
    return (await former)?.transaction([MESSAGES, CONVOS], mode);
  } catch {
    // The browser has closed it: Safari does so while the app is in the background, Chromium on a full disk.
    if (database === former) database = open().catch(() => former);
    return (await database)?.transaction([MESSAGES, CONVOS], mode);
  }
}

/**
 * Runs `work` in one transaction over both stores, and answers null when anything in it failed.
 * Transactions start in the order of the calls. `work` may await its own requests and nothing else.
 */
export async function transact<Result>(
  mode: IDBTransactionMode,
  work: (stores: CacheStores) => Promise<Result> | Result,
): Promise<Result | null> {
  try {
    const transaction = await begin(mode);
    if (!transaction) return null;
    const committed = new Promise<boolean>((resolve) => {
      transaction.oncomplete = () => resolve(true);
      transaction.onabort = () => resolve(false);
    });
    const messages = transaction.objectStore(MESSAGES);
    const result = await work({ messages, byConvo: messages.index(BY_CONVO), convos: transaction.objectStore(CONVOS) });
    return (await committed) ? result : null;
  } catch {
    return null;
  }
}

/** One conversation's part of the index, up to and including the id `to`. */
export function convoRange(uid: string, convo: string, to = Number.MAX_SAFE_INTEGER): IDBKeyRange {
  return IDBKeyRange.bound([uid, convo, 0], [uid, convo, to]);
}
