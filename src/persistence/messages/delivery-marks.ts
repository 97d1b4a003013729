import type { ChatMessage, MessageStatus } from "../../core/model/message";

const MARK_RANKS: Partial<Record<MessageStatus, number>> = { sent: 1, delivered: 2, read: 3 };

const rankOf = (mark: MessageStatus = "sending") => MARK_RANKS[mark] ?? 0;

/** A delivery mark never goes back. */
export function withMark(line: ChatMessage, status: MessageStatus): ChatMessage {
  return line.status === status || rankOf(line.status) > rankOf(status) ? line : { ...line, status };
}

/** The further of two marks. History knows nothing of a room's marks, nor of the devices that a message has reached. */
export function laterMark(held: MessageStatus | undefined, told: MessageStatus | undefined) {
  return rankOf(held) > rankOf(told) ? held : told;
}
