/*
 * Feeds account frames to the handlers and checks what they leave behind: the state, the frames
 * sent back and the stored session token. Each test states its starting point through the
 * overrides of signedIn, delivers frames with receive and reads the store afterwards. The token
 * and the saved read marks live outside that store, so the tests set them up separately.
 */
import { afterEach, describe, expect, test, vi } from "vitest";
import type { CallModalState } from "../../../core/model/dialogs/modal-state";
import { dropSessionToken, getSessionToken, setSessionToken } from "../../../core/platform/identity/session-token";
import { onPwaEvent } from "../../../core/platform/service-worker/window-events";
import { incoming, PEER_ID, PEER_KEY, SELF_ID } from "../../../testing/messages";
import { signedIn } from "../../../testing/signed-in";

const TOKEN = "token-of-sixteen-characters";
const BUILD = "0.2.0-0123456789ab";
const CALL: CallModalState = {
  kind: "call",
  callId: "c1",
  roomName: "r1",
  mode: "audio",
  from: PEER_ID,
  title: "Борис",
  phase: "active",
  phaseAt: 1,
};

// A sign-in without a session of its own keeps the token already stored. A token left by an
// earlier test would therefore turn the expected authMode "login" into "auto".
afterEach(dropSessionToken);

describe("signing in", () => {
  // Every tab takes over the signed-in state, but only the one with netLeader introduces the
  // client and asks for the lists. Otherwise the same requests would go out once per open tab.
  test.each([
    [true, ["client_info", "group_list", "board_list", "profile_get"]],
    [false, []],
  ])("with netLeader %s the tab sends %j", (netLeader, types) => {
    const { store, receive, sent } = signedIn({ netLeader, authed: false, selfId: null, modal: { kind: "auth" } });
    // Two of the four saved marks survive. The bare number 42 is read as a message id and 2e12 as
    // a time, while the id 0 and the text "7" are dropped.
    localStorage.setItem(`tolvira_last_read_v1:${SELF_ID}`, JSON.stringify({ a: 42, b: 2e12, c: { id: 0 }, d: "7" }));
    receive({ type: "auth_ok", id: SELF_ID, session: TOKEN });

    expect(store.get()).toMatchObject({ authed: true, selfId: SELF_ID, authMode: "auto", modal: null });
    expect(store.get().lastRead).toEqual({ a: { id: 42 }, b: { ts: 2e12 } });
    expect(getSessionToken()).toBe(TOKEN);
    expect(sent.map((frame) => frame.type)).toEqual(types);
  });

  // Both cases start with the status of the form. An open sign-in dialog keeps it, because the
  // greeting may arrive after the user has begun to sign in.
  test.each([
    [{ kind: "auth" } as const, "Введите ID"],
    [null, "Связь с сервером установлена"],
  ])("with the dialog %j open, the greeting of a socket makes the status '%s'", (modal, status) => {
    const { store, receive } = signedIn({ authed: false, selfId: null, modal, status: "Введите ID" });
    receive({ type: "welcome" });
    expect(store.get().status).toBe(status);
  });

  // The subscription belongs to the key it was made with. A greeting without a key falls back to
  // the known one, "old", so the comparison still holds and the flag stays.
  test.each([
    ["another key", "new", false],
    ["the same key", "old", true],
    ["no key", undefined, true],
  ])("after a greeting with %s, the push subscription counts as made: %s", (_, pwa_push_public_key, subscribed) => {
    const { store, receive } = signedIn({ pwaPushPublicKey: "old", pwaPushSubscribed: true });
    receive({ type: "welcome", pwa_push_public_key });
    expect(store.get().pwaPushSubscribed).toBe(subscribed);
  });

  // A reconnect also ends in auth_ok, so only the sign-in dialog may close. A running call and an
  // update notice have to outlive it.
  test.each([
    [SELF_ID, CALL, CALL],
    [SELF_ID, { kind: "auth" } as const, null],
    [null, { kind: "update" } as const, { kind: "update" }],
  ])("a sign-in after that of %s turns the dialog %j into %j", (selfId, modal, after) => {
    const { store, receive } = signedIn({ authed: false, selfId, modal });
    receive({ type: "auth_ok", id: SELF_ID });
    expect(store.get()).toMatchObject({ selfId: SELF_ID, modal: after });
  });

  test("a return lowers no read mark that the device had no room for", () => {
    // The higher id wins for each chat: a keeps 7 from the state over the saved 5, and b rises
    // from 3 to the saved 5. Taking either side whole would make read messages unread again.
    localStorage.setItem(`tolvira_last_read_v1:${SELF_ID}`, JSON.stringify({ a: { id: 5 }, b: { id: 5 } }));
    const { store, receive } = signedIn({ authed: false, lastRead: { a: { id: 7 }, b: { id: 3 } } });
    receive({ type: "auth_ok" });
    expect(store.get().lastRead).toEqual({ a: { id: 7 }, b: { id: 5 } });
  });

  // The frame brings no session and none is stored, so there is nothing to resume with and
  // authMode becomes "login" rather than "auto".
  test("a new user without a session to come back with is asked for the password next", () => {
    const { store, receive } = signedIn({ authed: false, selfId: null, authMode: "register" });
    receive({ type: "register_ok", id: SELF_ID });
    expect(store.get()).toMatchObject({ authed: true, authMode: "login" });
  });

  // The user's id stays in the state together with the chats, so a later sign-in as the same user
  // does not reset the account.
  test("an expired session loses its token but not its chats", () => {
    const conversations = { [PEER_KEY]: [incoming(1)] };
    const { store, receive } = signedIn({ authed: false, conversations, modal: { kind: "auth" } });
    setSessionToken(TOKEN);
    receive({ type: "auth_fail", reason: "session_expired" });
    expect(store.get()).toMatchObject({ selfId: SELF_ID, conversations, selected: null, modal: null });
    expect(getSessionToken()).toBeNull();
  });

  // The reason "toString" checks that the texts are looked up by own entries only. In a plain
  // object it would find an inherited function instead of the general message.
  test.each([
    ["auth_fail", "bad_password", "Неверный пароль"],
    ["auth_fail", "toString", "Не удалось выполнить вход"],
    ["register_fail", "password_too_short", "Пароль слишком короткий"],
  ])("%s for %s is explained in the dialog", (type, reason, message) => {
    const { store, receive } = signedIn({ authed: false, modal: { kind: "auth" } });
    receive({ type, reason });
    expect(store.get()).toMatchObject({ status: message, modal: { kind: "auth", message } });
  });
});

// Malformed input must still give a sensible sentence. The entry "junk" is not a record and is not
// counted, a count of -1 reads as no other devices, and a result without ok is a failure even with
// a count of 2.
test.each([
  [{ type: "sessions_list" }, "Активных сессий пока не найдено."],
  [{ type: "sessions_list", entries: [{ current: true }, "junk"] }, "Активна только текущая сессия."],
  [{ type: "sessions_list", entries: [{ current: true }, {}, {}] }, "Активно сессий: 3. Других устройств: 2."],
  [{ type: "sessions_logout_others_result", ok: true, count: 2 }, "Другие устройства отключены: 2."],
  [{ type: "sessions_logout_others_result", ok: true, count: -1 }, "Других активных устройств не найдено."],
  [{ type: "sessions_logout_others_result", count: 2 }, "Не удалось отключить другие устройства."],
])("%j is summed up", (frame, summary) => {
  const { store, receive } = signedIn();
  receive(frame);
  expect(store.get().sessionDevicesStatus).toBe(summary);
});

describe("a required update", () => {
  const frame = { type: "update_required", latest: BUILD };

  // A dismissed build opens no update dialog again. Its notice still appears where the old client
  // blocks the way in: in the sign-in form when no user is known, or as the status when a known
  // user is waiting to come back. Being dismissed also leaves the shortcut hint out of the text.
  test.each([
    ["opens its dialog", {}, { modal: { kind: "update" } }],
    ["stays dismissed", { updateDismissedLatest: BUILD, status: "" }, { modal: null, status: "" }],
    [
      "that was dismissed is named by the form when nobody can sign in",
      { updateDismissedLatest: BUILD, authed: false, selfId: null },
      { modal: { kind: "auth", message: `Доступно обновление до v${BUILD}` } },
    ],
    [
      "that was dismissed is named above the chats of who can't come back",
      { updateDismissedLatest: BUILD, authed: false, authMode: "auto" as const },
      { modal: null, status: `Доступно обновление до v${BUILD}` },
    ],
    ["does not cut off a call", { modal: CALL }, { modal: CALL }],
  ])("without a worker %s", (_, overrides, expected) => {
    const { store, receive } = signedIn(overrides);
    receive(frame);
    expect(store.get()).toMatchObject(expected);
  });

  // The version name replaces the build id in updateLatest too, since that is the value compared
  // with the dismissed one.
  test("in the Android shell names the app's version", () => {
    vi.stubGlobal("tolviraRuntime", { getPlatform: () => "android" });
    const { store, receive } = signedIn();
    receive({ ...frame, latest_android_version_name: "1.1.0" });
    expect(store.get()).toMatchObject({
      updateLatest: "1.1.0",
      status: "Доступно обновление Android-приложения до v1.1.0. Нужно обновиться.",
    });
  });

  test("is left to the worker, and shown only when none can be registered", async () => {
    const update = vi.fn(async () => {});
    // The first lookup finds a registration and later ones find none. As register refuses as well,
    // the second frame can only end in the dialog.
    const serviceWorker = {
      getRegistration: vi.fn().mockResolvedValueOnce({ update }).mockResolvedValue(undefined),
      register: () => Promise.reject(new Error("refused")),
    };
    vi.stubGlobal("navigator", { serviceWorker });
    const onBuild = vi.fn();
    const stop = onPwaEvent("tolvira:pwa-build", onBuild);
    const { store, receive } = signedIn();

    receive(frame);
    // The registration arrives through a promise, after receive has returned, so the check has to
    // wait for it.
    await vi.waitFor(() => expect(update).toHaveBeenCalled());
    expect(store.get()).toMatchObject({ updateLatest: BUILD, modal: null });

    receive(frame);
    await vi.waitFor(() => expect(store.get().modal).toEqual({ kind: "update" }));
    // The second frame names a build that is already known, which skips the status change but not
    // the event. Hence two equal calls.
    expect(onBuild.mock.calls).toEqual([[{ buildId: BUILD }], [{ buildId: BUILD }]]);
    stop();
  });
});
