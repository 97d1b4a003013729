// A request or an invitation that waits for an answer is on one of the state's pending lists, and has a system line with
// buttons in the direct chat with the other user. Both are changed here only, so that they always agree.

import { uniqueBy } from "../../core/lists";
import type { BoardInvite, ContactRequest, GroupInvite, GroupJoinRequest } from "../../core/model/action-payload";
import type { AppState } from "../../core/model/app-state";
import { dmKey } from "../../core/model/chat-target";
import type { ChatMessage } from "../../core/model/message";
import { nowSeconds } from "../../core/platform/clock";
import { withEntry } from "../../core/records";

export type RoomRequest = GroupInvite | GroupJoinRequest | BoardInvite;
export type OpenRequest = ContactRequest | RoomRequest;

/** As much of a request as tells it from every other. */
type RequestIdentity =
  | ContactRequest
  | Pick<GroupInvite | GroupJoinRequest, "kind" | "groupId" | "from">
  | Pick<BoardInvite, "kind" | "boardId" | "from">;

type LineUpdate = (line: ChatMessage) => ChatMessage | null;

/** The lines of answered requests as they were before the answer, which the server may refuse. */
const linesBeforeAnswer = new WeakMap<ChatMessage, ChatMessage>();

export function actionLocalId(request: RequestIdentity): string {
  if ("peer" in request) return `action:${request.kind}:${request.peer}`;
  return `action:${request.kind}:${"groupId" in request ? request.groupId : request.boardId}:${request.from}`;
}

export function openRequestOf({ attachment }: ChatMessage): OpenRequest | null {
  const payload = attachment?.kind === "action" ? attachment.payload : null;
  return !payload || payload.kind === "unknown" || payload.kind === "file_offer" ? null : payload;
}

function listRequests(state: AppState): OpenRequest[] {
  return [
    ...state.pendingIn.map((peer) => ({ kind: "auth_in", peer }) as const),
    ...state.pendingOut.map((peer) => ({ kind: "auth_out", peer }) as const),
    ...state.pendingGroupInvites,
    ...state.pendingBoardInvites,
    ...state.pendingGroupJoinRequests,
  ];
}

function withRequests(state: AppState, requests: readonly OpenRequest[]): AppState {
  const listed = uniqueBy(requests, actionLocalId);
  return {
    ...state,
    pendingIn: listed.flatMap((request) => (request.kind === "auth_in" ? request.peer : [])),
    pendingOut: listed.flatMap((request) => (request.kind === "auth_out" ? request.peer : [])),
    pendingGroupInvites: listed.filter((request) => request.kind === "group_invite"),
    pendingBoardInvites: listed.filter((request) => request.kind === "board_invite"),
    pendingGroupJoinRequests: listed.filter((request) => request.kind === "group_join_request"),
  };
}

export function isRequestOpen(state: AppState, request: RequestIdentity): boolean {
  return listRequests(state).some((listed) => actionLocalId(listed) === actionLocalId(request));
}

/** A settled line keeps its local id, so it gives way to the same user's next request. */
export function openRequest(state: AppState, request: OpenRequest, text: string): AppState {
  const from = "peer" in request ? request.peer : request.from;
  const localId = actionLocalId(request);
  const lines = state.conversations[dmKey(from)] ?? [];
  const earlier = lines.find((line) => line.localId === localId);
  const next = isRequestOpen(state, request) ? state : withRequests(state, [...listRequests(state), request]);
  if (earlier?.attachment) return next;
  const attachment = { kind: "action", payload: request } as const;
  const line: ChatMessage = { kind: "sys", from, text, ts: nowSeconds(), id: null, localId, attachment };
  const kept = lines.filter((other) => other !== earlier);
  return { ...next, conversations: withEntry(state.conversations, dmKey(from), [...kept, line]) };
}

function closeWith(state: AppState, request: RequestIdentity, update: LineUpdate): AppState {
  const localId = actionLocalId(request);
  const key = dmKey("peer" in request ? request.peer : request.from);
  const lines = state.conversations[key];
  const next = isRequestOpen(state, request)
    ? withRequests(
        state,
        listRequests(state).filter((listed) => actionLocalId(listed) !== localId),
      )
    : state;
  if (!lines?.some((line) => line.localId === localId)) return next;
  const updated = lines.flatMap((line) => (line.localId === localId ? (update(line) ?? []) : line));
  return { ...next, conversations: withEntry(state.conversations, key, updated.length > 0 ? updated : undefined) };
}

/** The line keeps its place, gets the text and loses its buttons. Without a text it goes. */
export function closeRequest(state: AppState, request: RequestIdentity, text: string | null): AppState {
  return closeWith(state, request, ({ attachment: _buttons, ...line }) => (text === null ? null : { ...line, text }));
}

/** Closes a request with the user's own answer. */
export function answerRequest(state: AppState, request: RequestIdentity, text: string): AppState {
  return closeWith(state, request, (line) => {
    const { attachment: _buttons, ...settled } = { ...line, text };
    linesBeforeAnswer.set(settled, line);
    return settled;
  });
}

/** Closes every request for which `outcomeOf` gives a text, or null when nobody can tell what has become of it. */
export function closeRequests(
  state: AppState,
  outcomeOf: (request: OpenRequest) => string | null | undefined,
): AppState {
  return listRequests(state).reduce((next, request) => {
    const text = outcomeOf(request);
    return text === undefined ? next : closeRequest(next, request, text);
  }, state);
}

/** Opens the requests again whose answer has not counted. `isRefused` is also told what their lines say now. */
export function takeBackAnswers(
  state: AppState,
  isRefused: (request: OpenRequest, answer: string) => boolean,
): AppState {
  let next = state;
  for (const [key, lines] of Object.entries(state.conversations)) {
    for (const line of lines) {
      const before = line.kind === "sys" ? linesBeforeAnswer.get(line) : undefined;
      const request = before && openRequestOf(before);
      if (!request || !isRefused(request, line.text)) continue;
      const restored = (next.conversations[key] ?? []).map((other) => (other === line ? before : other));
      next = {
        ...withRequests(next, [...listRequests(next), request]),
        conversations: withEntry(next.conversations, key, restored),
      };
    }
  }
  return next;
}

/** The lists are not stored. The stored lines that still have their buttons tell what was on them. */
export function withStoredRequests(state: AppState): AppState {
  const lines = Object.values(state.conversations).flat();
  const stored = lines.flatMap((line) => openRequestOf(line) ?? []);
  return stored.length > 0 ? withRequests(state, [...listRequests(state), ...stored]) : state;
}
