import type { ChatMessage } from "../../core/model/message";
import { minMessageId } from "../messages/message-ids";
import type { HistoryResult } from "./history-result";

/**
 * When the server says that a newest page is the whole chat, any other message that this device still holds has been
 * deleted, perhaps by clearing the chat on another device. The exception is a message that came live after the page was
 * asked for, and is newer than the page. Answers the id up to which the page proves this, or null if it proves nothing.
 */
export function provenUpTo(
  lines: readonly ChatMessage[],
  { isWholeChat, newestId }: HistoryResult,
  heldUpTo: number,
): number | null {
  if (!isWholeChat) return null;
  const younger = lines.filter(({ id }) => id && id > Math.max(heldUpTo, newestId));
  return (minMessageId(younger) ?? Number.MAX_SAFE_INTEGER) - 1;
}
