import { pushDebugEvent } from "../../../core/diagnostics/debug-events";
import type { AppState } from "../../../core/model/app-state";
import type { HistoryResult } from "../history-result";

const TOKEN_LIFE_MS = 8000;
const MAX_GRANTS = 2;
const REASON = "historyHasMore=false_after_before_page";

/**
 * A chat counts as complete once the server has said that there are no older messages. If an older page with messages
 * arrives all the same, the server may have been wrong, and the chat gets one more try at loading older messages.
 */
export function createPagingBypass() {
  const tokens = new Map<string, { grants: number; validUntil: number }>();

  function grant(key: string): void {
    const grants = (tokens.get(key)?.grants ?? 0) + 1;
    if (grants > MAX_GRANTS) return;
    tokens.set(key, { grants, validUntil: Date.now() + TOKEN_LIFE_MS });
    pushDebugEvent("history.has_more_bypass", { key, attempts: grants, reason: REASON });
  }

  /** Must be called with the state as it was before the answer is applied. */
  function onAnswer(state: AppState, { key, preview, beforeId, rows, hasMore }: HistoryResult): void {
    const isPageOfCompleteChat = !preview && Boolean(beforeId) && state.historyHasMore[key] === false;
    if (isPageOfCompleteChat && rows.length > 0 && hasMore === false) grant(key);
    else if (isPageOfCompleteChat || hasMore) tokens.delete(key);
  }

  function mayHaveOlder(state: AppState, key: string): boolean {
    return state.historyHasMore[key] !== false || Date.now() <= (tokens.get(key)?.validUntil ?? 0);
  }

  /** For a request that is about to go out: uses up the chat's token when it is needed. */
  function mayPageOlder(state: AppState, key: string, mode: string): boolean {
    if (!mayHaveOlder(state, key)) return false;
    const token = tokens.get(key);
    if (!token || state.historyHasMore[key] !== false) return true;
    token.validUntil = 0;
    pushDebugEvent("history.has_more_bypass", { key, mode, reason: "consume", detail: REASON });
    return true;
  }

  return { onAnswer, mayHaveOlder, mayPageOlder, clear: (): void => tokens.clear() };
}
