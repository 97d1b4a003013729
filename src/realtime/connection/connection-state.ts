import { NO_CONNECTION } from "../../core/guards";
import type { AppState, ConnectionState } from "../../core/model/app-state";
import { withoutDialog } from "../../core/model/state/dialogs";
import { hasSameFields } from "../../core/records";
import type { ConnectionStatus } from "./gateway";

export const CONNECTION_TEXTS: Record<ConnectionState, string> = {
  connected: "Связь с сервером установлена",
  connecting: "Подключение…",
  disconnected: NO_CONNECTION,
};

/** A hidden tab gives its connection up, to another tab or for good; any other end is a fault of the network. */
const GIVEN_UP = /handoff|background/;

/** The farewell page keeps its own text, whatever the connection has to say. */
export function withConnectionNews(state: AppState, status: string): AppState {
  return state.modal?.kind === "logout" ? state : { ...state, status };
}

export function withConnectionStatus(state: AppState, { conn, detail }: ConnectionStatus): AppState {
  const text = detail ? `${CONNECTION_TEXTS[conn]}: ${detail}` : CONNECTION_TEXTS[conn];
  const { status } = withConnectionNews(state, text);
  const isWelcomed = conn === "connected" && state.modal?.kind === "welcome";
  // A sign-in belongs to one socket: it ends with that socket, and a new one starts without it.
  const authed = state.authed && conn === "connected" && state.conn === "connected";
  const isOutage = conn === "connecting" ? state.isOutage : conn === "disconnected" && !GIVEN_UP.test(detail ?? "");
  const next = { ...(isWelcomed ? withoutDialog(state) : state), conn, status, authed, isOutage };
  return hasSameFields(state, next) ? state : next;
}
