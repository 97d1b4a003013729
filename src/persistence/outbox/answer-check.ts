import { createKeyedTimers } from "../../core/async/keyed-timers";
import type { Store } from "../../core/store";
import { settleRefused } from "./outbox-lines";
import type { SendLedger } from "./send-ledger";

/** Lets the answers that are on their way come in first. */
const CHECK_DELAY_MS = 1500;

/**
 * Answers are dealt out by their order alone, so one too many or too few puts the later ones on the wrong
 * messages. When there is a sign of that, the chat's history says what the server really has.
 */
export function createAnswerCheck(store: Store, sendLedger: SendLedger, catchUp: (key: string) => Promise<boolean>) {
  const timers = createKeyedTimers(CHECK_DELAY_MS);

  async function check(chatKey: string): Promise<void> {
    const written = sendLedger.list().filter((tag) => tag.chatKey === chatKey);
    if (!(await catchUp(chatKey))) return;
    // That may have been the answer to a request which was already under way, written before these messages.
    if (written.some(({ localId }) => sendLedger.isUnanswered(localId)) && !(await catchUp(chatKey))) return;
    // The server has answered a later request, so it will say no more about these. Those it stored have their ids by now.
    for (const tag of written.filter(({ localId }) => sendLedger.isUnanswered(localId))) {
      sendLedger.takeRefused(chatKey);
      store.set((state) => settleRefused(state, tag));
    }
  }

  return { checkAnswers: (chatKey: string) => timers.start(chatKey, () => check(chatKey)), forget: timers.stopAll };
}
