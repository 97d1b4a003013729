/*
 * Decides whether a file may be offered to a chat, and puts refusals into words for the user. One
 * check needs only the local state and runs without asking the server. The other functions take
 * the reason code of a server's refusal and tell whether a later try may succeed and what text to
 * show.
 */
import type { AppState } from "../../../core/model/app-state";
import type { ChatTarget } from "../../../core/model/chat-target";
import { getPostingRefusal } from "../../../core/model/state/account/posting-rights";

const MEMBERSHIP = {
  dm: { list: "friends", refusal: "Нет доступа к контакту" },
  group: { list: "groups", refusal: "Вы не участник чата" },
  board: { list: "boards", refusal: "Вы не участник доски" },
} as const;

/**
 * A map finds only its own entries, whereas a plain object would also answer to inherited names
 * such as "constructor".
 */
const OFFER_REASONS = new Map(
  Object.entries({
    file_too_large: "слишком большой файл",
    file_quota_exceeded: "превышен лимит хранилища",
    too_many_offers: "слишком много активных отправок",
    not_authorized: "нет доступа к контакту",
    blocked_by_recipient: "получатель заблокировал вас",
    blocked_by_sender: "вы заблокировали получателя",
    not_in_group: "вы не участник чата",
    group_post_forbidden: "вам запрещено писать в чате",
    board_post_forbidden: "на доске писать может только владелец",
    invalid_room_id: "неверный адресат",
    server_storage_error: "ошибка хранения на сервере",
  }),
);

/** Refusals that a later try may get past. */
const PASSING_REASONS = ["too_many_offers", "server_storage_error", "rate_limited"];

/** Why this client will not offer the file, or null. */
export function getUploadRefusal(state: AppState, file: File, target: ChatTarget): string | null {
  // The first obstacle found is the one reported: an empty file, then missing membership, then
  // posting rights.
  if (file.size === 0) return "Нельзя отправить пустой файл";
  const { list, refusal } = MEMBERSHIP[target.kind];
  if (!state[list].some(({ id }) => id === target.id)) return `${refusal}: ${target.id}`;
  return getPostingRefusal(state, target);
}

export function isPassingRefusal(reason: string): boolean {
  return PASSING_REASONS.includes(reason);
}

/** Why the server refused an offer. */
export function describeFileOfferReason(reason: string): string {
  // An unlisted code is shown as it came, and an empty one becomes a general word for an error.
  return OFFER_REASONS.get(reason) ?? (reason || "ошибка");
}
