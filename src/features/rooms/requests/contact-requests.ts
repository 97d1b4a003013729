import { getSenderLabel } from "../../../core/format/labels";
import type { AppState } from "../../../core/model/app-state";
import { settleContactRequest } from "../../../persistence/messages/action-lines";
import { describeRequestAnswer, type RequestServices, sendAnswer, sendRequest } from "./answers";

function findObstacle({ friends, pendingOut, pendingIn }: AppState, peer: string, name: string): string | null {
  if (friends.some((friend) => friend.id === peer)) return `Уже в контактах: ${name}`;
  if (pendingOut.includes(peer)) return `Запрос уже отправлен: ${name}`;
  return pendingIn.includes(peer) ? `Есть входящий запрос: ${name}` : null;
}

/** Asks a user to become a contact, and answers or withdraws such requests. */
export function createAuthRequestsFeature(services: RequestServices) {
  function requestAuth(userId: string): void {
    const to = userId.trim();
    if (!to) return;
    const state = services.store.get();
    const name = getSenderLabel(state, to);
    const obstacle = findObstacle(state, to, name);
    sendRequest(services, { type: "authz_request", to }, `Запрос отправляется: ${name}`, obstacle);
  }

  function answer(peer: string, accept: boolean): void {
    const { line, status } = describeRequestAnswer(services.store.get(), peer, accept);
    sendAnswer(services, { type: "authz_response", peer, accept }, status, (state) =>
      settleContactRequest(state, { kind: "auth_in", peer }, line),
    );
  }

  function cancelAuth(peer: string): void {
    const name = getSenderLabel(services.store.get(), peer);
    sendAnswer(services, { type: "authz_cancel", peer }, `Отменён запрос: ${name}`, (state) =>
      settleContactRequest(state, { kind: "auth_out", peer }, `Запрос отменён: ${name}`),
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
