/*
 * Builds what the confirm dialog shows and carries for three room actions: removing a member,
 * leaving and disbanding. The results are plain data and nothing is sent here. The action inside
 * stays with the dialog until the user agrees, and confirmedRequest then turns it into a frame.
 */
import type { RoomKind } from "../../core/model/chat-target";
import type { OpenConfirmModal } from "./modal-openers";

/**
 * Derived from the opener's own parameter, so a change in what it accepts surfaces here as a type
 * error.
 */
type Confirmation = Parameters<OpenConfirmModal>[0];

/**
 * Whole phrases are stored for each kind because the Russian nouns differ in gender and ending:
 * «из чата» but «из доски».
 */
const TEXTS = {
  group: {
    removal: (memberId: string) => `Удалить ${memberId} из чата?`,
    leaveTitle: "Покинуть чат?",
    leave: (name: string) => `Покинуть чат «${name}»?`,
    disbandTitle: "Удалить чат?",
    disband: (name: string) => `Удалить чат «${name}» для всех?`,
  },
  board: {
    removal: (memberId: string) => `Удалить ${memberId} из доски?`,
    leaveTitle: "Покинуть доску?",
    leave: (name: string) => `Покинуть доску «${name}»?`,
    disbandTitle: "Удалить доску?",
    disband: (name: string) => `Удалить доску «${name}» для всех?`,
  },
};

/**
 * For "group", "mine" and "a" this gives «Удалить a из чата?» and an action with groupId "mine"
 * and memberId "a". Ownership is not checked here; the caller does that first.
 */
export function confirmMemberRemoval(kind: RoomKind, roomId: string, memberId: string): Confirmation {
  return {
    title: "Удалить участника?",
    message: TEXTS[kind].removal(memberId),
    confirmLabel: "Удалить",
    danger: true,
    action:
      kind === "group"
        ? { kind: "group_member_remove", groupId: roomId, memberId }
        : { kind: "board_member_remove", boardId: roomId, memberId },
  };
}

/**
 * The name serves only the text, while the action identifies the room by its id.
 */
export function confirmLeave(kind: RoomKind, roomId: string, name: string): Confirmation {
  return {
    title: TEXTS[kind].leaveTitle,
    message: TEXTS[kind].leave(name),
    confirmLabel: "Выйти",
    danger: true,
    action: kind === "group" ? { kind: "group_leave", groupId: roomId } : { kind: "board_leave", boardId: roomId },
  };
}

export function confirmDisband(kind: RoomKind, roomId: string, name: string): Confirmation {
  return {
    title: TEXTS[kind].disbandTitle,
    message: TEXTS[kind].disband(name),
    confirmLabel: "Удалить",
    danger: true,
    action: kind === "group" ? { kind: "group_disband", groupId: roomId } : { kind: "board_disband", boardId: roomId },
  };
}
