/*
 * Pins and unpins messages and serves the list behind the pinned bar. Toggling a pin rewrites the
 * pin state of one chat in a single store update, so the list, the active pin and the bar's
 * visibility change together. The list's own items jump to a pin or ask before removing them all.
 */
import type { AppState } from "../../../../core/model/app-state";
import { withEntry, withoutEntry } from "../../../../core/records";
import { isMessagePinned, togglePinnedMessage, withoutPinnedIds } from "../../../../persistence/stores/pinned-messages";
import type { DeviceActions, MenuServices, MessageActions } from "../menu-services";
import { onStoredMessage } from "./stored-message";

/**
 * Call it only for a message that is not pinned: the inner step is a toggle and would remove an
 * existing pin while still making it the active one.
 */
function withPin(state: AppState, chatKey: string, id: number): AppState {
  return {
    ...state,
    pinnedMessages: togglePinnedMessage(state.pinnedMessages, chatKey, id),
    pinnedMessageActive: withEntry(state.pinnedMessageActive, chatKey, id),
  };
}

type PinServices = Pick<MenuServices, "store" | "showToast">;

/** Pins are kept on this device only. */
export function pinActions({ store, showToast }: PinServices) {
  return {
    msg_pin_toggle: onStoredMessage(({ chatKey, id }) => {
      // Read before the update, because afterwards the toast could not tell which way the toggle
      // went.
      const wasPinned = isMessagePinned(store.get().pinnedMessages, chatKey, id);
      store.set((state) => ({
        ...(wasPinned ? withoutPinnedIds(state, chatKey, new Set([id])) : withPin(state, chatKey, id)),
        pinnedBarHidden: withoutEntry(state.pinnedBarHidden, chatKey),
        chatSelection: null,
      }));
      showToast(wasPinned ? "Сообщение откреплено" : "Сообщение закреплено", { kind: "success" });
    }),
  } satisfies Partial<MessageActions>;
}

type ListServices = Pick<MenuServices, "store" | "jumpToPinnedMessage" | "openConfirmModal">;

/** The list that the pinned bar opens; its target's id is the chat key. */
export function pinnedListActions({ store, jumpToPinnedMessage, openConfirmModal }: ListServices) {
  return {
    // The argument arrives as text from the item's id: "pinned_jump:42" gives 42.
    pinned_jump: ({ id: chatKey }, msgId) => jumpToPinnedMessage(chatKey, Number(msgId)),

    pinned_unpin_all({ id: chatKey }) {
      // The pins may have gone while the list was open, and then there is nothing to ask.
      if (!store.get().pinnedMessages[chatKey]?.length) return;
      // Nothing is unpinned here; the dialog carries the action and the chat key.
      openConfirmModal({
        title: "Открепить все сообщения",
        message: "Открепить все закреплённые сообщения в этом чате?",
        confirmLabel: "Открепить",
        cancelLabel: "Отмена",
        danger: true,
        action: { kind: "pinned_messages_unpin_all", chatKey },
      });
    },
  } satisfies Partial<DeviceActions>;
}
