/*
 * Makes local ids and looks lines up by their server ids, without changing the lists it is given.
 */
import { type ChatMessage, serverMessageId } from "../../core/model/message";
import { randomId } from "../../core/platform/identity/client-ids";

/** Names a line sent from this device. Compared for equality only, never parsed. */
export function newLocalId(): string {
  return randomId();
}

/**
 * Zero or less gives -1 without a search.
 */
export function findMessageIndexById(lines: readonly ChatMessage[], id: number): number {
  return id > 0 ? lines.findIndex((line) => line.id === id) : -1;
}

/**
 * Goes through the whole list, since upsertConversationMessage appends without sorting and id 1
 * can stand after id 5. The first id found is compared with itself. Null means that no line has
 * one.
 */
function pickMessageId(lines: readonly ChatMessage[], pick: (a: number, b: number) => number): number | null {
  let picked: number | null = null;
  for (const line of lines) {
    const id = serverMessageId(line);
    if (id !== null) picked = pick(picked ?? id, id);
  }
  return picked;
}

export function minMessageId(lines: readonly ChatMessage[]): number | null {
  return pickMessageId(lines, Math.min);
}

export function maxMessageId(lines: readonly ChatMessage[]): number | null {
  return pickMessageId(lines, Math.max);
}
