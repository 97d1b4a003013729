import type { GatewayMessage, OutgoingFrame } from "../../core/model/frames/gateway-message";
import { getSessionToken } from "../../core/platform/identity/session-token";
import { SIGN_IN_TYPES, SIGNED_OUT_TYPES } from "./inbound-router";

const REFUSAL_TYPES = new Set(["auth_fail", "register_fail"]);
/** What a server tells after a sign-in, and the client cannot ask for. */
const UNASKED_TYPES = new Set(["roster_full", "roster", "prefs"]);

/**
 * A server may tell of an account before the `auth_ok` that says whose it is. Signed-out tabs would drop that, so on a new
 * socket it waits for the `auth_ok`.
 *
 * Another window can sign in on a socket in use. `renew` then brings the session to a socket of its own, if it is another
 * account's, or if this server has told of the account too early for that window. The latter only after a typed password:
 * a resumed session can be answered more than once on each socket, and would move on without end.
 */
export function createSignInOrder(pass: (frame: GatewayMessage) => void, renew: () => void) {
  /** What waits for an `auth_ok`; null while the socket serves an account. */
  let early: GatewayMessage[] | null = [];
  let tellsEarly = false;
  let servedId: unknown;
  let isTyped = false;

  function onWritten(frame: OutgoingFrame): void {
    isTyped ||= "password" in frame;
  }

  function onSignedIn(id: unknown): void {
    const held = early;
    early = null;
    if (held) {
      tellsEarly = held.some(({ type }) => UNASKED_TYPES.has(type));
      for (const frame of held) pass(frame);
    }
    // Without a session to come back with, the user would have to sign in once more.
    else if ((id !== servedId || (tellsEarly && isTyped)) && getSessionToken()) renew();
    servedId = id;
    isTyped = false;
  }

  function onHeard(frame: GatewayMessage): void {
    const { type, id } = frame;
    if (early && !SIGNED_OUT_TYPES.has(type)) {
      early.push(frame);
      return;
    }
    pass(frame);
    if (SIGN_IN_TYPES.has(type)) onSignedIn(id);
    // The socket brings no more news of that account, so what comes now is about the next one.
    else if (type === "session_replaced" || (early && REFUSAL_TYPES.has(type))) early = [];
  }

  return { onWritten, onHeard };
}
