/*
 * Replies to, forwards, quotes and selects a message, and finds the answers to it. Replying and
 * forwarding start from the same helper draft and do nothing when none can be built. Replying then
 * changes the store and focuses the composer, while forwarding leaves the choice of chat to a
 * dialog.
 */
import { buildHelperDraft } from "../../../../core/model/state/helper-draft";
import { findRepliesToMessage } from "../../message-replies";
import type { MenuServices, MessageActions } from "../menu-services";
import { type JumpServices, jumpToMessage } from "./jump-to-message";
import { type QuoteServices, quoteIntoComposer } from "./quote";

type Services = JumpServices & QuoteServices & Pick<MenuServices, "openForwardModal" | "toggleChatSelection">;

/** Answering a message and passing it on. */
export function replyActions(services: Services) {
  const { store, showToast } = services;

  return {
    msg_reply({ chatKey, message }) {
      const replyDraft = buildHelperDraft(chatKey, message);
      if (!replyDraft) return;
      // Both fields change in one update, so the composer never shows a reply and a forward
      // together.
      store.set({ replyDraft, forwardDraft: null });
      services.scheduleFocusComposer();
    },

    msg_forward({ chatKey, message }) {
      const draft = buildHelperDraft(chatKey, message);
      if (draft) services.openForwardModal([draft]);
    },

    msg_quote: (subject) => quoteIntoComposer(services, subject),

    msg_view_replies({ chatKey, message }) {
      const replies = findRepliesToMessage(store.get().conversations[chatKey] ?? [], message);
      // Only lines held in the state are searched. With three replies the chat goes to the first
      // and the toast counts 3; with none it stays where it is.
      const [first] = replies;
      if (first) jumpToMessage(services, chatKey, first);
      showToast(first ? `Ответов: ${replies.length}` : "Ответов нет", { kind: "info" });
    },

    msg_select_toggle: ({ chatKey, message }) => services.toggleChatSelection(chatKey, message),
  } satisfies Partial<MessageActions>;
}
