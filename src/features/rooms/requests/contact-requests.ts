/*
 * Sends contact requests and answers or withdraws them. A new request is first compared with the
 * contacts and the pending lists, and any obstacle becomes the status instead of a frame. Answers
 * and withdrawals settle their line in the store as soon as the frame has left.
 */
import type { AppState } from "../../../core/model/app-state";
import { answerRequest } from "../../../persistence/messages/requests";
import { describeRequestAnswer, type RequestServices, sendAnswer, sendRequest } from "./answers";

/**
 * The first match wins, so an existing contact is reported as such even if a request is also
 * pending.
 */
function findObstacle({ friends, pendingOut, pendingIn }: AppState, peer: string): string | null {
  if (friends.some((friend) => friend.id === peer)) return `Уже в контактах: ${peer}`;
  if (pendingOut.includes(peer)) return `Запрос уже отправлен: ${peer}`;
  return pendingIn.includes(peer) ? `Есть входящий запрос: ${peer}` : null;
}

/** Asks a user to become a contact, and answers or withdraws such requests. */
export function createAuthRequestsFeature(services: RequestServices) {
  function requestAuth(userId: string): void {
    const to = userId.trim();
    // Blank input is ignored without a status.
    if (!to) return;
    // The obstacle is computed beforehand, but it is shown only to a signed-in user, because
    // sendRequest checks that first.
    sendRequest(
      services,
      { type: "authz_request", to },
      `Запрос отправляется: ${to}`,
      findObstacle(services.store.get(), to),
    );
  }

  function answer(peer: string, accept: boolean): void {
    const { line, status } = describeRequestAnswer(peer, accept);
    sendAnswer(services, { type: "authz_response", peer, accept }, status, (state) =>
      answerRequest(state, { kind: "auth_in", peer }, line),
    );
  }

  // Settles the outgoing request (auth_out), whereas answer settles the incoming one (auth_in).
  function cancelAuth(peer: string): void {
    sendAnswer(services, { type: "authz_cancel", peer }, `Отменён запрос: ${peer}`, (state) =>
      answerRequest(state, { kind: "auth_out", peer }, `Запрос отменён: ${peer}`),
    );
  }

  return {
    requestAuth,
    acceptAuth: (peer: string) => answer(peer, true),
    declineAuth: (peer: string) => answer(peer, false),
    cancelAuth,
  };
}

export type AuthRequestsFeature = ReturnType<typeof createAuthRequestsFeature>;
