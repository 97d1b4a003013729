/*
 * Builds the message actions that send a waiting message now, move its time, edit it or delete it.
 * Waiting messages are addressed by local id, while editing and deleting for everyone need the id
 * the server gave. Deleting for everyone sends a request and leaves the line in place, whereas
 * deleting locally changes the state at once and saves the outbox if that changed too.
 */
import { findAlbumRun } from "../../../../chat/album/album-run";
import { describeChatView } from "../../../../chat/chat-view";
import { captionOf, writtenTextOf } from "../../../../core/format/message-preview";
import { requireOnline, requireSent, requireSignedIn } from "../../../../core/guards";
import type { AppState } from "../../../../core/model/app-state";
import { type ChatMessage, serverMessageId } from "../../../../core/model/message";
import { withDialog } from "../../../../core/model/state/dialogs";
import { DELETED_HERE, withoutEditOf, withoutLines } from "../../../../persistence/messages/local-removal";
import { findEntry } from "../../../../persistence/outbox/outbox-lines";
import { NOT_IN_OUTBOX } from "../../../composer/send/schedule-submit";
import type { MenuServices, MessageActions } from "../menu-services";
import { onStoredMessage } from "./stored-message";

const RESCHEDULE_LABELS = { title: "Изменить время", confirmLabel: "Сохранить" };

type Services = Pick<
  MenuServices,
  "store" | "send" | "showToast" | "beginEditingMessage" | "sendNow" | "flushSaveOutbox"
>;

/** The message that holds the caption of a photo in the open chat: an album shows one photo's caption for all of them. */
function captionHolderOf(state: AppState, photo: ChatMessage): ChatMessage {
  // With no chat selected there is no view to search for an album, so the photo stands for itself.
  if (!state.selected) return photo;
  const view = describeChatView(state, state.selected);
  // The run is looked for in the whole conversation: the end is moved to the last message, and -1
  // matches no index, so neither the drawn window nor the unread mark can split an album.
  const drawn = { ...view, virtualEnd: view.msgs.length, unreadInsertIdx: -1 };
  const album = findAlbumRun(drawn, view.msgs.indexOf(photo));
  // The first captioned photo wins. In an album of three with the caption on the first, pressing
  // the third gives the first; without an album or a caption the pressed photo is returned.
  return album?.find(({ msg }) => captionOf(msg))?.msg ?? photo;
}

/** Editing, deleting and moving in time. */
export function changeActions({ store, send, showToast, ...services }: Services) {
  return {
    msg_send_now({ chatKey, message: { localId } }) {
      if (!localId || !requireSignedIn(store)) return;
      // The message may have left the outbox while the menu was open, so it is looked up again.
      if (!findEntry(store.get(), { chatKey, localId })) return showToast(NOT_IN_OUTBOX, { kind: "warn" });
      services.sendNow(chatKey, [localId]);
      showToast("Отправляем сейчас", { kind: "info" });
    },

    msg_schedule_edit({ chatKey: key, message: { localId, scheduleAt: suggestedAt, text } }) {
      const target = store.get().selected;
      if (!target || !localId || !suggestedAt || !requireSignedIn(store)) return;
      // The key and local id tell the dialog which waiting message to move.
      const edit = { key, localId };
      store.set((state) =>
        withDialog(state, { kind: "send_schedule", target, text, suggestedAt, edit, ...RESCHEDULE_LABELS }),
      );
    },

    msg_edit({ chatKey, message: pressed }) {
      const message = captionHolderOf(store.get(), pressed);
      const id = serverMessageId(message);
      // The id belongs to the caption's holder, which may be another photo than the one pressed.
      if (id !== null && requireOnline(store)) services.beginEditingMessage(chatKey, id, writtenTextOf(message));
    },

    // The line goes when the server answers.
    msg_delete: onStoredMessage(({ id }) => {
      if (requireOnline(store) && requireSent(store, send, { type: "message_delete", id })) {
        // Reached only when the request was sent. An edit of this message is dropped here, as its
        // text is about to go.
        store.set((state) => ({ ...withoutEditOf(state, [id]), status: "Удаляем сообщение…" }));
      }
    }),

    msg_delete_local({ chatKey, message }) {
      const { outbox } = store.get();
      store.set((state) => withoutLines(state, chatKey, [message]));
      // Compared by identity: a removal that replaced the outbox object must be saved, and any
      // other needs no write.
      if (store.get().outbox !== outbox) services.flushSaveOutbox();
      showToast(DELETED_HERE, { kind: "success" });
    },
  } satisfies Partial<MessageActions>;
}
