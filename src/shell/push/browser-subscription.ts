/** The browser's side of push: the permission and the subscription itself. Nothing here throws. */
import { getPushPermission } from "../../core/platform/device/push-support";
import {
  findRegistration,
  registerWorkerScript,
  waitServiceWorkerReady,
} from "../../core/platform/service-worker/registration";
import { isServiceWorkerUsable } from "../../core/platform/updates/service-worker-support";
import { pushErrorText, registrationStateText } from "./push-texts";

const WORKER_READY_TIMEOUT_MS = 4000;

const PROGRESS_TEXTS = {
  manual: { prefix: "", checking: "Проверяем Service Worker…", creating: "Создаём подписку…" },
  auto: {
    prefix: "Авто‑подписка: ",
    checking: "Авто‑подписка: проверяем Service Worker…",
    creating: "Авто‑подписка: создаём подписку…",
  },
};

export type AttemptMode = keyof typeof PROGRESS_TEXTS;
type Report = (status: string) => void;

/** Older Safari answers through the callback, everything else through the promise. */
export function requestNotificationPermission(): Promise<NotificationPermission> {
  return new Promise<NotificationPermission>((resolve, reject) => {
    Notification.requestPermission(resolve)?.then(resolve, reject);
  }).catch(getPushPermission);
}

/** `atob` needs no padding. */
function decodeApplicationServerKey(base64Url: string): Uint8Array<ArrayBuffer> {
  const binary = atob(base64Url.trim().replaceAll("-", "+").replaceAll("_", "/"));
  return Uint8Array.from(binary, (char) => char.charCodeAt(0));
}

/** Pushes don't reach a subscription that was made with a former key of the server. */
function hasKey({ options }: PushSubscription, publicKey: string): boolean {
  const key = options.applicationServerKey;
  return !key || String(new Uint8Array(key)) === String(decodeApplicationServerKey(publicKey));
}

async function obtainRegistration(report: Report): Promise<ServiceWorkerRegistration | null> {
  if (!isServiceWorkerUsable()) return null;
  const ready = await waitServiceWorkerReady(WORKER_READY_TIMEOUT_MS);
  if (ready) return ready;
  let registration = await findRegistration();
  if (!registration) {
    report("Service Worker не зарегистрирован, пробуем зарегистрировать…");
    try {
      registration = await registerWorkerScript();
    } catch (error) {
      report(`Service Worker не зарегистрирован: ${pushErrorText(error)}`);
      return null;
    }
  }
  const advice = navigator.serviceWorker.controller ? "" : " (нет controller, перезапустите PWA)";
  report(`Service Worker ${registrationStateText(registration)}${advice}`);
  return registration;
}

/** The existing subscription or a new one. With null, the last report says what went wrong. */
export async function obtainSubscription(
  publicKey: string,
  mode: AttemptMode,
  report: Report,
): Promise<PushSubscription | null> {
  const { prefix, checking, creating } = PROGRESS_TEXTS[mode];
  report(checking);
  const registration = await obtainRegistration((status) => report(prefix + status));
  if (!registration) return null;
  try {
    const existing = await registration.pushManager.getSubscription();
    if (existing && hasKey(existing, publicKey)) return existing;
    await existing?.unsubscribe();
  } catch (error) {
    report(`Не удалось проверить подписку: ${pushErrorText(error)}`);
    return null;
  }
  report(creating);
  try {
    const applicationServerKey = decodeApplicationServerKey(publicKey);
    return await registration.pushManager.subscribe({ userVisibleOnly: true, applicationServerKey });
  } catch (error) {
    report(`Не удалось создать подписку: ${pushErrorText(error)}`);
    return null;
  }
}

/** Answers the endpoint that the subscription had, or the empty text when there was none. */
export async function cancelSubscription(registration: ServiceWorkerRegistration): Promise<string> {
  try {
    const subscription = await registration.pushManager.getSubscription();
    await subscription?.unsubscribe().catch(() => false);
    return subscription?.endpoint.trim() ?? "";
  } catch {
    return "";
  }
}
