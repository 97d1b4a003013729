import type { AppState } from "../../core/model/app-state";
import { findSameMessage, serverMessageId } from "../../core/model/message";
import { canAskServer } from "../../core/model/state/account/online";

/**
 * The message on show in the open viewer, where it stands now: an older page or a deletion may have
 * moved it since. Null when it is gone, or the file was opened outside a chat.
 */
export function locateViewedMessage({ modal, conversations }: AppState) {
  if (modal?.kind !== "file_viewer" || !modal.chatKey || !modal.line) return null;
  const lines = conversations[modal.chatKey] ?? [];
  const index = findSameMessage(lines, modal.line);
  const message = lines[index];
  return message ? { chatKey: modal.chatKey, lines, index, message } : null;
}

export type ViewedMessage = NonNullable<ReturnType<typeof locateViewedMessage>>;

/** The server id of the viewed message, if the user may delete it right now. */
export function deletableMessageId(state: AppState): number | null {
  const message = locateViewedMessage(state)?.message;
  const isOwn = message?.kind === "out" && message.from === state.selfId;
  return isOwn && canAskServer(state) ? serverMessageId(message) : null;
}
