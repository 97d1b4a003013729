import { asName } from "../../../core/bounded-text";
import { withMembership } from "../../../core/lists";
import type { AppState } from "../../../core/model/app-state";
import { type RoomKind, roomKey } from "../../../core/model/chat-target";
import type { GatewayMessage } from "../../../core/model/frames/gateway-message";
import { findRoom, getRooms, withRooms } from "../../../core/model/state/account/rooms";
import { asFlag, asList, asRecord, asText, asTextList } from "../../../core/readers";
import { closeRequests } from "../../../persistence/messages/requests";
import type { FrameContext, FrameHandler, FrameHandlers } from "../frame-handlers";
import { onResult } from "../results";
import { isUnsent, withoutHistory } from "./cleared-chat-handlers";
import { mergeRoom, putRoom, readRoom, withoutRoom } from "./room-records";
import { WRITE_RIGHT_REFUSALS } from "./room-refusals";

export const roomListHandlers = {
  groups: replaceRooms("group"),
  boards: replaceRooms("board"),

  group_added: letIn("group"),
  group_updated: applyRecord("group"),
  board_added: letIn("board"),
  board_updated: applyRecord("board"),

  group_info_result: onResult("Не удалось получить чат", applyFullRecord("group")),
  board_info_result: onResult("Не удалось получить доску", applyFullRecord("board")),

  group_removed: removeRoom("group"),
  board_removed: removeRoom("board"),

  group_post_update: applyWriteRight,
  group_post_set_result: onResult(
    "Изменение прав не выполнено",
    (frame, context) => {
      const verdict = asFlag(frame.value) ? "Запрещено писать" : "Разрешено писать";
      applyWriteRight(frame, context, `${verdict}: ${asText(frame.member_id)}`);
    },
    WRITE_RIGHT_REFUSALS,
    "Не удалось изменить права",
  ),
} satisfies FrameHandlers;

/** A room that is no longer listed is gone. What the list leaves out of the others is taken from the known records. */
function replaceRooms(kind: RoomKind): FrameHandler {
  return (frame, { state: before, patch, history }) => {
    const gone = new Map(getRooms(before, kind).map((room) => [room.id, room]));
    const records = asList(frame[`${kind}s`])
      .map(asRecord)
      .filter((record) => asText(record.id));
    const rooms = records.map((record) => {
      const id = asText(record.id);
      const known = gone.get(id);
      gone.delete(id);
      return readRoom(kind, record, known);
    });
    for (const id of gone.keys()) history.noteMissed(roomKey(id));
    patch((state) => {
      const next = withoutClosedRequests(withRooms(state, kind, rooms));
      const open = state.selected?.kind === kind ? gone.get(state.selected.id) : undefined;
      // A room whose chat the user reads as a guest was never listed.
      if (!open || (open.members && !open.members.includes(state.selfId ?? ""))) return next;
      return { ...withChatClosed(next, kind, open.id), status: describeRemoval(kind, open.id, open.name) };
    });
  };
}

/** An invitation has been accepted when the user is in the room, and a request to join when its sender is. */
function withoutClosedRequests(state: AppState): AppState {
  const inviteOutcome = (kind: RoomKind, id: string) =>
    findRoom(state, kind, id) ? `Приглашение принято: ${id}` : undefined;
  return closeRequests(state, (request) => {
    switch (request.kind) {
      case "group_invite":
        return inviteOutcome("group", request.groupId);
      case "board_invite":
        return inviteOutcome("board", request.boardId);
      case "group_join_request":
        return findRoom(state, "group", request.groupId)?.members?.includes(request.from)
          ? `Запрос принят: ${request.from}`
          : undefined;
      default:
        return undefined;
    }
  });
}

/** Who was a guest until now has been refused what was said meanwhile. */
function letIn(kind: RoomKind): FrameHandler {
  return (frame, context) => {
    context.history.noteMissed(roomKey(asText(asRecord(frame[kind]).id)));
    applyRecord(kind)(frame, context);
  };
}

function applyRecord(kind: RoomKind): FrameHandler {
  return (frame, { patch }) => {
    const record = asRecord(frame[kind]);
    const id = asText(record.id);
    if (id) patch((state) => withoutClosedRequests(mergeRoom(state, kind, record)));
  };
}

/** This answer is complete: what it leaves out and nothing else has told is empty, not unknown. */
function applyFullRecord(kind: RoomKind): FrameHandler {
  return (frame, { patch }) => {
    const record = asRecord(frame[kind]);
    const id = asText(record.id) || asText(frame[`${kind}_id`]);
    const lists = { members: asTextList(record.members), post_banned: asTextList(record.post_banned) };
    if (!id) return;
    patch((state) => {
      const { description = null, rules = null } = findRoom(state, kind, id) ?? {};
      return mergeRoom(state, kind, { description, rules, ...record, id, ...lists });
    });
  };
}

function describeRemoval(kind: RoomKind, id: string, name: string | null): string {
  return `Удалены из ${kind === "group" ? "чата" : "доски"}: ${name ? `${name} (${id})` : id}`;
}

function removeRoom(kind: RoomKind): FrameHandler {
  return (frame, { patch, history }) => {
    const id = asText(frame.id) || asText(frame[`${kind}_id`]);
    if (!id) return;
    history.noteMissed(roomKey(id));
    const by = asText(frame.by);
    const status = `${describeRemoval(kind, id, asName(frame.name))}${by && ` (by ${by})`}`;
    patch((state) => ({ ...withChatClosed(withoutRoom(state, kind, id), kind, id), status }));
  };
}

/**
 * Of a room that is lost, only the open chat is closed. Its page and panel stay, as a guest sees them, and so does what the
 * user has written but not sent, in case the room comes back.
 */
function withChatClosed(state: AppState, kind: RoomKind, id: string): AppState {
  const isOpen = state.selected?.kind === kind && state.selected.id === id;
  return isOpen ? { ...withoutHistory(state, roomKey(id), isUnsent), selected: null } : state;
}

function applyWriteRight(frame: GatewayMessage, { state, patch }: FrameContext, status = state.status): void {
  const group = findRoom(state, "group", asText(frame.group_id));
  const memberId = asText(frame.member_id);
  if (!group || !memberId) return;
  const post_banned = withMembership([...new Set(group.post_banned)], memberId, asFlag(frame.value));
  patch((current) => ({ ...putRoom(current, "group", { ...group, post_banned }), status }));
}
