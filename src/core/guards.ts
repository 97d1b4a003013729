// Checks that come before a request. Each tells the user why it fails and answers whether to go on.

import type { Send } from "./model/frames/gateway-message";
import type { NowOrNeverFrame } from "./model/frames/now-or-never";
import { isSignedInAndConnected } from "./model/state/account/online";
import { SIGN_IN_FIRST, withAuthModal } from "./model/state/dialogs";
import type { Store } from "./store";

export const NO_CONNECTION = "Нет соединения";
export const CHOOSE_CHAT = "Выберите контакт или чат слева";

export function requireSignedIn(store: Store): boolean {
  const { authed } = store.get();
  if (!authed) store.set((state) => withAuthModal(state, { message: SIGN_IN_FIRST }));
  return authed;
}

export function requireThat(store: Store, condition: boolean, refusal: string): boolean {
  if (!condition) store.set({ status: refusal });
  return condition;
}

export function requireConnected(store: Store): boolean {
  return requireThat(store, store.get().conn === "connected", NO_CONNECTION);
}

/** Connected and signed in; either lack is told as a missing connection. */
export function requireOnline(store: Store): boolean {
  return requireThat(store, isSignedInAndConnected(store.get()), NO_CONNECTION);
}

/** What was not taken must not be shown as done. Asks for the connection first: a follower tab's `send` cannot tell. */
export function requireSent(store: Store, send: Send, frame: NowOrNeverFrame): boolean {
  return requireConnected(store) && requireThat(store, send(frame), NO_CONNECTION);
}

export function requireConnectedAndAuthed(store: Store): boolean {
  return requireConnected(store) && requireSignedIn(store);
}
