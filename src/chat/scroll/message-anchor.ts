import { type ChatMessage, messageSelectionKey, serverMessageId } from "../../core/model/message";

/** Names a message wherever later pages and deletions move it. */
export interface MessageAnchor {
  msgKey?: string;
  msgId?: number;
}

export function messageAnchorRef(message: ChatMessage): MessageAnchor {
  return { msgKey: messageSelectionKey(message) ?? undefined, msgId: serverMessageId(message) ?? undefined };
}

/** Searches from the newest message, near which anchors usually are. -1 when the message is gone. */
export function findAnchorMessageIndex(messages: readonly ChatMessage[], { msgKey, msgId }: MessageAnchor): number {
  const byKey = msgKey ? messages.findLastIndex((message) => messageSelectionKey(message) === msgKey) : -1;
  return byKey < 0 && msgId ? messages.findLastIndex(({ id }) => id === msgId) : byKey;
}
