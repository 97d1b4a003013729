import { createDebouncer } from "../../core/async/debounce";
import { signInFieldValue } from "../../core/dom/fields/sign-in-fields";
import type { GatewayMessage, OutgoingFrame, Send } from "../../core/model/frames/gateway-message";
import { signInModeFor, withAuthModal } from "../../core/model/state/dialogs";
import { isSessionResumeBlocked } from "../../core/platform/identity/resume-block";
import {
  canUnlockSessionWithTouchId,
  getSessionToken,
  hasTouchIdSession,
  unlockSessionWithTouchId,
} from "../../core/platform/identity/session-token";
import { isPageHidden } from "../../core/platform/tab-probes";
import { asText } from "../../core/readers";
import type { Store } from "../../core/store";
import { withConnectionNews } from "../connection/connection-state";

const LEADER_GRACE_MS = 3000;

const ANSWERS = new Set(["auth_ok", "auth_fail"]);

interface AuthOptions {
  store: Store;
  send: Send;
  announceLogout: (userId: string) => void;
}

export function createAuthFeature({ store, send, announceLogout }: AuthOptions) {
  /**
   * Whether the stored session has been offered to the server, which happens once per connection. "abandoned" means
   * that the user has logged out before the server's answer.
   */
  let offer: "none" | "asked" | "abandoned" | "answered" = "none";
  const leaderGrace = createDebouncer(resumeThroughLeader, LEADER_GRACE_MS);
  document.addEventListener("visibilitychange", () => leaderGrace.schedule());

  function onDisconnected(): void {
    offer = "none";
  }

  /**
   * When the user logs out before the server has answered the offered session, the session is ended at once. After the
   * answer it could be too late: the user may have signed in to another account by then, and that would be logged out.
   */
  function onLogout(): void {
    const session = getSessionToken();
    const isUnanswered = offer === "asked";
    if (isUnanswered) send({ type: "logout", ...(session && { session }) });
    offer = isUnanswered ? "abandoned" : "none";
  }

  /** Keeps an `auth_ok` from the other features when its user has logged out meanwhile and would be signed in again. */
  function handleSignInAnswer(frame: GatewayMessage): boolean {
    if (!ANSWERS.has(frame.type)) return false;
    const isAbandoned = offer === "abandoned";
    offer = "answered";
    // The other tabs have heard the same `auth_ok` and signed the user in, so they are told of the logout.
    if (isAbandoned && frame.type === "auth_ok") announceLogout(asText(frame.id));
    return isAbandoned;
  }

  function resume(session: string): void {
    offer = "asked";
    send({ type: "auth", session });
  }

  function resumeOnce(session: string): void {
    if (offer !== "none") return;
    store.set({ status: "Пробуем восстановить сохранённую сессию…" });
    resume(session);
  }

  /** Leaves a form that is already shown as it is: after a reconnect the user may be in the middle of typing. */
  function askToSignIn(status: string): void {
    store.set((state) => ({
      ...withConnectionNews(state, status),
      authMode: state.authMode === "auto" ? signInModeFor(state.authRememberedId) : state.authMode,
    }));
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
  function ask(frame: OutgoingFrame): void {
    store.set((state) => ({ ...(state.modal?.kind === "auth" ? withAuthModal(state) : state), status: "" }));
    send(frame);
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
