/*
 * Checks that choosing another account logs out only if there is something to end. With no user
 * and no sign-in under way, the held token alone decides.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { dropSessionToken, getSessionToken, setSessionToken } from "../../core/platform/identity/session-token";
import { signedIn } from "../../testing/signed-in";
import { createAuthFeature } from "./auth-feature";
import { createAuthUiActions } from "./auth-ui-actions";

test.each([
  ["a session that Touch ID has just unlocked", "token-of-sixteen-characters", 1],
  ["no session", null, 0],
])("another account is chosen with %s", (_, token, logouts) => {
  setSessionToken(token);
  onTestFinished(dropSessionToken);
  const client = signedIn({ authed: false, selfId: null });
  const logout = vi.fn();
  const actions = createAuthUiActions({
    store: client.store,
    authFeature: createAuthFeature(client),
    logout,
    forceUpdateReload: vi.fn(),
    applyPwaUpdateNow: vi.fn(),
  });
  actions.onAuthUseDifferentAccount();
  // The logout is a mock that clears nothing, so the action itself must have dropped the token.
  expect([logout.mock.calls.length, getSessionToken()]).toEqual([logouts, null]);
});
