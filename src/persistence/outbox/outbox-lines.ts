/** A waiting message lives twice, as an outbox entry and as a line of its chat. These reducers keep the two in step. */
import type { AppState } from "../../core/model/app-state";
import type { OutboxEntry } from "../../core/model/composer";
import type { SendTag } from "../../core/model/frames/gateway-message";
import type { ChatMessage, MessageStatus } from "../../core/model/message";
import { withMark } from "../messages/delivery-marks";
import { replaceInOrder } from "../messages/merge-messages";
import { maxMessageId } from "../messages/message-ids";
import { findSnapshotLine } from "../snapshot/snapshot-store";
import { applyOutboxFromSource, applyOutboxLocal } from "../stores/delivery-state";
import { asWritten, isToBeWritten, markWithoutId, stageOf, withoutSocket } from "./message-stage";
import { groupByChat, isOnHold, listOutbox, removeOutboxEntry, updateOutboxEntry } from "./outbox-records";

export const SENDING_STATUS = "Отправляем сообщения из очереди…";

/** An `update` that gives no line removes it. The state stays the same object when no line changes. */
export function updateOwnLines(
  state: AppState,
  key: string,
  matches: (line: ChatMessage) => boolean,
  update: (line: ChatMessage) => ChatMessage | null,
): AppState {
  const lines = state.conversations[key] ?? [];
  const updated = lines.map((line) => (line.kind === "out" && matches(line) ? update(line) : line));
  if (updated.every((line, index) => line === lines[index])) return state;
  return { ...state, conversations: { ...state.conversations, [key]: updated.filter((line) => line !== null) } };
}

/** Moves the delivery marks of these lines forward. */
export function markLines(state: AppState, key: string, matches: (line: ChatMessage) => boolean, mark: MessageStatus) {
  return updateOwnLines(state, key, matches, (line) => withMark(line, mark));
}

export function findEntry(state: AppState, { chatKey, localId }: SendTag): OutboxEntry | undefined {
  return state.outbox[chatKey]?.find((entry) => entry.localId === localId);
}

export function findLine(state: AppState, { chatKey, localId }: SendTag): ChatMessage | undefined {
  return state.conversations[chatKey]?.findLast((line) => line.localId === localId);
}

/** The newest server id of the chat, as far as this tab knows; undefined when it knows nothing of the chat. */
export function newestIdIn({ conversations, historyLoaded, lastRead }: AppState, chatKey: string): number | undefined {
  const newestId = Math.max(maxMessageId(conversations[chatKey] ?? []) ?? 0, lastRead[chatKey]?.id ?? 0);
  return newestId || historyLoaded[chatKey] ? newestId : undefined;
}

/**
 * Whether the message was written while an older one of its chat is in doubt. It mostly waits behind that one, but its
 * tab may not have heard of it yet. An answer can reach this tab before the entry: that message is in no doubt.
 */
export function hasOvertaken(state: AppState, tag: SendTag, isAnswered: (localId: string) => boolean): boolean {
  const ts = findEntry(state, tag)?.ts ?? Number.POSITIVE_INFINITY;
  const older = (state.outbox[tag.chatKey] ?? []).filter((entry) => entry.ts < ts && !isOnHold(entry));
  return older.some((entry) => stageOf(entry) === "in doubt" && !isAnswered(entry.localId));
}

/** Touches the line only while the server has not accepted it. */
export function updateWaitingLine(state: AppState, tag: SendTag, update: (line: ChatMessage) => ChatMessage | null) {
  return updateOwnLines(state, tag.chatKey, (line) => line.localId === tag.localId && !line.id, update);
}

export function markWaitingLine(state: AppState, tag: SendTag, status: MessageStatus): AppState {
  return updateWaitingLine(state, tag, (line) => withMark(line, status));
}

function updateEntry(state: AppState, tag: SendTag, update: (entry: OutboxEntry) => OutboxEntry): AppState {
  return applyOutboxLocal(state, updateOutboxEntry(state.outbox, tag.chatKey, tag.localId, update));
}

/** A message that has waited takes the time at which it first goes out, as it will on the server. */
export function markWritten(state: AppState, tag: SendTag, lastAttemptAt: number): AppState {
  const sentAt = findEntry(state, tag)?.attempts ? {} : { ts: lastAttemptAt / 1000 };
  const marked = updateWaitingLine(state, tag, (line) => withMark({ ...line, ...sentAt }, "sending"));
  return updateEntry(marked, tag, (entry) => asWritten(entry, lastAttemptAt, newestIdIn(state, tag.chatKey)));
}

/** Takes back an attempt that never reached the socket. A message without an entry cannot be tried again. */
export function markUnwritten(state: AppState, tag: SendTag): AppState {
  const marked = markWaitingLine(state, tag, findEntry(state, tag) ? "queued" : "error");
  return updateEntry(marked, tag, (entry) => ({ ...entry, status: "queued", attempts: (entry.attempts ?? 1) - 1 }));
}

type Hold = Pick<OutboxEntry, "scheduleAt" | "whenOnline">;

/** Changes what the message waits for; an empty hold lets it go at the next drain. */
export function withHold(state: AppState, tag: SendTag, { scheduleAt, whenOnline }: Hold): AppState {
  const hold = { ...(scheduleAt && { scheduleAt }), ...(whenOnline && { whenOnline }) };
  const marked = updateWaitingLine(state, tag, ({ whenOnline: _, scheduleAt: __, ...line }) => ({ ...line, ...hold }));
  return updateEntry(marked, tag, ({ whenOnline: _, scheduleAt: __, ...entry }) => ({ ...entry, ...hold }));
}

function withoutOutboxEntry(state: AppState, { chatKey, localId }: SendTag): AppState {
  return applyOutboxFromSource(state, removeOutboxEntry(state.outbox, chatKey, localId));
}

/** After a lost connection no answers come any more, so the unanswered messages wait for the next sign-in. */
export function requeueSendingOnDisconnect(state: AppState): AppState {
  const items = listOutbox(state.outbox);
  if (!state.selfId || items.every((item) => stageOf(item) !== "written")) return state;
  const requeued = items.map(withoutSocket);
  return requeued
    .filter(isToBeWritten)
    .reduce((next, item) => markWaitingLine(next, item, "queued"), { ...state, outbox: groupByChat(requeued) });
}

export type Answer = Pick<ChatMessage, "id"> & { status: MessageStatus; ts?: number };

/** The entry goes whether or not its line still exists. */
function applyAnswer(state: AppState, tag: SendTag, answer: Answer): AppState {
  const { status, ...stored } = answer;
  const line = findLine(state, tag);
  if (status === "error" || !line || line.id) return withoutOutboxEntry(markWaitingLine(state, tag, status), tag);
  // The server has accepted the message without telling its id. The entry stays, because it is what the message's row
  // in the history will be recognised by. Without it, the message would be shown twice.
  if (!stored.id)
    return updateEntry(markWaitingLine(state, tag, status), tag, (entry) => ({ ...entry, status: "sent" }));

  const lines = state.conversations[tag.chatKey] ?? [];
  // The history may have brought the message before this answer. The chat then shows it twice, so the two become one
  // line.
  const copy = lines.find(({ id, localId }) => id === stored.id && !localId);
  const settled = replaceInOrder(
    lines.filter((other) => other !== copy),
    line,
    withMark({ ...line, ...copy, ...stored }, status),
  );
  return withoutOutboxEntry({ ...state, conversations: { ...state.conversations, [tag.chatKey]: settled } }, tag);
}

/** Clears "sending the queued messages" from the status line when none is left to send, apart from those on hold. */
function withoutFinishedStatus(state: AppState): AppState {
  if (state.status !== SENDING_STATUS) return state;
  const isSending = listOutbox(state.outbox).some((entry) => stageOf(entry) !== "accepted" && !isOnHold(entry));
  return isSending ? state : { ...state, status: "" };
}

/** Applies what the server has said about a message. */
export function settle(state: AppState, tag: SendTag, answer: Answer): AppState {
  return withoutFinishedStatus(applyAnswer(state, tag, answer));
}

/** What a message answers or forwards. Only its line knows: an outbox entry has no room for that. */
export type MessageRefs = Pick<ChatMessage, "reply" | "forward">;

export function refsOf({
  reply,
  forward,
}: { [Name in keyof MessageRefs]?: MessageRefs[Name] | null } = {}): MessageRefs {
  return { ...(reply && { reply }), ...(forward && { forward }) };
}

export function lineOfEntry(entry: OutboxEntry, from: string): ChatMessage {
  const { localId, ts, text, to, room, whenOnline, scheduleAt } = entry;
  return {
    kind: "out",
    id: null,
    localId,
    ts,
    from,
    text,
    status: markWithoutId(entry),
    ...(room ? { room } : { to }),
    ...(whenOnline && { whenOnline }),
    ...(scheduleAt && { scheduleAt }),
  };
}

/** Appends a line for each of the entries that has none, with the references that the stored snapshot holds for it. */
export function withLinesFor(state: AppState, outbox: AppState["outbox"]): AppState {
  const userId = state.selfId ?? "";
  let { conversations } = state;
  for (const [chatKey, entries] of Object.entries(outbox)) {
    const added = entries
      .filter(({ localId }) => !findLine(state, { chatKey, localId }))
      .map((entry) => ({ ...lineOfEntry(entry, userId), ...refsOf(findSnapshotLine(userId, chatKey, entry.localId)) }));
    if (added.length > 0)
      conversations = { ...conversations, [chatKey]: [...(conversations[chatKey] ?? []), ...added] };
  }
  return conversations === state.conversations ? state : { ...state, conversations };
}

/** Like `withLinesFor`, for entries of any age: a chat that gains a line is sorted again, its waiting lines last. */
export function withRestoredLines(state: AppState, outbox: AppState["outbox"]): AppState {
  const byIdOrTime = (a: ChatMessage, b: ChatMessage) => (a.id ?? a.ts) - (b.id ?? b.ts);
  const chats = Object.entries(withLinesFor(state, outbox).conversations).map(
    ([key, lines]) => [key, lines === state.conversations[key] ? lines : lines.toSorted(byIdOrTime)] as const,
  );
  return { ...state, conversations: Object.fromEntries(chats) };
}
