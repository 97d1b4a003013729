/*
 * Brings whatever the desktop shell answers into one status shape and words that status for the
 * user. `normalizeDesktopUpdateStatus` gives each field a value or null, and the text is then
 * picked by the state alone. The types of the status and its state are derived from what that
 * function returns, so a state added to `STATES` will not compile until it has a text. Nothing is
 * remembered between calls.
 */
import type { ToastKind } from "../../core/model/dialogs/toast";
import { clamp } from "../../core/numbers";
import { asFlag, asNumber, asOneOf, asRecord, asText, isRecord, type UnknownRecord } from "../../core/readers";

/** A shell without its update module reports the same code. */
export const UPDATER_MISSING = "updater_missing";

const STATES = [
  "idle",
  "disabled",
  "checking",
  "available",
  "not_available",
  "downloading",
  "ready",
  "installing",
  "failed",
] as const;

const REASON_TEXTS = new Map([
  ["not_packaged", "доступно только в собранном приложении"],
  ["macos_only", "доступно только на macOS"],
  ["feed_disabled", "release feed выключен"],
  [UPDATER_MISSING, "модуль обновлений не установлен"],
  ["untrusted_sender", "недоверенный источник"],
  ["", "недоступно"],
]);

function readUpdateInfo({ version, releaseDate }: UnknownRecord) {
  return { version: asText(version), releaseDate: asText(releaseDate) };
}

/**
 * A number that cannot be read counts as 0, which the download text takes as "no percentage yet".
 */
function readProgress({ percent, transferred, total }: UnknownRecord) {
  return { percent: asNumber(percent) ?? 0, transferred: asNumber(transferred) ?? 0, total: asNumber(total) ?? 0 };
}

/**
 * A state outside `STATES` ends as `idle`, so a shell with an unfamiliar state name is shown as
 * having nothing to do.
 */
export function normalizeDesktopUpdateStatus(answer: unknown) {
  const fields = asRecord(answer);
  return {
    state: asOneOf(asText(fields.state), STATES) ?? "idle",
    supported: asFlag(fields.supported),
    reason: asText(fields.reason),
    appVersion: asText(fields.appVersion),
    feedUrl: asText(fields.feedUrl),
    autoCheck: asFlag(fields.autoCheck),
    updateInfo: isRecord(fields.updateInfo) ? readUpdateInfo(fields.updateInfo) : null,
    progress: isRecord(fields.progress) ? readProgress(fields.progress) : null,
    error: asText(fields.error),
  };
}

type DesktopUpdateStatus = ReturnType<typeof normalizeDesktopUpdateStatus>;
export type DesktopUpdateState = DesktopUpdateStatus["state"];

/**
 * A code without a text is shown as it came: the reason `x` gives "Desktop обновления: x".
 */
function desktopUpdateReasonText(reason: string): string {
  return REASON_TEXTS.get(reason) ?? reason;
}

export function desktopUpdateStatusText({ state, reason, updateInfo, progress, error }: DesktopUpdateStatus): string {
  const version = updateInfo?.version;
  // Rounded first, then limited: 99.6 becomes 100, 130 becomes 100, and 0.4 becomes 0, which
  // leaves the number out of the text.
  const percent = clamp(Math.round(progress?.percent ?? 0), 0, 100);
  // All the texts are built on each call, whatever the state, so each one must cope with a missing
  // version, progress or error.
  const texts: Record<DesktopUpdateState, string> = {
    idle: "Desktop обновления готовы",
    disabled: `Desktop обновления: ${desktopUpdateReasonText(reason)}`,
    checking: "Проверяем desktop обновления…",
    available: version ? `Доступно desktop обновление v${version}` : "Доступно desktop обновление",
    not_available: "Desktop обновлений нет",
    downloading: percent > 0 ? `Скачиваем desktop обновление ${percent}%` : "Скачиваем desktop обновление…",
    ready: version ? `Desktop обновление v${version} готово` : "Desktop обновление готово",
    installing: "Перезапускаем для desktop обновления…",
    failed: `Desktop обновление не выполнено: ${error || "ошибка"}`,
  };
  return texts[state];
}

/**
 * `not_available` counts as a success because the check itself worked.
 */
export function desktopUpdateToastKind(state: DesktopUpdateState): ToastKind {
  if (state === "failed" || state === "disabled") return "warn";
  return state === "available" || state === "ready" || state === "not_available" ? "success" : "info";
}
