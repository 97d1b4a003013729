import type { AppState } from "../../core/model/app-state";
import { chatAddressForKey } from "../../core/model/chat-target";
import { hasSameFields } from "../../core/records";
import { minMessageId } from "../messages/message-ids";
import { getHistorySync } from "./history-sync";

/** A history request without its page fields, or null when the key names no chat. */
export function historyRequestForChatKey(key: string) {
  const address = chatAddressForKey(key);
  return address && { type: "history" as const, ...address };
}

/** Changes when an older page has arrived, which is what a seek through the history waits for. */
export function historyLoadSignature(state: AppState, key: string) {
  const { cursor, hasMore } = getHistorySync(state, key);
  return { oldest: minMessageId(state.conversations[key] ?? []), cursor, hasMore };
}

export type HistoryLoadSignature = ReturnType<typeof historyLoadSignature>;

export function sameHistoryLoadSignature(a: HistoryLoadSignature, b: HistoryLoadSignature): boolean {
  return hasSameFields(a, b);
}
