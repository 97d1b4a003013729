/*
 * Converts a page's outbox into flat records for the database and back into the page's map of
 * chats. On the way in, normalizeOutboxSync walks the chats and readRecord checks each entry,
 * dropping what could not be sent. On the way out, outboxItemsToMap sorts the records by time and
 * groups them by chat again, without the fields that only the worker needs. The functions share no
 * state and leave their arguments unchanged.
 */
import type { OutboxEntry, OutboxMap } from "../../../core/model/composer";
import { nowSeconds } from "../../../core/platform/clock";
import { asFlag, asList, asNumber, asPositiveInteger, asRecord, asText } from "../../../core/readers";

/** One message of one user's mirrored outbox. Of its times, `ts` is in seconds; 0 means "none". */
export interface ServiceWorkerOutboxRecord {
  /**
   * Made of user, chat and local id, as in "anna:dm:7:b". It is the key in the database, so
   * storing the same message again overwrites it.
   */
  id: string;
  userId: string;
  convKey: string;
  localId: string;
  text: string;
  ts: number;
  to?: string;
  room?: string;
  status: "queued" | "sent";
  attempts: number;
  lastAttemptAt: number;
  whenOnline: boolean;
  silent: boolean;
  scheduleAt: number;
  updatedAt: number;
}

/**
 * Answers null for an entry without a local id, without visible text, or with neither a recipient
 * nor a room.
 */
function readRecord(userId: string, convKey: string, value: unknown): ServiceWorkerOutboxRecord | null {
  const entry = asRecord(value);
  const localId = asText(entry.localId);
  // Blank text is refused below, but other text keeps its outer spaces, so the next page gets back
  // what was typed.
  const text = typeof entry.text === "string" ? entry.text : "";
  const to = asText(entry.to);
  const room = asText(entry.room);
  if (!localId || !text.trim() || !(to || room)) return null;
  // A missing, zero or negative time is replaced by the present one, since `ts` decides the
  // sending order.
  const ts = asNumber(entry.ts) ?? 0;
  return {
    id: `${userId}:${convKey}:${localId}`,
    userId,
    convKey,
    localId,
    text,
    ts: ts > 0 ? ts : nowSeconds(),
    ...(to && { to }),
    ...(room && { room }),
    status: entry.status === "sent" ? "sent" : "queued",
    attempts: asPositiveInteger(entry.attempts) ?? 0,
    lastAttemptAt: asPositiveInteger(entry.lastAttemptAt) ?? 0,
    whenOnline: asFlag(entry.whenOnline),
    silent: asFlag(entry.silent),
    scheduleAt: asPositiveInteger(entry.scheduleAt) ?? 0,
    updatedAt: Date.now(),
  };
}

export function normalizeOutboxSync(userId: string, outbox: unknown): ServiceWorkerOutboxRecord[] {
  return Object.entries(asRecord(outbox)).flatMap(([convKey, entries]) =>
    asList(entries).flatMap((entry) => readRecord(userId, convKey, entry) ?? []),
  );
}

export function oldestFirst(records: readonly ServiceWorkerOutboxRecord[]): ServiceWorkerOutboxRecord[] {
  // Sorts a copy, because `sort` works in place. Messages of equal time keep their given order.
  return [...records].sort((a, b) => a.ts - b.ts);
}

function toOutboxEntry(record: ServiceWorkerOutboxRecord): OutboxEntry {
  // The first four belong to the worker alone, and the chat's key becomes the key of the map. The
  // two flags are put back only when true, so an unset one is absent and not false.
  const { id, userId, convKey, updatedAt, whenOnline, silent, ...entry } = record;
  return { ...entry, ...(whenOnline && { whenOnline }), ...(silent && { silent }) };
}

export function outboxItemsToMap(records: readonly ServiceWorkerOutboxRecord[]): OutboxMap {
  const chats = new Map<string, OutboxEntry[]>();
  // Sorting once, before grouping, leaves each chat's own list oldest first too.
  for (const record of oldestFirst(records)) {
    if (record.convKey.trim()) chats.set(record.convKey, [...(chats.get(record.convKey) ?? []), toOutboxEntry(record)]);
  }
  return Object.fromEntries(chats);
}
