// Requests and invitations are local system lines with buttons, in the direct chat with the other user.

import { withMembership } from "../../core/lists";
import type { BoardInvite, ContactRequest, GroupInvite, GroupJoinRequest } from "../../core/model/action-payload";
import type { AppState } from "../../core/model/app-state";
import { dmKey } from "../../core/model/chat-target";
import type { ChatMessage } from "../../core/model/message";
import { nowSeconds } from "../../core/platform/clock";
import { withEntry } from "../../core/records";

export type RoomRequest = GroupInvite | GroupJoinRequest | BoardInvite;

/** As much of a request as tells it from every other. */
type RequestIdentity =
  | ContactRequest
  | Pick<GroupInvite | GroupJoinRequest, "kind" | "groupId" | "from">
  | Pick<BoardInvite, "kind" | "boardId" | "from">;

type ActionMessage = ChatMessage & { kind: "sys"; localId: string };

function otherUserOf(request: RequestIdentity): string {
  return "peer" in request ? request.peer : request.from;
}

export function actionLocalId(request: RequestIdentity): string {
  if ("peer" in request) return `action:${request.kind}:${request.peer}`;
  return `action:${request.kind}:${"groupId" in request ? request.groupId : request.boardId}:${request.from}`;
}

function buildActionMessage(payload: ContactRequest | RoomRequest, text: string): ActionMessage {
  return {
    kind: "sys",
    from: otherUserOf(payload),
    text,
    ts: nowSeconds(),
    id: null,
    localId: actionLocalId(payload),
    attachment: { kind: "action", payload },
  };
}

/** A settled line keeps its local id, so it gives way to the same user's next request. */
function appendMessageOnceByLocalId(state: AppState, chatKey: string, message: ActionMessage): AppState {
  const lines = state.conversations[chatKey] ?? [];
  const earlier = lines.find((line) => line.localId === message.localId);
  if (earlier?.attachment) return state;
  const kept = lines.filter((line) => line !== earlier);
  return { ...state, conversations: withEntry(state.conversations, chatKey, [...kept, message]) };
}

/** Gives back the very same state when the conversation has no such line. */
function updateMessageByLocalId(
  state: AppState,
  chatKey: string,
  localId: string,
  update: (message: ChatMessage) => ChatMessage,
): AppState {
  const lines = state.conversations[chatKey];
  if (!lines?.some((line) => line.localId === localId)) return state;
  const updated = lines.map((line) => (line.localId === localId ? update(line) : line));
  return { ...state, conversations: withEntry(state.conversations, chatKey, updated) };
}

/** Shows a request that waits for an answer, unless it is shown already. */
export function appendActionMessage(state: AppState, request: ContactRequest | RoomRequest, text: string): AppState {
  return appendMessageOnceByLocalId(state, dmKey(otherUserOf(request)), buildActionMessage(request, text));
}

/** The line of a settled request: it keeps its place, gets a new text and loses its buttons. */
export function withSettledText({ attachment: _buttons, ...line }: ChatMessage, text: string): ChatMessage {
  return { ...line, text };
}

export function rewriteActionMessage(state: AppState, request: RequestIdentity, text: string): AppState {
  return updateMessageByLocalId(state, dmKey(otherUserOf(request)), actionLocalId(request), (line) =>
    withSettledText(line, text),
  );
}

/** Takes a contact request off its pending list and settles its line. */
export function settleContactRequest(state: AppState, request: ContactRequest, text: string): AppState {
  const list = request.kind === "auth_in" ? "pendingIn" : "pendingOut";
  return { ...rewriteActionMessage(state, request, text), [list]: withMembership(state[list], request.peer, false) };
}
