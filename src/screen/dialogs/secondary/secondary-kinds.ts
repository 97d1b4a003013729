import { conversationKey } from "../../../core/model/chat-target";
import type { ModalOf } from "../../../core/model/dialogs/modal-state";

/** What heads a dialog's placeholder while the module loads. */
export const SECONDARY_TITLES = {
  reactions: "Реакции",
  send_schedule: "Отложенная отправка",
  members_add: "Добавить участников",
  members_remove: "Удалить участников",
  rename: "Переименовать",
  file_send: "Отправка файлов",
  invite_user: "Приглашение",
  action: "Действие",
};

export type SecondaryModal = ModalOf<keyof typeof SECONDARY_TITLES>;

/** What the dialog is about. A refused submit replaces the record to add its warning, and must not reset the form. */
export function secondaryModalIdentity(modal: SecondaryModal): unknown[] {
  switch (modal.kind) {
    case "reactions":
      return [modal.chatKey, modal.msgId];
    case "send_schedule":
      return [conversationKey(modal.target), modal.text, modal.edit?.localId];
    case "members_add":
    case "members_remove":
    case "rename":
      return [modal.targetId];
    case "file_send":
      return [modal.files];
    case "invite_user":
      return [modal.peer];
    case "action":
      return [];
  }
}
