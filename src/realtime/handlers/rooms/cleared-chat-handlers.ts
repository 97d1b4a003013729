import type { AppState } from "../../../core/model/app-state";
import { dmKey, roomKey } from "../../../core/model/chat-target";
import { type ChatMessage, serverMessageId } from "../../../core/model/message";
import { asFlag, asText } from "../../../core/readers";
import { withEntry, withoutEntry } from "../../../core/records";
import { clearHistorySync, patchHistorySync } from "../../../persistence/history/history-sync";
import { clearCachedConversation } from "../../../persistence/message-cache/history-cache";
import { openRequestOf } from "../../../persistence/messages/requests";
import type { FrameHandler, FrameHandlers } from "../frame-handlers";
import { withoutReplyTo } from "../messages/deleted-messages";
import { applyUnreadCounts } from "../people/roster";

export const clearedChatHandlers = {
  chat_cleared: onCleared("peer", dmKey, (state, peer) =>
    applyUnreadCounts(state, (friend) => (friend.id === peer ? 0 : friend.unread)),
  ),

  room_cleared: onCleared("room", roomKey, (state, room) => ({
    ...state,
    pinnedMessages: withoutEntry(state.pinnedMessages, roomKey(room)),
    pinnedMessageActive: withoutEntry(state.pinnedMessageActive, roomKey(room)),
  })),
} satisfies FrameHandlers;

/** What the server has never taken is no history yet, and exists nowhere else. */
export const isUnsent = ({ kind, id }: ChatMessage) => kind === "out" && !id;

export function withoutHistory(state: AppState, key: string, isKept: (line: ChatMessage) => boolean): AppState {
  const kept = state.conversations[key]?.filter(isKept) ?? [];
  const conversations = withEntry(state.conversations, key, kept.length > 0 ? kept : undefined);
  return clearHistorySync({ ...state, conversations }, key);
}

function onCleared(
  field: string,
  keyOf: (id: string) => string,
  tidy: (state: AppState, id: string) => AppState,
): FrameHandler {
  return (frame, { state: { selfId, conversations }, patch, history }) => {
    const id = asText(frame[field]);
    if (!id) return;
    if (!asFlag(frame.ok)) return patch({ status: `Не удалось очистить историю: ${id}` });
    // The cached messages must go too. They would be shown again when the chat is next opened, and no page of the
    // server would remove them.
    void clearCachedConversation(selfId, keyOf(id));
    // Nor may a page bring them back that was written before.
    history.noteDeletions(conversations[keyOf(id)]?.flatMap((line) => serverMessageId(line) ?? []) ?? []);
    patch((state) => ({ ...tidy(withEmptyHistory(state, keyOf(id)), id), status: `История очищена: ${id}` }));
  };
}

/** What still waits stays: only its line can call off an unsent message, or answer a request. */
function withEmptyHistory(state: AppState, key: string): AppState {
  const isWaiting = (line: ChatMessage) => (isUnsent(line) && line.status !== "error") || openRequestOf(line) !== null;
  const emptied = withoutHistory(withoutReplyTo(state, key, Boolean), key, isWaiting);
  const confirmed = { loaded: true, hasMore: false, source: "server", lastServerAt: Date.now() } as const;
  return patchHistorySync(emptied, key, confirmed);
}
