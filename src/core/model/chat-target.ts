import { asRecord, asText } from "../readers";
import type { ChatAddress } from "./frames/message-frames";

export type RoomKind = "group" | "board";
export type ChatKind = "dm" | RoomKind;

export interface ChatTarget {
  kind: ChatKind;
  id: string;
}

/** A map from conversation key ("dm:<user id>" or "room:<room id>"); an absent key means "unknown". */
export type ByChat<Value> = Record<string, Value>;

export function dmKey(userId: string): string {
  return `dm:${userId}`;
}

export function roomKey(roomId: string): string {
  return `room:${roomId}`;
}

/** Groups and boards share one prefix: their ids come from one space on the server. */
export function conversationKey(target: ChatTarget): string {
  return target.kind === "dm" ? dmKey(target.id) : roomKey(target.id);
}

/** The user or the room that a conversation key names; null for any other text. */
export function chatAddressForKey(key: string): ChatAddress | null {
  const [, prefix, id] = /^(dm|room):\s*(.+)$/s.exec(key.trim()) ?? [];
  if (!id) return null;
  return prefix === "dm" ? { peer: id } : { room: id };
}

export function normalizeChatTarget(value: unknown): ChatTarget | null {
  const record = asRecord(value);
  const kind = asText(record.kind);
  const id = typeof record.id === "string" ? record.id.trim() : "";
  if (!id || (kind !== "dm" && kind !== "group" && kind !== "board")) return null;
  return { kind, id };
}
