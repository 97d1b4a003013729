/** Finds out which of the waiting messages the server has already, by comparing them with the rows of its history. */
import type { AppState } from "../../core/model/app-state";
import { dmKey, roomKey } from "../../core/model/chat-target";
import type { OutboxEntry } from "../../core/model/composer";
import type { ChatMessage } from "../../core/model/message";
import { MINUTE_MS } from "../../core/units";
import { markOnServer } from "../messages/delivery-marks";
import { withoutHidden } from "../messages/local-removal";
import { CLOCK_SLACK_SECONDS, isSameText } from "./alike";
import { settleOfferedFile } from "./match-files";
import { stageOf } from "./message-stage";
import { findLine, settle, updateOwnLines } from "./outbox-lines";
import type { OutboxItem } from "./outbox-records";

/** `CLOCK_SLACK_SECONDS` for a message that has waited, which has no other message close to it. */
const WAITED_CLOCK_SLACK_SECONDS = (5 * MINUTE_MS) / 1000;
/** About as long as TCP keeps trying to get written data through a silent network, even for a socket closed since. */
const MAX_STALL_SECONDS = (15 * MINUTE_MS) / 1000;

const isOwnText = ({ kind, attachment, id }: ChatMessage) => kind === "out" && !attachment && Boolean(id);

/**
 * When the server stamped the row, by this device's clock: not before `from`, and not after `to`. The two differ when
 * the server's clock seems to be behind, since the live message that shows it may only have been held back.
 */
function stampOf({ ts }: ChatMessage, { serverAheadSeconds }: AppState) {
  const ahead = serverAheadSeconds ?? 0;
  return { from: ts - Math.max(0, ahead), to: ts - ahead };
}

/**
 * Whether the row's time fits this entry. The server stamps a message when its bytes arrive: not before it was written,
 * and not later after the last attempt than the network can hold them back.
 */
function fitsTime({ attempts, ts, lastAttemptAt = 0 }: OutboxEntry, row: ChatMessage, state: AppState): boolean {
  // A message can wait for hours before its first attempt, and the same text from that time was sent from another
  // device. So after a single attempt, only the last minutes before it count.
  const earliest = attempts === 1 ? Math.max(ts, lastAttemptAt / 1000 - WAITED_CLOCK_SLACK_SECONDS) : ts;
  const latest = Math.max(ts, lastAttemptAt / 1000) + MAX_STALL_SECONDS;
  const { from, to } = stampOf(row, state);
  return to >= earliest - CLOCK_SLACK_SECONDS && from <= latest + CLOCK_SLACK_SECONDS;
}

/** Whether both are replies, to different messages. A server may leave out what a message answers. */
const answersAnother = ({ reply }: ChatMessage, line?: ChatMessage) =>
  Boolean(reply?.id && line?.reply?.id && reply.id !== line.reply.id);

/**
 * Whether a row of the history may be this outbox entry's message. The text must be the same, and the id higher than
 * those that the chat held at the first attempt. The time must fit too, unless the server is known to have the message,
 * or nothing is known of the server's clock.
 */
function isCopyOf(entry: OutboxEntry, row: ChatMessage, state: AppState): boolean {
  const { text, attempts, afterId, localId, room, to = "" } = entry;
  if (!attempts || (row.id ?? 0) <= (afterId ?? 0) || !isSameText(text, row.text)) return false;
  if (answersAnother(row, findLine(state, { chatKey: room ? roomKey(room) : dmKey(to), localId }))) return false;
  const isIdEnough = state.serverAheadSeconds === null && afterId !== undefined;
  return isIdEnough || stageOf(entry) === "accepted" || fitsTime(entry, row, state);
}

/**
 * The same for a row that the chat shows already, or that the user has deleted. It is told from an earlier message with
 * the same text by its time, which is later than the entry's.
 */
function isLaterCopyOf(entry: OutboxEntry, row: ChatMessage, state: AppState): boolean {
  return stampOf(row, state).from >= entry.ts && isCopyOf(entry, row, state);
}

/** A line has the time of this device or that of the server, so the row must be older by both. */
function isOlder(row: ChatMessage, line: ChatMessage, state: AppState): boolean {
  return Math.max(row.ts, stampOf(row, state).to) < line.ts - CLOCK_SLACK_SECONDS;
}

/**
 * Whether a line has been given the id of another message. A different text alone does not prove it, since the server
 * may tidy what it stores. The row must also be older than the line, or have the text of another line sent from here.
 */
function hasStrayAnswer(line: ChatMessage, row: ChatMessage | undefined, state: AppState, chatKey: string): boolean {
  if (!row || row.edited || line.edited || isSameText(line.text, row.text)) return false;
  const isOther = ({ localId, text }: ChatMessage) => localId && isSameText(text, row.text);
  return isOlder(row, line, state) || state.conversations[chatKey]?.some(isOther) === true;
}

/**
 * Takes the id back from every line that has got another message's. Merging the page would otherwise replace the line
 * by that message, and the user's text would vanish. The line counts as failed until its own row turns up.
 */
function withoutStrayAnswers(state: AppState, chatKey: string, rows: readonly ChatMessage[]): AppState {
  const lines = state.conversations[chatKey] ?? [];
  const rowsById = new Map(rows.map((row) => [row.id, row]));
  const isStray = (line: ChatMessage) =>
    Boolean(line.localId && line.id) && hasStrayAnswer(line, rowsById.get(line.id), state, chatKey);
  if (!lines.some(isStray)) return state;
  return updateOwnLines(state, chatKey, isStray, (line) => ({ ...line, id: null, status: "error" }));
}

/**
 * Finds the waiting message that a row of the history belongs to. Of several with the same text, one that is on the
 * socket comes first, and then the oldest, since they were written in that order.
 */
function findWaiting(state: AppState, chatKey: string, row: ChatMessage): string | undefined {
  const entries = state.outbox[chatKey] ?? [];
  const alike = entries.filter((entry) => isCopyOf(entry, row, state));
  const exact = alike.filter(({ text }) => text === row.text);
  const best = exact.length > 0 ? exact : alike;
  const entry = best.find((other) => stageOf(other) === "written") ?? best[0];
  // A failed message may have arrived all the same: its answer went to another message, or came when the page had
  // already been saved for the last time.
  const entryOf = ({ localId }: ChatMessage) => entries.find((other) => other.localId === localId);
  const isFailed = (line: ChatMessage) => !line.attachment && stageOf(entryOf(line), line) === "failed";
  const isAlike = (line: ChatMessage) =>
    !isOlder(row, line, state) && isSameText(line.text, row.text) && !answersAnother(row, line);
  const lines = state.conversations[chatKey] ?? [];
  return (entry ?? lines.find((line) => line.localId && !line.id && isFailed(line) && isAlike(line)))?.localId;
}

const answerIn = ({ id, status, room, ts }: ChatMessage) => ({ id, status: status ?? markOnServer(room), ts });

/**
 * After a lost answer, a deleted message can have been given the answer to the next one, whose id was then hidden. If
 * that one is in doubt, its hidden row is the only proof that it has arrived.
 */
function settleHiddenRow(state: AppState, chatKey: string, row: ChatMessage): AppState {
  const isMeant = (entry: OutboxEntry) => stageOf(entry) === "in doubt" && isLaterCopyOf(entry, row, state);
  const entry = isOwnText(row) && state.outbox[chatKey]?.find(isMeant);
  if (!entry) return state;
  const hiddenMessages = state.hiddenMessages.filter((id) => id !== row.id);
  return settle({ ...state, hiddenMessages }, { chatKey, localId: entry.localId }, answerIn(row));
}

function settleRow(state: AppState, chatKey: string, row: ChatMessage): AppState {
  if (withoutHidden(state, [row]).length === 0) return settleHiddenRow(state, chatKey, row);
  if (row.attachment) return settleOfferedFile(state, chatKey, row);
  const localId = isOwnText(row) && findWaiting(state, chatKey, row);
  return localId ? settle(state, { chatKey, localId }, answerIn(row)) : state;
}

/**
 * Gives the waiting messages the ids of their rows in a page of history. Must run before the page is merged: a row that
 * the chat shows already belongs to another message, even if the text is the same.
 */
export function settleRows(before: AppState, chatKey: string, rows: readonly ChatMessage[]): AppState {
  const state = withoutStrayAnswers(before, chatKey, rows);
  const shownIds = new Set(state.conversations[chatKey]?.map(({ id }) => id));
  return rows.filter(({ id }) => !shownIds.has(id)).reduce((next, row) => settleRow(next, chatKey, row), state);
}

/**
 * Handles a new message that the user has written. The server does not send a message back to the socket that it came
 * from. So this one comes from another device, or was written here to an earlier socket and has only now got through.
 * In the second case it is given to the waiting message, which would otherwise be sent again.
 */
export function settleLiveRow(state: AppState, chatKey: string, row: ChatMessage): AppState {
  if (row.kind !== "out") return state;
  const isOnSocket = state.outbox[chatKey]?.some(
    (entry) => stageOf(entry) === "written" && isSameText(entry.text, row.text),
  );
  return isOnSocket ? state : settleRows(state, chatKey, [row]);
}

/**
 * An outbox entry can reach this tab after its message has come with the history: from a slow tab, or from the worker's
 * copy. The chat then shows the message already, and it must not be sent again.
 */
export function settleLateEntries(state: AppState, items: readonly OutboxItem[]): AppState {
  return items.reduce((current, item) => {
    const isRow = (line: ChatMessage) => isOwnText(line) && !line.localId && isLaterCopyOf(item, line, current);
    const row = stageOf(item) !== "written" && current.conversations[item.chatKey]?.find(isRow);
    return row ? settle(current, item, answerIn(row)) : current;
  }, state);
}
