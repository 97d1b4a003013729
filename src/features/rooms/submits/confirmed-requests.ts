import { getSenderLabel } from "../../../core/format/labels";
import type { AppState } from "../../../core/model/app-state";
import type { ConfirmAction } from "../../../core/model/dialogs/confirm-action";
import type { NowOrNeverFrame } from "../../../core/model/frames/now-or-never";
import { getAnyRoomName } from "../../../core/model/state/account/rooms";

type ServerAction = Exclude<ConfirmAction, { kind: "pinned_messages_unpin_all" }>;

/** What a confirmed action asks of the server, and what the status line says meanwhile. */
export function confirmedRequest(state: AppState, action: ServerAction): [frame: NowOrNeverFrame, status: string] {
  const nameOf = (userId: string) => getSenderLabel(state, userId);
  const roomName = (id: string) => getAnyRoomName(state, id);
  switch (action.kind) {
    case "chat_clear":
      return [{ type: "chat_clear", peer: action.peer }, `Очистка истории: ${nameOf(action.peer)}`];
    case "room_clear":
      return [{ type: "room_clear", room: action.roomId }, `Очистка истории: ${roomName(action.roomId)}`];
    case "friend_remove":
      return [{ type: "friend_remove", peer: action.peer }, `Удаление контакта: ${nameOf(action.peer)}`];
    case "group_member_remove":
      return [
        { type: "group_remove", group_id: action.groupId, members: [action.memberId] },
        `Удаление участника: ${nameOf(action.memberId)}`,
      ];
    case "board_member_remove":
      return [
        { type: "board_remove", board_id: action.boardId, members: [action.memberId] },
        `Удаление участника: ${nameOf(action.memberId)}`,
      ];
    case "group_leave":
      return [{ type: "group_leave", group_id: action.groupId }, `Выход из чата: ${roomName(action.groupId)}`];
    case "board_leave":
      return [{ type: "board_leave", board_id: action.boardId }, `Выход из доски: ${roomName(action.boardId)}`];
    case "group_disband":
      return [{ type: "group_disband", group_id: action.groupId }, `Удаление чата: ${roomName(action.groupId)}`];
    case "board_disband":
      return [{ type: "board_disband", board_id: action.boardId }, `Удаление доски: ${roomName(action.boardId)}`];
  }
}
