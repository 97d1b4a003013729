import type { AppState } from "../../../core/model/app-state";
import { chatAddressForKey, dmKey, roomKey } from "../../../core/model/chat-target";
import type { SendTag } from "../../../core/model/frames/gateway-message";
import type { ChatMessage, MessageStatus } from "../../../core/model/message";
import { OWNER_POSTS_ONLY } from "../../../core/model/state/account/posting-rights";
import { nowSeconds } from "../../../core/platform/clock";
import { asNumber, asText } from "../../../core/readers";
import { withMark } from "../../../persistence/messages/delivery-marks";
import { upsertConversationMessage } from "../../../persistence/messages/merge-messages";
import { findLine, settleAccepted, settleRefused, updateOwnLines } from "../../../persistence/outbox/outbox-lines";
import type { FrameContext, FrameHandlers } from "../frame-handlers";

/** The codes with which the server refuses a message. Any other code most likely answers some other request. */
const SEND_ERROR_TEXTS = new Map([
  ["not_in_group", "Вы не участник этого чата (примите приглашение или попросите добавить вас)"],
  ["group_post_forbidden", "В этом чате вам запрещено писать"],
  ["board_post_forbidden", OWNER_POSTS_ONLY],
  ["board_check_failed", "Не удалось проверить права на доску"],
  ["group_check_failed", "Не удалось проверить доступ к чату"],
  ["broadcast_disabled", "Рассылка всем отключена"],
  ["message_too_long", "Слишком длинное сообщение"],
  ["bad_text", "Некорректный текст сообщения"],
  ["bad_recipient", "Некорректный получатель"],
  ["rate_limited", "Слишком часто. Попробуйте позже"],
]);

function serverErrorText(code: string): string {
  return SEND_ERROR_TEXTS.get(code) ?? (code || "ошибка");
}

export const acknowledgementHandlers = {
  message_queued(frame, context) {
    const to = asText(frame.to);
    if (to) accept(context, dmKey(to), asNumber(frame.id), "queued");
  },

  message_delivered(frame, context) {
    const room = asText(frame.room);
    const to = asText(frame.to);
    if (room) accept(context, roomKey(room), asNumber(frame.id), "delivered");
    else if (to) accept(context, dmKey(to), asNumber(frame.id), "sent");
  },

  message_delivered_to_device(frame, { patch }) {
    const to = asText(frame.to);
    const id = asNumber(frame.id);
    if (asText(frame.room) || !to || id === null) return;
    patch((state) => markLines(state, dmKey(to), (line) => line.id === id, "delivered"));
  },

  message_read_ack(frame, { patch }) {
    const peer = asText(frame.peer);
    const bound = asNumber(frame.up_to_id) ?? Number.POSITIVE_INFINITY;
    if (peer)
      patch((state) => markLines(state, dmKey(peer), ({ id }) => typeof id === "number" && id <= bound, "read"));
  },

  message_blocked(frame, { state, patch, sendLedger }) {
    const to = asText(frame.to);
    if (!to) return;
    const refused = sendLedger.takeRefused(dmKey(to));
    if (!state.selfId) return;
    const reason = asText(frame.reason) || "blocked";
    patch({ status: `Сообщение не отправлено: ${reason}` });
    patch((current) => withSystemLine(refuse(current, refused), dmKey(to), `[blocked] ${reason}`));
  },

  error(frame, { state, patch, sendLedger, checkAnswers }) {
    const code = asText(frame.message ?? "error");
    const text = serverErrorText(code);
    // An error names no chat, so it can only be about the oldest message that still waits for its answer.
    const refused = SEND_ERROR_TEXTS.has(code) ? sendLedger.takeRefused() : undefined;
    patch({ status: `Ошибка: ${text}` });
    if (!refused) for (const { chatKey } of sendLedger.list()) checkAnswers(chatKey);
    if (!refused || !state.selfId) return;
    patch((current) => withSystemLine(refuse(current, refused), refused.chatKey, `[ошибка] ${text}`));
  },
} satisfies FrameHandlers;

function markLines(state: AppState, key: string, matches: (line: ChatMessage) => boolean, mark: MessageStatus) {
  return updateOwnLines(state, key, matches, (line) => withMark(line, mark));
}

/** The server has stored a message, or says once more how far an earlier one has got. */
function accept(context: FrameContext, key: string, id: number | null, status: MessageStatus) {
  const { state, patch, sendLedger, checkAnswers } = context;
  const holder = id === null ? undefined : state.conversations[key]?.findLast((line) => line.id === id);
  const answered = isAnotherMessage(state, holder, sendLedger.oldest(key))
    ? undefined
    : sendLedger.takeAccepted(key, id, status);
  const localId = answered?.localId ?? holder?.localId;
  if (!state.selfId) return;
  // An answer is left over when its message has been given another frame for one.
  if (!answered && !holder) checkAnswers(key);
  patch((current) => {
    const settled = localId ? settleAccepted(current, { chatKey: key, localId }, { id, status }) : current;
    return holder ? markLines(settled, key, (line) => line.id === id, status) : settled;
  });
}

/** Whether the line that holds the reported id is plainly not the message that is next to be answered. */
function isAnotherMessage(state: AppState, holder: ChatMessage | undefined, next: SendTag | undefined): boolean {
  if (!holder || !next) return false;
  if (holder.localId) return holder.localId !== next.localId;
  return holder.text !== (findLine(state, next) ?? holder).text;
}

function refuse(state: AppState, refused: SendTag | undefined): AppState {
  return refused ? settleRefused(state, refused) : state;
}

function withSystemLine(state: AppState, key: string, text: string): AppState {
  const address = chatAddressForKey(key);
  const recipient = address?.room ? { room: address.room } : { to: address?.peer };
  return upsertConversationMessage(state, key, {
    kind: "sys",
    from: "",
    ...recipient,
    text,
    ts: nowSeconds(),
    id: null,
  });
}
