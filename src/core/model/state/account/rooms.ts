import type { AppState } from "../../app-state";
import type { RoomKind } from "../../chat-target";
import type { GroupRecord } from "../../directory";

type RoomLists = Pick<AppState, "groups" | "boards">;

/** Either kind of room: a board is a group that never has `post_banned`. */
export type RoomRecord = GroupRecord;

export const ROOM_NAME_MAX_LENGTH = 64;

/** The longest description, and the longest rules, of a room. */
export const roomInfoMax = 2000;

export function getRooms(state: RoomLists, kind: RoomKind): RoomRecord[] {
  return kind === "group" ? state.groups : state.boards;
}

export function withRooms(state: AppState, kind: RoomKind, rooms: RoomRecord[]): AppState {
  return kind === "group" ? { ...state, groups: rooms } : { ...state, boards: rooms };
}

export function findRoom(state: RoomLists, kind: RoomKind, id: string): RoomRecord | undefined {
  return getRooms(state, kind).find((room) => room.id === id);
}

/** A room without a name, or one that the lists do not hold, goes by its id. */
export function getRoomName(state: RoomLists, kind: RoomKind, id: string): string {
  return findRoom(state, kind, id)?.name || id;
}

export function isRoomOwner(state: AppState, kind: RoomKind, id: string): boolean {
  return Boolean(state.selfId) && findRoom(state, kind, id)?.owner_id === state.selfId;
}
