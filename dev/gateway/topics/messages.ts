/*
 * Sends, edits and deletes messages, sets reactions and passes on receipts. Sending and reading
 * start from the chat that a frame addresses, while the other handlers start from a message id,
 * which findMessage resolves only for members of that message's chat. Where a handler changes
 * stored state, it does so before it builds the frames, so that views and counts show the result.
 * Refusals go to the requester alone, and changes go out through the hub.
 */
import { asLongText, asName } from "../../../src/core/bounded-text";
import { asFlag, asPositiveInteger, asRawText, asText, isRecord, type UnknownRecord } from "../../../src/core/readers";
import { addMessage, markRead, peerOf, quotedFile, removeMessages } from "../data/chats";
import { mayDownload } from "../data/file-shelf";
import type { Chat, Message } from "../data/records";
import { deliver, readableChat, tellUnread, writableChat } from "../socket/delivery";
import { tell } from "../socket/hub";
import type { Handlers, Request } from "../socket/request";
import { addressView, reactionCounts, roomReadsFrame } from "../socket/views";

const TEXT_MAX_LENGTH = 4000;
const EMOJI_MAX_LENGTH = 32;
const BLOCKING_REASONS = new Set(["not_authorized", "blocked_by_recipient", "blocked_by_sender"]);

/**
 * Text of nothing but whitespace counts as empty, yet the length is measured untrimmed: 4000
 * characters pass and 4001 do not. Null means that the text is acceptable.
 */
function textRefusal(text: string): string | null {
  if (!text.trim()) return "bad_text";
  return text.length > TEXT_MAX_LENGTH ? "message_too_long" : null;
}

/** What a reference quotes, with texts no longer than in an honest one. */
function boundTexts(reference: UnknownRecord): UnknownRecord {
  // Nested records are bounded in the same way at every depth. A string under the name text gets
  // the bound for long texts, any other string the one for names, and other values stay as they
  // are.
  const entries = Object.entries(reference).map(([name, value]) => {
    if (isRecord(value)) return [name, boundTexts(value)];
    return [name, typeof value === "string" ? (name === "text" ? asLongText(value) : asName(value)) : value];
  });
  return Object.fromEntries(entries);
}

/** Reads a reply or forward reference. A file that it quotes becomes available in the new chat. */
function adoptReference(value: unknown, chat: Chat, { db, user }: Request): object | undefined {
  if (!isRecord(value)) return undefined;
  const file = quotedFile(db, value);
  // The sender must be allowed to download the file, or else quoting it would open it to a chat
  // without any right to it. The reference itself is kept either way.
  if (file && mayDownload(file, user.id)) file.chats.add(chat);
  return boundTexts(value);
}

function findMessage(id: unknown, { db, user }: Request): Message | undefined {
  const message = db.messages.get(asPositiveInteger(id) ?? 0);
  // A message in a chat of others looks the same as one that does not exist, so callers cannot
  // give away which it was.
  return message?.chat.members.has(user.id) ? message : undefined;
}

export const messageHandlers = {
  send(frame, request) {
    const { hub, db, user, client, reply } = request;
    const text = asRawText(frame.text);
    // Holds either a refusal as a string or the chat itself. The text is judged first, so a bad
    // text is refused whatever the chat.
    const chat = textRefusal(text) ?? writableChat(db, user, frame);
    if (typeof chat === "string") {
      const blocked = { type: "message_blocked", to: frame.to, reason: chat };
      // Reasons from the set go out as message_blocked with the recipient; others, such as
      // bad_text, become a plain error.
      return reply(BLOCKING_REASONS.has(chat) ? blocked : { type: "error", message: chat });
    }
    // The references are adopted while the arguments are evaluated, so a quoted file already
    // belongs to the chat when the message is added.
    const message = addMessage(db, chat, {
      from: user.id,
      text,
      silent: asFlag(frame.silent),
      reply: adoptReference(frame.reply, chat, request),
      forward: adoptReference(frame.forward, chat, request),
    });
    deliver(hub, message, client);
    reply({ type: message.queued ? "message_queued" : "message_delivered", ...addressView(message) });
  },

  message_edit(frame, request) {
    const { hub, user, reply } = request;
    const fail = (reason: string) => reply({ type: "message_edited", ok: false, reason });
    const message = findMessage(frame.id, request);
    // Only the author may edit, not even the room's owner. A message that was not found fails here
    // too, since undefined equals no user id.
    if (message?.from !== user.id) return fail("forbidden_or_not_found");
    const text = asRawText(frame.text);
    const reason = textRefusal(text);
    if (reason) return fail(reason);
    message.text = text;
    // Seconds with a fraction, not milliseconds.
    message.editedTs = Date.now() / 1000;
    const edit = { ...addressView(message), text, edited_ts: message.editedTs };
    tell(hub, message.chat.members, { type: "message_edited", ok: true, ...edit });
  },

  message_delete(frame, request) {
    const { hub, db, user, reply } = request;
    const message = findMessage(frame.id, request);
    // A room's owner may delete the messages of others. In a direct chat the second entry is
    // undefined and matches nobody, which leaves the author.
    if (!message || ![message.from, message.chat.room?.ownerId].includes(user.id)) {
      return reply({ type: "message_deleted", ok: false, reason: "forbidden_or_not_found" });
    }
    const { chat, from } = message;
    removeMessages(db, chat, [message]);
    tell(hub, chat.members, { type: "message_deleted", ok: true, ...addressView(message) });
    // The deleted message may have been unread on the other side, so the count there is sent anew.
    tellUnread(hub, chat, peerOf(chat, from));
  },

  reaction_set(frame, request) {
    const { hub, user, reply } = request;
    const message = findMessage(frame.id, request);
    // An empty emoji becomes null, and null takes the user's reaction back.
    const emoji = asText(frame.emoji) || null;
    if (!message) return reply({ type: "error", message: "forbidden_or_not_found" });
    if (emoji && emoji.length > EMOJI_MAX_LENGTH) return reply({ type: "error", message: "bad_args" });
    // There is one entry per user, so another emoji replaces the earlier one.
    if (emoji) message.reactions.set(user.id, emoji);
    else message.reactions.delete(user.id);
    const { id, chat } = message;
    const update = { type: "reaction_update", id, user: user.id, emoji, counts: reactionCounts(message) };
    for (const memberId of chat.members) {
      // Each side of a direct chat knows it by the other's id, so the frame differs by recipient:
      // between users 1 and 2, user 1 gets peer 2 and user 2 gets peer 1.
      tell(hub, memberId, chat.room ? { ...update, room: chat.room.id } : { ...update, peer: peerOf(chat, memberId) });
    }
  },

  message_delivered_to_device(frame, request) {
    const { hub, user } = request;
    const message = findMessage(frame.id, request);
    // Only direct chats have this receipt, and the author's own devices do not count as delivery.
    if (!message || message.chat.room || message.from === user.id) return;
    tell(hub, message.from, { type: "message_delivered_to_device", to: user.id, id: message.id });
  },

  message_read(frame, { hub, db, user }) {
    const chat = readableChat(db, user, frame);
    if (!chat) return;
    // Without a usable id everything up to now is read. A higher one is cut back, or messages
    // still to come would count as read: with 50 as the last id, 80 becomes 50.
    const upToId = Math.min(asPositiveInteger(frame.up_to_id) ?? db.lastMessageId, db.lastMessageId);
    markRead(chat, user.id, upToId);
    // In a room the new mark goes to the reader alone, and no other member learns of it.
    if (chat.room) return tell(hub, user.id, roomReadsFrame(db, user.id));
    tell(hub, peerOf(chat, user.id), { type: "message_read_ack", peer: user.id, up_to_id: upToId });
    tellUnread(hub, chat, user.id);
  },
} satisfies Partial<Handlers>;
