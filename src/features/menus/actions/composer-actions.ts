/*
 * Builds the handlers for two menus beside the composer. Those of the send button work on a draft
 * handed in by the caller, while those of the reply or forward bar read the reply from the store
 * when they are chosen. Showing and quoting the replied message share one lookup, which either
 * finds the message or explains in a toast why it cannot.
 */
import type { MenuMessage } from "../../../core/model/dialogs/context-menu";
import { selectedConversationKey } from "../../../core/model/state/selected-chat";
import type { DeviceActions, MenuServices, SendActions } from "./menu-services";
import { type JumpServices, jumpToMessage } from "./message/jump-to-message";
import { type QuoteServices, quoteIntoComposer } from "./message/quote";

type SendServices = Pick<MenuServices, "sendChat" | "openSendScheduleModalWithDraft">;

/** The menu of the send button. */
export function sendActions({ sendChat, openSendScheduleModalWithDraft }: SendServices): SendActions {
  return {
    // The draft is copied with one field changed, so the caller's object stays as it was.
    composer_send_silent: (draft) => sendChat({ ...draft, silent: true }),
    composer_send_when_online: (draft) => sendChat({ ...draft, mode: "when_online" }),
    composer_send_schedule: (draft) => openSendScheduleModalWithDraft(draft),
  };
}

type HelperServices = JumpServices & QuoteServices & Pick<MenuServices, "clearComposerHelper">;

/** The menu of the reply or forward bar above the composer. */
export function helperActions(services: HelperServices) {
  const { store, showToast, clearComposerHelper, scheduleFocusComposer } = services;

  function withRepliedMessage(act: (replied: MenuMessage) => void): void {
    const state = store.get();
    if (!state.replyDraft) return;
    const { key: chatKey, id, localId } = state.replyDraft;
    // A reply that has an id is matched by id alone. Without one the localId decides, and it must
    // be non-empty: otherwise two missing values would compare as equal and pick an unrelated
    // line.
    const message = state.conversations[chatKey]?.find((line) =>
      id === undefined ? localId && line.localId === localId : line.id === id,
    );
    // The chat is checked before the message, so a reply into another chat asks for that chat to
    // be opened even if its message is not loaded either.
    if (chatKey !== selectedConversationKey(state)) showToast("Откройте чат, где вы отвечаете", { kind: "warn" });
    else if (!message) showToast("Сообщение пока не загружено", { kind: "info" });
    else act({ chatKey, message, selectedText: "" });
  }

  return {
    composer_helper_cancel() {
      clearComposerHelper();
      scheduleFocusComposer();
    },

    composer_helper_reply_another() {
      clearComposerHelper();
      showToast("Выберите сообщение и нажмите «Ответить»", { kind: "info" });
      scheduleFocusComposer();
    },

    composer_helper_show_message: () =>
      withRepliedMessage(({ chatKey, message }) => jumpToMessage(services, chatKey, message)),

    composer_helper_quote: () =>
      withRepliedMessage((replied) => {
        // The bar goes only when the quote reports success; a refused quote leaves the reply in
        // place.
        if (quoteIntoComposer(services, replied)) clearComposerHelper();
      }),
  } satisfies Partial<DeviceActions>;
}
