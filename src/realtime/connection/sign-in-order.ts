import type { GatewayMessage, OutgoingFrame } from "../../core/model/frames/gateway-message";
import { getSessionToken } from "../../core/platform/identity/session-token";
import { SIGN_IN_TYPES, SIGNED_OUT_TYPES } from "./inbound-router";

const REFUSAL_TYPES = new Set(["auth_fail", "register_fail"]);
/** What a server tells after a sign-in, and the client cannot ask for. */
const UNASKED_TYPES = new Set(["roster_full", "roster", "prefs"]);

/**
 * A server may tell of an account before the `auth_ok` that says whose it is. Signed-out tabs would drop that, so on a new
 * socket it waits for the `auth_ok`. On a socket that has served an account already, it could be about either of the two:
 * nothing waits, and `renew` must bring the new session to a socket of its own, where the server tells it all again.
 */
export function createSignInOrder(pass: (frame: GatewayMessage) => void, renew: () => void) {
  /** What waits for an `auth_ok`; null when the socket has served an account whose news may still come. */
  let early: GatewayMessage[] | null = [];
  let isAsked = false;
  let isDoubtful = false;

  function onWritten({ type }: OutgoingFrame): void {
    if (type === "auth" || type === "register") isAsked = true;
  }

  function onHeard(frame: GatewayMessage): void {
    const { type } = frame;
    if (early && !SIGNED_OUT_TYPES.has(type)) {
      early.push(frame);
      return;
    }
    pass(frame);
    if (SIGN_IN_TYPES.has(type)) onSignedIn();
    else if (REFUSAL_TYPES.has(type)) forget(early && []);
    // The socket brings no more news of that account, so what comes now is about the next one.
    else if (type === "session_replaced") forget([]);
    else isDoubtful ||= isAsked && UNASKED_TYPES.has(type);
  }

  function onSignedIn(): void {
    const held = early ?? [];
    const isIncomplete = isDoubtful;
    forget(null);
    for (const frame of held) pass(frame);
    // Without a session to come back with, the user would have to sign in once more.
    if (isIncomplete && getSessionToken()) renew();
  }

  function forget(next: typeof early): void {
    early = next;
    isAsked = false;
    isDoubtful = false;
  }

  return { onWritten, onHeard };
}
