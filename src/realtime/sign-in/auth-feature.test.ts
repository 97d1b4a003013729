/*
 * Runs the sign-in feature against a faked client and compares the frames it sends with the state
 * of the store. Most tests offer a held session or submit the form, then hand the server's answer
 * to handleSignInAnswer, whose result tells whether that answer is kept from the other features.
 * The timers matter as much as the answers: 3 seconds of grace before an error counts or a
 * follower acts, and a minute between repeated offers.
 */
import { afterEach, expect, test, vi } from "vitest";
import { buildElement } from "../../core/dom/build-element";
import type { AppState } from "../../core/model/app-state";
import { dropSessionToken, setSessionToken } from "../../core/platform/identity/session-token";
import { hasLiveWork } from "../../core/platform/updates/live-work";
import { MINUTE_MS } from "../../core/units";
import { setPageHidden } from "../../testing/fakes/fake-tabs";
import { signedIn } from "../../testing/signed-in";
import { createAuthFeature } from "./auth-feature";

const TOKEN = "token-of-sixteen-characters";

// The token is held outside the feature, so it would otherwise carry over into the next test.
afterEach(dropSessionToken);

function connected(overrides: Partial<AppState> = {}) {
  const client = signedIn({ authed: false, ...overrides });
  return { ...client, auth: createAuthFeature(client) };
}

test("a session is offered once per connection, and not after it was replaced", () => {
  setSessionToken(TOKEN);
  const { auth, sent, receive, store } = connected();
  auth.maybeAutoAuthOnConnected();
  // The first call has set isOffered, so this one sends nothing; only the disconnect below clears
  // it.
  auth.maybeAutoAuthOnConnected();
  expect(sent).toEqual([{ type: "auth", session: TOKEN }]);
  auth.onDisconnected();
  auth.maybeAutoAuthOnConnected();
  expect(sent).toHaveLength(2);

  // From here on resuming is blocked. The disconnect clears isOffered as before, yet the leader
  // now puts up a status and the form in place of a third offer.
  receive({ type: "session_replaced" });
  auth.onDisconnected();
  auth.maybeAutoAuthOnConnected();
  expect(sent).toHaveLength(2);
  expect(store.get().status).toContain("Сессия уже используется в другом окне");
});

test("a session whose user logs out while it is being resumed is ended", () => {
  setSessionToken(TOKEN);
  const { auth, sent } = connected();
  auth.maybeAutoAuthOnConnected();
  auth.onLogout();
  // The logout names the session, since the server may not have tied it to this connection yet.
  expect(sent.slice(1)).toEqual([{ type: "logout", session: TOKEN }]);
});

const TOO_MANY = { type: "auth_fail", reason: "rate_limited" };
const TOO_OLD = { type: "update_required" };

// Eleven is the first offer plus ten repeats. A typed password stops the repeats because
// offerAgain returns while a password field is filled. An unknown user ends them at once, and an
// outdated build sets the count of repeats to its maximum, so nothing follows the first offer.
test.each([
  [TOO_MANY, "", 11],
  [TOO_MANY, "typed", 1],
  [{ type: "error", message: "busy" }, "", 11],
  [{ type: "auth_fail", reason: "no_such_user" }, "", 1],
  [TOO_OLD, "", 1],
])(
  "a session refused with %j gives way to the form, and with '%s' in it is offered %i times",
  (refusal, typed, offers) => {
    vi.useFakeTimers();
    setSessionToken(TOKEN);
    document.body.replaceChildren(buildElement("input", { id: "auth-pw", value: typed }));
    const { auth, sent, store, receive } = connected({ authMode: "auto", authRememberedId: "1" });
    auth.maybeAutoAuthOnConnected();
    for (let minute = 0; minute < 15; minute++) {
      // A false result means that the other features hear the answer too, as they would in the
      // running client.
      if (!auth.handleSignInAnswer(refusal)) receive(refusal);
      // An error counts as a refusal only after 3 seconds, and the next offer comes a minute after
      // that, so one round has to span both.
      vi.advanceTimersByTime(MINUTE_MS + 3000);
      expect(store.get().authMode).toBe("login");
    }
    expect(sent).toEqual(Array(offers).fill({ type: "auth", session: TOKEN }));
  },
);

// The pending repeat is what counts as live work. A rate limit schedules one, whereas an outdated
// build has none left to schedule once its 3 seconds are over.
test.each([
  [TOO_MANY, true],
  [TOO_OLD, false],
])("after %j a restart would cost the session: %s", (refusal, isHeld) => {
  vi.useFakeTimers();
  setSessionToken(TOKEN);
  const { auth } = connected();
  auth.maybeAutoAuthOnConnected();
  auth.handleSignInAnswer(refusal);
  vi.advanceTimersByTime(3000);
  expect(hasLiveWork()).toBe(isHeld);
  // Cancels the repeat, which would otherwise go on being reported as live work.
  auth.onDisconnected();
});

// A plain error may have been about something else, so the hang-up just cancels its grace. After
// "update_required" the repeats stand at their maximum, by which onDisconnected knows that it was
// turned away and brings up the form without waiting.
test.each([
  [{ type: "error" }, "auto"],
  [TOO_OLD, "login"],
])("when the server answers a session with %j and hangs up, the page is in the mode '%s'", (answer, mode) => {
  setSessionToken(TOKEN);
  const { auth, store } = connected({ authMode: "auto", authRememberedId: "1" });
  auth.maybeAutoAuthOnConnected();
  auth.handleSignInAnswer(answer);
  auth.onDisconnected();
  expect(store.get().authMode).toBe(mode);
});

test.each([false, true])("the form waits until nobody writes, also if the server hangs up (%s)", (hangsUp) => {
  vi.useFakeTimers();
  setSessionToken(TOKEN);
  const { auth, store } = connected({ authMode: "auto", authRememberedId: "1" });
  for (let second = 0; second < 10; second++) {
    // Each input event renews writtenAt, and while that is under 3 seconds old the form is put off
    // again. The last one comes at second 9, so the form is due at second 12, between the checks
    // at 10 and 15.
    document.body.dispatchEvent(new Event("input", { bubbles: true }));
    auth.maybeAutoAuthOnConnected();
    auth.handleSignInAnswer(TOO_OLD);
    if (hangsUp) auth.onDisconnected();
    vi.advanceTimersByTime(1000);
  }
  expect(store.get().authMode).toBe("auto");
  vi.advanceTimersByTime(5000);
  expect(store.get().authMode).toBe("login");
});

test("an update that is announced while a session is being resumed does not bring the form up", () => {
  vi.useFakeTimers();
  setSessionToken(TOKEN);
  const { auth, store } = connected({ authMode: "auto" });
  auth.maybeAutoAuthOnConnected();
  auth.handleSignInAnswer(TOO_OLD);
  // One second short of the grace, so the form is still pending when "auth_ok" cancels it.
  vi.advanceTimersByTime(2000);
  auth.handleSignInAnswer({ type: "auth_ok" });
  vi.runAllTimers();
  expect(store.get().authMode).toBe("auto");
});

// A refusal sends the corrected try and is itself withheld, as it is about a password already
// given up. "update_required" sends the correction too but must reach the other features. Success
// drops the correction.
test.each([
  ["auth_fail", 2, true],
  ["update_required", 2, false],
  ["auth_ok", 1, false],
])(
  "a password corrected before the answer to the first waits for it: after %s the server has been asked %i times",
  (type, requests, isUnseen) => {
    const fields = { id: "@anna", pw: "wrong" };
    const inputs = Object.entries(fields).map(([name, value]) => buildElement("input", { id: `auth-${name}`, value }));
    document.body.replaceChildren(...inputs);
    const { auth, sent } = connected();
    auth.authLoginFromDom();
    // An identical frame is taken for a double click and leaves nothing waiting; the changed one
    // below is kept until the answer comes.
    auth.authLoginFromDom();
    inputs[1]?.setAttribute("value", "right");
    auth.authLoginFromDom();
    expect(sent).toHaveLength(1);

    expect(auth.handleSignInAnswer({ type })).toBe(isUnseen);
    expect(sent.map((frame) => "password" in frame && frame.password)).toEqual(["wrong", "right"].slice(0, requests));
    // With no further correction waiting, a refusal is passed on.
    expect(auth.handleSignInAnswer({ type: "auth_fail" })).toBe(false);
  },
);

// This tab has asked nothing, so a wrong password is another tab's affair. An expired session is
// shared by all of them, and that refusal has to get through.
test.each([
  ["bad_password", true],
  ["session_expired", false],
])("a hidden tab hears another one's refusal: with %s it is kept from the other features (%s)", (reason, isUnseen) => {
  const { auth } = connected();
  setPageHidden(true);
  expect(auth.handleSignInAnswer({ type: "auth_fail", reason })).toBe(isUnseen);
});

test("a typed password does not wait for the answer to the held session, and still goes once", () => {
  vi.useFakeTimers();
  setSessionToken(TOKEN);
  document.body.replaceChildren(
    buildElement("input", { id: "auth-id", value: "@anna" }),
    buildElement("input", { id: "auth-pw", value: "1" }),
  );
  const { auth, sent } = connected();
  auth.maybeAutoAuthOnConnected();
  auth.handleSignInAnswer({ type: "error" });
  for (const _press of ["first", "second"]) {
    auth.authLoginFromDom();
    expect(sent.slice(1)).toEqual([{ type: "auth", id: "@anna", password: "1" }]);
    // Longer than the 3 seconds of grace that the error began. Had the typed login not cancelled
    // it, it would have cleared the pending request, and the second press would have sent the
    // password again.
    vi.advanceTimersByTime(5000);
  }
});

// Unlike a typed login, a registration does not overtake the session. It is held as the corrected
// request, which success discards and a refusal sends.
test.each([
  ["auth_ok", 0],
  ["auth_fail", 1],
])("a registration waits for the answer to the held session: after %s it goes out %i times", (type, registrations) => {
  setSessionToken(TOKEN);
  document.body.replaceChildren(
    ...["pw1", "pw2"].map((name) => buildElement("input", { id: `auth-${name}`, value: "1" })),
  );
  const { auth, sent } = connected();
  auth.maybeAutoAuthOnConnected();
  auth.authRegisterFromDom();
  expect(sent).toHaveLength(1);
  auth.handleSignInAnswer({ type });
  expect(sent.slice(1)).toEqual(Array(registrations).fill({ type: "register", password: "1" }));
});

test.each<[string, Partial<AppState>, number]>([
  ["has none", {}, 1],
  ["resumes its own", { authed: true }, 0],
])("a follower waits for the leader, and offers its session when that one %s", (_, leaderDid, offers) => {
  vi.useFakeTimers();
  setSessionToken(TOKEN);
  const { auth, sent, store } = connected({ netLeader: false });
  auth.maybeAutoAuthOnConnected();
  // Still within the 3 seconds that a follower leaves to the leader. The state is read only when
  // they are over, so a leader that signs in meanwhile prevents the offer.
  vi.advanceTimersByTime(2000);
  expect(sent).toEqual([]);
  store.set(leaderDid);
  vi.runAllTimers();
  expect(sent).toHaveLength(offers);
});

// The ID is trimmed but passwords are not: two spaces are a valid password, and "x" differs from
// "x ". A field that is not in the document reads as empty.
test.each([
  ["authLoginFromDom", { id: "  ", pw: "x" }, "Введите ID"],
  ["authLoginFromDom", { id: "@anna" }, "Введите пароль"],
  ["authLoginFromDom", { id: " @anna ", pw: "  " }, { type: "auth", id: "@anna", password: "  " }],
  ["authRegisterFromDom", { pw2: "x" }, "Введите пароль для регистрации"],
  ["authRegisterFromDom", { pw1: "x", pw2: "x " }, "Пароли не совпадают"],
  ["authRegisterFromDom", { pw1: "x", pw2: "x" }, { type: "register", password: "x" }],
] as const)("%s with %j gives %j", (action, fields, outcome) => {
  for (const [name, value] of Object.entries(fields)) {
    document.body.append(buildElement("input", { id: `auth-${name}`, value }));
  }
  const { auth, sent, store } = connected();
  auth[action]();
  // A text stands for a warning with nothing sent, a frame for a request with no dialog.
  const expected = typeof outcome === "string" ? [[], { kind: "auth", message: outcome }] : [[outcome], null];
  expect([sent, store.get().modal]).toEqual(expected);

  // The connection is checked before the fields, so offline even an incomplete form gives the same
  // status.
  const offline = connected({ conn: "disconnected" });
  offline.auth[action]();
  expect([offline.sent, offline.store.get().status]).toEqual([[], "Нет соединения с сервером"]);
});

test("the desktop shell offers Touch ID and signs in with the session that it unlocks", async () => {
  // No token is set in this test, which leads the feature to the branch that looks for a session
  // behind Touch ID. The first unlock fails and leaves a warning; the second yields the token,
  // which is sent like any held session.
  vi.stubGlobal("tolviraDesktop", {
    features: { touchId: true },
    hasSessionToken: async () => ({ available: true, touchId: true }),
    unlockSession: vi.fn().mockResolvedValueOnce({ ok: false }).mockResolvedValue({ ok: true, token: TOKEN }),
  });
  const { auth, sent, store } = connected();
  auth.maybeAutoAuthOnConnected();
  await vi.waitFor(() => expect(store.get().status).toContain("Можно войти по Touch ID"));

  await auth.authTouchIdFromDom();
  expect(store.get().modal).toEqual({ kind: "auth", message: "Не удалось войти по Touch ID. Используйте пароль." });
  await auth.authTouchIdFromDom();
  expect(sent).toEqual([{ type: "auth", session: TOKEN }]);
});
