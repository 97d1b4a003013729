/*
 * Applies what happens to messages after they were sent: edits, deletions and reaction tallies.
 * The edit and deletion handlers report a refused frame (`ok` false) in the status, and no handler
 * goes on without a usable id. Edits and reactions are expressed as a function from the old line
 * to the new one, so that `changeMessage` can hand the same change to the history, the cache and
 * the line in memory. A deletion goes to the history first and then to `removeDeletedMessages`.
 */
import { asMessageText } from "../../../core/bounded-text";
import { conversationKey, dmKey, roomKey } from "../../../core/model/chat-target";
import type { ChatMessage } from "../../../core/model/message";
import { asNumber, asPositiveInteger, asText, isRecord, type UnknownRecord } from "../../../core/readers";
import { updateCachedMessage } from "../../../persistence/message-cache/history-cache";
import { isEditedLater } from "../../../persistence/messages/merge-messages";
import { findMessageIndexById } from "../../../persistence/messages/message-ids";
import type { FrameContext, FrameHandlers } from "../frame-handlers";
import { describeReason } from "../results";
import { removeDeletedMessages } from "./deleted-messages";
import { chatKeyOfEvent, normalizeReactions } from "./wire-message";

export const messageChangeHandlers = {
  message_edited(frame, context) {
    const { state, patch } = context;
    if (frame.ok === false) return patch({ status: `Не удалось изменить сообщение: ${describeReason(frame)}` });
    const id = asPositiveInteger(frame.id);
    if (!id) return;

    const editedTs = asNumber(frame.edited_ts);
    // A missing or zero stamp leaves the key out, so that spreading the edit over the line keeps
    // an earlier `edited_ts`.
    const edit = { text: asMessageText(frame.text), edited: true, ...(editedTs && { edited_ts: editedTs }) } as const;
    const found = changeMessage(context, id, [chatKeyOfEvent(frame, state.selfId)], (line) =>
      isEditedLater(line, edit) ? line : { ...line, ...edit },
    );
    patch({ status: found ? "Сообщение изменено" : "Сообщение изменено (обновится после синхронизации)" });
  },

  message_deleted(frame, context) {
    const { state, patch } = context;
    if (frame.ok === false) return patch({ status: `Не удалось удалить сообщение: ${describeReason(frame)}` });
    const id = asPositiveInteger(frame.id);
    if (!id) return;

    const key = chatKeyOfEvent(frame, state.selfId);
    // Noted whether or not a loaded chat holds the message: a live message with this id may still
    // arrive, and `withLiveChanges` then drops it.
    context.history.noteDeletions([id]);
    context.history.refreshAfterDeletion(key, id);
    removeDeletedMessages(context, key, [id]);
    patch({ status: "Сообщение удалено" });
  },

  reaction_update: applyReactionUpdate,
} satisfies FrameHandlers;

function applyReactionUpdate(frame: UnknownRecord, context: FrameContext): void {
  const id = asPositiveInteger(frame.id);
  if (!id || !isRecord(frame.counts)) return;

  const isOwn = asText(frame.user) === context.state.selfId;
  changeMessage(context, id, [roomKey(asText(frame.room)), dmKey(asText(frame.peer))], (message) => {
    const { reactions: former, ...line } = message;
    // The counts replace the old ones whole, but `mine` comes from the frame only when this user
    // reacted. If the own mark is 👍 and somebody else adds 🔥, 👍 stays. An own frame without an
    // emoji clears it.
    const reactions = normalizeReactions({ counts: frame.counts, mine: isOwn ? frame.emoji : former?.mine });
    return reactions ? { ...line, reactions } : line;
  });
}

/**
 * Changes the message in memory, looking in the likely chats first, and answers whether it was there.
 * The cached copy changes in any case: older pages are read from the cache and never asked for again.
 */
function changeMessage(
  { state, patch, history }: FrameContext,
  id: number,
  likelyKeys: string[],
  change: (line: ChatMessage) => ChatMessage,
): boolean {
  const { selfId, selected, conversations } = state;
  history.noteChange(id, change);
  if (selfId) void updateCachedMessage(selfId, id, change);

  // A key may occur twice here, which only costs a repeated lookup, since the first chat that
  // holds the id ends the search.
  for (const key of [...likelyKeys, ...(selected ? [conversationKey(selected)] : []), ...Object.keys(conversations)]) {
    const lines = conversations[key] ?? [];
    const index = findMessageIndexById(lines, id);
    const line = lines[index];
    // An index outside the list, -1 included, reads as undefined and sends the search on to the
    // next chat.
    if (!line) continue;
    patch({ conversations: { ...conversations, [key]: lines.with(index, change(line)) } });
    return true;
  }
  return false;
}
