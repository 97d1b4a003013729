// A request can be answered or withdrawn while this device is away. Nobody tells it so, but the server's lists do.

import type { ActionPayload } from "../../core/model/action-payload";
import type { AppState } from "../../core/model/app-state";
import type { ByChat, RoomKind } from "../../core/model/chat-target";
import type { ChatMessage } from "../../core/model/message";
import { findRoom } from "../../core/model/state/account/rooms";
import { withSettledText } from "./action-lines";

/** What a request's line says once the request is closed; null while it is open, or when the lists don't tell. */
type Outcome = (payload: ActionPayload, state: AppState) => string | null;

const contactRequestOutcome: Outcome = (payload, state) => {
  if (payload.kind !== "auth_in" && payload.kind !== "auth_out") return null;
  const { kind, peer } = payload;
  const { friends, pendingIn, pendingOut } = state;
  if ((kind === "auth_in" ? pendingIn : pendingOut).includes(peer)) return null;
  return `${friends.some(({ id }) => id === peer) ? "Запрос принят" : "Запрос закрыт"}: ${peer}`;
};

function inviteOutcome(state: AppState, kind: RoomKind, id: string): string | null {
  return findRoom(state, kind, id) ? `Приглашение принято: ${id}` : null;
}

const roomRequestOutcome: Outcome = (payload, state) => {
  switch (payload.kind) {
    case "group_invite":
      return inviteOutcome(state, "group", payload.groupId);
    case "board_invite":
      return inviteOutcome(state, "board", payload.boardId);
    case "group_join_request":
      return findRoom(state, "group", payload.groupId)?.members?.includes(payload.from)
        ? `Запрос принят: ${payload.from}`
        : null;
    default:
      return null;
  }
};

function settleClosedLines(state: AppState, outcomeOf: Outcome): AppState {
  const textOf = ({ attachment }: ChatMessage) =>
    attachment?.kind === "action" ? outcomeOf(attachment.payload, state) : null;
  const changed: ByChat<ChatMessage[]> = {};
  for (const [key, lines] of Object.entries(state.conversations)) {
    if (!lines.some(textOf)) continue;
    changed[key] = lines.map((line) => {
      const text = textOf(line);
      return text === null ? line : withSettledText(line, text);
    });
  }
  const isUnchanged = Object.keys(changed).length === 0;
  return isUnchanged ? state : { ...state, conversations: { ...state.conversations, ...changed } };
}

/** For use after a change to the contacts and the open contact requests. */
export function settleClosedContactRequests(state: AppState): AppState {
  return settleClosedLines(state, contactRequestOutcome);
}

/** For use after a change to the rooms or their members, or with the outcome of a request that another tab answered. */
export function settleClosedRoomRequests(state: AppState, outcomeOf: Outcome = roomRequestOutcome): AppState {
  const isOpen = (request: ActionPayload) => outcomeOf(request, state) === null;
  return settleClosedLines(
    {
      ...state,
      pendingGroupInvites: state.pendingGroupInvites.filter(isOpen),
      pendingBoardInvites: state.pendingBoardInvites.filter(isOpen),
      pendingGroupJoinRequests: state.pendingGroupJoinRequests.filter(isOpen),
    },
    outcomeOf,
  );
}
