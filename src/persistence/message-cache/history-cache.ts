// The server's messages, kept per user in the device's database. Operations take effect in the order of
// the calls and never reject: without a user or a database, reads find nothing and writes are lost.
import { lazyModule } from "../../core/async/lazy-module";
import type { ChatMessage } from "../../core/model/message";
import type { PageOrigin } from "./cache-meta";
import type { CacheablePage, CachedPage } from "./cache-operations";

type UserId = string | null;
type Operations = typeof import("./cache-operations");

/**
 * Shared by all reads that find no database or user, so a caller that changed its rows would
 * change later answers too.
 */
const NOTHING_CACHED: CachedPage = { rows: [], meta: null };

const operations = lazyModule(() => import("./cache-operations"));

/**
 * Null stands for a missing user, a module that did not load and a failed operation alike. Nothing
 * is awaited between the load and the operation, since a further wait there could upset the order
 * of the calls.
 */
async function run<Result>(userId: UserId, operate: (cache: Operations, uid: string) => Promise<Result>) {
  if (!userId) return null;
  const cache = await operations.load();
  return cache && operate(cache, userId);
}

/** All pages go in one transaction, which costs more than what it writes. */
export function writeHistoryCachePages(userId: UserId, pages: readonly CacheablePage[]) {
  return run(userId, (cache, uid) => cache.writePages(uid, pages));
}

export function writeHistoryCachePage(userId: UserId, key: string, lines: ChatMessage[], origin?: PageOrigin) {
  return writeHistoryCachePages(userId, [{ key, lines, origin }]);
}

/**
 * Moves the end of the run only if fromId lies within or before it and toId beyond it. With a run
 * that ends at 4, ids 4 to 9 move the end to 9, while 6 to 9 change nothing.
 */
export function extendCachedRun(userId: UserId, key: string, fromId: number, toId: number) {
  return run(userId, (cache, uid) => cache.extendRun(uid, key, fromId, toId));
}

/**
 * The update runs later, inside the transaction, on the line as stored then; without a usable
 * stored row it is not called.
 */
export function updateCachedMessage(userId: UserId, id: number, update: (line: ChatMessage) => ChatMessage) {
  return run(userId, (cache, uid) => cache.updateMessage(uid, id, update));
}

export function deleteCachedMessages(userId: UserId, key: string, ids: ReadonlySet<number>) {
  return run(userId, (cache, uid) => cache.deleteMessages(uid, key, ids));
}

export function clearCachedConversation(userId: UserId, key: string) {
  return run(userId, (cache, uid) => cache.deleteConversation(uid, key));
}

export function clearHistoryCacheForUser(userId: UserId) {
  return run(userId, (cache, uid) => cache.deleteUser(uid));
}

export function readHistoryCacheMeta(userId: UserId, key: string) {
  return run(userId, (cache, uid) => cache.readConversationMeta(uid, key));
}

/**
 * The message beforeId itself is left out, and the rows come oldest first. A failed read looks the
 * same as an empty cache without meta.
 */
export async function readCachedHistoryBefore(userId: UserId, key: string, page: { beforeId: number; limit: number }) {
  return (await run(userId, (cache, uid) => cache.readPage(uid, key, page.beforeId, page.limit))) ?? NOTHING_CACHED;
}

/**
 * The bound lies above the ids in use, so the page ends with the newest stored row, loose ones
 * included.
 */
export function readCachedHistoryTail(userId: UserId, key: string, { limit }: { limit: number }) {
  return readCachedHistoryBefore(userId, key, { beforeId: Number.MAX_SAFE_INTEGER, limit });
}

export async function countCachedHistory(userId: UserId, key: string): Promise<number> {
  return (await run(userId, (cache, uid) => cache.countConversation(uid, key))) ?? 0;
}

/**
 * Unlike countCachedHistory, this answers null rather than zeros when there is no user or
 * database.
 */
export function getHistoryCacheStats(userId: UserId) {
  return run(userId, (cache, uid) => cache.countUser(uid));
}
