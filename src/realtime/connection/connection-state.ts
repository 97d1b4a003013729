import { NO_CONNECTION } from "../../core/guards";
import type { AppState, ConnectionState } from "../../core/model/app-state";
import { requeued } from "../../persistence/outbox/outbox-records";
import type { ConnectionStatus } from "./gateway";

export const CONNECTION_TEXTS: Record<ConnectionState, string> = {
  connected: "Связь с сервером установлена",
  connecting: "Подключение…",
  disconnected: NO_CONNECTION,
};

export function withConnectionStatus(state: AppState, { conn, detail }: ConnectionStatus): AppState {
  const text = detail ? `${CONNECTION_TEXTS[conn]}: ${detail}` : CONNECTION_TEXTS[conn];
  const status = state.modal?.kind === "logout" ? state.status : text;
  const modal = conn === "connected" && state.modal?.kind === "welcome" ? null : state.modal;
  // A sign-in belongs to one socket: it ends with that socket, and a new one starts without it.
  const authed = state.authed && conn === "connected" && state.conn === "connected";
  const unchanged = conn === state.conn && status === state.status && modal === state.modal && authed === state.authed;
  return unchanged ? state : { ...state, conn, status, modal, authed };
}

/** No answer will come for what was on its way, so it waits for the next sign-in. */
export function requeueSendingOnDisconnect(state: AppState): AppState {
  if (!state.selfId) return state;
  let { outbox, conversations } = state;

  for (const [key, entries] of Object.entries(state.outbox)) {
    const queued = changeWhere(entries, (entry) => entry.status === "sending", requeued);
    if (queued) outbox = { ...outbox, [key]: queued };

    const waiting = new Set<unknown>(entries.map((entry) => entry.localId));
    const lines = changeWhere(
      conversations[key] ?? [],
      (line) => line.kind === "out" && line.id == null && line.status !== "queued" && waiting.has(line.localId),
      (line) => ({ ...line, status: "queued" as const }),
    );
    if (lines) conversations = { ...conversations, [key]: lines };
  }
  return outbox === state.outbox && conversations === state.conversations ? state : { ...state, outbox, conversations };
}

/** Null when no item is affected, so that the list can keep its identity. */
function changeWhere<Item>(items: Item[], isDue: (item: Item) => boolean, change: (item: Item) => Item): Item[] | null {
  return items.some(isDue) ? items.map((item) => (isDue(item) ? change(item) : item)) : null;
}
