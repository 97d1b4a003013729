import type { AppState } from "../../core/model/app-state";
import type { ByChat } from "../../core/model/chat-target";
import { type ChatMessage, serverMessageId } from "../../core/model/message";

/** A line sent from here and the server's copy of it are one line only once the former has its server id. */
export function messageIdentityKey({ id, localId, ts, from, room = "", to = "", text }: ChatMessage): string {
  if (typeof id === "number") return `id:${id}`;
  if (localId) return `local:${localId}`;
  return `ts:${ts}|from:${from}|room:${room}|to:${to}|text:${text}`;
}

export function compareByTime(a: ChatMessage, b: ChatMessage): number {
  return a.ts - b.ts || (a.id ?? 0) - (b.id ?? 0) || (a.localId ?? "").localeCompare(b.localId ?? "");
}

/** Server lines go by id and all others by time. That is no total order, which the built-in sort tolerates. */
function compareForDisplay(a: ChatMessage, b: ChatMessage): number {
  const idOfA = serverMessageId(a);
  const idOfB = serverMessageId(b);
  return idOfA !== null && idOfB !== null ? idOfA - idOfB : compareByTime(a, b);
}

/** The newer copy wins, except for the three things that the server's copy may not know. */
export function mergeMessageRecord(older: ChatMessage, newer: ChatMessage): ChatMessage {
  const { localId = older.localId, reply = older.reply, forward = older.forward } = newer;
  return { ...newer, ...(localId && { localId }), ...(reply && { reply }), ...(forward && { forward }) };
}

/** Lines that `incoming` does not touch stay the same records, so their elements are kept. */
export function mergeMessages(base: readonly ChatMessage[], incoming: readonly ChatMessage[]): ChatMessage[] {
  // Nearly every line has a server id, and using the number itself saves building thousands of texts.
  const keyOf = (line: ChatMessage) => line.id ?? messageIdentityKey(line);
  const lines = new Map<number | string, ChatMessage>();
  for (const line of base) lines.set(keyOf(line), line);
  for (const line of incoming) {
    const key = keyOf(line);
    const present = lines.get(key);
    lines.set(key, present ? mergeMessageRecord(present, line) : line);
  }
  return [...lines.values()].sort(compareForDisplay);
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

/** Replaces the line with the same server id, or appends; the list is not sorted again. */
export function upsertConversationMessage(state: AppState, key: string, message: ChatMessage): AppState {
  const lines = state.conversations[key] ?? [];
  const index = typeof message.id === "number" ? lines.findIndex((line) => line.id === message.id) : -1;
  const present = lines[index];
  const updated = present ? lines.with(index, mergeMessageRecord(present, message)) : [...lines, message];
  return { ...state, conversations: { ...state.conversations, [key]: updated } };
}
