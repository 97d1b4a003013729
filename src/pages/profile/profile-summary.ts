/*
 * Turns the app state into the short texts that the profile page shows about completeness, the
 * notification channel, sessions and push. The functions only read the state and keep nothing
 * between calls, so the same state gives the same texts. Saved profile values come before typed
 * drafts, which fill in where the saved value is missing or empty.
 */
import { joinDetails } from "../../core/format/details";
import { NO_LABEL } from "../../core/format/labels";
import type { AppState } from "../../core/model/app-state";
import { getOwnProfile } from "../../core/model/state/account/own-profile";

export interface Insight {
  value: string;
  detail: string;
}

/**
 * Four values are counted, so the percentage can be 0, 25, 50, 75 or 100. The two lowest have no
 * entry and get the fallback text; counting a fifth value would give percentages that these keys
 * miss.
 */
const COMPLETENESS_DETAILS: Partial<Record<number, string>> = {
  100: "Заполнено всё",
  75: "Почти готово",
  50: "Нужно чуть больше",
};

const SEE_SESSIONS_PAGE = "Подробности и управление доступны на отдельной странице.";

/**
 * A draft shows only while no status is saved, so editing a saved status does not change this text
 * before the save. The result is an empty string when there is neither.
 */
export function getOwnStatus(state: AppState): string {
  return (getOwnProfile(state)?.status || state.profileDraftStatus).trim();
}

export function describeCompleteness(state: AppState): Insight {
  const profile = getOwnProfile(state);
  // A typed handle does not count: the server may yet refuse it.
  const values = [
    profile?.display_name || state.profileDraftDisplayName,
    profile?.handle,
    getOwnStatus(state),
    profile?.bio || state.profileDraftBio,
  ];
  // A text of spaces alone counts as empty. With a name, a handle and a bio but no status, 3 / 4 *
  // 100 gives 75.
  const percent = (values.filter((value) => value?.trim()).length / values.length) * 100;
  return { value: `${percent}%`, detail: COMPLETENESS_DETAILS[percent] ?? "Добавьте имя, логин и статус" };
}

/**
 * Push outranks the in-app channel when both are on.
 */
export function describeChannel({ pwaPushSubscribed, notifyInAppEnabled }: AppState): Insight {
  if (pwaPushSubscribed) return { value: "Push", detail: "Push включен" };
  if (notifyInAppEnabled) return { value: "In-app", detail: "Уведомления в приложении" };
  return { value: "Тихо", detail: "Уведомления выключены" };
}

/**
 * For three devices of which one is current, the value is "3", the pill "Сессий: 3" and the detail
 * "Других устройств: 2". An empty list means that nothing is known yet, not that there are no
 * sessions, hence the texts about missing data.
 */
export function describeSessions({ sessionDevices }: AppState): Insight & { pill: string; summary: string } {
  const total = sessionDevices.length;
  if (!total) {
    const summary =
      "Откройте отдельную страницу, чтобы посмотреть устройства и при необходимости завершить другие сессии.";
    return { value: NO_LABEL, detail: "Нет данных", pill: "Сессии: нет данных", summary };
  }
  const others = sessionDevices.filter(({ current }) => !current).length;
  const detail = others ? `Других устройств: ${others}` : "Только текущее";
  const known = others ? `Сейчас известно сессий: ${total}. ${detail}.` : "Сейчас известна только текущая сессия.";
  return { value: String(total), detail, pill: `Сессий: ${total}`, summary: `${known} ${SEE_SESSIONS_PAGE}` };
}

/**
 * The first obstacle found decides the text, so the order matters: a missing server key is named
 * before any permission problem, and a denied permission is reported even if the state still says
 * subscribed. The opt-out is looked at only when nothing else stands in the way.
 */
function describePushStage(state: AppState): string {
  if (!state.pwaPushSupported) return "Push не поддерживается в этом браузере";
  if (!state.pwaPushPublicKey) return "Push отключен на сервере";
  if (state.pwaPushPermission === "denied") return "Разрешение на уведомления запрещено";
  if (state.pwaPushPermission === "default") return "Нужно разрешение на уведомления";
  if (state.pwaPushSubscribed) return "Push включен";
  return state.pwaPushOptOut ? "Push отключен пользователем" : "Разрешение есть, Push еще не включен";
}

export function describePush(state: AppState): string {
  const stage = describePushStage(state);
  // The status often says the same as the stage, as "Push включен" does after subscribing; it is
  // then left out rather than shown twice.
  return joinDetails(stage, state.pwaPushStatus !== stage && state.pwaPushStatus);
}
