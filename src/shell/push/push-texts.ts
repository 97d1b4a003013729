/*
 * Turns browser errors, refused permissions and worker states into the Russian texts shown as push
 * status. The advice on a denied permission depends on the device, since the switch sits in
 * different settings on each.
 */
import { getUserAgent, isIosDevice } from "../../core/platform/device/device-traits";
import { getPublicBaseUrl, PRODUCT_DOMAIN } from "../../core/platform/network/endpoints";
import { asRecord, asText } from "../../core/readers";

const ERROR_MESSAGE_LIMIT = 120;

const ERROR_TEXTS = new Map([
  ["NotAllowedError", "доступ запрещен в браузере"],
  ["NotSupportedError", "Push не поддерживается"],
  ["AbortError", "операция отменена"],
  ["InvalidStateError", "Service Worker не готов"],
  ["InvalidAccessError", "некорректный ключ приложения"],
  ["QuotaExceededError", "превышен лимит подписок"],
  ["NetworkError", "ошибка сети"],
]);

export function pushErrorText(error: unknown): string {
  const { name, message } = asRecord(error);
  // A known name wins over the message, so a `NetworkError` with an empty message still gives
  // "ошибка сети". The `||` catches an empty message, which `??` would let through.
  return ERROR_TEXTS.get(asText(name)) ?? (asText(message).slice(0, ERROR_MESSAGE_LIMIT) || "неизвестная ошибка");
}

function pushPermissionDeniedAdvice(): string {
  // This check must precede the one for "mac", because iPhone user agents contain "like Mac OS X".
  if (isIosDevice()) return "Разрешение запрещено. Откройте: Настройки → Уведомления → Tolvira → Разрешить.";
  if (/mac/i.test(getUserAgent())) {
    return `Разрешение запрещено. macOS: Настройки → Уведомления → браузер → Разрешить. В Safari: Настройки → Веб‑сайты → Уведомления → ${publicSiteHost()} (и включите запрос уведомлений).`;
  }
  if (/android/i.test(getUserAgent())) {
    return "Разрешение запрещено. Откройте: Настройки телефона → Приложения → Tolvira → Уведомления.";
  }
  return "Разрешение запрещено в настройках браузера/устройства.";
}

export function permissionRefusal(permission: NotificationPermission): string {
  return permission === "denied" ? pushPermissionDeniedAdvice() : "Разрешение не получено";
}

function publicSiteHost(): string {
  return /^https?:\/\/([^/:]+)/i.exec(getPublicBaseUrl())?.[1] ?? PRODUCT_DOMAIN;
}

export function registrationStateText({ active, waiting, installing }: ServiceWorkerRegistration): string {
  // A registration can have an active and a waiting worker at once, and then the active one
  // decides.
  if (active) return "активен";
  if (waiting) return "ожидает активации";
  return installing ? "устанавливается" : "не активен";
}
