import type { ChatMessage } from "../../core/model/message";
import { minMessageId } from "../messages/message-ids";
import type { HistoryResult } from "./history-result";

/**
 * A newest page that says it is the whole chat proves that every other message up to this id is gone: the chat
 * was cleared, perhaps on another device. A message that came after the page was asked for may be younger than
 * the page. Null for a page that proves nothing.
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
