/*
 * Runs the push feature against a fake push manager, a stubbed `Notification` and a real store,
 * and checks what reaches the server, the browser and the status line. `setUp` installs the
 * automatic sync, which acts only when the store changes. So a test either calls the feature
 * directly or uses `change` to move the clock, patch the state and let the attempt finish. The
 * clock is fake throughout, because automatic attempts are spaced in time.
 */
import { expect, test, vi } from "vitest";
import type { AppState } from "../../core/model/app-state";
import type { Send } from "../../core/model/frames/gateway-message";
import { isPushOptedOut } from "../../core/platform/notify-preferences";
import { ONLINE, OUTAGE, signedInStore } from "../../testing/app-store";
import { USER_AGENTS } from "../../testing/fakes/fake-device";
import { fakeServiceWorker } from "../../testing/fakes/fake-service-worker";
import { createPwaPushFeature } from "./push-feature";

const SUBSCRIPTION = { endpoint: "https://push.test/1", keys: { p256dh: "p", auth: "a" } };

function setUp({ permission = "granted", answer = "granted", userAgent = "" } = {}, state: Partial<AppState> = {}) {
  vi.useFakeTimers();
  // These bytes are what the default public key "-_8BAg" decodes to, so the fake subscription
  // counts as made with the current key. The key contains both characters in which base64url
  // differs from base64.
  const options = { applicationServerKey: new Uint8Array([251, 255, 1, 2]).buffer };
  const subscription = { ...SUBSCRIPTION, options, toJSON: () => SUBSCRIPTION, unsubscribe: vi.fn(async () => true) };
  const pushManager = {
    // Any call of `subscribe` makes the subscription exist from then on, even a call that was
    // rejected, and `unsubscribe` doesn't remove it.
    getSubscription: async () => (pushManager.subscribe.mock.calls.length > 0 ? subscription : null),
    subscribe: vi.fn(async () => subscription),
  };
  fakeServiceWorker({ pushManager }, userAgent);
  const requestPermission = vi.fn(async () => answer);
  vi.stubGlobal("Notification", { permission, requestPermission });
  const store = signedInStore({ pwaPushSupported: true, pwaPushPublicKey: "-_8BAg", ...state });
  const send = vi.fn<Send>(() => true);
  const push = createPwaPushFeature({ store, send });
  push.installAutoSync();
  async function change(patch: Partial<AppState>, afterMs = 0) {
    vi.advanceTimersByTime(afterMs);
    store.set(patch);
    // Advancing by 0 ms moves no time, but lets the promises of the attempt settle before the test
    // goes on.
    await vi.advanceTimersByTimeAsync(0);
  }
  const status = () => store.get().pwaPushStatus;
  return { push, send, change, status, pushManager, subscription, requestPermission };
}

test("switching push on asks, subscribes with the server's key and tells the server once", async () => {
  const { push, send, status, pushManager } = setUp({ permission: "default" });
  // The second call finds the first attempt still running and answers false without asking the
  // user again.
  expect(await Promise.all([push.enablePush(), push.enablePush()])).toEqual([true, false]);
  expect(pushManager.subscribe).toHaveBeenCalledWith({
    userVisibleOnly: true,
    applicationServerKey: new Uint8Array([251, 255, 1, 2]),
  });
  expect(status()).toBe("Подписка отправлена");
  // The stubbed permission stays "default", so this call asks once more. It then finds the same
  // user, endpoint and keys as already sent, and sends nothing.
  await push.enablePush();
  expect(status()).toBe("Push уже включен");
  expect(send.mock.calls).toEqual([
    [{ type: "pwa_push_subscribe", subscription: SUBSCRIPTION, ua: "", client: "web" }],
  ]);
});

test.each([
  ["default", USER_AGENTS.windows, "Разрешение не получено"],
  ["denied", USER_AGENTS.windows, "в настройках браузера/устройства"],
  ["denied", USER_AGENTS.iphone, "Настройки → Уведомления → Tolvira"],
  ["denied", USER_AGENTS.mac, "В Safari"],
  ["denied", USER_AGENTS.android, "Настройки телефона"],
])("the answer %j on %s is explained", async (answer, userAgent, text) => {
  const { push, status } = setUp({ permission: "default", answer, userAgent });
  expect(await push.enablePush()).toBe(false);
  expect(status()).toContain(text);
});

// The first attempt is at 0 s. The refusal at 14 s falls inside the gap, and the empty change at
// 15 s is the first one allowed to send. Automatic attempts never ask for permission.
test("a subscription that the server refused is sent again, but not within 15 s", async () => {
  const { send, change, requestPermission } = setUp();
  await change({});
  await change({ pwaPushSubscribed: false }, 14_000);
  expect(send).toHaveBeenCalledTimes(1);
  await change({}, 1000);
  expect(send).toHaveBeenCalledTimes(2);
  expect(requestPermission).not.toHaveBeenCalled();
});

test("a failure of the browser or of the connection is not called a success", async () => {
  const { push, send, status, pushManager } = setUp();
  pushManager.subscribe.mockRejectedValueOnce(new DOMException("", "NetworkError"));
  expect(await push.enablePush()).toBe(false);
  expect(status()).toBe("Не удалось создать подписку: ошибка сети");
  send.mockReturnValue(false);
  // The browser now hands over its subscription without a new `subscribe`, so this false comes
  // from `send` alone.
  expect(await push.enablePush()).toBe(false);
});

test("a logout ends the browser's subscription, and the next user gets a new one", async () => {
  const { push, send, change, subscription } = setUp();
  await change({});
  push.onLogout();
  push.endSubscription();
  await change({ selfId: "2" }, 15_000);
  expect([subscription.unsubscribe.mock.calls.length, isPushOptedOut()]).toEqual([1, false]);
  // The old subscription must end before the second send, or the new user would be sent the former
  // user's one. Without a second send the fallback 0 fails the comparison, as call orders start at
  // 1.
  expect(subscription.unsubscribe.mock.invocationCallOrder[0]).toBeLessThan(send.mock.invocationCallOrder[1] ?? 0);
});

test("a subscription with a former key of the server is replaced", async () => {
  const { send, change, pushManager, subscription } = setUp();
  // Subscribes with the first key, so that the next change finds an existing subscription whose
  // key differs.
  await change({});
  // The server's greeting brings another key.
  await change({ pwaPushPublicKey: "AQI", pwaPushSubscribed: false }, 15_000);
  expect(subscription.unsubscribe).toHaveBeenCalled();
  expect(pushManager.subscribe).toHaveBeenLastCalledWith({
    userVisibleOnly: true,
    applicationServerKey: new Uint8Array([1, 2]),
  });
  expect(send).toHaveBeenCalledTimes(2);
});

test("push that was switched off in another tab stays off", async () => {
  const { send, change } = setUp();
  await change({});
  localStorage.setItem("tolvira_pwa_push_opt_out", "1");
  // Browsers raise `storage` only in the other tabs, so the test dispatches it by hand. The 60 s
  // that follow exceed the 15 s gap, which leaves the opt-out as the only thing that holds a new
  // attempt back.
  dispatchEvent(new StorageEvent("storage", { key: "tolvira_pwa_push_opt_out" }));
  await change({ pwaPushSubscribed: false }, 60_000);
  expect(send).toHaveBeenCalledTimes(1);
});

// Offline, the browser's subscription still ends, but no unsubscribe frame is sent, not even once
// the connection is back.
test.each([
  ["online", ONLINE, ["pwa_push_subscribe", "pwa_push_unsubscribe"]],
  ["offline", OUTAGE, ["pwa_push_subscribe"]],
])("push that is switched off while %s stays off", async (_, connection, frames) => {
  const { push, send, change, status, subscription } = setUp();
  await change({});
  await change(connection);
  await push.disablePush();
  await change(ONLINE, 60_000);
  expect(subscription.unsubscribe).toHaveBeenCalled();
  expect(send.mock.calls.map(([frame]) => frame.type)).toEqual(frames);
  expect([status(), isPushOptedOut()]).toEqual(["Push отключен пользователем", true]);
});
