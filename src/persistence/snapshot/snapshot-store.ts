import { pushDebugError, pushDebugEvent } from "../../core/diagnostics/debug-events";
import type { AppState } from "../../core/model/app-state";
import type { ChatMessage } from "../../core/model/message";
import { isIosDevice } from "../../core/platform/device/device-traits";
import { HISTORY_SNAPSHOT_PREFIX } from "../../core/platform/replaceable-values";
import { deviceStorage, isQuotaError } from "../../core/platform/storage";
import { asList, asNumber, asPositiveInteger, asRecord, type UnknownRecord } from "../../core/readers";
import { DAY_MS } from "../../core/units";
import { buildHistorySyncFromCache } from "../history/history-sync";
import { newestLines } from "../messages/newest-lines";
import { normalizeStoredMessage, normalizeStoredMessageList } from "../messages/stored-message";
import { readChatMap, readKeyList } from "../stores/stored-keys";
import {
  buildHistoryCacheSnapshot,
  SNAPSHOT_VERSION,
  type SnapshotLimits,
  type SnapshotSource,
  serializeSnapshot,
} from "./history-snapshot";

const SHRINK_ATTEMPTS = 3;
/** A snapshot of this length fits on every device, once pictures that the server has have made room for it. */
const MODEST_LENGTH = 2_000_000;

interface HistoryCacheLimits extends SnapshotLimits {
  maxAgeMs: number;
}

/**
 * For each user, the limits that the storage had room for last time: larger ones would only cost time again. The next
 * start of the user's session tries them once more.
 */
const fittingAttempts = new Map<string, number>();

type StoredHistory = SnapshotSource & Pick<AppState, "historySync">;

const snapshotKey = (userId: string) => `${HISTORY_SNAPSHOT_PREFIX}${userId}`;

function getHistoryCacheLimits(): HistoryCacheLimits {
  return isIosDevice()
    ? { maxAgeMs: 21 * DAY_MS, maxConversations: 180, maxMessages: 900 }
    : { maxAgeMs: 45 * DAY_MS, maxConversations: 400, maxMessages: 2800 };
}

function shrink({ maxConversations, maxMessages }: SnapshotLimits): SnapshotLimits {
  return {
    maxConversations: Math.max(40, Math.floor(maxConversations * 0.65)),
    maxMessages: Math.max(200, Math.floor(maxMessages * 0.6)),
  };
}

/** The stored record, or an empty one when it is damaged, of another version or too old. */
function readFreshSnapshot(userId: string, maxAgeMs: number): UnknownRecord {
  const stored = asRecord(userId ? deviceStorage.getJson(snapshotKey(userId)) : null);
  if (stored.v !== SNAPSHOT_VERSION) return {};
  if (Date.now() - (asNumber(stored.updated) ?? 0) <= maxAgeMs) return stored;
  deviceStorage.remove(snapshotKey(userId));
  return {};
}

export function loadHistoryCacheForUser(userId: string): StoredHistory {
  fittingAttempts.delete(userId);
  const { maxAgeMs, maxMessages } = getHistoryCacheLimits();
  const stored = readFreshSnapshot(userId, maxAgeMs);
  const conversations = readChatMap(stored.conversations, (list) => {
    const lines = normalizeStoredMessageList(list);
    return lines.length > 0 ? newestLines(lines, maxMessages) : null;
  });
  const loadedKeys = [...readKeyList(stored.loaded), ...Object.keys(conversations)];
  const historyLoaded = Object.fromEntries(loadedKeys.map((key) => [key, true]));
  const historyCursor = readChatMap(stored.cursors, (cursor, key) =>
    historyLoaded[key] ? asPositiveInteger(cursor) : null,
  );
  const historyHasMore = readChatMap(stored.hasMore, (flag, key) =>
    historyLoaded[key] && typeof flag === "boolean" ? flag : null,
  );
  const historySync = buildHistorySyncFromCache(historyLoaded, historyCursor, historyHasMore);
  return { conversations, historyLoaded, historyCursor, historyHasMore, historySync };
}

/** A line as the tab that sent it has stored it. The snapshot is large, so it is parsed only when it names the line. */
export function findSnapshotLine(userId: string, chatKey: string, localId: string): ChatMessage | undefined {
  if (!deviceStorage.get(snapshotKey(userId))?.includes(localId)) return undefined;
  const { conversations } = readFreshSnapshot(userId, getHistoryCacheLimits().maxAgeMs);
  const stored = asList(asRecord(conversations)[chatKey]).findLast((line) => asRecord(line).localId === localId);
  return normalizeStoredMessage(stored) ?? undefined;
}

/** The per-field maps, completed from the records for chats that the maps do not name. */
function mergeSyncRecords(history: StoredHistory): SnapshotSource {
  const historyLoaded = { ...history.historyLoaded };
  const historyCursor = { ...history.historyCursor };
  const historyHasMore = { ...history.historyHasMore };
  for (const [key, { loaded, cursor, hasMore }] of Object.entries(history.historySync)) {
    historyLoaded[key] ??= loaded;
    if (cursor !== null) historyCursor[key] ??= cursor;
    if (hasMore !== null) historyHasMore[key] ??= hasMore;
  }
  return { conversations: history.conversations, historyLoaded, historyCursor, historyHasMore };
}

/** The limits to try in turn. The last ones keep only what the server could not send back. */
function listLimits(): SnapshotLimits[] {
  const { maxAgeMs: _, ...limits } = getHistoryCacheLimits();
  const tried = [limits];
  for (let attempt = 1; attempt <= SHRINK_ATTEMPTS; attempt++) tried.push(shrink(tried.at(-1) ?? limits));
  return [...tried, { ...limits, maxMessages: 0 }];
}

/** When the storage is full, the snapshot is made smaller and written again, a few times at most. */
export function saveHistoryCacheForUser(userId: string, history: StoredHistory): void {
  if (!userId) return;
  const key = snapshotKey(userId);
  const source = mergeSyncRecords(history);

  for (const [attempt, limits] of listLimits().entries()) {
    if (attempt < (fittingAttempts.get(userId) ?? 0)) continue;
    const snapshot = buildHistoryCacheSnapshot(source, limits);
    if (!snapshot) {
      deviceStorage.remove(key);
      return;
    }
    const text = serializeSnapshot(snapshot);
    const failure = deviceStorage.write(key, text);
    const isStored = !failure || (text.length <= MODEST_LENGTH && deviceStorage.set(key, text));
    if (isStored) fittingAttempts.set(userId, attempt);
    const report = { ...(attempt > 0 && { attempt }), bytes: text.length, ...limits };
    if (isStored && attempt > 0) pushDebugEvent("history_cache.save.recovered", report);
    if (isStored || !isQuotaError(failure.error)) return;
    pushDebugError(attempt > 0 ? "history_cache.save.retry.quota" : "history_cache.save.quota", failure.error, report);
    deviceStorage.remove(key);
  }
}
