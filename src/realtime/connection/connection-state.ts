import { NO_CONNECTION } from "../../core/guards";
import type { AppState, ConnectionState } from "../../core/model/app-state";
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
