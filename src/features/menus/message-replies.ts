import { type ChatMessage, type MessageRef, serverMessageId } from "../../core/model/message";

/** A reply written before the server confirmed the message names it by its local id alone. */
function refersTo(reply: MessageRef, message: ChatMessage): boolean {
  const id = serverMessageId(message);
  return (id !== null && reply.id === id) || (Boolean(reply.localId) && reply.localId === message.localId);
}

/** The later lines that answer the message, oldest first. */
export function findRepliesToMessage(lines: readonly ChatMessage[], message: ChatMessage): ChatMessage[] {
  return lines.slice(lines.indexOf(message) + 1).filter(({ reply }) => reply && refersTo(reply, message));
}
