/*
 * Turns reaction buttons into requests to the server or into the picker and dialog where a
 * reaction is chosen. Buttons under a message find their target through the clicked line, and
 * those in the dialog through the open dialog's state; both then share the same path. No reaction
 * is written to the store here, only sent.
 */
import { requireConnectedAndAuthed, requireSent } from "../../core/guards";
import type { Send } from "../../core/model/frames/gateway-message";
import { reactionAfterPick, serverMessageId } from "../../core/model/message";
import { withDialog } from "../../core/model/state/dialogs";
import { asText } from "../../core/readers";
import type { Store } from "../../core/store";
import type { ReactionTarget } from "../emoji/emoji-popover";
import type { MessageTarget } from "../gestures/message-target";

export interface ReactionActionOptions {
  store: Store;
  send: Send;
  closeModal: () => void;
  openEmojiPopoverForReaction: (target: ReactionTarget) => void;
}

/** The reaction buttons under a message, and those of the reactions dialog. */
export function createReactionActions({ store, send, closeModal, openEmojiPopoverForReaction }: ReactionActionOptions) {
  function targetOfLine(clicked: MessageTarget | null): ReactionTarget | null {
    // A message without a server id cannot be named to the server, so it yields no target and its
    // buttons do nothing.
    const msgId = clicked && serverMessageId(clicked.message);
    return clicked && msgId ? { key: clicked.key, msgId } : null;
  }

  function targetOfDialog(): ReactionTarget | null {
    const { modal } = store.get();
    // With another dialog open, or none, there is no target.
    return modal?.kind === "reactions" ? { key: modal.chatKey, msgId: modal.msgId } : null;
  }

  function toggleReaction(target: ReactionTarget | null, button: HTMLElement): void {
    const emoji = asText(button.dataset.emoji);
    if (!target || !requireConnectedAndAuthed(store) || !emoji) return;
    // The message can be absent from the loaded conversation; undefined is then passed on, and the
    // request is still sent.
    const message = store.get().conversations[target.key]?.find(({ id }) => id === target.msgId);
    // What goes out is the outcome of the pick given the message's present reactions, which need
    // not be the emoji that was pressed.
    requireSent(store, send, { type: "reaction_set", id: target.msgId, emoji: reactionAfterPick(message, emoji) });
  }

  return {
    "msg-react": (button: HTMLElement, clicked: MessageTarget | null) => toggleReaction(targetOfLine(clicked), button),
    "modal-react-set": (button: HTMLElement) => toggleReaction(targetOfDialog(), button),
    "msg-react-add"(_: HTMLElement, clicked: MessageTarget | null): void {
      const target = targetOfLine(clicked);
      if (requireConnectedAndAuthed(store) && target) openEmojiPopoverForReaction(target);
    },
    "modal-react-picker"(): void {
      // Read before the dialog closes, because the target exists only in the dialog's state.
      const target = targetOfDialog();
      if (!target || !requireConnectedAndAuthed(store)) return;
      // Closed only after the checks have passed, so a lost connection leaves the dialog open.
      closeModal();
      openEmojiPopoverForReaction(target);
    },
    "msg-react-more"(_: HTMLElement, clicked: MessageTarget | null): void {
      const target = targetOfLine(clicked);
      if (!target) return;
      // Opening the dialog changes local state alone, so it works without a connection.
      store.set((state) => withDialog(state, { kind: "reactions", chatKey: target.key, msgId: target.msgId }));
    },
  };
}
