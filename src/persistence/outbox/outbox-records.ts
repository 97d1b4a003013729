/*
 * Reads, limits and edits a map from conversation key to a time-sorted list of outgoing messages.
 * Raw data enters through normalizeOutbox, which has readEntries pass every stored entry through
 * normalizeOutboxEntry and then cuts the map to its limits. The functions that add, update and
 * remove leave the given map untouched, return that same object when they find nothing to do, and
 * apply no limits. hasRoomFor therefore learns whether an item fits by normalizing a trial map.
 * listOutbox flattens the map into items that carry their key, and groupByChat turns such items
 * back into a map.
 */
import { cutText } from "../../core/bounded-text";
import { uniqueBy } from "../../core/lists";
import type { OutboxEntry, OutboxMap } from "../../core/model/composer";
import { appMsgMaxLen } from "../../core/model/message";
import { clamp } from "../../core/numbers";
import {
  asFlag,
  asInteger,
  asList,
  asNumber,
  asOneOf,
  asPositiveInteger,
  asRawText,
  asRecord,
  asText,
} from "../../core/readers";
import { withEntry } from "../../core/records";
import { isConversationKey, readChatMap } from "../stores/stored-keys";
import { stageOf } from "./message-stage";

const OUTBOX_MAX_CHATS = 80;
const OUTBOX_MAX_PER_CHAT = 60;
const MAX_ID_LENGTH = 64;
const MAX_ATTEMPTS = 999;

const byTime = (a: OutboxEntry, b: OutboxEntry) => a.ts - b.ts;

/**
 * An overlong id is rejected as an empty string, not shortened, because two long ids could become
 * equal once cut.
 */
function readId(value: unknown): string {
  const id = asText(value);
  return id.length <= MAX_ID_LENGTH ? id : "";
}

/** `key` is the conversation the entry is stored under; it decides whether `to` or `room` is required. */
export function normalizeOutboxEntry(value: unknown, key: string): OutboxEntry | null {
  const record = asRecord(value);
  const recipientField = key.startsWith("dm:") ? "to" : "room";
  const recipient = readId(record[recipientField]);
  const localId = readId(record.localId);
  // A time that cannot be read becomes 0 and fails the check below, as negative times do.
  const ts = asNumber(record.ts) ?? 0;
  // Both CRLF and a lone CR become LF. Outer white space survives, since trim() only serves to
  // detect blank text.
  const text = asRawText(record.text).replace(/\r\n?/g, "\n");
  if (!isConversationKey(key) || !recipient || !localId || ts <= 0 || !text.trim()) return null;

  const status = asOneOf(record.status, ["sending", "queued", "sent"]);
  const attempts = asInteger(record.attempts);
  const lastAttemptAt = asInteger(record.lastAttemptAt);
  const afterId = asInteger(record.afterId);
  const scheduleAt = asPositiveInteger(record.scheduleAt);
  // Optional fields are added only when they hold a value. The null checks let a count of 0
  // through, and an attempts value of 1200 is stored as 999.
  return {
    localId,
    ts,
    text: cutText(text, appMsgMaxLen),
    [recipientField]: recipient,
    ...(status && { status }),
    ...(attempts !== null && { attempts: clamp(attempts, 0, MAX_ATTEMPTS) }),
    ...(lastAttemptAt !== null && { lastAttemptAt: Math.max(0, lastAttemptAt) }),
    ...(afterId !== null && { afterId }),
    ...(asFlag(record.whenOnline) && { whenOnline: true }),
    ...(asFlag(record.silent) && { silent: true }),
    ...(scheduleAt !== null && { scheduleAt }),
  };
}

function readEntries(value: unknown, key: string): OutboxEntry[] | null {
  const valid = asList(value)
    .map((entry) => normalizeOutboxEntry(entry, key))
    .filter((entry) => entry !== null);
  const entries = uniqueBy(valid, (entry) => entry.localId).sort(byTime);
  // The list is in ascending order, so the negative slice drops the oldest: of 65 entries the
  // first 5 go.
  return entries.length > 0 ? entries.slice(-OUTBOX_MAX_PER_CHAT) : null;
}

/** Keeps the newest entries of the chats written to most recently. */
export function normalizeOutbox(value: unknown): OutboxMap {
  const newestTime = (entries: OutboxEntry[]) => entries.at(-1)?.ts ?? 0;
  // The last entry is the newest only because readEntries has sorted each list.
  const chats = Object.entries(readChatMap(value, readEntries)).sort(([, a], [, b]) => newestTime(b) - newestTime(a));
  return Object.fromEntries(chats.slice(0, OUTBOX_MAX_CHATS));
}

/** The limits are left to the reducer that installs the map: it can tell the user what did not fit. */
export function addOutboxEntry(outbox: OutboxMap, key: string, entry: OutboxEntry): OutboxMap {
  const entries = outbox[key] ?? [];
  // Duplicates are looked for in this chat alone, not across the map.
  if (!isConversationKey(key) || entries.some(({ localId }) => localId === entry.localId)) return outbox;
  // The sort works on a fresh array, so the list in the old map keeps its order.
  return withEntry(outbox, key, [...entries, entry].sort(byTime));
}

export function updateOutboxEntry(
  outbox: OutboxMap,
  key: string,
  localId: string,
  update: (entry: OutboxEntry) => OutboxEntry,
): OutboxMap {
  const entries = outbox[key] ?? [];
  const index = entries.findIndex((entry) => entry.localId === localId);
  const entry = entries[index];
  // An unknown id gives index -1, which reads as undefined and returns the map unchanged. The list
  // is not sorted again, so an update that changes `ts` can break the time order.
  return entry ? withEntry(outbox, key, entries.with(index, update(entry))) : outbox;
}

export function removeOutboxEntry(outbox: OutboxMap, key: string, localId: string): OutboxMap {
  const entries = outbox[key] ?? [];
  const kept = entries.filter((entry) => entry.localId !== localId);
  return kept.length === entries.length ? outbox : withEntry(outbox, key, kept.length > 0 ? kept : undefined);
}

/** Whether the limits would let the outbox hold this item too. */
export function hasRoomFor(outbox: OutboxMap, { chatKey, ...entry }: OutboxItem): boolean {
  // With 60 newer entries in the chat, an older one sorts first of 61 and is cut, so the answer is
  // false.
  const kept = normalizeOutbox(addOutboxEntry(outbox, chatKey, entry));
  return kept[chatKey]?.some(({ localId }) => localId === entry.localId) ?? false;
}

function hasEntry(outbox: OutboxMap, matches: (entry: OutboxEntry) => boolean): boolean {
  return Object.values(outbox).some((entries) => entries.some(matches));
}

export function hasPendingOutbox(outbox: OutboxMap): boolean {
  return hasEntry(outbox, (entry) => stageOf(entry) !== "accepted");
}

export function hasWhenOnlineOutbox(outbox: OutboxMap): boolean {
  return hasEntry(outbox, (entry) => entry.whenOnline === true);
}

/** Whether the message waits for a set time, or for its contact to come online. */
export function isOnHold({ scheduleAt, whenOnline }: OutboxEntry): boolean {
  return Boolean(scheduleAt || whenOnline);
}

/** An entry together with the conversation that it is kept under. */
export interface OutboxItem extends OutboxEntry {
  chatKey: string;
}

export function listOutbox(outbox: OutboxMap): OutboxItem[] {
  return Object.entries(outbox).flatMap(([chatKey, entries]) => entries.map((entry) => ({ ...entry, chatKey })));
}

export function groupByChat(items: readonly OutboxItem[]): OutboxMap {
  const outbox: OutboxMap = {};
  // Entries keep the order of the items; nothing is sorted or limited here.
  for (const { chatKey, ...entry } of items) outbox[chatKey] = [...(outbox[chatKey] ?? []), entry];
  return outbox;
}
