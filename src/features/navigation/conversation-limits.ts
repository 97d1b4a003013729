import type { AppState } from "../../core/model/app-state";
import { type ChatMessage, serverMessageId } from "../../core/model/message";
import { isIosDevice } from "../../core/platform/device/device-traits";
import { withEntry } from "../../core/records";
import { patchHistorySync } from "../../persistence/history/history-sync";

const CONVERSATION_KEEP = 300;
const CONVERSATION_KEEP_IOS = 120;

function trimConversation(state: AppState, key: string, lines: ChatMessage[], keep: number): AppState {
  const newest = lines.slice(-keep);
  // The server has never seen these, so it could not send them back.
  const waitingIds = new Set<string | undefined>(state.outbox[key]?.map((entry) => entry.localId));
  const waiting = lines.slice(0, -keep).filter((line) => waitingIds.has(line.localId));
  if (waiting.length + keep === lines.length) return state;

  const ids = newest.map(serverMessageId).filter((id) => id !== null);
  const trimmed = { ...state, conversations: withEntry(state.conversations, key, [...waiting, ...newest]) };
  // The cursor only rises here: lines that lie below it may have gaps between them.
  const cursor = Math.max(state.historyCursor[key] ?? 0, Math.min(...ids));
  return patchHistorySync(trimmed, key, { hasMore: true, ...(ids.length > 0 && { cursor }) });
}

/** Bounds the memory of a long-running page: every other chat keeps its newest lines, and can load the rest again. */
export function applyConversationLimits(state: AppState, keepKey: string): AppState {
  const keep = isIosDevice() ? CONVERSATION_KEEP_IOS : CONVERSATION_KEEP;
  let limited = state;
  for (const [key, lines] of Object.entries(state.conversations)) {
    if (key !== keepKey && lines.length > keep) limited = trimConversation(limited, key, lines, keep);
  }
  return limited;
}
