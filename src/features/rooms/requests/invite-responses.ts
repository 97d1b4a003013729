/*
 * Answers two kinds of pending request: people asking to join a group, and invitations to a board.
 * Both build their texts first and hand sendAnswer a settling function, which runs only if the
 * frame was sent.
 */
import { answerRequest } from "../../../persistence/messages/requests";
import {
  describeInviteAnswer,
  describeRequestAnswer,
  type RequestServices,
  sendAnswer,
  settleRoomInvites,
} from "./answers";

/** Answers requests to join the user's groups, and invitations to boards. */
export function createRoomInviteResponsesFeature(services: RequestServices) {
  // Settles the line of this one peer, since others may be waiting to join the same group.
  function answerJoinRequest(groupId: string, peer: string, accept: boolean): void {
    const { line, status } = describeRequestAnswer(peer, accept);
    sendAnswer(services, { type: "group_join_response", group_id: groupId, peer, accept }, status, (state) =>
      answerRequest(state, { kind: "group_join_request", groupId, from: peer }, line),
    );
  }

  function answerBoardInvite(boardId: string, accept: boolean): void {
    const texts = describeInviteAnswer(boardId, accept);
    // Accepting shows that joining is under way, while the settled line already says that the
    // invitation was accepted. A refusal uses the common text for both.
    const status = accept ? `Вступление в доску: ${boardId}` : texts.status;
    sendAnswer(services, { type: "board_invite_response", board_id: boardId, accept }, status, (state) =>
      settleRoomInvites(state, "board", boardId, texts.line),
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
