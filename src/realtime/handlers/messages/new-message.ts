import { createSpacing } from "../../../core/async/spacing";
import type { AppState } from "../../../core/model/app-state";
import type { ChatMessage } from "../../../core/model/message";
import { isSelectedDm, isSelectedRoom } from "../../../core/model/state/selected-chat";
import { isPageHidden } from "../../../core/platform/tab-probes";
import { writeHistoryCachePage } from "../../../persistence/message-cache/history-cache";
import { upsertConversationMessage } from "../../../persistence/messages/merge-messages";
import { raisedMark, saveLastReadForUser } from "../../../persistence/stores/last-read";
import { peerDisplayName, playAlertSound, roomAlertTitle, showSystemNotification } from "../../notifier/alerts";
import type { FrameContext, FrameHandlers } from "../frame-handlers";
import { chatKeyOfEvent, readWireMessage } from "./wire-message";

const READ_MARK_SPACING_MS = 1200;

/** In a burst of messages, a chat's read mark is stored only now and then. */
export const createReadMarkSpacing = () => createSpacing(READ_MARK_SPACING_MS);

export const newMessageHandlers = {
  message(frame, context) {
    const { state, patch } = context;
    const key = chatKeyOfEvent(frame, state.selfId);
    if (!key || !state.selfId) return;
    const message = readWireMessage(frame, state.selfId);

    if (message.kind === "in") alertAbout(message, state);
    patch((current) => upsertConversationMessage(current, key, message));
    void writeHistoryCachePage(state.selfId, key, [message]);
    if (message.kind === "in" && !message.room) sendReceipts(message, key, context);
  },
} satisfies FrameHandlers;

function alertAbout({ from, room, text, attachment, id, ts }: ChatMessage, state: AppState): void {
  if (state.muted.includes(room ?? from)) return;
  const name = peerDisplayName(state, from);
  const content = text.trim() || (attachment?.kind === "file" ? `Файл: ${attachment.name}` : "Новое сообщение");
  const chat = room ? `room:${room}` : `dm:${from}`;
  const key = `message:${chat}:${typeof id === "number" ? Math.trunc(id) : Math.round(ts)}`;
  const title = room ? roomAlertTitle(state, room) : `Сообщение от ${name}`;
  const isOpen = room ? isSelectedRoom(state, room) : isSelectedDm(state, from);

  showSystemNotification(state, key, title, room ? `${name}: ${content}` : content, `tolvira:${chat}`);
  playAlertSound(state, "message", key, isPageHidden() || !isOpen);
}

function sendReceipts(message: ChatMessage, key: string, context: FrameContext): void {
  const { state, send, patch, lastReadRaisedAt } = context;
  const { from: peer, id } = message;
  // Every tab hears the message, but it has reached the device only once.
  if (id && state.netLeader) send({ type: "message_delivered_to_device", peer, id: Math.trunc(id) });
  if (!isSelectedDm(state, peer)) return;

  send({ type: "message_read", peer, ...(id && { up_to_id: id }) });
  if (lastReadRaisedAt.pass(key)) patch((current) => raiseReadMark(current, key, message));
}

function raiseReadMark(state: AppState, key: string, { id, ts }: ChatMessage): AppState {
  const mark = raisedMark(state.lastRead[key], id ?? 0, ts);
  if (!state.selfId || !mark) return state;
  const lastRead = { ...state.lastRead, [key]: mark };
  saveLastReadForUser(state.selfId, lastRead);
  return { ...state, lastRead };
}
