import { requireSent, requireSignedIn } from "../../../core/guards";
import type { AppState } from "../../../core/model/app-state";
import type { RoomKind } from "../../../core/model/chat-target";
import type { NowOrNeverFrame } from "../../../core/model/frames/frame-traits";
import type { Send } from "../../../core/model/frames/gateway-message";
import { withoutMenu } from "../../../core/model/state/dialogs";
import type { Store } from "../../../core/store";
import { answerRequest } from "../../../persistence/messages/requests";

export interface RequestServices {
  store: Store;
  send: Send;
}

/** What the settled line and the status line say. */
export function describeRequestAnswer(peer: string, accept: boolean) {
  return accept
    ? { line: `Запрос принят: ${peer}`, status: `Принят запрос: ${peer}` }
    : { line: `Запрос отклонён: ${peer}`, status: `Отклонён запрос: ${peer}` };
}

export function describeInviteAnswer(roomId: string, accept: boolean) {
  return accept
    ? { line: `Приглашение принято: ${roomId}`, status: `Принято приглашение: ${roomId}` }
    : { line: `Приглашение отклонено: ${roomId}`, status: `Отклонено приглашение: ${roomId}` };
}

/** One answer serves all who invited the user to this room, so every one of their lines loses its buttons. */
export function settleRoomInvites(state: AppState, kind: RoomKind, roomId: string, text: string): AppState {
  const invites =
    kind === "group"
      ? state.pendingGroupInvites.filter(({ groupId }) => groupId === roomId)
      : state.pendingBoardInvites.filter(({ boardId }) => boardId === roomId);
  return invites.reduce<AppState>((next, invite) => answerRequest(next, invite, text), state);
}

/** An answer is final as soon as it has left; one that could not leave keeps its buttons. */
export function sendAnswer(
  { store, send }: RequestServices,
  frame: NowOrNeverFrame,
  status: string,
  settle: (state: AppState) => AppState,
): void {
  if (requireSent(store, send, frame)) store.set((state) => ({ ...withoutMenu(settle(state)), status }));
}

/** Sends a request of the user's own, unless there is a reason not to. */
export function sendRequest(
  { store, send }: RequestServices,
  frame: NowOrNeverFrame,
  status: string,
  obstacle: string | null,
): void {
  if (!requireSignedIn(store)) return;
  if (obstacle) store.set({ status: obstacle });
  else if (requireSent(store, send, frame)) store.set({ status });
}
