// Every operation is one transaction, and answers null when the database failed or is missing.
import { type ChatMessage, serverMessageId } from "../../core/model/message";
import { resultOf } from "../../core/platform/database-result";
import { asList, asRecord } from "../../core/readers";
import { normalizeStoredMessage } from "../messages/stored-message";
import { type CacheStores, convoRange, transact } from "./cache-database";
import { emptyMeta, type HistoryCacheMeta, metaAfterWrite, type PageOrigin, readMeta } from "./cache-meta";
import { scheduleHistoryCachePrune } from "./cache-prune";

const MAX_CONVO_LENGTH = 160;
const MAX_ROWS_PER_READ = 800;
const PRUNE_AFTER_OLDER_PAGE_MS = 700;
const PRUNE_DELAY_MS = 1400;
/** Looking up which messages of a chat are stored takes as long as deleting so many. */
const MAX_UNCHECKED_DELETES = 300;

/** Rows, oldest first, and the meta of the same instant. */
export interface CachedPage {
  rows: ChatMessage[];
  meta: HistoryCacheMeta | null;
}

export interface CacheablePage {
  key: string;
  lines: readonly ChatMessage[];
  origin?: PageOrigin;
}

interface HistoryCacheRow {
  uid: string;
  id: number;
  convo: string;
  ts: number;
  msg: ChatMessage;
}

const convoOf = (key: string) => key.slice(0, MAX_CONVO_LENGTH);
const userRows = (uid: string) => IDBKeyRange.bound([uid, 0], [uid, Number.MAX_SAFE_INTEGER]);
const userMetas = (uid: string) => IDBKeyRange.bound([uid, ""], [uid, "\uffff"]);

async function getMeta({ convos }: CacheStores, uid: string, key: string) {
  return readMeta(await resultOf(convos.get([uid, convoOf(key)])));
}

/** All rows of the range, or those with one of the ids. */
async function deleteRows({ messages, byConvo }: CacheStores, range: IDBKeyRange, ids?: ReadonlySet<unknown>) {
  for (const key of await resultOf(byConvo.getAllKeys(range)))
    if (!ids || ids.has(asList(key)[1])) messages.delete(key);
}

async function writePage(stores: CacheStores, uid: string, { key, lines, origin = {} }: CacheablePage): Promise<void> {
  const convo = convoOf(key);
  const rows = lines.flatMap<HistoryCacheRow>((msg) => {
    const id = serverMessageId(msg);
    return id === null ? [] : { uid, id, convo, ts: Math.max(0, msg.ts), msg };
  });
  const ids = rows.map((row) => row.id);
  const known = await getMeta(stores, uid, key);
  const isLonePreview = origin.preview && rows.length <= 1;
  // The preview of a chat that has no cached messages is not worth storing. After a first sign-in there can be
  // thousands of them; the snapshot keeps the newest, and the server has the rest.
  if (isLonePreview && !known) return;
  const before = { ...(known ?? emptyMeta(uid, convo)), ...(origin.provenUpTo && { min_id: 0, max_id: 0 }) };
  const meta = metaAfterWrite(before, ids, origin);
  const goneUpTo = Math.max(origin.provenUpTo ?? 0, meta.min_id > before.min_id ? meta.min_id - 1 : 0);
  // A conversation without a stored meta record has no stored messages, so there is nothing to delete.
  if (known && goneUpTo) await deleteRows(stores, convoRange(uid, convo, goneUpTo));
  for (const row of rows) if (row.id >= meta.min_id) stores.messages.put(row);
  stores.convos.put(meta);
  if (isLonePreview) return;
  scheduleHistoryCachePrune(uid, convo, origin.beforeId ? PRUNE_AFTER_OLDER_PAGE_MS : PRUNE_DELAY_MS);
}

export function writePages(uid: string, pages: readonly CacheablePage[]) {
  return transact("readwrite", async (stores) => {
    for (const page of pages) await writePage(stores, uid, page);
  });
}

/** To be called when it is certain that nothing is missing between these two ids, and all of it has been written. */
export function extendRun(uid: string, key: string, fromId: number, toId: number) {
  return transact("readwrite", async (stores) => {
    const meta = await getMeta(stores, uid, key);
    if (meta && fromId <= meta.max_id && toId > meta.max_id) stores.convos.put({ ...meta, max_id: toId });
  });
}

export function updateMessage(uid: string, id: number, update: (line: ChatMessage) => ChatMessage) {
  return transact("readwrite", async ({ messages }) => {
    const row = asRecord(await resultOf(messages.get([uid, id])));
    const stored = normalizeStoredMessage(row.msg);
    if (!stored || !row.convo) return;
    const msg = update(stored);
    messages.put({ ...row, msg, ts: msg.ts > 0 ? msg.ts : stored.ts });
  });
}

/** With each page the server may list all that was ever deleted in the chat, which can be far more than is stored. */
export function deleteMessages(uid: string, key: string, ids: ReadonlySet<number>) {
  return transact("readwrite", (stores) => {
    if (ids.size > MAX_UNCHECKED_DELETES) return deleteRows(stores, convoRange(uid, convoOf(key)), ids);
    for (const id of ids) stores.messages.delete([uid, id]);
  });
}

export function deleteConversation(uid: string, key: string) {
  return transact("readwrite", (stores) => {
    stores.convos.delete([uid, convoOf(key)]);
    return deleteRows(stores, convoRange(uid, convoOf(key)));
  });
}

export function deleteUser(uid: string) {
  return transact("readwrite", ({ messages, convos }) => {
    messages.delete(userRows(uid));
    convos.delete(userMetas(uid));
  });
}

export function readConversationMeta(uid: string, key: string) {
  return transact("readonly", (stores) => getMeta(stores, uid, key));
}

/** The newest `limit` rows below `beforeId`. */
export function readPage(uid: string, key: string, beforeId: number, limit: number): Promise<CachedPage | null> {
  return transact("readonly", async (stores) => {
    const meta = await getMeta(stores, uid, key);
    const rows: ChatMessage[] = [];
    const walk = stores.byConvo.openCursor(convoRange(uid, convoOf(key), beforeId - 1), "prev");
    for (let cursor = await resultOf(walk); cursor; cursor = await resultOf(walk)) {
      const line = normalizeStoredMessage(asRecord(cursor.value).msg);
      if (line) rows.push(line);
      if (rows.length >= Math.min(limit, MAX_ROWS_PER_READ)) break;
      cursor.continue();
    }
    return { rows: rows.reverse(), meta };
  });
}

export function countConversation(uid: string, key: string) {
  return transact("readonly", ({ byConvo }) => resultOf(byConvo.count(convoRange(uid, convoOf(key)))));
}

export function countUser(uid: string) {
  return transact("readonly", async ({ messages, convos }) => ({
    messages: await resultOf(messages.count(userRows(uid))),
    convos: await resultOf(convos.count(userMetas(uid))),
  }));
}
