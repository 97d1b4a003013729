import type { AppState } from "../../core/model/app-state";
import type { Send } from "../../core/model/frames/gateway-message";
import { type ChatMessage, serverMessageId } from "../../core/model/message";
import type { Store } from "../../core/store";
import type { Delivery } from "./delivery";
import { CLOCK_SLACK_SECONDS, isOwnText } from "./match-rows";
import { updateOwnLines } from "./outbox-lines";
import { listOutbox, type OutboxItem, removeOutboxEntry } from "./outbox-records";

/**
 * Deletes for everybody what the user has called off on its way to the server, if it arrives all the same. Its answer
 * tells only its id, which can be another message's when an earlier answer was lost. So nothing is deleted before the
 * history has shown the message itself.
 */
export function takeBackCalledOff(store: Store, send: Send, { answerTo }: Pick<Delivery, "answerTo">): void {
  /**
   * Without an answer, only a message from the time of the attempt counts. The user may have sent the same text later
   * from another device, because the connection of this one was silent.
   */
  function isMessageOf({ localId, text, lastAttemptAt = 0 }: OutboxItem, line: ChatMessage): boolean {
    if (!isOwnText(line) || line.localId || line.text !== text) return false;
    const id = answerTo(localId)?.id;
    return id ? line.id === id : Math.abs(line.ts - lastAttemptAt / 1000) <= CLOCK_SLACK_SECONDS;
  }

  function findArrived({ calledOff, conversations }: AppState) {
    for (const item of listOutbox(calledOff)) {
      const line = conversations[item.chatKey]?.find((candidate) => isMessageOf(item, candidate));
      const id = line && serverMessageId(line);
      if (id) return { item, line, id };
    }
    return null;
  }

  store.subscribe(() => {
    const arrived = findArrived(store.get());
    if (!arrived || !send({ type: "message_delete", id: arrived.id })) return;
    const { item, line } = arrived;
    // Its line goes at once, but is not hidden for good: if the deletion is lost or refused, the user must see what the
    // peer sees. This change sets off the search for the next message.
    store.set((state) => ({
      ...updateOwnLines(
        state,
        item.chatKey,
        (other) => other === line,
        () => null,
      ),
      calledOff: removeOutboxEntry(state.calledOff, item.chatKey, item.localId),
    }));
  });
}
