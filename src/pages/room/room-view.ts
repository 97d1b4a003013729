import { formatHandle } from "../../core/format/labels";
import type { AppState } from "../../core/model/app-state";
import type { RoomKind } from "../../core/model/chat-target";
import { findRoom, isRoomOwner } from "../../core/model/state/account/rooms";

export const NO_LINK = "Ссылка не задана";

export const ROOM_TEXTS = {
  group: {
    word: "Чат",
    avatar: "Аватар чата",
    join: "Запросить вступление",
    leave: "Покинуть чат",
    disband: "Удалить чат (для всех)",
  },
  board: {
    word: "Доска",
    avatar: "Аватар доски",
    join: "Вступить",
    leave: "Покинуть доску",
    disband: "Удалить доску (для всех)",
  },
};

function findInvite(state: AppState, kind: RoomKind, id: string) {
  return kind === "group"
    ? state.pendingGroupInvites.find(({ groupId }) => groupId === id)
    : state.pendingBoardInvites.find(({ boardId }) => boardId === id);
}

/** The room on show and the user's standing in it. A room that the user is not in has no record. */
export function getRoomView(state: AppState, kind: RoomKind) {
  const id = (kind === "group" ? state.groupViewId : state.boardViewId) ?? "";
  const room = findRoom(state, kind, id);
  const isOwner = isRoomOwner(state, kind, id);
  const isListed = room?.members?.some((member) => member === state.selfId) ?? false;
  return {
    state,
    kind,
    id,
    room,
    handle: formatHandle(room?.handle),
    isOwner,
    isMember: isOwner || isListed,
    invite: findInvite(state, kind, id),
  };
}

export type RoomView = ReturnType<typeof getRoomView>;

/** Makes a button that acts on whichever room is on show when it is pressed. */
export type RoomButtonMaker = (classes: string, text: string, act: (roomId: string) => void) => HTMLButtonElement;
