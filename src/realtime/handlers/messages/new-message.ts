/*
 * Takes a live message into the client: alert, chat state, history cache and delivery receipt, in
 * that order. The row read from the frame first passes through the history, which applies edits
 * and deletions that were told before the message itself. What comes back is the version that all
 * later steps use. A frame that names no chat, or that arrives while nobody is signed in, changes
 * nothing.
 */
import type { AppState } from "../../../core/model/app-state";
import type { Send } from "../../../core/model/frames/gateway-message";
import type { ChatMessage } from "../../../core/model/message";
import { isSelectedDm, isSelectedRoom } from "../../../core/model/state/selected-chat";
import { nowSeconds } from "../../../core/platform/clock";
import { isPageHidden } from "../../../core/platform/tab-probes";
import { asFlag, asNumber } from "../../../core/readers";
import { writeHistoryCachePage } from "../../../persistence/message-cache/history-cache";
import { upsertConversationMessage } from "../../../persistence/messages/merge-messages";
import { settleLiveRow } from "../../../persistence/outbox/match-rows";
import { peerDisplayName, playAlertSound, roomAlertTitle, showSystemNotification } from "../../notifier/alerts";
import type { FrameHandlers } from "../frame-handlers";
import { chatKeyOfEvent, readWireMessage } from "./wire-message";

export const newMessageHandlers = {
  message(frame, { state, patch, send, history }) {
    const key = chatKeyOfEvent(frame, state.selfId);
    if (!key || !state.selfId) return;
    const told = readWireMessage(frame, state.selfId);
    // The list comes back empty when the message was deleted before it arrived; then there is no
    // alert and no receipt either.
    const [message] = history.withLiveChanges({ key, beforeId: null, preview: false }, [told]);
    if (!message) return;

    if (message.kind === "in") alertAbout(message, state, asFlag(frame.silent));
    // A frame without a usable time keeps the previous estimate.
    const serverAheadSeconds = aheadSeconds(frame.ts) ?? state.serverAheadSeconds;
    patch((current) =>
      upsertConversationMessage(settleLiveRow({ ...current, serverAheadSeconds }, key, message), key, message),
    );
    void writeHistoryCachePage(state.selfId, key, [message]);
    confirmArrival(message, state, send);
  },
} satisfies FrameHandlers;

/** Rounded down, so that the time on the way never makes the server's clock seem ahead. */
function aheadSeconds(stamp: unknown): number | null {
  const ts = asNumber(stamp);
  // A difference of 2.7 seconds becomes 2, and one of -0.3 becomes -1.
  return ts ? Math.floor(ts - nowSeconds()) : null;
}

/** Every tab hears the message, but it has reached the device only once. */
function confirmArrival({ kind, room, from, id }: ChatMessage, { netLeader }: AppState, send: Send): void {
  if (kind !== "in" || room || !id || !netLeader) return;
  send({ type: "message_delivered_to_device", peer: from, id: Math.trunc(id) });
}

/** A message sent without sound still shows its notification. */
function alertAbout({ from, room, text, attachment, id, ts }: ChatMessage, state: AppState, silent: boolean): void {
  // In a room only the room's own mute counts: a muted contact who writes in an unmuted room still
  // causes an alert.
  if (state.muted.includes(room ?? from)) return;
  const name = peerDisplayName(state, from);
  const content = text.trim() || (attachment?.kind === "file" ? `Файл: ${attachment.name}` : "Новое сообщение");
  const chat = room ? `room:${room}` : `dm:${from}`;
  // Message 1 in room `g` gives `message:room:g:1`. Without a numeric id the rounded time takes
  // its place. The notification and the sound share this key.
  const key = `message:${chat}:${typeof id === "number" ? Math.trunc(id) : Math.round(ts)}`;
  const title = room ? roomAlertTitle(state, room) : `Сообщение от ${name}`;
  const isOpen = room ? isSelectedRoom(state, room) : isSelectedDm(state, from);

  showSystemNotification(state, key, title, room ? `${name}: ${content}` : content, `tolvira:${chat}`);
  // The sound is wanted when the message is not silent and either the page is hidden or another
  // chat is open.
  playAlertSound(state, "message", key, !silent && (isPageHidden() || !isOpen));
}
