/*
 * Handles the ways into an existing group or board: invitations, adding, join requests and open
 * joining. What is pending lives on the room itself, in its invited and joinRequests sets, and an
 * answer takes the entry out before the membership changes. Each handler checks first, then
 * accepts, and only after that admits, invites or tells others, so the requester's own answer is
 * issued first.
 */
import type { GatewayMessage } from "../../../src/core/model/frames/gateway-message";
import { asFlag, asText } from "../../../src/core/readers";
import type { Database, Room, RoomKind } from "../data/records";
import { tell } from "../socket/hub";
import { admit, findRoom, forOwner, invitationFrame, invite, newcomers } from "../socket/membership";
import type { Handlers, Request, Untrusted } from "../socket/request";

function joinRequestFrame({ id, name, handle }: Room, from: string): GatewayMessage {
  return { type: "group_join_request", group_id: id, from, name, handle };
}

/** What still waits for the user's answer; the client forgets it on a reload. */
export function pendingInvitations(db: Database, userId: string): GatewayMessage[] {
  // The owner gets one frame for each user who asks to join. Anyone else gets at most one frame
  // per room, for an invitation of their own.
  return [...db.rooms.values()].flatMap((room) => {
    if (room.ownerId === userId) return [...room.joinRequests].map((from) => joinRequestFrame(room, from));
    return room.invited.has(userId) ? [invitationFrame(room)] : [];
  });
}

/**
 * Builds the answer handler for one kind of room, so that groups and boards go through the same
 * steps.
 */
function answerInvitation(kind: RoomKind) {
  return (frame: Untrusted<"group_invite_response" | "board_invite_response">, request: Request) => {
    const { hub, user, accept, refuse } = request;
    const room = findRoom(kind, frame, request);
    if (!room) return refuse("not_found");
    // The delete is both the test and the removal: it returns false when no invitation was there.
    // A refusal uses the invitation up as well as a consent does, so a second answer gets
    // no_invite.
    if (!room.invited.delete(user.id)) return refuse("no_invite");
    const agreed = asFlag(frame.accept);
    accept({ accept: agreed });
    if (agreed) admit(hub, room, [user.id]);
  };
}

export const invitationHandlers = {
  // Nobody is put into an existing group without agreeing: adding sends invitations.
  group_add(frame, request) {
    const room = findRoom("group", frame, request);
    if (!room) return request.refuse("not_found");
    if (room.ownerId !== request.user.id) return request.refuse("forbidden");
    // The list may come out empty, and the request is still accepted then, unlike in board_add and
    // board_invite, which refuse with no_members.
    const invited = newcomers(room, frame.members, request);
    request.accept({ invited });
    invite(request.hub, room, invited);
  },

  board_add: forOwner("board", (room, frame: Untrusted<"board_add">, request) => {
    // On a board the owner's word is enough: these users are admitted at once and have nothing to
    // answer.
    const added = newcomers(room, frame.members, request);
    if (added.length === 0) return request.refuse("no_members");
    request.accept({ added });
    admit(request.hub, room, added);
  }),

  board_invite: forOwner("board", (room, frame: Untrusted<"board_invite">, request) => {
    const invited = newcomers(room, frame.members, request);
    if (invited.length === 0) return request.refuse("no_members");
    request.accept({ invited });
    invite(request.hub, room, invited);
  }),

  group_invite_response: answerInvitation("group"),
  board_invite_response: answerInvitation("board"),

  group_join_request(frame, request) {
    const { hub, user, accept, refuse } = request;
    const room = findRoom("group", frame, request);
    if (!room) return refuse("not_found");
    if (room.members.has(user.id)) return refuse("already_member");
    // A repeated request adds no second entry, though the owner is told again. One answer
    // therefore settles all of a user's requests so far.
    room.joinRequests.add(user.id);
    accept();
    tell(hub, room.ownerId, joinRequestFrame(room, user.id));
  },

  group_join_response: forOwner("group", (room, frame: Untrusted<"group_join_response">, { hub, accept, refuse }) => {
    const peer = asText(frame.peer);
    // Without an entry nobody is admitted, so the owner cannot pull in a user who never asked. The
    // entry goes before the flag is read, which means that a decline ends the request too.
    if (!room.joinRequests.delete(peer)) return refuse("no_request");
    accept();
    if (asFlag(frame.accept)) admit(hub, room, [peer]);
    else tell(hub, peer, { type: "group_join_declined", group_id: room.id });
  }),

  // Boards are open to everyone.
  board_join(frame, request) {
    const { hub, user, accept, refuse } = request;
    const room = findRoom("board", frame, request);
    if (!room) return refuse("not_found");
    if (room.members.has(user.id)) return refuse("already_member");
    accept();
    admit(hub, room, [user.id]);
  },
} satisfies Partial<Handlers>;
