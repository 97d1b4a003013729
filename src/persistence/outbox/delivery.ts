import { createKeyedTimers } from "../../core/async/keyed-timers";
import type { AppState } from "../../core/model/app-state";
import type { SendTag } from "../../core/model/frames/gateway-message";
import type { ChatMessage, MessageStatus } from "../../core/model/message";
import type { Store } from "../../core/store";
import type { Savers } from "../local-state/savers";
import { DELETED_HERE, isCalledOff } from "../messages/local-removal";
import { isSameText } from "./alike";
import { isToBeWritten } from "./message-stage";
import {
  type Answer,
  findEntry,
  findLine,
  hasOvertaken,
  markLines,
  markUnwritten,
  markWaitingLine,
  markWritten,
  newestIdIn,
  requeueSendingOnDisconnect,
  settle,
} from "./outbox-lines";
import { createSiblingSends } from "./sibling-sends";

/** How long a doubt waits before the history is fetched. The answers that are on their way mostly settle it first. */
const CHECK_DELAY_MS = 1500;
/** How long after a chat's last message its answers may take before the history is fetched. */
const ANSWERS_DUE_MS = 10_000;

interface WrittenMessage extends SendTag {
  /** The newest server id that the chat held at the time of writing. The message's own will be higher. */
  newestId: number;
  /** The server has taken the message without telling its id, which is still to come. */
  isAccepted?: boolean;
}

interface DeliveryOptions {
  store: Store;
  /** Fetches the chat's newest history. True once the answer has been applied, false when none will come. */
  catchUp: (chatKey: string) => Promise<boolean>;
  savers: Pick<Savers, "adoptOutbox" | "scheduleSaveOutbox">;
}

/**
 * Decides what has become of every message that was written to the socket, by whichever tab. The stages
 * of a message, and what leads from one to the next, are told in docs/delivery.md.
 */
export function createDelivery({ store, catchUp, savers }: DeliveryOptions) {
  /**
   * The messages on the socket, in the order of writing. The server's answers carry no local id: the first answer
   * belongs to the chat's first message, and so on.
   */
  let written: WrittenMessage[] = [];
  const answers = new Map<string, Answer>();
  const acceptedIds = new Set<number>();
  const checks = createKeyedTimers(CHECK_DELAY_MS);
  const answersDue = createKeyedTimers(ANSWERS_DUE_MS);
  const siblingSends = createSiblingSends(store, catchUp);

  const lacksId = (message: SendTag) => !findLine(store.get(), message)?.id;
  const isAnswered = (localId: string) => answers.has(localId);
  const isUnanswered = (localId: string) =>
    written.some((message) => message.localId === localId && !message.isAccepted);

  /** Runs the reducer, and tells nobody when it changes nothing. */
  function change(reduce: (state: AppState) => AppState): void {
    const next = reduce(store.get());
    if (next !== store.get()) store.set(() => next);
  }

  function noteAnswer(localId: string, answer: Answer): void {
    answers.set(localId, answer);
    const isAccepted = answer.id === null && answer.status !== "error";
    written = written.flatMap((message) => {
      if (message.localId !== localId) return message;
      return isAccepted ? { ...message, isAccepted } : [];
    });
  }

  /**
   * Called in every tab when a message of any tab has been written to the socket. Another tab's message may be news
   * here, so its outbox entry is first read from the storage.
   */
  function onSendWritten({ own, localId, chatKey }: SendTag & { own: boolean }): void {
    const state = store.get();
    written.push({ localId, chatKey, newestId: newestIdIn(state, chatKey) ?? 0 });
    answersDue.start(chatKey, () => findMissingAnswers(chatKey));
    // This tab has written its own message, still inside the call of `send`. The caller marks it once that returns.
    if (own && state.netLeader) return;
    if (!own) siblingSends.onMessageWritten(chatKey);
    savers.adoptOutbox();
    const tag = { localId, chatKey };
    if (isToBeWritten(findEntry(store.get(), tag))) store.set((state) => markWritten(state, tag, Date.now()));
  }

  /** A tab that joins is told what is on the socket already. */
  function onUnansweredSends(tags: SendTag[]): void {
    written = [];
    acceptedIds.clear();
    for (const tag of tags) onSendWritten({ ...tag, own: false });
  }

  /** The tab that owns the socket could not write this tab's message. */
  function onSendFailed(tag: SendTag): void {
    store.set((state) => markUnwritten(state, tag));
    savers.scheduleSaveOutbox();
  }

  /** Which message a server id belongs to, if any: the line that holds it, or the next one to be answered. */
  function findAccepted(chatKey: string, id: number | null, holder: ChatMessage | undefined): string | undefined {
    if (holder?.localId) return holder.localId;
    const next = written.find(
      (message) => message.chatKey === chatKey && lacksId(message) && (id || !message.isAccepted),
    );
    // If a session has ended on a socket that lives on, the answer may be to the older message. The history will tell.
    if (!next || hasOvertaken(store.get(), next, isAnswered)) return undefined;
    if (id === null) return next.localId;
    // The server also reports how far older messages have got, when their peer comes online.
    if (acceptedIds.has(id) || id <= next.newestId) return undefined;
    const isCopy = !holder || isSameText(holder.text, (findLine(store.get(), next) ?? holder).text);
    return isCopy ? next.localId : undefined;
  }

  /** The server has stored a message of this chat, or tells once more how far an earlier one has got. */
  function onAccepted(chatKey: string, id: number | null, status: MessageStatus): void {
    const { conversations, selfId } = store.get();
    const holder = id === null ? undefined : conversations[chatKey]?.findLast((line) => line.id === id);
    const localId = findAccepted(chatKey, id, holder);
    if (id !== null) acceptedIds.add(id);
    if (localId) noteAnswer(localId, { id, status });
    if (!selfId) return;
    // An answer without a message to go to means that an earlier one went to the wrong message. The chat's history
    // shows which messages have really arrived, and also the id of one that was accepted without.
    if (id === null || (!localId && !holder)) checkSoon(chatKey);
    // Called off too late. The history brings its line back, and with that the user can delete it for everybody.
    if (localId && isCalledOff(store.get(), { localId })) {
      void catchUp(chatKey);
      change((state) => (state.status === DELETED_HERE ? { ...state, status: "" } : state));
    }
    change((state) => {
      const settled = localId ? settle(state, { chatKey, localId }, { id, status }) : state;
      return id === null ? settled : markLines(settled, chatKey, (line) => line.id === id, status);
    });
  }

  /** The server has refused a message: the oldest on the socket, or in that chat. Answers which it was. */
  function onRefused(chatKey?: string): SendTag | undefined {
    const refused = written.find(
      (message) => !message.isAccepted && lacksId(message) && (!chatKey || message.chatKey === chatKey),
    );
    if (refused) fail([refused]);
    return refused;
  }

  function fail(messages: readonly SendTag[]): void {
    const refusal: Answer = { id: null, status: "error" };
    for (const { localId } of messages) noteAnswer(localId, refusal);
    if (store.get().selfId) change((state) => messages.reduce((next, tag) => settle(next, tag, refusal), state));
  }

  /**
   * Answers are matched to messages by their order alone, so one answer too many or too few gives all later ones to the
   * wrong messages. When there is a sign of that, the chat's history shows which messages the server really has.
   */
  async function check(chatKey: string): Promise<void> {
    const asked = written.filter((message) => message.chatKey === chatKey);
    const isOpen = ({ localId }: SendTag) => isUnanswered(localId);
    if (!(await catchUp(chatKey))) return;
    // The answer may belong to an earlier request, which the server handled before it had these messages. So a message
    // that is missing there is looked for once more.
    if (asked.some(isOpen) && !(await catchUp(chatKey))) return;
    // The server answers in order, and has answered a request that was written after these messages. Those it stored
    // were found in the history and have their ids; the rest were refused.
    fail(asked.filter(isOpen));
  }

  /**
   * When an answer gets lost, each later message of the chat is answered in place of the one before it, and the last
   * stays unanswered. Until the history has put that right, an edit or a deletion would hit the wrong message.
   */
  function findMissingAnswers(chatKey: string): void {
    if (written.some((message) => message.chatKey === chatKey && !message.isAccepted)) void catchUp(chatKey);
  }

  function checkSoon(chatKey: string): void {
    checks.start(chatKey, () => check(chatKey));
  }

  /**
   * No answers will come any more, because the socket or its session has ended. The outbox sends the unanswered
   * messages again; one that has no outbox entry can only be marked as failed.
   */
  function onSocketLost(): void {
    const stranded = written.filter((message) => !message.isAccepted && !findEntry(store.get(), message));
    written = [];
    acceptedIds.clear();
    change((state) =>
      stranded.reduce((next, tag) => markWaitingLine(next, tag, "error"), requeueSendingOnDisconnect(state)),
    );
  }

  function onLogout(): void {
    checks.stopAll();
    answersDue.stopAll();
    siblingSends.forget();
  }

  return {
    onSendWritten,
    onSendFailed,
    onUnansweredSends,
    listUnansweredSends: (): SendTag[] => written.filter(({ isAccepted }) => !isAccepted),
    onAccepted,
    onRefused,
    checkAll: () => written.forEach(({ chatKey }) => void checkSoon(chatKey)),
    onSocketLost,
    onLogout,
    onFileOfferResult: siblingSends.onFileOfferResult,
    isUnanswered,
    isAnswered,
    answerTo: (localId: string) => answers.get(localId),
  };
}

export type Delivery = ReturnType<typeof createDelivery>;
