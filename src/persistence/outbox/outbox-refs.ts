import type { AppState } from "../../core/model/app-state";
import type { ChatMessage } from "../../core/model/message";
import { asRecord } from "../../core/readers";
import { normalizeStoredMessageRef } from "../messages/stored-message";
import { createFieldStore } from "../stores/user-store";

type Refs = Pick<ChatMessage, "reply" | "forward">;

/**
 * What waiting messages answer or forward, by local id. An outbox entry has no room for that and the line
 * does, but the tab that ends up sending the message may never have held the line.
 */
export type OutboxRefs = Record<string, Refs>;

export function refsOf({ reply, forward }: { [Name in keyof Refs]?: Refs[Name] | null } = {}): Refs {
  return { ...(reply && { reply }), ...(forward && { forward }) };
}

function normalizeOutboxRefs(value: unknown): OutboxRefs {
  const read = Object.entries(asRecord(value)).map(([localId, stored]) => {
    const { reply, forward } = asRecord(stored);
    const refs = refsOf({ reply: normalizeStoredMessageRef(reply), forward: normalizeStoredMessageRef(forward) });
    return [localId, refs] as const;
  });
  return Object.fromEntries(read.filter(([, refs]) => refs.reply || refs.forward));
}

const refsStore = createFieldStore({ name: "outbox_refs", version: 1, field: "refs", normalize: normalizeOutboxRefs });

export const loadOutboxRefs = refsStore.load;

export function saveOutboxRefs(userId: string, { outbox, conversations }: AppState): void {
  const stored = loadOutboxRefs(userId);
  const refs: OutboxRefs = {};
  for (const [key, entries] of Object.entries(outbox)) {
    for (const { localId } of entries) {
      refs[localId] = stored[localId] ?? refsOf(conversations[key]?.findLast((line) => line.localId === localId));
    }
  }
  refsStore.save(userId, refs);
}
