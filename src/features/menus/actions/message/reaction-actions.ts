/*
 * Sets a reaction, opens the emoji picker and shows who reacted, for messages that have a server
 * id. Setting and picking need a connection and a signed-in user; the list opens without either
 * check.
 */
import { requireConnected, requireSent, requireSignedIn } from "../../../../core/guards";
import { reactionAfterPick } from "../../../../core/model/message";
import { withDialog } from "../../../../core/model/state/dialogs";
import type { MenuServices, MessageActions } from "../menu-services";
import { onStoredMessage } from "./stored-message";

type Services = Pick<MenuServices, "store" | "send" | "openEmojiPopoverForReaction">;

export function reactionActions({ store, send, openEmojiPopoverForReaction }: Services) {
  // The connection is checked first, and a failure there skips the sign-in check.
  const canReact = () => requireConnected(store) && requireSignedIn(store);

  return {
    // The line follows the server's answer, so nothing changes here.
    react: onStoredMessage(({ id, message }, chosen) => {
      // The frame carries the outcome of the pick, worked out from the message's present
      // reactions, and not the bare choice.
      const emoji = reactionAfterPick(message, chosen);
      if (canReact()) requireSent(store, send, { type: "reaction_set", id, emoji });
    }),

    react_picker: onStoredMessage(({ chatKey, id }) => {
      if (canReact()) openEmojiPopoverForReaction({ key: chatKey, msgId: id });
    }),

    msg_reactions: onStoredMessage(({ chatKey, id }) =>
      store.set((state) => withDialog(state, { kind: "reactions", chatKey, msgId: id })),
    ),
  } satisfies Partial<MessageActions>;
}
