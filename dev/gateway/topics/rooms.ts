/*
 * Creates, lists, describes, changes and disbands groups and boards. Both kinds share their code:
 * create, list, info and leave take a kind and return a handler for it, while the owner's actions
 * are plain functions that forOwner wraps and supplies with the room. Input is read into text,
 * null or a flag and checked before anything is stored. Changes to a room's name, texts or posting
 * rights are accepted first and then told to all its members.
 */
import { asFlag, asText } from "../../../src/core/readers";
import { addRoom, removeRoom } from "../data/chats";
import type { Room, RoomKind } from "../data/records";
import { handleHolder, parseHandle } from "../data/users";
import { tell } from "../socket/hub";
import {
  admit,
  expel,
  findRoom,
  forOwner,
  listedUsers,
  newcomers,
  type RoomAddress,
  removalFrame,
} from "../socket/membership";
import type { Handlers, Request, Untrusted } from "../socket/request";
import { roomFrame, roomReadsFrame, roomView } from "../socket/views";
import { setMembership } from "./contacts";

const NAME_MAX_LENGTH = 64;
const INFO_MAX_LENGTH = 2000;

type RoomInfo = Pick<Room, "description" | "rules">;

/**
 * An empty or missing text becomes null, so that an unset field has just one form.
 */
function readInfo(frame: { description?: unknown; rules?: unknown }): RoomInfo {
  return { description: asText(frame.description) || null, rules: asText(frame.rules) || null };
}

function nameRefusal(name: string): string | null {
  if (!name) return "empty_name";
  return name.length > NAME_MAX_LENGTH ? "name_too_long" : null;
}

/**
 * Null passes, and so do exactly 2000 characters. When both texts are too long, only the
 * description is reported.
 */
function infoRefusal({ description, rules }: RoomInfo): string | null {
  if (description && description.length > INFO_MAX_LENGTH) return "description_too_long";
  return rules && rules.length > INFO_MAX_LENGTH ? "rules_too_long" : null;
}

function create(kind: RoomKind) {
  return (frame: Untrusted<"board_create">, request: Request) => {
    const { hub, db, user, accept, refuse } = request;
    const name = asText(frame.name);
    const info = readInfo(frame);
    const handle = parseHandle(asText(frame.handle));
    // Only the first problem is reported, the name before the texts.
    const reason = nameRefusal(name) ?? infoRefusal(info);
    if (reason) return refuse(reason);
    // A falsy handle alone does not tell whether none was given or a bad one, so the raw text is
    // looked at again. A room without a handle is fine.
    if (!handle && asText(frame.handle)) return refuse("handle_invalid");
    if (handle && handleHolder(db, handle)) return refuse("handle_taken");
    // Nothing is awaited between the handle check and this call, so no other request can take the
    // handle in the meantime.
    const room = addRoom(db, { kind, ownerId: user.id, name, handle, ...info });
    accept({ [kind]: roomView(room) });
    tell(hub, user.id, roomReadsFrame(db, user.id));
    // Members named at creation are admitted at once, in a group too, whereas adding them to an
    // existing group sends invitations. The view accepted above was built before they came in.
    admit(hub, room, newcomers(room, frame.members, request));
  };
}

function list(kind: RoomKind) {
  return (_: object, { db, user, reply }: Request) => {
    const rooms = [...db.rooms.values()].filter((room) => room.kind === kind && room.members.has(user.id));
    // The kind gives both the frame's type and its field: for group both are groups.
    reply({ type: `${kind}s`, [`${kind}s`]: rooms.map(roomView) });
  };
}

function info(kind: RoomKind) {
  return (frame: RoomAddress, request: Request) => {
    const room = findRoom(kind, frame, request);
    // A room that the user is not in gets the same refusal as one that does not exist, so the
    // answer does not reveal it.
    if (room?.members.has(request.user.id)) request.accept({ [kind]: roomView(room) });
    else request.refuse("forbidden_or_not_found");
  };
}

function leave(kind: RoomKind) {
  return (frame: RoomAddress, request: Request) => {
    const { hub, user, reply } = request;
    const room = findRoom(kind, frame, request);
    // An owner is refused, since the room would go on without its owner among the members;
    // disbanding is the owner's way out. On success this handler sends no reply of its own and
    // leaves the rest to expel.
    if (room?.members.has(user.id) && room.ownerId !== user.id) expel(hub, room, [user.id]);
    else reply({ type: "error", message: "forbidden_or_not_found" });
  };
}

function rename(room: Room, frame: RoomAddress & { name?: unknown }, { hub, accept, refuse }: Request) {
  const name = asText(frame.name);
  const reason = nameRefusal(name);
  if (reason) return refuse(reason);
  room.name = name;
  accept({ name });
  // The frame is built after the assignment and so describes the room under its new name.
  tell(hub, room.members, roomFrame(room, "updated"));
}

function setInfo(room: Room, frame: Untrusted<"group_set_info" | "board_set_info">, { hub, accept, refuse }: Request) {
  const fields = readInfo(frame);
  const reason = infoRefusal(fields);
  if (reason) return refuse(reason);
  // Both texts are replaced together: a frame that brings only rules clears the description.
  Object.assign(room, fields);
  accept({ [room.kind]: roomView(room) });
  tell(hub, room.members, roomFrame(room, "updated"));
}

function removeMembers(room: Room, frame: Untrusted<"group_remove" | "board_remove">, request: Request) {
  // Users who are not members, and the owner, are left out without an error. With owner 1 and
  // members 2 and 3, a request for 1, 2 and 9 removes just 2, and only an empty result is refused.
  const removed = listedUsers(frame.members, request)
    .map(({ id }) => id)
    .filter((id) => room.members.has(id) && id !== room.ownerId);
  if (removed.length === 0) return request.refuse("no_members");
  request.accept({ removed });
  expel(request.hub, room, removed, room.ownerId);
}

function disband(room: Room, _: RoomAddress, { hub, db, accept }: Request) {
  // The members are told first, while the room still stands and its member list can serve as the
  // address.
  tell(hub, room.members, removalFrame(room, room.ownerId));
  removeRoom(db, room);
  accept();
}

function setPostRight(room: Room, frame: Untrusted<"group_post_set">, { hub, accept, refuse }: Request) {
  const memberId = asText(frame.member_id);
  // The owner's own right to post cannot be changed.
  if (memberId === room.ownerId) return refuse("bad_args");
  if (!room.members.has(memberId)) return refuse("not_in_group");
  const value = asFlag(frame.value);
  // The flag says whether the member belongs to the banned set, so true takes the right to post
  // away.
  setMembership(room.postBanned, memberId, value);
  accept({ value });
  tell(hub, room.members, { type: "group_post_update", group_id: room.id, member_id: memberId, value });
}

/**
 * Owner actions go through forOwner, while info and leave check the membership themselves. The
 * right to post can be set in groups only.
 */
export const roomHandlers = {
  group_create: create("group"),
  board_create: create("board"),
  group_list: list("group"),
  board_list: list("board"),
  group_info: info("group"),
  board_info: info("board"),
  group_leave: leave("group"),
  board_leave: leave("board"),
  group_rename: forOwner("group", rename),
  board_rename: forOwner("board", rename),
  group_set_info: forOwner("group", setInfo),
  board_set_info: forOwner("board", setInfo),
  group_remove: forOwner("group", removeMembers),
  board_remove: forOwner("board", removeMembers),
  group_disband: forOwner("group", disband),
  board_disband: forOwner("board", disband),
  group_post_set: forOwner("group", setPostRight),
} satisfies Partial<Handlers>;
