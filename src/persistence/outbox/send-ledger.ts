import type { SendTag } from "../../core/model/frames/gateway-message";
import type { ChatMessage, MessageStatus } from "../../core/model/message";

type Answer = Pick<ChatMessage, "id" | "status">;

interface Unanswered extends SendTag {
  /** The newest server id that the chat held at the time of writing. Its own will be higher. */
  newestId: number;
}

/**
 * The messages on the socket, in the order they were written, whichever tab they came from. The server's
 * answers carry no local id, so this order is all that ties an answer to its message. It is kept apart
 * from the outbox, whose limits a large forward exceeds.
 */
export function createSendLedger() {
  let unanswered: Unanswered[] = [];
  const answers = new Map<string, Answer>();
  const acceptedIds = new Set<number>();

  const oldest = (chatKey?: string) => unanswered.find((send) => !chatKey || send.chatKey === chatKey);

  function take(send: Unanswered | undefined, answer: Answer): SendTag | undefined {
    if (!send) return undefined;
    unanswered = unanswered.filter((other) => other !== send);
    answers.set(send.localId, answer);
    return send;
  }

  /**
   * The message that got the server id. There is none when the frame only repeats an earlier answer,
   * as it does once a message that waited on the server reaches its peer.
   */
  function takeAccepted(chatKey: string, id: number | null, status: MessageStatus): SendTag | undefined {
    const send = oldest(chatKey);
    if (id === null) return take(send, { id, status });
    const isRepeat = acceptedIds.has(id) || id <= (send?.newestId ?? 0);
    acceptedIds.add(id);
    return isRepeat ? undefined : take(send, { id, status });
  }

  /** The socket is gone, and its answers with it. Gives the messages that were left without one. */
  function abandon(): SendTag[] {
    acceptedIds.clear();
    return unanswered.splice(0);
  }

  return {
    record: ({ localId, chatKey }: SendTag, newestId: number) => void unanswered.push({ localId, chatKey, newestId }),
    oldest,
    takeAccepted,
    takeRefused: (chatKey?: string) => take(oldest(chatKey), { id: null, status: "error" }),
    abandon,
    list: (): SendTag[] => unanswered,
    isUnanswered: (localId: string) => unanswered.some((send) => send.localId === localId),
    isAnswered: (localId: string) => answers.has(localId),
    answerTo: (localId: string) => answers.get(localId),
  };
}

export type SendLedger = ReturnType<typeof createSendLedger>;
