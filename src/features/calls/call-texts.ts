/*
 * Holds the wording of calls: titles for placed and incoming ones, and what the user reads when a
 * call is refused or ends. The server's reason codes are looked up in two tables, and each lookup
 * has a fallback, so a code that is not listed still gives a text.
 */
import { formatSenderLabel, formatTargetLabel } from "../../core/format/labels";
import type { AppState } from "../../core/model/app-state";
import type { ChatTarget } from "../../core/model/chat-target";
import type { CallMode } from "../../core/model/dialogs/modal-state";
import type { ToastKind } from "../../core/model/dialogs/toast";

/**
 * Closing a call clears the status line only if it equals the call's title, this text or the next
 * one. A status worded differently would stay after the call.
 */
export const CALL_WAITS = "Звонок…";
export const IN_CALL = "В звонке";
export const CALL_DECLINED = "Звонок отклонен";
export const CALL_ENDED = "Звонок завершен";

export const CALL_MODE_LABELS = { audio: "аудио", video: "видео" };

/**
 * A Map finds nothing inherited, so a reason such as "constructor" is treated as unknown instead
 * of yielding a function.
 */
const CREATE_REFUSALS = new Map([
  ["rate_limited", "Слишком часто. Попробуйте позже"],
  ["bad_mode", "Некорректный режим звонка"],
  ["bad_target", "Некорректный получатель"],
  ["caller_busy", "Вы уже звоните"],
  ["bad_peer", "Некорректный ID получателя"],
  ["not_authorized", "Можно звонить только друзьям"],
  ["blocked_by_recipient", "Пользователь вас заблокировал"],
  ["blocked_by_sender", "Вы заблокировали пользователя"],
  ["server_error", "Ошибка сервера"],
  ["peer_offline", "Пользователь оффлайн"],
  ["peer_busy", "Пользователь занят"],
  ["not_supported", "Звонки тут не поддерживаются"],
  ["not_in_group", "Вы не участник этого чата"],
  ["group_check_failed", "Не удалось проверить доступ к чату"],
  ["no_online_peers", "Никого нет онлайн"],
  ["too_many_participants", "Слишком много участников"],
]);

const END_WARNINGS = new Map([
  ["timeout", "Нет ответа"],
  ["not_found", "Звонок уже недоступен"],
  ["not_allowed", "Нет доступа к звонку"],
  ["gc", "Звонок завершен по таймауту активности"],
]);

export function formatCallTitle(state: AppState, target: ChatTarget | null, mode: CallMode): string {
  const label = target ? `: ${formatTargetLabel(state, target)}` : "";
  return `Звонок${label} (${CALL_MODE_LABELS[mode]})`;
}

export function formatIncomingCallTitle(state: AppState, callerId: string, mode: CallMode, groupId?: string): string {
  const source = groupId
    ? `Вызов в чате: ${formatTargetLabel(state, { kind: "group", id: groupId })}`
    : `Входящий: ${formatSenderLabel(state, callerId)}`;
  return `${source} (${CALL_MODE_LABELS[mode]})`;
}

export function callErrorText(reason: string, limit: number | null): string {
  // A limit of null or 0 is not worth showing, so the sentence without a number is taken from the
  // table.
  if (reason === "too_many_participants" && limit) return `Слишком много участников (лимит ${limit})`;
  return CREATE_REFUSALS.get(reason) ?? (reason || "ошибка");
}

export function callEndLabel(
  reason: string,
  { isCaller, bySelf }: { isCaller: boolean; bySelf: boolean },
): { label: string; kind: ToastKind } {
  const warning = END_WARNINGS.get(reason);
  if (warning) return { label: warning, kind: "warn" };
  if (reason === "rejected") return { label: isCaller ? "Собеседник отклонил звонок" : CALL_DECLINED, kind: "info" };
  // Only the reason "ended" blames the other side, and only if this user did not end the call. An
  // unlisted reason gives the neutral text.
  return { label: reason === "ended" && !bySelf ? "Собеседник завершил звонок" : CALL_ENDED, kind: "info" };
}
