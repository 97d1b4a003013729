import { asFlag, asPositiveInteger } from "../../../src/core/readers";
import { readMark, visibleMessages } from "../data/chats";
import type { Message } from "../data/records";
import { readableChat } from "../socket/delivery";
import { tell } from "../socket/hub";
import type { Handlers, Request, Untrusted } from "../socket/request";
import { historyRow } from "../socket/views";

const DEFAULT_PAGE_ROWS = 200;
const MAX_PAGE_ROWS = 2000;

function selectPage(messages: Message[], frame: Untrusted<"history">) {
  const limit = Math.min(asPositiveInteger(frame.limit) ?? DEFAULT_PAGE_ROWS, MAX_PAGE_ROWS);
  const sinceId = asPositiveInteger(frame.since_id);
  // A delta says nothing about older rows: `has_more` false would mark the client's cache as complete.
  if (sinceId) return { since_id: sinceId, rows: messages.filter(({ id }) => id > sinceId).slice(0, limit) };
  const beforeId = asPositiveInteger(frame.before_id) ?? 0;
  const older = beforeId > 0 ? messages.filter(({ id }) => id < beforeId) : messages;
  return { before_id: beforeId, has_more: older.length > limit, rows: older.slice(-limit) };
}

/** Clearing hides the messages from this user alone. */
function clear(type: string, address: { peer: unknown } | { room: unknown }, { hub, db, user, reply }: Request) {
  const chat = readableChat(db, user, address);
  if (!chat) return reply({ type, ok: false, ...address });
  chat.clearedUpTo.set(user.id, db.lastMessageId);
  tell(hub, user.id, { type, ok: true, ...address });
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

  chat_clear: ({ peer }, request) => clear("chat_cleared", { peer }, request),
  room_clear: ({ room }, request) => clear("room_cleared", { room }, request),
} satisfies Partial<Handlers>;
