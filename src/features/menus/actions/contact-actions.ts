/*
 * Builds the handlers for those items of a contact or a request that concern the server. Some hand
 * the id straight to a service, and muting sends a switch that can be undone. Clearing the history
 * and removing a contact send nothing themselves: they open a confirmation that carries the action
 * to perform.
 */
import { withDialog } from "../../../core/model/state/dialogs";
import { sendUndoableSwitch } from "../../rooms/undoable-switch";
import type { MenuServices, ServerActions } from "./menu-services";

type Services = Pick<
  MenuServices,
  | "store"
  | "send"
  | "showToast"
  | "closeMobileSidebar"
  | "maybeSendMessageRead"
  | "onBlockToggle"
  | "acceptAuth"
  | "declineAuth"
  | "cancelAuth"
  | "openConfirmModal"
>;

/** What the menu of a contact or a request asks of the server. */
export function contactActions(services: Services) {
  const { store, showToast, openConfirmModal } = services;

  return {
    auth_accept: ({ id }) => services.acceptAuth(id),
    auth_decline: ({ id }) => services.declineAuth(id),
    auth_cancel: ({ id }) => services.cancelAuth(id),
    block_toggle: ({ id }) => services.onBlockToggle(id),

    mute_toggle({ id: peer }) {
      // The wanted value is fixed once, from the list as it is at the choice, so the frame and the
      // toast agree: a peer that is not in the list gives true.
      const mute = !store.get().muted.includes(peer);
      sendUndoableSwitch(services, {
        value: mute,
        // A function rather than a ready frame, because undoing needs the opposite value: after
        // true, it sends false.
        frameFor: (value) => ({ type: "mute_set", peer, value }),
        message: `${mute ? "Заглушено" : "Звук включён"}: ${peer}`,
        kind: "info",
      });
    },

    mark_read({ id }) {
      services.maybeSendMessageRead(id);
      showToast("Отмечено прочитанным", { kind: "success" });
    },

    invite_user({ id: peer }) {
      services.closeMobileSidebar();
      store.set((state) => withDialog(state, { kind: "invite_user", peer }));
    },

    // The peer travels inside the action, so the confirmation does not depend on the menu still
    // being open.
    chat_clear: ({ id: peer }) =>
      openConfirmModal({
        title: "Очистить историю?",
        message: `Удалить всю историю переписки с ${peer}?`,
        confirmLabel: "Очистить",
        danger: true,
        action: { kind: "chat_clear", peer },
      }),

    friend_remove: ({ id: peer }) =>
      openConfirmModal({
        title: "Удалить контакт?",
        message: `Удалить контакт ${peer} из списка?`,
        confirmLabel: "Удалить",
        danger: true,
        action: { kind: "friend_remove", peer },
      }),
  } satisfies Partial<ServerActions>;
}
