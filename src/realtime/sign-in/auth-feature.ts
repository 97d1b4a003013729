import { createDebouncer } from "../../core/async/debounce";
import { resetSignInForm, signInFieldValue } from "../../core/dom/fields/sign-in-fields";
import type { FrameOf, GatewayMessage, Send } from "../../core/model/frames/gateway-message";
import { withAuthModal } from "../../core/model/state/dialogs";
import { isSessionResumeBlocked } from "../../core/platform/identity/resume-block";
import {
  canUnlockSessionWithTouchId,
  getSessionToken,
  hasTouchIdSession,
  unlockSessionWithTouchId,
} from "../../core/platform/identity/session-token";
import { isPageHidden } from "../../core/platform/tab-probes";
import { protectLiveWork } from "../../core/platform/updates/live-work";
import { hasSameJson } from "../../core/records";
import type { Store } from "../../core/store";
import { MINUTE_MS } from "../../core/units";
import { withConnectionNews } from "../connection/connection-state";
import { DEAD_SESSION_REASONS, withSignInForm } from "./signed-out-state";

const GRACE_MS = 3000;
/** How often a session that the server did not want to hear of is offered again, at most. */
const MAX_REPEATS = 10;

type SignInFrame = FrameOf<"auth" | "register">;

interface AuthOptions {
  store: Store;
  send: Send;
}

export function createAuthFeature({ store, send }: AuthOptions) {
  /** Whether any tab has offered its session to the server, which happens once per connection. */
  let isOffered = false;
  /** The sign-in that the server has not answered yet, and the one that the user has asked for since. */
  let asked: SignInFrame | null = null;
  let corrected: SignInFrame | null = null;
  let repeats = 0;
  let writtenAt = 0;
  const leaderGrace = createDebouncer(resumeThroughLeader, GRACE_MS);
  const errorGrace = createDebouncer(onSessionError, GRACE_MS);
  const nextOffer = createDebouncer(offerAgain, MINUTE_MS);
  protectLiveWork(nextOffer.isPending);
  document.addEventListener("visibilitychange", () => leaderGrace.schedule());
  document.addEventListener("input", () => {
    writtenAt = Date.now();
  });

  const isSessionAsked = (): boolean => asked !== null && "session" in asked;

  function forgetRequests(): void {
    asked = null;
    corrected = null;
    errorGrace.cancel();
    nextOffer.cancel();
  }

  function onDisconnected(): void {
    const isTurnedAway = repeats === MAX_REPEATS && errorGrace.isPending();
    forgetRequests();
    isOffered = false;
    repeats = 0;
    // A server that lets this build in no more may hang up at once.
    if (isTurnedAway) onSessionError();
  }

  /** The user may log out before the server has answered the offered session, which is then to end too. */
  function onLogout(): void {
    const session = getSessionToken();
    if (isSessionAsked()) send({ type: "logout", ...(session && { session }) });
    forgetRequests();
  }

  /**
   * A double click asks once. What the user has corrected waits: an answer does not say which try it is about. Only a typed
   * password does not wait for the answer to a held session, which may never come. A registration must: the messages that
   * wait for that session would go out in the new account's name.
   */
  function request(frame: SignInFrame): void {
    const isTypedLogin = "id" in frame;
    if (asked && !(isTypedLogin && isSessionAsked())) {
      corrected = hasSameJson(frame, asked) ? null : frame;
      return;
    }
    forgetRequests();
    asked = frame;
    send(frame);
  }

  /** Keeps a refusal from the other features, if the user has overtaken that try by another, or made it in another tab. */
  function handleSignInAnswer({ type, reason }: GatewayMessage): boolean {
    const isFailure = type.endsWith("_fail");
    if (isFailure && !asked && isPageHidden()) return !DEAD_SESSION_REASONS.has(reason);
    if (type === "auth_ok" || type === "auth_fail") isOffered = true;
    if (type.endsWith("_ok")) forgetRequests();
    else if (type === "update_required") onOutdated();
    // The error may be about something else, and the session's own answer still to come.
    else if (type === "error" && isSessionAsked()) errorGrace.scheduleOnce();
    else if (isFailure || type === "error") return onRefused(reason === "rate_limited") && isFailure;
    return false;
  }

  /** The server may let this build in no more, whatever the session or the password. Or it only tells of a new one. */
  function onOutdated(): void {
    if (isSessionAsked()) {
      // To another offer, the server would say the same.
      repeats = MAX_REPEATS;
      errorGrace.scheduleOnce();
    } else if (asked) {
      // What is typed would keep the update away.
      resetSignInForm();
      onRefused();
    }
  }

  /** Answers whether the user has given up the refused try for another, which is made now. */
  function onRefused(isSessionKept = false): boolean {
    if (!asked) return false;
    const isSession = isSessionAsked();
    const next = corrected;
    forgetRequests();
    if (next) request(next);
    else if (isSession && isSessionKept && repeats++ < MAX_REPEATS) nextOffer.schedule();
    return next !== null && !isSession;
  }

  function onSessionError(): void {
    if (Date.now() - writtenAt < GRACE_MS) {
      // Whoever is writing would go on in the form's password field.
      errorGrace.schedule();
    } else {
      store.set(withSignInForm);
      onRefused(true);
    }
  }

  function offerAgain(): void {
    if (signInFieldValue("password") || signInFieldValue("newPassword")) return;
    isOffered = false;
    maybeAutoAuthOnConnected();
  }

  function resume(session: string): void {
    isOffered = true;
    request({ type: "auth", session });
  }

  function resumeOnce(session: string): void {
    if (isOffered) return;
    store.set({ status: "Пробуем восстановить сохранённую сессию…" });
    resume(session);
  }

  function askToSignIn(status: string): void {
    store.set((state) => withSignInForm(withConnectionNews(state, status)));
  }

  /**
   * Normally the tab that owns the socket resumes the session for all tabs. But that tab may be signed out and have no
   * session to offer. So a visible follower that is still signed out after a moment offers its own.
   */
  function resumeThroughLeader(): void {
    const { conn, netLeader, authed } = store.get();
    const token = getSessionToken();
    if (conn !== "connected" || netLeader || authed || isPageHidden()) return;
    if (token && !isSessionResumeBlocked()) resumeOnce(token);
  }

  function maybeAutoAuthOnConnected(): void {
    const { netLeader, authed, authRememberedId } = store.get();
    if (authed) return;
    if (!netLeader) {
      leaderGrace.schedule();
      return;
    }

    const token = getSessionToken();
    if (!token) {
      askToSignIn(
        authRememberedId
          ? "Соединение установлено. Введите пароль, чтобы продолжить вход."
          : "Соединение установлено. Можно войти в существующий аккаунт или создать новый.",
      );
      void maybeOfferTouchId();
    } else if (isSessionResumeBlocked()) {
      askToSignIn("Сессия уже используется в другом окне. Чтобы продолжить здесь, подтвердите вход ещё раз.");
    } else {
      resumeOnce(token);
    }
  }

  async function maybeOfferTouchId(): Promise<void> {
    if (!canUnlockSessionWithTouchId() || !(await hasTouchIdSession())) return;
    const { authed, conn } = store.get();
    if (!authed && conn === "connected") askToSignIn("Соединение установлено. Можно войти по Touch ID или паролю.");
  }

  function requireConnection(): boolean {
    const connected = store.get().conn === "connected";
    if (!connected) store.set({ status: "Нет соединения с сервером" });
    return connected;
  }

  function warn(message: string): void {
    store.set((state) => withAuthModal(state, { message }));
  }

  /** What the server said to the former try is not true of this one. */
  function ask(frame: SignInFrame): void {
    store.set((state) => ({ ...(state.modal?.kind === "auth" ? withAuthModal(state) : state), status: "" }));
    request(frame);
  }

  function authLoginFromDom(): void {
    if (!requireConnection()) return;
    const id = signInFieldValue("login").trim();
    const password = signInFieldValue("password");
    if (!id) warn("Введите ID");
    else if (!password) warn("Введите пароль");
    else ask({ type: "auth", id, password });
  }

  function authRegisterFromDom(): void {
    if (!requireConnection()) return;
    const password = signInFieldValue("newPassword");
    if (!password) warn("Введите пароль для регистрации");
    else if (password !== signInFieldValue("repeatedPassword")) warn("Пароли не совпадают");
    else ask({ type: "register", password });
  }

  async function authTouchIdFromDom(): Promise<void> {
    if (!requireConnection()) return;
    if (!canUnlockSessionWithTouchId()) {
      warn("Touch ID доступен только в desktop-приложении на macOS.");
      return;
    }
    store.set({ status: "Подтвердите Touch ID, чтобы открыть сохранённую сессию…" });
    const token = await unlockSessionWithTouchId();
    if (token) resume(token);
    else warn("Не удалось войти по Touch ID. Используйте пароль.");
  }

  return {
    isSigningIn: (): boolean => asked?.type === "auth",
    onDisconnected,
    onLogout,
    handleSignInAnswer,
    maybeAutoAuthOnConnected,
    authLoginFromDom,
    authRegisterFromDom,
    authTouchIdFromDom,
  };
}

export type AuthFeature = ReturnType<typeof createAuthFeature>;
