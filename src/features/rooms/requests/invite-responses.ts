import { withoutRoomInvites } from "../../../core/model/rooms";
import { rewriteActionMessage } from "../../../persistence/messages/action-lines";
import { describeInviteAnswer, describeRequestAnswer, type RequestServices, sendAnswer } from "./answers";

/** Answers requests to join the user's groups, and invitations to boards. */
export function createRoomInviteResponsesFeature(services: RequestServices) {
  function answerJoinRequest(groupId: string, peer: string, accept: boolean): void {
    const { line, status } = describeRequestAnswer(peer, accept);
    sendAnswer(services, { type: "group_join_response", group_id: groupId, peer, accept }, status, (state) => ({
      ...rewriteActionMessage(state, { kind: "group_join_request", groupId, from: peer }, line),
      pendingGroupJoinRequests: state.pendingGroupJoinRequests.filter(
        (request) => request.groupId !== groupId || request.from !== peer,
      ),
    }));
  }

  function answerBoardInvite(boardId: string, accept: boolean): void {
    const texts = describeInviteAnswer(boardId, accept);
    const status = accept ? `Вступление в доску: ${boardId}` : texts.status;
    sendAnswer(services, { type: "board_invite_response", board_id: boardId, accept }, status, (state) =>
      state.pendingBoardInvites
        .filter((invite) => invite.boardId === boardId)
        .reduce(
          (next, invite) => rewriteActionMessage(next, invite, texts.line),
          withoutRoomInvites(state, "board", boardId),
        ),
    );
  }

  return {
    acceptGroupJoin: (groupId: string, peer: string) => answerJoinRequest(groupId, peer, true),
    declineGroupJoin: (groupId: string, peer: string) => answerJoinRequest(groupId, peer, false),
    joinBoardFromInvite: (boardId: string) => answerBoardInvite(boardId, true),
    declineBoardInvite: (boardId: string) => answerBoardInvite(boardId, false),
  };
}

export type RoomInviteResponsesFeature = ReturnType<typeof createRoomInviteResponsesFeature>;
