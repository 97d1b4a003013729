import type { ChatMessage, MessageStatus } from "../../core/model/message";

const MARK_RANKS: Partial<Record<MessageStatus, number>> = { sent: 1, delivered: 2, read: 3 };

const rankOf = (mark: MessageStatus = "sending") => MARK_RANKS[mark] ?? 0;

/** The mark of an own message that the server has. About a room's messages it never tells more than that. */
export function markOnServer(room: string | undefined): MessageStatus {
  return room ? "delivered" : "sent";
}

/** A delivery mark never goes back. */
export function withMark(line: ChatMessage, status: MessageStatus): ChatMessage {
  return line.status === status || rankOf(line.status) > rankOf(status) ? line : { ...line, status };
}

/**
 * The further of two delivery marks. A row of the history can carry an older mark than the chat shows: it says nothing
 * about rooms, nor whether a message has reached the peer's device.
 */
export function laterMark(held: MessageStatus | undefined, told: MessageStatus | undefined) {
  return rankOf(held) > rankOf(told) ? held : told;
}
