/*
 * Builds room records from what the server sends and puts them into the state's list of groups or
 * boards. `mergeRoom` looks up the known record, `readRoom` fills the gaps from it, and `putRoom`
 * replaces the old entry and sorts the list.
 */
import { asLongTextOrNull, asNameOrNull } from "../../../core/bounded-text";
import type { AppState } from "../../../core/model/app-state";
import type { RoomKind } from "../../../core/model/chat-target";
import { findRoom, getRooms, type RoomRecord, withRooms } from "../../../core/model/state/account/rooms";
import { asText, asTextList, type UnknownRecord } from "../../../core/readers";

/** The record without its member lists. What the server leaves out is taken from the known record. */
export function readRoomDetails(record: UnknownRecord, known?: RoomRecord): RoomRecord {
  // Tests for the field itself, because a null that is sent clears the text, while a missing field
  // keeps the known one.
  const clearable = (field: "description" | "rules") =>
    field in record ? asLongTextOrNull(record[field]) : known?.[field];
  // For the name, owner and handle a null counts as left out, so it cannot clear a known value.
  return {
    id: asText(record.id),
    name: asNameOrNull(record.name ?? known?.name),
    owner_id: asText(record.owner_id ?? known?.owner_id) || null,
    handle: asNameOrNull(record.handle ?? known?.handle),
    description: clearable("description"),
    rules: clearable("rules"),
  };
}

export function readRoom(kind: RoomKind, record: UnknownRecord, known?: RoomRecord): RoomRecord {
  // The known record goes first: its member lists survive, and the details just read override the
  // rest.
  const room = { ...known, ...readRoomDetails(record, known) };
  // A list that is sent replaces the known one even when empty.
  if (Array.isArray(record.members)) room.members = asTextList(record.members);
  if (kind === "group" && Array.isArray(record.post_banned)) room.post_banned = asTextList(record.post_banned);
  return room;
}

export function withoutRoom(state: AppState, kind: RoomKind, id: string): AppState {
  return withRooms(
    state,
    kind,
    getRooms(state, kind).filter((room) => room.id !== id),
  );
}

/** Puts the record last, in place of any other of its id. */
export function appendRoom(state: AppState, kind: RoomKind, room: RoomRecord): AppState {
  // The old entry is removed first, so an id stays unique in the list.
  return withRooms(state, kind, [...getRooms(withoutRoom(state, kind, room.id), kind), room]);
}

/** Like `appendRoom`, and sorts the list by name. */
export function putRoom(state: AppState, kind: RoomKind, room: RoomRecord): AppState {
  const rooms = getRooms(appendRoom(state, kind, room), kind);
  // A room without a name is sorted by its id.
  return withRooms(
    state,
    kind,
    rooms.sort((a, b) => (a.name || a.id).localeCompare(b.name || b.id)),
  );
}

/**
 * An unknown id adds a new room. An empty one is not checked here, so the caller must.
 */
export function mergeRoom(state: AppState, kind: RoomKind, record: UnknownRecord): AppState {
  return putRoom(state, kind, readRoom(kind, record, findRoom(state, kind, asText(record.id))));
}
