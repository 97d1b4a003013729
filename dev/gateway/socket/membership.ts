/*
 * Looks up the rooms that requests name and changes who belongs to them. The handlers find a room
 * through `findRoom` or `forOwner`, narrow a list of users with `newcomers`, and pass the ids to
 * `admit`, `expel` or `invite`. Those three change the room first and build their frames
 * afterwards, so the frames show the new state.
 */
import type { GatewayMessage } from "../../../src/core/model/frames/gateway-message";
import { asText, asTextList } from "../../../src/core/readers";
import { addMember } from "../data/chats";
import type { Room, RoomKind, User } from "../data/records";
import { findUser, reachRefusal } from "../data/users";
import { type Hub, tell } from "./hub";
import type { Request } from "./request";
import { roomFrame, roomReadsFrame } from "./views";

/** The fields by which a frame names a group or a board. */
export type RoomAddress = { group_id?: unknown; board_id?: unknown };

export function findRoom(kind: RoomKind, frame: RoomAddress, { db }: Request): Room | undefined {
  // The kind picks the field: "group" reads `group_id`, "board" reads `board_id`. A board's id
  // sent as `group_id` is found in the map but dropped by the check of the kind.
  const room = db.rooms.get(asText(frame[`${kind}_id`]));
  return room?.kind === kind ? room : undefined;
}

/** Builds the handler of a request that only the room's owner may make. */
export function forOwner<Frame extends RoomAddress>(
  kind: RoomKind,
  act: (room: Room, frame: Frame, request: Request) => void,
) {
  // A missing room, one of the other kind and one with another owner get the same refusal, so the
  // answer does not tell them apart.
  return (frame: Frame, request: Request) => {
    const room = findRoom(kind, frame, request);
    if (room?.ownerId === request.user.id) act(room, frame, request);
    else request.refuse("forbidden_or_not_found");
  };
}

export function listedUsers(list: unknown, { db }: Request): User[] {
  return [...new Set(asTextList(list).flatMap((entry) => findUser(db, entry) ?? []))];
}

/** Those of the listed users whom the owner may bring in: contacts who are not members yet. */
export function newcomers(room: Room, list: unknown, request: Request): string[] {
  return listedUsers(list, request)
    .filter((user) => !room.members.has(user.id) && !reachRefusal(request.user, user))
    .map(({ id }) => id);
}

export function admit(hub: Hub, room: Room, userIds: string[]): void {
  // Copied before anyone is added, so that newcomers get "added" and only the earlier members get
  // "updated". Adding everyone before the first frame is built lets each newcomer see the others
  // in the list.
  const earlierMembers = new Set(room.members);
  for (const id of userIds) addMember(hub.db, room, id);
  for (const id of userIds) {
    tell(hub, id, roomFrame(room, "added"));
    tell(hub, id, roomReadsFrame(hub.db, id));
  }
  tell(hub, earlierMembers, roomFrame(room, "updated"));
}

export function removalFrame(room: Room, by?: string): GatewayMessage {
  return { type: `${room.kind}_removed`, id: room.id, name: room.name, by };
}

export function expel(hub: Hub, room: Room, userIds: string[], by?: string): void {
  for (const id of userIds) room.members.delete(id);
  // The removed users are no longer in `room.members`, so they are told by their ids; the second
  // frame reaches only those who remain.
  tell(hub, new Set(userIds), removalFrame(room, by));
  tell(hub, room.members, roomFrame(room, "updated"));
}

export function invitationFrame(room: Room): GatewayMessage {
  const { kind, id, ownerId, name, handle, description, rules } = room;
  return { type: `${kind}_invite`, [`${kind}_id`]: id, from: ownerId, name, handle, description, rules };
}

export function invite(hub: Hub, room: Room, userIds: string[]): void {
  for (const id of userIds) room.invited.add(id);
  tell(hub, new Set(userIds), invitationFrame(room));
}
