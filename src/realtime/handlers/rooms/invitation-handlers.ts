/*
 * Turns frames about invitations and requests to join into open requests, alerts and status lines,
 * and closes the requests once they are answered. An incoming one goes through `readInvite` to
 * `announce`, which alerts only if the request is not open yet and then records it. The result of
 * an answer is matched to the open requests by kind and ids; acceptance closes the match, and a
 * refusal takes the answer back.
 */
import { asLongTextOrNull, asNameOrNull } from "../../../core/bounded-text";
import type { AppState } from "../../../core/model/app-state";
import type { RoomKind } from "../../../core/model/chat-target";
import type { GatewayMessage } from "../../../core/model/frames/gateway-message";
import { asFlag, asRecord, asText } from "../../../core/readers";
import {
  closeRequests,
  isRequestOpen,
  type OpenRequest,
  openRequest,
  type RoomRequest,
} from "../../../persistence/messages/requests";
import type { AlertKind } from "../../notifier/alert-beep";
import type { FrameContext, FrameHandlers } from "../frame-handlers";
import { alertOfRequest } from "../request-alert";
import { onAnswerResult, onResult, reportId } from "../results";

/**
 * `title` heads the notification and the status, `line` the message in the chat. They differ only
 * for a request to join.
 */
const ANNOUNCEMENTS: Record<RoomRequest["kind"], { title: string; line: string; sound: AlertKind }> = {
  group_invite: { title: "Приглашение в чат", line: "Приглашение в чат", sound: "invite" },
  board_invite: { title: "Приглашение в доску", line: "Приглашение в доску", sound: "invite" },
  group_join_request: { title: "Запрос на вступление", line: "Запрос на вступление в чат", sound: "auth" },
};

const INVITE_REFUSAL = "Не удалось обработать приглашение";
/**
 * Shared by both kinds of invitation, each of which adds its own text for `not_found`. After
 * `bad_args` the request stays open, as that is not one of the closing reasons.
 */
const INVITE_REFUSALS = {
  no_invite: "Нет активного приглашения (возможно, уже обработано)",
  bad_args: "Некорректные данные",
};

export const invitationHandlers = {
  group_invite(frame, context) {
    // The id is taken apart from the rest because group and board requests keep it under different
    // names.
    const { roomId, ...invite } = readInvite(frame, "group");
    announce({ kind: "group_invite", groupId: roomId, ...invite }, roomId, context);
  },

  board_invite(frame, context) {
    const { roomId, ...invite } = readInvite(frame, "board");
    announce({ kind: "board_invite", boardId: roomId, ...invite }, roomId, context);
  },

  group_join_request(frame, context) {
    // The name and handle are the group's, not those of the user who asks. Its description and
    // rules are left out of this request.
    const { roomId, from, name, handle } = readInvite(frame, "group");
    announce({ kind: "group_join_request", groupId: roomId, from, name, handle }, roomId, context);
  },

  group_invite_result: onResult("Приглашение не отправлено", reportId("Приглашение отправлено", "group_id")),
  board_invite_result: onResult("Инвайт не отправлен", reportId("Инвайт отправлен", "board_id")),
  group_join_request_result: onResult("Запрос не отправлен", reportId("Запрос отправлен", "group_id")),
  group_join_declined: reportId("Запрос отклонён", "group_id"),
  board_join_result: onResult("Не удалось вступить", reportId("Вступление", "board_id")),

  group_join_response_result: onAnswerResult("Ответ не принят", isJoinRequestOf, (frame, { patch }) => {
    const peer = asText(frame.peer);
    // The request is matched by both ids, so without either there is nothing to close or report.
    if (!peer || !asText(frame.group_id)) return;
    // Null takes the request's line out of the chat, where an answered invitation leaves a line
    // with its outcome.
    patch((state) => ({ ...withoutAnswered(state, frame, isJoinRequestOf, null), status: `Ответ отправлен: ${peer}` }));
  }),

  group_invite_response_result: onAnswerResult(
    INVITE_REFUSAL,
    isGroupInviteOf,
    (frame, { patch }) =>
      patch((state) => withoutAnswered(state, frame, isGroupInviteOf, describeInviteAnswer(frame, "group_id"))),
    { ...INVITE_REFUSALS, not_found: "Чат не найден" },
  ),

  board_invite_response_result: onAnswerResult(
    INVITE_REFUSAL,
    isBoardInviteOf,
    (frame, { patch }) => {
      // One text serves both the line in the chat and the status.
      const status = describeInviteAnswer(frame, "board_id");
      patch((state) => ({ ...withoutAnswered(state, frame, isBoardInviteOf, status), status }));
    },
    { ...INVITE_REFUSALS, not_found: "Доска не найдена" },
  ),
} satisfies FrameHandlers;

/** The room's fields come flat or as a nested record; the flat ones win. */
function readInvite(frame: GatewayMessage, kind: RoomKind) {
  const room = asRecord(frame[kind]);
  // `??` passes over only null and undefined, so an empty flat field still wins over the nested
  // one.
  const find = (field: string) => frame[field] ?? room[field];
  // The id is chosen with `||` instead, so an empty flat id gives way to the nested one.
  return {
    roomId: asText(frame[`${kind}_id`]) || asText(room.id),
    from: asText(frame.from),
    name: asNameOrNull(find("name")),
    handle: asNameOrNull(find("handle")),
    description: asLongTextOrNull(find("description")),
    rules: asLongTextOrNull(find("rules")),
  };
}

/**
 * Without a room or a sender nothing happens, as both are needed to tell one request from another.
 */
function announce(request: RoomRequest, roomId: string, { state, patch }: FrameContext): void {
  const { kind, from, name, handle } = request;
  if (!roomId || !from) return;
  const { title, line, sound } = ANNOUNCEMENTS[kind];
  const label = name?.trim() || handle?.trim() || roomId;
  const status = `${title}: ${label}`;
  // The server repeats the open ones after every sign-in.
  if (!isRequestOpen(state, request))
    alertOfRequest(state, { topic: `${kind}:${roomId}:${from}`, title: status, from, sound });
  // A repeat sets the status again and skips only the alert. It adds no second request.
  patch((current) => ({ ...openRequest(current, request, `${line}: ${label}`), status }));
}

/**
 * The sender is compared too, because several users may ask to join the same group.
 */
function isJoinRequestOf(request: OpenRequest, { group_id, peer }: GatewayMessage): boolean {
  if (request.kind !== "group_join_request") return false;
  return request.groupId === asText(group_id) && request.from === asText(peer);
}

/**
 * The inviter is not compared, so one answer closes the invitations to this group from all who
 * sent one.
 */
function isGroupInviteOf(request: OpenRequest, { group_id }: GatewayMessage): boolean {
  return request.kind === "group_invite" && request.groupId === asText(group_id);
}

function isBoardInviteOf(request: OpenRequest, { board_id }: GatewayMessage): boolean {
  return request.kind === "board_invite" && request.boardId === asText(board_id);
}

/** All tabs hear the result, and in those that did not give the answer the request is still open. */
function withoutAnswered(
  state: AppState,
  frame: GatewayMessage,
  isMeant: (request: OpenRequest, frame: GatewayMessage) => boolean,
  text: string | null,
): AppState {
  // Undefined leaves a request as it is, while a text or null settles it.
  return closeRequests(state, (request) => (isMeant(request, frame) ? text : undefined));
}

/**
 * Without `accept` the text stays neutral, since a missing flag would otherwise read as a declined
 * invitation. With `{ board_id: "b", accept: false }` it is "Приглашение отклонено: b".
 */
function describeInviteAnswer(frame: GatewayMessage, field: "group_id" | "board_id"): string {
  const roomId = asText(frame[field]);
  if (!roomId || frame.accept === undefined || frame.accept === null) return "Приглашение обработано";
  return `Приглашение ${asFlag(frame.accept) ? "принято" : "отклонено"}: ${roomId}`;
}
