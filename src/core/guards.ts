// Checks that come before a request. Each tells the user why it fails and answers whether to go on.

import type { ChangeFrame, NowOrNeverFrame } from "./model/frames/frame-traits";
import type { Send } from "./model/frames/gateway-message";
import { canAskServer, isReturning } from "./model/state/account/online";
import { SIGN_IN_FIRST, signInModeFor, withAuthModal } from "./model/state/dialogs";
import { isSessionResumeBlocked } from "./platform/identity/resume-block";
import { getSessionToken } from "./platform/identity/session-token";
import type { Store } from "./store";

export const NO_CONNECTION = "Нет соединения";
export const CHOOSE_CHAT = "Выберите контакт или чат слева";
export const SIGN_IN_UNDER_WAY = "Авторизация… подождите";
const ACTIVE_ELSEWHERE = "Сессия активна в другом окне. Чтобы продолжить здесь — войдите снова.";

/** While a held session is being resumed, the sign-in page would only take away what the user is at. */
export function requireSignedIn(store: Store, tellToWait = () => store.set({ status: SIGN_IN_UNDER_WAY })): boolean {
  const { authed, authRememberedId } = store.get();
  if (authed || isReturning(store.get())) return true;
  if (!getSessionToken()) {
    store.set((state) => withAuthModal(state, { message: SIGN_IN_FIRST }));
  } else if (isSessionResumeBlocked()) {
    const mode = signInModeFor(authRememberedId);
    store.set((state) => withAuthModal(state, { mode, message: ACTIVE_ELSEWHERE }));
  } else {
    tellToWait();
  }
  return false;
}

export function requireThat(store: Store, condition: boolean, refusal: string): boolean {
  if (!condition) store.set({ status: refusal });
  return condition;
}

export function requireConnected(store: Store): boolean {
  return requireThat(store, store.get().conn === "connected" || canAskServer(store.get()), NO_CONNECTION);
}

/** Connected and signed in; either lack is told as a missing connection. */
export function requireOnline(store: Store): boolean {
  return requireThat(store, canAskServer(store.get()), NO_CONNECTION);
}

/** What was not taken must not be shown as done. Asks for the connection first: a follower tab's `send` cannot tell. */
export function requireSent(store: Store, send: Send, frame: NowOrNeverFrame | ChangeFrame): boolean {
  return requireConnected(store) && requireThat(store, send(frame), NO_CONNECTION);
}

export function requireConnectedAndAuthed(store: Store): boolean {
  return requireConnected(store) && requireSignedIn(store);
}
