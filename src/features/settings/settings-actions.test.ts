/*
 * Tests the profile, session and notification actions of the settings against a signed-in store.
 * Profile and session cases look at the frames sent and the status left behind. Notification cases
 * stub the browser's `Notification` and compare the store, the preferences saved on the device and
 * the calls meant for the service worker.
 */
import { expect, test, vi } from "vitest";
import type { AppState } from "../../core/model/app-state";
import type { Send } from "../../core/model/frames/gateway-message";
import { loadNotifyInAppEnabled, loadNotifySoundEnabled } from "../../core/platform/notify-preferences";
import { signedInStore } from "../../testing/app-store";
import { SELF_ID } from "../../testing/messages";
import { createNotifyActionsFeature } from "./notify-actions";
import { createProfileActionsFeature } from "./profile-actions";

function profileActions(state: Partial<AppState>) {
  const store = signedInStore(state);
  const send = vi.fn<Send>(() => true);
  const actions = createProfileActionsFeature({ store, send, markUserInput: vi.fn() });
  // `sent` is a function so that a test reads the frames after its actions have run, not while
  // setting up.
  return { ...actions, store, sent: () => send.mock.calls.map(([frame]) => frame) };
}

const SAVE = { type: "profile_set", display_name: "Анна", handle: null, bio: null, status: "тут" };

// In the first profile `bio: null` is enough to count as known, since an empty bio is still a
// loaded one. The second holds only an avatar revision, so saving must send `profile_get` instead
// of overwriting fields the user has not seen.
test.each([
  ["a known profile is saved trimmed", { id: SELF_ID, bio: null }, SAVE, "Сохранение профиля…"],
  [
    "one of which only the avatar is known is asked for instead",
    { id: SELF_ID, avatar_rev: 2 },
    { type: "profile_get" },
    "Профиль ещё не загружен",
  ],
])("%s", (_, profile, frame, status) => {
  const { onProfileSave, store, sent } = profileActions({ profiles: { [SELF_ID]: profile } });
  onProfileSave({ displayName: " Анна ", handle: "", bio: " \n", status: "тут" });
  expect(sent()).toEqual([frame]);
  expect(store.get().status).toBe(status);
});

// With a usable session both requests go out and the later one's status remains. While connecting
// or signed out nothing is sent, and the status stays null rather than announcing work.
test.each<[Partial<AppState>, string[], string | null]>([
  [{}, ["sessions_list", "sessions_logout_others"], "Отключаем другие устройства…"],
  [{ conn: "connecting" }, [], null],
  [{ authed: false }, [], null],
])("with %o the session requests sent are %o", (state, types, status) => {
  const { onSessionsRefresh, onSessionsLogoutOthers, store, sent } = profileActions(state);
  onSessionsRefresh();
  onSessionsLogoutOthers();
  expect(sent().map(({ type }) => type)).toEqual(types);
  expect(store.get().sessionDevicesStatus).toBe(status);
});

test.each([
  ["granted", true, "Уведомления в приложении: включены"],
  ["denied", false, "Разрешение запрещено в настройках браузера/устройства."],
  ["default", false, "Разрешение не получено"],
])("notifications in the app are switched on as the browser answers: %s", async (answer, isOn, status) => {
  // The stub has only `requestPermission`, whose answer decides the outcome.
  vi.stubGlobal("Notification", { requestPermission: async () => answer });
  const store = signedInStore({ notifyInAppEnabled: false });
  const installedApp = { enablePush: vi.fn(), disablePush: vi.fn(), forcePwaUpdate: vi.fn() };
  const actions = createNotifyActionsFeature({ store, ...installedApp, syncNotifyPrefsToServiceWorker: vi.fn() });
  // Awaited because the switch is set only after the browser has answered.
  await actions.onNotifyInAppEnable();
  expect(store.get()).toMatchObject({ notifyInAppEnabled: isOn, status });
});

test("both switches are kept on the device, and the worker hears only of the sound, once it is set", async () => {
  vi.stubGlobal("Notification", { requestPermission: async () => "granted" });
  const store = signedInStore();
  const toldWorker: boolean[] = [];
  const actions = createNotifyActionsFeature({
    store,
    enablePush: vi.fn(),
    disablePush: vi.fn(),
    forcePwaUpdate: vi.fn(),
    // Records what the store holds at the moment of the call. If the worker were told before the
    // store was updated, the previous value would show up here.
    syncNotifyPrefsToServiceWorker: () => toldWorker.push(store.get().notifySoundEnabled),
  });
  const stored = () => [loadNotifyInAppEnabled(), loadNotifySoundEnabled()];

  // The sound preference still reads as true, which shows that the in-app switch leaves it alone.
  actions.onNotifyInAppDisable();
  expect(stored()).toEqual([false, true]);
  actions.onNotifySoundDisable();
  await actions.onNotifyInAppEnable();
  expect(stored()).toEqual([true, false]);
  actions.onNotifySoundEnable();
  // Two sound changes give two entries. Switching the in-app notifications off and on in between
  // has added none.
  expect(toldWorker).toEqual([false, true]);
});
