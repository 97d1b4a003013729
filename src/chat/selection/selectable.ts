import type { AppState } from "../../core/model/app-state";
import {
  type ChatMessage,
  isChatMessageSelectable,
  messageSelectionKey,
  serverMessageId,
} from "../../core/model/message";
import { selectedConversationKey } from "../../core/model/state/selected-chat";
import { outboxScheduleGraceMs } from "../../persistence/outbox/drain-plan";

interface ResolvedChatSelection {
  key: string;
  /** In the conversation's order. Every one of them has a server id. */
  messages: ChatMessage[];
  ids: number[];
}

export function selectableKeys(messages: readonly ChatMessage[]): string[] {
  return messages.filter(isChatMessageSelectable).flatMap((message) => messageSelectionKey(message) ?? []);
}

export function getSelectedKeys({ chatSelection }: AppState, key: string): string[] {
  return chatSelection?.key === key ? chatSelection.ids : [];
}

export function hasChatSelection(state: AppState, key: string): boolean {
  return getSelectedKeys(state, key).length > 0;
}

/** Every selected line of the selected chat, also those that still wait on the device. */
export function getSelectedLines(state: AppState): { key: string; lines: ChatMessage[] } {
  const key = selectedConversationKey(state);
  const keys = new Set<string | null>(getSelectedKeys(state, key));
  return { key, lines: (state.conversations[key] ?? []).filter((line) => keys.has(messageSelectionKey(line))) };
}

/** An own message that waits for its time, or for its contact to come online. */
export function isHeldBack({ id, localId, status, whenOnline, scheduleAt = 0 }: ChatMessage): boolean {
  const isWaiting = Boolean(localId) && !id && status === "queued";
  return isWaiting && (whenOnline === true || scheduleAt > Date.now() + outboxScheduleGraceMs);
}

/** Whether the selection bar can do anything with the message. It can't with one that has failed, or is on its way. */
export function isWorthSelecting(message: ChatMessage): boolean {
  return isHeldBack(message) || isChatMessageSelectable(message);
}

export function resolveChatSelection(state: AppState): ResolvedChatSelection | null {
  const { key, lines } = getSelectedLines(state);
  const messages = lines.filter(isChatMessageSelectable);
  return messages.length > 0 ? { key, messages, ids: messages.flatMap((line) => serverMessageId(line) ?? []) } : null;
}

/** Adds keys to the chat's selection, or takes them out. A selection in another chat is replaced. */
export function withSelectedKeys(state: AppState, key: string, keys: readonly string[], value: boolean): AppState {
  const present = getSelectedKeys(state, key);
  const changed = new Set(keys);
  const ids = value ? [...new Set([...present, ...keys])] : present.filter((id) => !changed.has(id));
  if (ids.length === present.length) return state;
  return { ...state, chatSelection: ids.length > 0 ? { key, ids } : null };
}
