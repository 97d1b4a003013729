/*
 * Keeps the contact requests in the chat state in line with the server's frames and reports each
 * step in the status. A request is identified by its direction, `auth_in` or `auth_out`, and the
 * peer. Incoming and sent requests are opened, and answers or cancellations close them with a
 * text. Most handlers are built by `forPeer`, which reads the peer from a given field and applies
 * one change of state.
 */
import { asLongText } from "../../../core/bounded-text";
import type { AppState } from "../../../core/model/app-state";
import { asText, asTextList } from "../../../core/readers";
import { closeRequest, isRequestOpen, openRequest } from "../../../persistence/messages/requests";
import type { FrameHandler, FrameHandlers } from "../frame-handlers";
import { alertOfRequest } from "../request-alert";
import { onAnswerResult, onResult } from "../results";

const NOTE_LENGTH_IN_KEY = 60;

export const contactRequestHandlers = {
  authz_pending(frame, { patch }) {
    const peers = asTextList(frame.from);
    if (!peers.length) return;
    // Each peer's request is opened on the state that the previous one left. The number in the
    // status counts the names in the frame, including requests that were open already.
    patch((state) => ({ ...peers.reduce(withIncomingRequest, state), status: `Ожидают авторизации: ${peers.length}` }));
  },

  authz_request(frame, { state, patch }) {
    const from = asText(frame.from);
    if (!from) return;
    const note = asLongText(frame.note).trim();
    const topic = `authz_request:${from}`;
    // Repeating a request with the same note gives the same key. A different note gives a new key
    // only if the difference lies within the first 60 characters.
    const key = `${topic}:${note.slice(0, NOTE_LENGTH_IN_KEY)}`;
    // This looks at the state before the patch below opens the request. For one that is already
    // open, only the patch runs, without another alert.
    if (!isRequestOpen(state, { kind: "auth_in", peer: from }))
      alertOfRequest(state, { topic, key, title: "Запрос авторизации", from, note, sound: "auth" });
    patch((current) => ({ ...withIncomingRequest(current, from), status: `Входящий запрос: ${from}` }));
  },

  authz_request_result: onResult("Запрос не отправлен", forPeer("to", "Запрос отправлен", withOutgoingRequest)),
  authz_response_result: onAnswerResult(
    "Ответ не принят",
    (request, frame) => request.kind === "auth_in" && request.peer === asText(frame.peer),
    forPeer("peer", "Ответ отправлен", (state, peer, text) => closeRequest(state, { kind: "auth_in", peer }, text)),
  ),
  authz_cancel_result: onAnswerResult(
    "Отмена не удалась",
    (request, frame) => request.kind === "auth_out" && request.peer === asText(frame.peer),
    forPeer("peer", "Отмена запроса", (state, peer) =>
      closeRequest(state, { kind: "auth_out", peer }, `Запрос отменён: ${peer}`),
    ),
  ),

  authz_accepted: forPeer("id", "Запрос принят", settleBothWays),
  authz_declined: forPeer("id", "Запрос отклонён", settleBothWays),
  authz_cancelled: forPeer("peer", "Запрос отменён", settleBothWays),
} satisfies FrameHandlers;

/** Applies a change about the user that the frame names in `field`, with the status "<label>: <id>". */
function forPeer(
  field: string,
  label: string,
  change: (state: AppState, peer: string, status: string) => AppState,
): FrameHandler {
  return (frame, { patch }) => {
    const peer = asText(frame[field]);
    const status = `${label}: ${peer}`;
    // A frame without the peer changes nothing, not even the status. The status is also handed to
    // `change`, which may use it as the closing text or ignore it.
    if (peer) patch((state) => ({ ...change(state, peer, status), status }));
  };
}

export function withIncomingRequest(state: AppState, peer: string): AppState {
  return openRequest(state, { kind: "auth_in", peer }, `Входящий запрос на контакт: ${peer}`);
}

function withOutgoingRequest(state: AppState, peer: string): AppState {
  return openRequest(state, { kind: "auth_out", peer }, `Запрос на контакт отправлен: ${peer}`);
}

/**
 * The frame names the other user but not who had asked, so both directions are closed. The second
 * call starts from `next`; starting from `state` would lose the first closing.
 */
function settleBothWays(state: AppState, peer: string, text: string): AppState {
  const next = closeRequest(state, { kind: "auth_in", peer }, text);
  return closeRequest(next, { kind: "auth_out", peer }, text);
}
