/*
 * Turns the server's session frames into a device list and one line of summary. After other
 * devices were logged out, the leading tab asks for the list again. The answer would overwrite the
 * result the user has just read, so the list handler keeps a status that begins with the shared
 * opening text.
 */
import type { SessionDevice } from "../../../core/model/directory";
import type { GatewayMessage } from "../../../core/model/frames/gateway-message";
import { asFlag, asList, asPositiveInteger, asText, isRecord, type UnknownRecord } from "../../../core/readers";
import type { FrameHandlers } from "../frame-handlers";

const OTHERS_LOGGED_OUT = "Другие устройства отключены";

export const sessionsHandlers = {
  sessions_list(frame, { state, patch }) {
    const sessionDevices = asList(frame.entries).filter(isRecord).map(normalizeSessionEntry);
    const isResultShown = state.sessionDevicesStatus?.startsWith(OTHERS_LOGGED_OUT);
    patch({ sessionDevices, ...(!isResultShown && { sessionDevicesStatus: summarizeSessions(sessionDevices) }) });
  },

  sessions_logout_others_result(frame, { state, patch, send }) {
    const status = describeLogoutOthers(frame);
    patch({ status, sessionDevicesStatus: status });
    // The status has this opening only when at least one device was logged out. A failure or a
    // count of zero leaves the list as it was, so no new one is requested.
    if (status.startsWith(OTHERS_LOGGED_OUT) && state.netLeader) send({ type: "sessions_list" });
  },
} satisfies FrameHandlers;

/**
 * An empty text becomes null, so a detail that the server left out has one form.
 */
function normalizeSessionEntry(entry: UnknownRecord): SessionDevice {
  return {
    current: asFlag(entry.current),
    online: asFlag(entry.online),
    client_kind: asText(entry.client_kind) || null,
    client_version: asText(entry.client_version) || null,
    user_agent: asText(entry.user_agent) || null,
    ip_masked: asText(entry.ip_masked) || null,
    issued_at: asPositiveInteger(entry.issued_at),
    last_used_at: asPositiveInteger(entry.last_used_at),
    expires_at: asPositiveInteger(entry.expires_at),
  };
}

/**
 * Three entries with one marked as current give 3 sessions and 2 other devices.
 */
function summarizeSessions(sessions: SessionDevice[]): string {
  if (!sessions.length) return "Активных сессий пока не найдено.";
  const others = sessions.filter((session) => !session.current).length;
  return others ? `Активно сессий: ${sessions.length}. Других устройств: ${others}.` : "Активна только текущая сессия.";
}

function describeLogoutOthers(frame: GatewayMessage): string {
  if (!asFlag(frame.ok)) {
    return asText(frame.reason) === "no_current_session"
      ? "Не удалось определить текущую сессию для этого устройства."
      : "Не удалось отключить другие устройства.";
  }
  // A missing or negative count is treated like zero.
  const count = asPositiveInteger(frame.count);
  return count ? `${OTHERS_LOGGED_OUT}: ${count}.` : "Других активных устройств не найдено.";
}
