import type { AppState } from "../../core/model/app-state";
import type { OutboxEntry } from "../../core/model/composer";
import { type ChatMessage, serverMessageId } from "../../core/model/message";
import { settleAccepted } from "./outbox-lines";

const ECHO_WINDOW_SECONDS = 12;

/** A message that waited is stamped by the server when it is written, not when it was typed. */
function secondsApart({ ts, lastAttemptAt = 0 }: OutboxEntry, row: ChatMessage): number {
  return Math.min(Math.abs(ts - row.ts), Math.abs(lastAttemptAt / 1000 - row.ts));
}

function findEchoed(entries: readonly OutboxEntry[], row: ChatMessage): OutboxEntry | undefined {
  const alike = entries.filter(
    (entry) => entry.attempts && entry.text === row.text && secondsApart(entry, row) <= ECHO_WINDOW_SECONDS,
  );
  // Messages on the socket are stored in the order of writing, and their answers will be dealt out in that order.
  const onSocket = alike.find(({ status }) => status === "sending");
  return onSocket ?? alike.toSorted((a, b) => secondsApart(a, row) - secondsApart(b, row))[0];
}

/** Settles the entries whose answer never came but which a page of history shows on the server. Run it before merging. */
export function settleOutboxEchoes(state: AppState, chatKey: string, rows: readonly ChatMessage[]): AppState {
  if (!state.outbox[chatKey]) return state;
  // A row that is on screen already is an earlier message, however alike.
  const heldIds = new Set(state.conversations[chatKey]?.map(serverMessageId)).add(null);

  return rows.reduce((current, row) => {
    if (row.kind !== "out" || row.attachment || heldIds.has(serverMessageId(row))) return current;
    const entry = findEchoed(current.outbox[chatKey] ?? [], row);
    const { id, status, ts } = row;
    return entry ? settleAccepted(current, { chatKey, localId: entry.localId }, { id, status, ts }) : current;
  }, state);
}
