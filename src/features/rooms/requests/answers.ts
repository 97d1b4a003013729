import { getSenderLabel } from "../../../core/format/labels";
import { requireSent, requireSignedIn } from "../../../core/guards";
import type { AppState } from "../../../core/model/app-state";
import type { RoomKind } from "../../../core/model/chat-target";
import type { Send } from "../../../core/model/frames/gateway-message";
import type { NowOrNeverFrame } from "../../../core/model/frames/now-or-never";
import { withoutRoomInvites } from "../../../core/model/state/account/rooms";
import type { Store } from "../../../core/store";
import { rewriteActionMessage } from "../../../persistence/messages/action-lines";

export interface RequestServices {
  store: Store;
  send: Send;
}

/** What the settled line and the status line say. */
export function describeRequestAnswer(state: AppState, peer: string, accept: boolean) {
  const name = getSenderLabel(state, peer);
  return accept
    ? { line: `Запрос принят: ${name}`, status: `Принят запрос: ${name}` }
    : { line: `Запрос отклонён: ${name}`, status: `Отклонён запрос: ${name}` };
}

/** The user is not in the room yet, so only the invitation tells its name. */
export function describeInviteAnswer(state: AppState, kind: RoomKind, roomId: string, accept: boolean) {
  const name = invitesTo(state, kind, roomId)[0]?.name?.trim() || roomId;
  const joining = kind === "group" ? "Принято приглашение" : "Вступление в доску";
  return accept
    ? { line: `Приглашение принято: ${name}`, status: `${joining}: ${name}` }
    : { line: `Приглашение отклонено: ${name}`, status: `Отклонено приглашение: ${name}` };
}

function invitesTo({ pendingGroupInvites, pendingBoardInvites }: AppState, kind: RoomKind, roomId: string) {
  return kind === "group"
    ? pendingGroupInvites.filter(({ groupId }) => groupId === roomId)
    : pendingBoardInvites.filter(({ boardId }) => boardId === roomId);
}

/** One answer serves all who invited the user to this room, so every one of their lines loses its buttons. */
export function settleRoomInvites(state: AppState, kind: RoomKind, roomId: string, text: string): AppState {
  let next = withoutRoomInvites(state, kind, roomId);
  for (const invite of invitesTo(state, kind, roomId)) next = rewriteActionMessage(next, invite, text);
  return next;
}

/** An answer is final as soon as it has left; one that could not leave keeps its buttons. */
export function sendAnswer(
  { store, send }: RequestServices,
  frame: NowOrNeverFrame,
  status: string,
  settle: (state: AppState) => AppState,
): void {
  if (requireSent(store, send, frame)) store.set((state) => ({ ...settle(state), modal: null, status }));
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
