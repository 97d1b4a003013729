/** Keeps this device's push subscription on the server. Every step is reported in `pwaPushStatus`. */
import { createSpacing } from "../../core/async/spacing";
import type { AppState } from "../../core/model/app-state";
import type { Send } from "../../core/model/frames/gateway-message";
import { getUserAgent } from "../../core/platform/device/device-traits";
import { getPushPermission } from "../../core/platform/device/push-support";
import { onSwitchedElsewhere, setPushOptOut } from "../../core/platform/notify-preferences";
import { findRegistration } from "../../core/platform/service-worker/registration";
import { isServiceWorkerUsable } from "../../core/platform/updates/service-worker-support";
import type { Store } from "../../core/store";
import {
  type AttemptMode,
  cancelSubscription,
  obtainSubscription,
  requestNotificationPermission,
} from "./browser-subscription";
import { permissionRefusal } from "./push-texts";

const AUTO_ATTEMPT_GAP_MS = 15_000;
/** Reading the permission blocks on another process, which is too dear for every change of state. */
const PERMISSION_CHECK_GAP_MS = 1000;
const ALREADY_ON = "Push уже включен";
const SWITCHED_OFF = "Push отключен пользователем";

export interface PwaPushOptions {
  store: Store;
  send: Send;
}

function onlineUserId(state: AppState): string | null {
  return state.authed ? state.selfId : null;
}

function wantsSubscription(state: AppState): boolean {
  const possible = state.pwaPushSupported && Boolean(state.pwaPushPublicKey);
  return possible && !state.pwaPushOptOut && !state.pwaPushSubscribed;
}

function signatureOf(userId: string, { endpoint, keys }: PushSubscriptionJSON): string {
  return [userId, endpoint, keys?.p256dh, keys?.auth].join("|");
}

export function createPwaPushFeature({ store, send }: PwaPushOptions) {
  const permissionChecks = createSpacing(PERMISSION_CHECK_GAP_MS);
  let attempting = false;
  /** Counts only while `pwaPushSubscribed` holds: a refusal, a logout or switching off must lead to a new send. */
  let sentSignature = "";
  let lastAutoAttempt: { userId: string; at: number } | null = null;
  /** Until it settles, the browser may still answer with the former user's subscription. */
  let ending: Promise<unknown> = Promise.resolve();

  function report(status: string): void {
    store.set({ pwaPushStatus: status });
  }

  function conclude(subscribed: boolean, status = store.get().pwaPushStatus): boolean {
    store.set({ pwaPushSubscribed: subscribed, pwaPushStatus: status });
    return subscribed;
  }

  async function obtainPermission(mode: AttemptMode): Promise<NotificationPermission> {
    const current = getPushPermission();
    if (mode === "auto" || current === "granted") return current;
    report("Запрашиваем разрешение…");
    return requestNotificationPermission();
  }

  /** The browser took its time, and the user may have signed out or switched push off meanwhile. */
  function sendSubscription(subscription: PushSubscriptionJSON): boolean {
    const state = store.get();
    const userId = onlineUserId(state);
    if (state.pwaPushOptOut) return conclude(false, SWITCHED_OFF);
    if (!userId || !subscription.endpoint?.trim()) return conclude(false, null);
    const signature = signatureOf(userId, subscription);
    if (state.pwaPushSubscribed && signature === sentSignature) return conclude(true, ALREADY_ON);
    if (!send({ type: "pwa_push_subscribe", subscription, ua: getUserAgent(), client: "web" })) {
      return conclude(false, "Не удалось включить Push");
    }
    sentSignature = signature;
    return conclude(true, "Подписка отправлена");
  }

  async function subscribe(mode: AttemptMode): Promise<boolean> {
    const { pwaPushSupported, pwaPushPublicKey, pwaPushOptOut, pwaPushSubscribed } = store.get();
    if (!pwaPushSupported || !pwaPushPublicKey) {
      report(pwaPushSupported ? "Push отключен на сервере" : "Push не поддерживается");
      return false;
    }
    if (mode === "auto" && pwaPushOptOut) return conclude(false, SWITCHED_OFF);
    if (mode === "auto" && pwaPushSubscribed) return conclude(true, ALREADY_ON);

    const permission = await obtainPermission(mode);
    store.set({ pwaPushPermission: permission });
    if (permission !== "granted") {
      return conclude(false, permissionRefusal(permission));
    }
    await ending;
    const subscription = await obtainSubscription(pwaPushPublicKey, mode, report);
    return subscription ? sendSubscription(subscription.toJSON()) : conclude(false);
  }

  async function attempt(mode: AttemptMode): Promise<boolean> {
    if (attempting || !onlineUserId(store.get())) return false;
    attempting = true;
    try {
      return await subscribe(mode);
    } finally {
      attempting = false;
    }
  }

  function maybeSubscribeAutomatically(): void {
    const userId = onlineUserId(store.get());
    if (!userId) {
      lastAutoAttempt = null;
      permissionChecks.clear();
    }
    if (!userId || !wantsSubscription(store.get())) return;
    if (!permissionChecks.pass(store.get().pwaPushPermission) || getPushPermission() !== "granted") return;
    if (lastAutoAttempt?.userId === userId && Date.now() - lastAutoAttempt.at < AUTO_ATTEMPT_GAP_MS) return;
    lastAutoAttempt = { userId, at: Date.now() };
    void attempt("auto");
  }

  function installAutoSync(): void {
    // Otherwise this tab would go on beeping, and subscribe again at once, when the user has switched that off in another.
    onSwitchedElsewhere((switches) => store.set(switches));
    store.subscribe(maybeSubscribeAutomatically);
  }

  function enablePush(): Promise<boolean> {
    setPushOptOut(false);
    // The attempt starts first, or the change of state would start an automatic one in its place.
    const outcome = attempt("manual");
    store.set({ pwaPushOptOut: false });
    return outcome;
  }

  async function disablePush(): Promise<void> {
    setPushOptOut(true);
    store.set({ pwaPushOptOut: true });
    if (!isServiceWorkerUsable()) return report("Service Worker не готов");
    const endpoint = await cancelSubscription(await navigator.serviceWorker.ready);
    if (endpoint && onlineUserId(store.get())) send({ type: "pwa_push_unsubscribe", endpoint });
    conclude(false, SWITCHED_OFF);
  }

  /** The next user may well want push, so this is no opt-out. */
  function endSubscription(): void {
    if (isServiceWorkerUsable()) ending = findRegistration().then((found) => found && cancelSubscription(found));
  }

  function onLogout(): void {
    conclude(false, null);
    lastAutoAttempt = null;
  }

  return {
    installAutoSync,
    syncExistingPushSubscription: () => attempt("auto"),
    enablePush,
    disablePush,
    endSubscription,
    onLogout,
  };
}
