import { dmKey } from "../core/model/chat-target";
import type { OutboxEntry } from "../core/model/composer";
import type { ChatMessage } from "../core/model/message";

export const SELF_ID = "100-000-001";
export const PEER_ID = "200-000-002";
export const PEER = { kind: "dm", id: PEER_ID } as const;
export const PEER_KEY = dmKey(PEER_ID);

/** Message number n is sent n seconds after this instant, so that ids and times agree. */
export const BASE_TS = 1_700_000_000;

/** A line from the peer, with its server id. */
export function incoming(id: number, overrides: Partial<ChatMessage> = {}): ChatMessage {
  return { kind: "in", id, ts: BASE_TS + id, from: PEER_ID, to: SELF_ID, text: `message ${id}`, ...overrides };
}

/** An own line that the server has accepted. */
export function outgoing(id: number, overrides: Partial<ChatMessage> = {}): ChatMessage {
  return incoming(id, { kind: "out", from: SELF_ID, to: PEER_ID, status: "sent", ...overrides });
}

/** An own line that still waits on the device. */
export function unsent(localId: string, overrides: Partial<ChatMessage> = {}): ChatMessage {
  return outgoing(0, { id: null, localId, text: `message ${localId}`, status: "queued", ...overrides });
}

/** The outbox entry of `unsent(localId)`. */
export function outboxEntry(localId: string, overrides: Partial<OutboxEntry> = {}): OutboxEntry {
  return { localId, ts: BASE_TS, text: `message ${localId}`, to: PEER_ID, status: "queued", ...overrides };
}
