import type { AppState } from "../../app-state";
import type { ChatTarget } from "../../chat-target";

/** Between a lost connection and the sign-in with the session that is still held: moments, or a whole outage. */
export function isReturning({ authed, selfId, authMode }: AppState): boolean {
  return !authed && selfId !== null && authMode === "auto";
}

/** The sign-in page then covers the app, so nobody could see or turn off what still records or plays. */
export function isSessionOver(state: AppState): boolean {
  return !state.authed && !isReturning(state);
}

/**
 * Whether the user may ask the server for something. Unless there is an outage, a returning user's session is resumed in
 * moments, and what they ask for waits until then.
 */
export function canAskServer(state: AppState): boolean {
  return !state.isOutage && (state.authed || isReturning(state));
}

/** What the regions of the screen are drawn from: whoever had signed in still is. */
export type DrawnState = AppState & ({ authed: true } | { selfId: null });

function isUninterrupted(state: AppState): state is DrawnState {
  return state.authed || !state.selfId;
}

/** Users who lost the connection come back to the screen as they left it, so it is drawn as if nothing had happened. */
export function withoutInterruption(state: AppState): DrawnState {
  return isUninterrupted(state) ? state : { ...state, authed: true };
}

/** Only for such a chat can a message wait until the other side comes online. */
export function isOfflineContact({ friends }: AppState, { kind, id }: ChatTarget): boolean {
  return kind === "dm" && friends.some((friend) => friend.id === id && !friend.online);
}
