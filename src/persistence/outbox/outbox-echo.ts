import type { AppState } from "../../core/model/app-state";
import type { OutboxEntry } from "../../core/model/composer";
import { type ChatMessage, serverMessageId } from "../../core/model/message";
import { clamp } from "../../core/numbers";
import { settleAccepted, updateOwnLines } from "./outbox-lines";
import { listOutbox, MAX_STALL_MS } from "./outbox-records";

const ECHO_WINDOW_SECONDS = 12;

/** The server stamps a message when it arrives: at any moment up to the end of its last attempt. */
function secondsApart({ ts, scheduleAt = 0, lastAttemptAt = 0 }: OutboxEntry, row: ChatMessage): number {
  const latest = lastAttemptAt / 1000;
  const earliest = clamp(Math.max(ts, scheduleAt / 1000), latest - MAX_STALL_MS / 1000, latest);
  return Math.min(Math.abs(ts - row.ts), Math.abs(clamp(row.ts, earliest, latest) - row.ts));
}

function findEchoed(entries: readonly OutboxEntry[], row: ChatMessage): OutboxEntry | undefined {
  const alike = entries.filter(
    (entry) => entry.attempts && entry.text === row.text && secondsApart(entry, row) <= ECHO_WINDOW_SECONDS,
  );
  // Messages on the socket are stored in the order of writing, and their answers will be dealt out in that order.
  const onSocket = alike.find(({ status }) => status === "sending");
  return onSocket ?? alike.toSorted((a, b) => secondsApart(a, row) - secondsApart(b, row))[0];
}

/** A row that is on screen already is an earlier message, however alike, unless its line was given a stray answer. */
function isShownBy(holder: ChatMessage | undefined, row: ChatMessage): boolean {
  return holder !== undefined && Boolean(row.edited || holder.text === row.text);
}

/** Another text alone proves nothing, for a server may tidy what it stores; the row must be some other message. */
function hasStrayAnswer(line: ChatMessage, row: ChatMessage | undefined, lines: readonly ChatMessage[]): boolean {
  if (!row || row.edited || line.edited || line.text.trim() === row.text.trim()) return false;
  return row.ts < line.ts - ECHO_WINDOW_SECONDS || lines.some(({ localId, text }) => localId && text === row.text);
}

/** The row would replace such a line without a trace. It counts as failed instead, until its own row turns up. */
function withoutStrayAnswers(state: AppState, chatKey: string, rows: readonly ChatMessage[]): AppState {
  const lines = state.conversations[chatKey] ?? [];
  const rowsById = new Map(rows.map((row) => [row.id, row]));
  const isStray = (line: ChatMessage) =>
    Boolean(line.localId && line.id) && hasStrayAnswer(line, rowsById.get(line.id), lines);
  if (!lines.some(isStray)) return state;
  return updateOwnLines(state, chatKey, isStray, (line) => ({ ...line, id: null, status: "error" }));
}

/** A line without an entry counts as failed: its answer went astray, or came after the snapshot was written. */
function findGivenUp(failed: readonly ChatMessage[], row: ChatMessage): ChatMessage | undefined {
  return failed.find(({ text, ts }) => text === row.text && row.ts >= ts - ECHO_WINDOW_SECONDS);
}

/** Settles the messages whose answer never came but which a page of history shows on the server. Run it before merging. */
export function settleOutboxEchoes(before: AppState, chatKey: string, rows: readonly ChatMessage[]): AppState {
  const state = withoutStrayAnswers(before, chatKey, rows);
  const lines = state.conversations[chatKey] ?? [];
  let failed = lines.filter(({ id, status, localId }) => status === "error" && localId && !id);
  if (!state.outbox[chatKey] && failed.length === 0) return state;
  const holders = new Map(lines.map((line) => [serverMessageId(line), line]));

  return rows.reduce((current, row) => {
    const { id, status, ts } = row;
    if (row.kind !== "out" || row.attachment || !id) return current;
    const holder = holders.get(id);
    const entry = isShownBy(holder, row) ? undefined : findEchoed(current.outbox[chatKey] ?? [], row);
    const localId = (entry ?? (holder?.localId ? undefined : findGivenUp(failed, row)))?.localId;
    if (!localId) return current;
    failed = failed.filter((line) => line.localId !== localId);
    return settleAccepted(current, { chatKey, localId }, { id, status: status ?? "delivered", ts });
  }, state);
}

/**
 * An entry can turn up after the page of history that shows it: from a slow tab, or the worker's copy.
 * Its row is then on screen as nobody's, and no later page brings it again. Unlike an earlier message
 * with the same text, that row is younger than the entry.
 */
export function settleShownEchoes(state: AppState): AppState {
  return listOutbox(state.outbox).reduce((current, item) => {
    if (item.status === "sending" || !item.attempts) return current;
    const row = current.conversations[item.chatKey]?.findLast(
      (line) =>
        line.kind === "out" && !line.localId && !line.attachment && line.ts >= item.ts && findEchoed([item], line),
    );
    return row?.id ? settleAccepted(current, item, { id: row.id, status: row.status ?? "delivered" }) : current;
  }, state);
}
