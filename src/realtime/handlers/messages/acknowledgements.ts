/*
 * Turns the server's answers about sent messages into delivery marks, settled outbox entries and
 * system lines. Acceptances and refusals go through `delivery`, which has to find the waiting
 * message, as the frames carry no local id. Reports of device delivery and reading mark lines by
 * server id alone.
 */
import { asName } from "../../../core/bounded-text";
import type { AppState } from "../../../core/model/app-state";
import { chatAddressForKey, dmKey, roomKey } from "../../../core/model/chat-target";
import { OWNER_POSTS_ONLY } from "../../../core/model/state/account/posting-rights";
import { nowSeconds } from "../../../core/platform/clock";
import { asNumber, asPositiveInteger, asText } from "../../../core/readers";
import { markOnServer } from "../../../persistence/messages/delivery-marks";
import { upsertConversationMessage } from "../../../persistence/messages/merge-messages";
import { markLines } from "../../../persistence/outbox/outbox-lines";
import type { FrameHandlers } from "../frame-handlers";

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

export const acknowledgementHandlers = {
  message_queued(frame, { delivery }) {
    const to = asText(frame.to);
    if (to) delivery.onAccepted(dmKey(to), asPositiveInteger(frame.id), "queued");
  },

  message_delivered(frame, { delivery }) {
    const room = asText(frame.room);
    const to = asText(frame.to);
    // A room wins over a recipient. With neither there is no chat to settle, and the frame is
    // dropped.
    const key = room ? roomKey(room) : to && dmKey(to);
    if (key) delivery.onAccepted(key, asPositiveInteger(frame.id), markOnServer(room));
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

  message_blocked(frame, { state, patch, delivery }) {
    const to = asText(frame.to);
    if (!to) return;
    // The refusal is passed on even when no user id is known; only the note and the status need
    // one.
    delivery.onRefused(dmKey(to));
    if (!state.selfId) return;
    const reason = asName(frame.reason) || "blocked";
    // Built on `current`, because `state` dates from before the frame and would miss what
    // `onRefused` has changed.
    patch((current) => ({
      ...withSystemLine(current, dmKey(to), `[blocked] ${reason}`),
      status: `Сообщение не отправлено: ${reason}`,
    }));
  },

  error(frame, { state, patch, delivery }) {
    // Only a missing message becomes `error`; a code that comes out empty shows the general word
    // instead.
    const code = asName(frame.message ?? "error");
    const text = SEND_ERROR_TEXTS.get(code) ?? (code || "ошибка");
    patch({ status: `Ошибка: ${text}` });
    // An error names no chat, so it can only be about the oldest message that still waits for its answer.
    const refused = SEND_ERROR_TEXTS.has(code) ? delivery.onRefused() : undefined;
    // Reached by codes outside the table, and by listed ones when no written message was waiting
    // to be refused.
    if (!refused) delivery.checkAll();
    else if (state.selfId) patch((current) => withSystemLine(current, refused.chatKey, `[ошибка] ${text}`));
  },
} satisfies FrameHandlers;

function withSystemLine(state: AppState, key: string, text: string): AppState {
  const address = chatAddressForKey(key);
  // A room key gives the line a `room`, any other key a `to`.
  const recipient = address?.room ? { room: address.room } : { to: address?.peer };
  // The null id keeps the note out of reach of marks that go by server id.
  return upsertConversationMessage(state, key, {
    kind: "sys",
    from: "",
    ...recipient,
    text,
    ts: nowSeconds(),
    id: null,
  });
}
