import { asLongTextOrNull, asNameOrNull } from "../../../core/bounded-text";
import type { AppState } from "../../../core/model/app-state";
import type { RoomKind } from "../../../core/model/chat-target";
import type { GatewayMessage } from "../../../core/model/frames/gateway-message";
import { asFlag, asRecord, asText } from "../../../core/readers";
import { actionLocalId, appendActionMessage, type RoomRequest } from "../../../persistence/messages/action-lines";
import { settleClosedRoomRequests } from "../../../persistence/messages/closed-requests";
import type { AlertKind } from "../../notifier/alert-beep";
import type { FrameContext, FrameHandlers } from "../frame-handlers";
import { alertOfRequest } from "../request-alert";
import { onResult, reportId } from "../results";

const ANNOUNCEMENTS: Record<RoomRequest["kind"], { title: string; line: string; sound: AlertKind }> = {
  group_invite: { title: "Приглашение в чат", line: "Приглашение в чат", sound: "invite" },
  board_invite: { title: "Приглашение в доску", line: "Приглашение в доску", sound: "invite" },
  group_join_request: { title: "Запрос на вступление", line: "Запрос на вступление в чат", sound: "auth" },
};

const BOARD_ANSWER_REFUSALS = {
  no_invite: "Нет активного приглашения (возможно, уже обработано)",
  not_found: "Доска не найдена",
  bad_args: "Некорректные данные",
};

export const invitationHandlers = {
  group_invite(frame, context) {
    const { roomId, ...invite } = readInvite(frame, "group");
    announce({ kind: "group_invite", groupId: roomId, ...invite }, roomId, context);
  },

  board_invite(frame, context) {
    const { roomId, ...invite } = readInvite(frame, "board");
    announce({ kind: "board_invite", boardId: roomId, ...invite }, roomId, context);
  },

  group_join_request(frame, context) {
    const { roomId, from, name, handle } = readInvite(frame, "group");
    announce({ kind: "group_join_request", groupId: roomId, from, name, handle }, roomId, context);
  },

  group_invite_result: onResult("Приглашение не отправлено", reportId("Приглашение отправлено", "group_id")),
  board_invite_result: onResult("Инвайт не отправлен", reportId("Инвайт отправлен", "board_id")),
  group_join_request_result: onResult("Запрос не отправлен", reportId("Запрос отправлен", "group_id")),
  group_join_declined: reportId("Запрос отклонён", "group_id"),
  board_join_result: onResult("Не удалось вступить", reportId("Вступление", "board_id")),

  group_join_response_result: onResult("Ответ не принят", (frame, { patch }) => {
    const [peer, groupId] = [asText(frame.peer), asText(frame.group_id)];
    if (!peer || !groupId) return;
    patch({ status: `Ответ отправлен: ${peer}` });
    // All tabs hear the result, and in those that did not give the answer the request is still open.
    patch((state) =>
      settleClosedRoomRequests(state, (request) =>
        request.kind === "group_join_request" && request.groupId === groupId && request.from === peer
          ? `Запрос закрыт: ${peer}`
          : null,
      ),
    );
  }),

  board_invite_response_result: onResult(
    "Не удалось обработать приглашение",
    (frame, { patch }) => {
      const boardId = asText(frame.board_id);
      const status = describeBoardAnswer(frame);
      patch({ status });
      patch((state) =>
        settleClosedRoomRequests(state, (request) =>
          request.kind === "board_invite" && request.boardId === boardId ? status : null,
        ),
      );
    },
    BOARD_ANSWER_REFUSALS,
  ),
} satisfies FrameHandlers;

/** The room's fields come flat or as a nested record; the flat ones win. */
function readInvite(frame: GatewayMessage, kind: RoomKind) {
  const room = asRecord(frame[kind]);
  const find = (field: string) => frame[field] ?? room[field];
  return {
    roomId: asText(frame[`${kind}_id`]) || asText(room.id),
    from: asText(frame.from),
    name: asNameOrNull(find("name")),
    handle: asNameOrNull(find("handle")),
    description: asLongTextOrNull(find("description")),
    rules: asLongTextOrNull(find("rules")),
  };
}

function announce(request: RoomRequest, roomId: string, { state, patch }: FrameContext): void {
  const { kind, from, name, handle } = request;
  if (!roomId || !from) return;
  const { title, line, sound } = ANNOUNCEMENTS[kind];
  const label = name?.trim() || handle?.trim() || roomId;
  const status = `${title}: ${label}`;
  alertOfRequest(state, { topic: `${kind}:${roomId}:${from}`, title: status, from, sound });
  patch((current) => ({ ...appendActionMessage(withPending(current, request), request, `${line}: ${label}`), status }));
}

function withPending(state: AppState, request: RoomRequest): AppState {
  switch (request.kind) {
    case "group_invite":
      return { ...state, pendingGroupInvites: appendOnce(state.pendingGroupInvites, request) };
    case "board_invite":
      return { ...state, pendingBoardInvites: appendOnce(state.pendingBoardInvites, request) };
    case "group_join_request":
      return { ...state, pendingGroupJoinRequests: appendOnce(state.pendingGroupJoinRequests, request) };
  }
}

function appendOnce<Request extends RoomRequest>(pending: Request[], request: Request): Request[] {
  const id = actionLocalId(request);
  return pending.some((listed) => actionLocalId(listed) === id) ? pending : [...pending, request];
}

function describeBoardAnswer(frame: GatewayMessage): string {
  const boardId = asText(frame.board_id);
  if (!boardId || frame.accept === undefined || frame.accept === null) return "Приглашение обработано";
  return `Приглашение ${asFlag(frame.accept) ? "принято" : "отклонено"}: ${boardId}`;
}
