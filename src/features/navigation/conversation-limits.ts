import type { AppState } from "../../core/model/app-state";
import type { ChatMessage } from "../../core/model/message";
import { isIosDevice } from "../../core/platform/device/device-traits";
import { withEntry } from "../../core/records";
import { patchHistorySync } from "../../persistence/history/history-sync";
import { minMessageId } from "../../persistence/messages/message-ids";
import { newestLines } from "../../persistence/messages/newest-lines";

const CONVERSATION_KEEP = 300;
const CONVERSATION_KEEP_IOS = 120;

function trimConversation(state: AppState, key: string, lines: ChatMessage[], keep: number): AppState {
  const kept = newestLines(lines, keep);
  if (kept === lines) return state;

  const lowestId = minMessageId(kept);
  const trimmed = { ...state, conversations: withEntry(state.conversations, key, kept) };
  // The cursor only rises here: lines that lie below it may have gaps between them.
  const cursor = Math.max(state.historyCursor[key] ?? 0, lowestId ?? 0);
  return patchHistorySync(trimmed, key, { hasMore: true, ...(lowestId && { cursor }) });
}

/**
 * Bounds the memory of a long-running page: every other chat keeps its newest lines, and can load the rest again. Only a
 * chat in which an edit waits keeps them all, since the message being edited may be an old one.
 */
export function applyConversationLimits(state: AppState, keepKey: string): AppState {
  const keep = isIosDevice() ? CONVERSATION_KEEP_IOS : CONVERSATION_KEEP;
  let limited = state;
  for (const [key, lines] of Object.entries(state.conversations)) {
    const isInUse = key === keepKey || state.waitingEdits[key];
    if (!isInUse && lines.length > keep) limited = trimConversation(limited, key, lines, keep);
  }
  return limited;
}
