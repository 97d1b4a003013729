import { createKeyedTimers } from "../../core/async/keyed-timers";
import { conversationKey } from "../../core/model/chat-target";
import type { GatewayMessage } from "../../core/model/frames/gateway-message";
import { asPositiveInteger } from "../../core/readers";
import type { Store } from "../../core/store";
import { findMessageIndexById } from "../messages/message-ids";

/** Lets a burst of messages end, so that one request fetches them all. */
const FETCH_DELAY_MS = 1500;

/**
 * Shows a tab what was sent from the other tabs. The server does not send a message back to the socket that it came
 * from, and all tabs share that socket. A text mostly appears at once, through the stored outbox. Files, and texts that
 * the device could not store, come with the chat's history, which is fetched a moment later.
 */
export function createSiblingSends(store: Store, catchUp: (chatKey: string) => unknown) {
  const timers = createKeyedTimers(FETCH_DELAY_MS);

  function onMessageWritten(chatKey: string): void {
    timers.start(chatKey, () => catchUp(chatKey));
  }

  /** The result names the file's message but not its chat. Only the open chat matters: others catch up when opened. */
  function onFileOfferResult(frame: GatewayMessage): void {
    const id = asPositiveInteger(frame.msg_id);
    if (!id) return;
    timers.start(`file:${id}`, () => {
      const { selected, conversations } = store.get();
      const isShown = Object.values(conversations).some((lines) => findMessageIndexById(lines, id) >= 0);
      if (selected && !isShown) catchUp(conversationKey(selected));
    });
  }

  return { onMessageWritten, onFileOfferResult, forget: timers.stopAll };
}
