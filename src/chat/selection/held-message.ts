// An index goes stale as soon as an older page or a deletion arrives, so whatever outlasts one event holds the message.

import type { AppState } from "../../core/model/app-state";
import { type ChatMessage, findSameMessage } from "../../core/model/message";
import { selectedConversationKey } from "../../core/model/state/selected-chat";

export interface HeldMessage {
  key: string;
  message: ChatMessage;
}

/** Null when the message is gone, or another chat is selected by now. */
export function locateHeldMessage(state: AppState, held: HeldMessage | null) {
  if (held?.key !== selectedConversationKey(state)) return null;
  const lines = state.conversations[held.key] ?? [];
  const index = findSameMessage(lines, held.message);
  const message = lines[index];
  return message ? { key: held.key, index, message } : null;
}
