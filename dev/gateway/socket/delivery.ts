import type { GatewayMessage } from "../../../src/core/model/frames/gateway-message";
import { asText } from "../../../src/core/readers";
import { directChat, peerOf, postRefusal, roomChat } from "../data/chats";
import type { Chat, Database, Message, User } from "../data/records";
import { reachRefusal } from "../data/users";
import { type Client, clientsOf, type Hub, isOnline, tell } from "./hub";
import { addressView, messageView, unreadFrame } from "./views";

/** The chat that a new message or file goes into, or the reason why it may not. */
export function writableChat(db: Database, user: User, address: { to?: unknown; room?: unknown }): Chat | string {
  if (address.room !== undefined) {
    const room = db.rooms.get(asText(address.room));
    return room ? (postRefusal(room, user.id) ?? roomChat(db, room)) : "not_in_group";
  }
  const peer = db.users.get(asText(address.to));
  return peer ? (reachRefusal(user, peer) ?? directChat(db, user.id, peer.id)) : "bad_recipient";
}

/** The chat with a user, or a room that the user is in. */
export function readableChat(db: Database, user: User, address: { peer?: unknown; room?: unknown }): Chat | null {
  if (address.room !== undefined) {
    const room = db.rooms.get(asText(address.room));
    return room?.members.has(user.id) ? roomChat(db, room) : null;
  }
  const peer = db.users.get(asText(address.peer));
  return peer ? directChat(db, user.id, peer.id) : null;
}

function arrivalFrame(message: Message, readerId: string): GatewayMessage {
  const { file, text, id, silent } = message;
  // The client files every offer as incoming, so the sender's other devices get a plain message.
  if (!file || readerId === message.from) return { type: "message", ...messageView(message), silent };
  const { name, size, mime } = file;
  return { type: "file_offer", ...addressView(message), msg_id: id, file_id: file.id, name, size, mime, text };
}

/** The client never counts a contact's unread messages itself. */
export function tellUnread(hub: Hub, chat: Chat, userId: string): void {
  const user = hub.db.users.get(userId);
  if (user && !chat.room) tell(hub, userId, unreadFrame(hub.db, user));
}

/** Hands a new message to everyone in its chat, except the connection that it came from. */
export function deliver(hub: Hub, message: Message, source?: Client): void {
  const { chat, from } = message;
  message.queued = !chat.room && !isOnline(hub, peerOf(chat, from));
  for (const memberId of chat.members) {
    for (const client of clientsOf(hub, memberId)) {
      if (client !== source) client.write(arrivalFrame(message, memberId));
    }
    if (memberId !== from) tellUnread(hub, chat, memberId);
  }
}

export function deliverQueued(hub: Hub, client: Client, userId: string): void {
  for (const message of hub.db.messages.values()) {
    if (!message.queued || peerOf(message.chat, message.from) !== userId) continue;
    message.queued = false;
    client.write(arrivalFrame(message, userId));
  }
}
