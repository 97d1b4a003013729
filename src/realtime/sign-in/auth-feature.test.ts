import { afterEach, expect, test, vi } from "vitest";
import { buildElement } from "../../core/dom/build-element";
import type { AppState } from "../../core/model/app-state";
import { dropSessionToken, setSessionToken } from "../../core/platform/identity/session-token";
import { signedIn } from "../../testing/signed-in";
import { createAuthFeature } from "./auth-feature";

const TOKEN = "token-of-sixteen-characters";

afterEach(dropSessionToken);

function connected(overrides: Partial<AppState> = {}) {
  const client = signedIn({ authed: false, ...overrides });
  const announceLogout = vi.fn();
  return { ...client, announceLogout, auth: createAuthFeature({ ...client, announceLogout }) };
}

test("a session is offered once per connection, and not after it was replaced", () => {
  setSessionToken(TOKEN);
  const { auth, sent, receive, store } = connected();
  auth.maybeAutoAuthOnConnected();
  auth.maybeAutoAuthOnConnected();
  expect(sent).toEqual([{ type: "auth", session: TOKEN }]);
  auth.onDisconnected();
  auth.maybeAutoAuthOnConnected();
  expect(sent).toHaveLength(2);

  receive({ type: "session_replaced" });
  auth.onDisconnected();
  auth.maybeAutoAuthOnConnected();
  expect(sent).toHaveLength(2);
  expect(store.get().status).toContain("Сессия уже используется в другом окне");
});

test("a session whose user logs out while it is being resumed is ended, and the next one is not", () => {
  setSessionToken(TOKEN);
  const { auth, sent, announceLogout } = connected();
  auth.maybeAutoAuthOnConnected();
  auth.onLogout();
  // Before any answer, since the next user's sign-in may already be on its way by then.
  expect(sent.slice(1)).toEqual([{ type: "logout", session: TOKEN }]);
  const answer = { type: "auth_ok", id: "1", session: TOKEN };
  expect([auth.handleSignInAnswer(answer), auth.handleSignInAnswer(answer)]).toEqual([true, false]);
  expect(sent).toHaveLength(2);
  expect(announceLogout.mock.calls).toEqual([["1"]]);
});

test.each<[string, Partial<AppState>, number]>([
  ["has none", {}, 1],
  ["resumes its own", { authed: true }, 0],
])("a follower waits for the leader, and offers its session when that one %s", (_, leaderDid, offers) => {
  vi.useFakeTimers();
  setSessionToken(TOKEN);
  const { auth, sent, store } = connected({ netLeader: false });
  auth.maybeAutoAuthOnConnected();
  vi.advanceTimersByTime(2000);
  expect(sent).toEqual([]);
  store.set(leaderDid);
  vi.runAllTimers();
  expect(sent).toHaveLength(offers);
});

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
  const expected = typeof outcome === "string" ? [[], { kind: "auth", message: outcome }] : [[outcome], null];
  expect([sent, store.get().modal]).toEqual(expected);

  const offline = connected({ conn: "disconnected" });
  offline.auth[action]();
  expect([offline.sent, offline.store.get().status]).toEqual([[], "Нет соединения с сервером"]);
});

test("the desktop shell offers Touch ID and signs in with the session that it unlocks", async () => {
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
