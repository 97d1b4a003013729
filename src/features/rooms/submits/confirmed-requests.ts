/*
 * Maps a confirmed action to a pair: the frame to send and the status line to go with it. It is a
 * pure function that neither sends nor touches the store; confirmSubmit does both and uses the
 * status only if the frame was sent.
 */
import type { ConfirmAction } from "../../../core/model/dialogs/confirm-action";
import type { NowOrNeverFrame } from "../../../core/model/frames/frame-traits";

/**
 * Unpinning all messages is left out because confirmSubmit carries it out in the local store,
 * without a frame.
 */
type ServerAction = Exclude<ConfirmAction, { kind: "pinned_messages_unpin_all" }>;

/** What a confirmed action asks of the server, and what the status line says meanwhile. */
export function confirmedRequest(action: ServerAction): [frame: NowOrNeverFrame, status: string] {
  // There is no default branch, so under strict type checks a new kind of action fails to compile
  // until it gets a case.
  switch (action.kind) {
    case "chat_clear":
      return [{ type: "chat_clear", peer: action.peer }, `Очистка истории: ${action.peer}`];
    case "room_clear":
      return [{ type: "room_clear", room: action.roomId }, `Очистка истории: ${action.roomId}`];
    case "friend_remove":
      return [{ type: "friend_remove", peer: action.peer }, `Удаление контакта: ${action.peer}`];
    // The frame takes a list although the dialog concerns one person: memberId "a" becomes
    // members: ["a"].
    case "group_member_remove":
      return [
        { type: "group_remove", group_id: action.groupId, members: [action.memberId] },
        `Удаление участника: ${action.memberId}`,
      ];
    case "board_member_remove":
      return [
        { type: "board_remove", board_id: action.boardId, members: [action.memberId] },
        `Удаление участника: ${action.memberId}`,
      ];
    case "group_leave":
      return [{ type: "group_leave", group_id: action.groupId }, `Выход из чата: ${action.groupId}`];
    case "board_leave":
      return [{ type: "board_leave", board_id: action.boardId }, `Выход из доски: ${action.boardId}`];
    case "group_disband":
      return [{ type: "group_disband", group_id: action.groupId }, `Удаление чата: ${action.groupId}`];
    case "board_disband":
      return [{ type: "board_disband", board_id: action.boardId }, `Удаление доски: ${action.boardId}`];
  }
}
