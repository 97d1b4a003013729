/*
 * Sends requests to enter a group or a board and answers group invitations. Joining is refused
 * with a status when the user is already a member, while an answer settles every invitation to
 * that group at once.
 */
import type { RoomKind } from "../../../core/model/chat-target";
import type { NowOrNeverFrame } from "../../../core/model/frames/frame-traits";
import { findRoom } from "../../../core/model/state/account/rooms";
import { describeInviteAnswer, type RequestServices, sendAnswer, sendRequest, settleRoomInvites } from "./answers";

/** Asks to join a group, joins a board, and answers invitations into groups. */
export function createGroupBoardJoinFeature(services: RequestServices) {
  function join(kind: RoomKind, roomId: string, frame: NowOrNeverFrame, label: string): void {
    // The lookup depends on the kind, so belonging to a group g does not hinder joining a board
    // with the same id.
    const obstacle = findRoom(services.store.get(), kind, roomId) ? `Вы уже участник: ${roomId}` : null;
    sendRequest(services, frame, `${label}: ${roomId}`, obstacle);
  }

  function answerInvite(groupId: string, accept: boolean): void {
    const { line, status } = describeInviteAnswer(groupId, accept);
    // The frame names only the group and not who invited, so a single answer covers several
    // invitations.
    sendAnswer(services, { type: "group_invite_response", group_id: groupId, accept }, status, (state) =>
      settleRoomInvites(state, "group", groupId, line),
    );
  }

  return {
    joinGroup: (id: string) => join("group", id, { type: "group_join_request", group_id: id }, "Запрос на вступление"),
    joinBoard: (id: string) => join("board", id, { type: "board_join", board_id: id }, "Вступление в доску"),
    acceptGroupInvite: (groupId: string) => answerInvite(groupId, true),
    declineGroupInvite: (groupId: string) => answerInvite(groupId, false),
  };
}

export type GroupBoardJoinFeature = ReturnType<typeof createGroupBoardJoinFeature>;
