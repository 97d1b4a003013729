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
   * Without an answer, a message with that text may as well have been sent from another device, and must stay. Only if
   * the user has written the same again in this tab is one from the time of the attempt deleted: it is there twice.
   */
  function isMessageOf({ localId, text, lastAttemptAt = 0 }: OutboxItem, line: ChatMessage, lines: ChatMessage[]) {
    if (!isOwnText(line) || line.localId || line.text !== text) return false;
    const id = answerTo(localId)?.id;
    if (id) return line.id === id;
    const attemptedAt = lastAttemptAt / 1000;
    const isRepeated = lines.some((other) => other.localId && other.text === text && other.ts >= attemptedAt);
    return isRepeated && Math.abs(line.ts - attemptedAt) <= CLOCK_SLACK_SECONDS;
  }

  function findArrived({ calledOff, conversations }: AppState) {
    for (const item of listOutbox(calledOff)) {
      const lines = conversations[item.chatKey] ?? [];
      const line = lines.find((candidate) => isMessageOf(item, candidate, lines));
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
