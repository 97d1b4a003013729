/*
 * Serves pages of a chat's messages and clears chats. Requests first resolve the chat through
 * readableChat, so a chat that the user may not read is refused before anything is selected or
 * changed. A page is cut from the messages visible to this user, then turned into rows for the
 * same user. Clearing a direct chat only moves that user's mark, while clearing a room removes the
 * messages themselves.
 */
import { asFlag, asPositiveInteger } from "../../../src/core/readers";
import { readMark, removeMessages, visibleMessages } from "../data/chats";
import type { Message } from "../data/records";
import { readableChat } from "../socket/delivery";
import { tell } from "../socket/hub";
import type { Handlers, Untrusted } from "../socket/request";
import { historyRow } from "../socket/views";

const DEFAULT_PAGE_ROWS = 200;
const MAX_PAGE_ROWS = 2000;

function selectPage(messages: Message[], frame: Untrusted<"history">) {
  // A limit that cannot be read gives 200 rows, and a limit of 5000 gives 2000.
  const limit = Math.min(asPositiveInteger(frame.limit) ?? DEFAULT_PAGE_ROWS, MAX_PAGE_ROWS);
  // This wins when both since_id and before_id are sent. The slice is taken from the start, so the
  // rows follow on from since_id without a gap.
  const sinceId = asPositiveInteger(frame.since_id);
  // A delta says nothing about older rows: `has_more` false would mark the chat as complete.
  if (sinceId) return { since_id: sinceId, rows: messages.filter(({ id }) => id > sinceId).slice(0, limit) };
  const beforeId = asPositiveInteger(frame.before_id) ?? 0;
  const older = beforeId > 0 ? messages.filter(({ id }) => id < beforeId) : messages;
  // Taking the rows from the end gives those nearest to the bound, as long as the messages ascend
  // by id. With 500 older rows and a limit of 200 has_more is true; with exactly 200 it is false.
  return { before_id: beforeId, has_more: older.length > limit, rows: older.slice(-limit) };
}

export const historyHandlers = {
  history(frame, { db, user, reply }) {
    const chat = readableChat(db, user, frame);
    if (!chat) return reply({ type: "error", message: "forbidden_or_not_found" });
    const page = selectPage(visibleMessages(chat, user.id), frame);
    reply({
      type: "history_result",
      ...(chat.room ? { room: chat.room.id, read_up_to_id: readMark(chat, user.id) } : { peer: frame.peer }),
      ...page,
      rows: page.rows.map((message) => historyRow(message, user.id)),
      preview: asFlag(frame.preview) || undefined,
      deleted_ids: chat.deletedIds,
    });
  },

  // A direct chat is cleared for this user alone.
  chat_clear({ peer }, { hub, db, user, reply }) {
    const chat = readableChat(db, user, { peer });
    if (!chat) return reply({ type: "chat_cleared", ok: false, peer });
    chat.clearedUpTo.set(user.id, db.lastMessageId);
    tell(hub, user.id, { type: "chat_cleared", ok: true, peer });
  },

  // A room is cleared for everyone, and only by its owner.
  room_clear({ room }, { hub, db, user, reply }) {
    const chat = readableChat(db, user, { room });
    // A missing chat and a direct chat are refused here too, because their undefined owner equals
    // no user id.
    if (chat?.room?.ownerId !== user.id) return reply({ type: "room_cleared", ok: false, room });
    removeMessages(db, chat, chat.messages);
    tell(hub, chat.members, { type: "room_cleared", ok: true, room });
  },
} satisfies Partial<Handlers>;
