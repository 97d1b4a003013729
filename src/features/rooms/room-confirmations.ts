import type { RoomKind } from "../../core/model/chat-target";
import type { OpenConfirmModal } from "./modal-openers";

type Confirmation = Parameters<OpenConfirmModal>[0];

/** The room's noun in the accusative. */
export const ROOM_AS_OBJECT = { group: "чат", board: "доску" };

export function confirmMemberRemoval(kind: RoomKind, roomId: string, memberId: string): Confirmation {
  return {
    title: "Удалить участника?",
    message: `Удалить ${memberId} из ${kind === "group" ? "чата" : "доски"}?`,
    confirmLabel: "Удалить",
    danger: true,
    action:
      kind === "group"
        ? { kind: "group_member_remove", groupId: roomId, memberId }
        : { kind: "board_member_remove", boardId: roomId, memberId },
  };
}

export function confirmLeave(kind: RoomKind, roomId: string, name: string): Confirmation {
  return {
    title: `Покинуть ${ROOM_AS_OBJECT[kind]}?`,
    message: `Покинуть ${ROOM_AS_OBJECT[kind]} «${name}»?`,
    confirmLabel: "Выйти",
    danger: true,
    action: kind === "group" ? { kind: "group_leave", groupId: roomId } : { kind: "board_leave", boardId: roomId },
  };
}

export function confirmDisband(kind: RoomKind, roomId: string, name: string): Confirmation {
  return {
    title: `Удалить ${ROOM_AS_OBJECT[kind]}?`,
    message: `Удалить ${ROOM_AS_OBJECT[kind]} «${name}» для всех?`,
    confirmLabel: "Удалить",
    danger: true,
    action: kind === "group" ? { kind: "group_disband", groupId: roomId } : { kind: "board_disband", boardId: roomId },
  };
}
