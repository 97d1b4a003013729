import type { RoomKind } from "../../core/model/chat-target";
import type { OpenConfirmModal } from "./modal-openers";

type Confirmation = Parameters<OpenConfirmModal>[0];

const TEXTS = {
  group: { fromRoom: "из чата", leave: "Покинуть чат", disband: "Удалить чат" },
  board: { fromRoom: "из доски", leave: "Покинуть доску", disband: "Удалить доску" },
};

export function confirmMemberRemoval(kind: RoomKind, roomId: string, memberId: string): Confirmation {
  return {
    title: "Удалить участника?",
    message: `Удалить ${memberId} ${TEXTS[kind].fromRoom}?`,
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
    title: `${TEXTS[kind].leave}?`,
    message: `${TEXTS[kind].leave} «${name}»?`,
    confirmLabel: "Выйти",
    danger: true,
    action: kind === "group" ? { kind: "group_leave", groupId: roomId } : { kind: "board_leave", boardId: roomId },
  };
}

export function confirmDisband(kind: RoomKind, roomId: string, name: string): Confirmation {
  return {
    title: `${TEXTS[kind].disband}?`,
    message: `${TEXTS[kind].disband} «${name}» для всех?`,
    confirmLabel: "Удалить",
    danger: true,
    action: kind === "group" ? { kind: "group_disband", groupId: roomId } : { kind: "board_disband", boardId: roomId },
  };
}
