import type { AppState } from "../../../core/model/app-state";
import { dmKey, roomKey } from "../../../core/model/chat-target";
import { asFlag, asText } from "../../../core/readers";
import { withoutEntry } from "../../../core/records";
import { clearHistorySync, patchHistorySync } from "../../../persistence/history/history-sync";
import { clearCachedConversation } from "../../../persistence/message-cache/history-cache";
import type { FrameHandler, FrameHandlers } from "../frame-handlers";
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

export function withoutConversation(state: AppState, key: string): AppState {
  return clearHistorySync({ ...state, conversations: withoutEntry(state.conversations, key) }, key);
}

function onCleared(
  field: string,
  keyOf: (id: string) => string,
  tidy: (state: AppState, id: string) => AppState,
): FrameHandler {
  return (frame, { state: { selfId }, patch }) => {
    const id = asText(frame[field]);
    if (!id) return;
    if (!asFlag(frame.ok)) return patch({ status: `Не удалось очистить историю: ${id}` });
    // Server pages only add to what the device has, so cached rows would come back for good.
    void clearCachedConversation(selfId, keyOf(id));
    patch((state) => ({ ...tidy(withEmptyHistory(state, keyOf(id)), id), status: `История очищена: ${id}` }));
  };
}

function withEmptyHistory(state: AppState, key: string): AppState {
  const confirmed = { loaded: true, hasMore: false, source: "server", lastServerAt: Date.now() } as const;
  return patchHistorySync(withoutConversation(state, key), key, confirmed);
}
