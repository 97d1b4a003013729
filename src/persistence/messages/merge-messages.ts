import type { AppState } from "../../core/model/app-state";
import type { ByChat } from "../../core/model/chat-target";
import { type ChatMessage, serverMessageId } from "../../core/model/message";
import { hasSameJson, withEntry } from "../../core/records";
import { laterMark } from "./delivery-marks";

/**
 * Two lines with the same key are the same message. A message sent from here is known by its local id until the server
 * has given it an id; only then can it be matched with the server's copy.
 */
function messageIdentityKey({ id, localId, ts, from, room = "", to = "", text }: ChatMessage): string {
  if (typeof id === "number") return `id:${id}`;
  if (localId) return `local:${localId}`;
  return `ts:${ts}|from:${from}|room:${room}|to:${to}|text:${text}`;
}

export function compareByTime(a: ChatMessage, b: ChatMessage): number {
  return a.ts - b.ts || (a.id ?? 0) - (b.id ?? 0) || (a.localId ?? "").localeCompare(b.localId ?? "");
}

/** An own file that this page may still send. One that an earlier page has left behind is marked as failed. */
function isWaitingFile({ kind, id, attachment, status }: ChatMessage): boolean {
  return kind === "out" && !id && attachment?.kind === "file" && status !== "error";
}

/**
 * Sorts messages that have a server id by that id, and those that still wait by time. A single sort cannot do both:
 * with two rules that may disagree, a waiting message could bring the server's own messages out of order. So each kind
 * is sorted by itself, and the waiting ones are then put between the others. A file can wait for long, while the messages
 * before it get the server's times. So it counts as sent just after the latest of them.
 */
function sortForDisplay(lines: ChatMessage[]): ChatMessage[] {
  const stored = lines.filter(({ id }) => id).sort((a, b) => (a.id ?? 0) - (b.id ?? 0));
  if (stored.length === lines.length) return stored;
  const times = new Map<ChatMessage, number>();
  let latest = 0;
  for (const line of lines) {
    if (line.id) latest = Math.max(latest, line.ts);
    else times.set(line, isWaitingFile(line) ? Math.max(line.ts, latest + 0.001) : line.ts);
  }
  const local = [...times].sort(([a, timeA], [b, timeB]) => timeA - timeB || compareByTime(a, b));
  const sorted: ChatMessage[] = [];
  for (const line of stored) {
    while (local[0] && local[0][1] <= line.ts) sorted.push(...local.splice(0, 1).map(([waiting]) => waiting));
    sorted.push(line);
  }
  return [...sorted, ...local.map(([waiting]) => waiting)];
}

/**
 * Puts `updated` in the place of `line`, or as near to it as its server id allows. Its time is still that of this
 * device, and the server's time of an earlier message can be later. It is then moved up to that, or the two would not
 * count as sent in a row, and two photos not as one album. Files that still wait stay behind it.
 */
export function replaceInOrder(lines: readonly ChatMessage[], line: ChatMessage, updated: ChatMessage): ChatMessage[] {
  const index = lines.indexOf(line);
  const ownId = serverMessageId(updated);
  if (ownId === null) return lines.with(index, updated);
  const others = lines.toSpliced(index, 1);
  const earliest = others.findLastIndex(({ id }) => id && id < ownId) + 1;
  const firstLater = others.findIndex(({ id }) => id && id > ownId);
  const place = Math.max(earliest, firstLater < 0 ? index : Math.min(index, firstLater));
  const ts = Math.max(updated.ts, others[earliest - 1]?.ts ?? 0);
  const placed = ts === updated.ts ? updated : { ...updated, ts };
  const moved = [...others.slice(index, place), placed];
  moved.sort((a, b) => Number(isWaitingFile(a)) - Number(isWaitingFile(b)));
  return others.toSpliced(Math.min(index, place), moved.length - 1, ...moved);
}

function saysTheSame(older: ChatMessage, newer: ChatMessage): boolean {
  const names = Object.keys({ ...older, ...newer }) as (keyof ChatMessage)[];
  return names.every((name) => older[name] === newer[name] || hasSameJson(older[name], newer[name]));
}

type EditTime = Pick<ChatMessage, "edited_ts">;

/** Without both times, it can't be told which of two copies has the later text. */
export function isEditedLater(copy: EditTime, other: EditTime): boolean {
  return Boolean(copy.edited_ts && other.edited_ts && copy.edited_ts > other.edited_ts);
}

/**
 * Joins two copies of a message. The newer one wins, but the server's copy may lack the local id, the references, the
 * latest text and the latest delivery mark, which are then kept. If nothing has changed, the old object is returned, and
 * its line in the chat is not drawn again.
 */
function mergeMessageRecord(older: ChatMessage, newer: ChatMessage): ChatMessage {
  const { localId = older.localId, reply = older.reply, forward = older.forward } = newer;
  const { status: told, ...copy } = newer;
  const status = laterMark(older.status, told);
  const merged = {
    ...copy,
    ...(isEditedLater(older, newer) && { text: older.text, edited_ts: older.edited_ts }),
    ...(status && { status }),
    ...(localId && { localId }),
    ...(reply && { reply }),
    ...(forward && { forward }),
  };
  return saysTheSame(older, merged) ? older : merged;
}

/** Whether a line without an id is this message: by its file, or else by its text and the second of its sending. */
function isCopyOf(line: ChatMessage, { id, from, text, ts, forward, attachment }: ChatMessage): boolean {
  if (!id || from !== line.from || Boolean(forward) !== Boolean(line.forward)) return false;
  const fileId = attachment?.kind === "file" && attachment.fileId;
  if (line.attachment) return line.attachment.kind === "file" && Boolean(fileId) && line.attachment.fileId === fileId;
  return !attachment && line.text === text && Math.trunc(line.ts) === Math.trunc(ts);
}

/**
 * The server may tell a new message or file without its id. The message's row in the history then takes the place of
 * that line, and each row of only one.
 */
function joinCopies(lines: ChatMessage[]): ChatMessage[] {
  const joined = new Map<ChatMessage, ChatMessage | null>();
  for (const line of lines) {
    if (line.id || line.localId || line.kind === "sys") continue;
    const row = lines.find((other) => !joined.has(other) && isCopyOf(line, other));
    if (row) joined.set(line, mergeMessageRecord(line, row)).set(row, null);
  }
  return joined.size > 0 ? lines.flatMap((line) => (joined.has(line) ? (joined.get(line) ?? []) : line)) : lines;
}

/** Joins two lists of messages. Whatever does not change stays the same object, so that it is not drawn again. */
export function mergeMessages(base: ChatMessage[], incoming: readonly ChatMessage[]): ChatMessage[] {
  // Nearly every line has a server id, and using the number itself saves building thousands of texts.
  const keyOf = (line: ChatMessage) => line.id ?? messageIdentityKey(line);
  const lines = new Map<number | string, ChatMessage>();
  for (const line of base) lines.set(keyOf(line), line);
  for (const line of incoming) {
    const key = keyOf(line);
    const present = lines.get(key);
    lines.set(key, present ? mergeMessageRecord(present, line) : line);
  }
  const merged = sortForDisplay(joinCopies([...lines.values()]));
  return merged.length === base.length && merged.every((line, index) => line === base[index]) ? base : merged;
}

export function mergeConversations(
  base: ByChat<ChatMessage[]>,
  incoming: ByChat<ChatMessage[]>,
): ByChat<ChatMessage[]> {
  const merged = { ...base };
  for (const [key, lines] of Object.entries(incoming)) {
    const present = base[key];
    if (lines.length > 0) merged[key] = present?.length ? mergeMessages(present, lines) : lines;
  }
  return merged;
}

/** Where in `merged` the first line of `previous` now is: the number of lines that came before it. */
export function findListOverlapIndex(previous: readonly ChatMessage[], merged: readonly ChatMessage[]): number | null {
  const [first] = previous;
  if (!first) return 0;
  const key = messageIdentityKey(first);
  const index = merged.findIndex((line) => messageIdentityKey(line) === key);
  return index < 0 ? null : index;
}

/** The highest server id in a chat's lines. */
const highestIds = new WeakMap<readonly ChatMessage[], number>();

function highestIdIn(lines: readonly ChatMessage[]): number {
  return highestIds.get(lines) ?? lines.reduce((highest, { id }) => Math.max(highest, id ?? 0), 0);
}

/**
 * Replaces the line with the same server id, or appends; the list is not sorted again. A new message has the highest
 * id so far, and is then not searched for among the thousands of lines that a chat can have.
 */
export function upsertConversationMessage(state: AppState, key: string, message: ChatMessage): AppState {
  const lines = state.conversations[key] ?? [];
  const id = message.id ?? 0;
  const highestId = highestIdIn(lines);
  const index = id <= highestId ? lines.findIndex((line) => line.id === id) : -1;
  const present = lines[index];
  const updated = present ? lines.with(index, mergeMessageRecord(present, message)) : lines.concat(message);
  highestIds.set(updated, Math.max(highestId, id));
  return { ...state, conversations: withEntry(state.conversations, key, updated) };
}
