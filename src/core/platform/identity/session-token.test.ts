/*
 * Checks where a session token may live and how it gets there: set directly, unlocked by Touch ID
 * through a faked desktop shell, or left behind by earlier builds. The last test covers the block
 * that keeps a tab from resuming its session.
 */
import { afterEach, expect, test, vi } from "vitest";
import { fakeLocation } from "../../../testing/fakes/fake-device";
import { clearSessionResumeBlock, isSessionResumeBlocked } from "./resume-block";
import {
  dropSessionToken,
  getSessionToken,
  hasTouchIdSession,
  setSessionToken,
  unlockSessionWithTouchId,
} from "./session-token";

const TOKEN = "a".repeat(16);

// The token lives in the module's memory, which outlasts a test, so without this the next test
// could still find it.
afterEach(dropSessionToken);

test("a token goes to memory and the desktop shell only, and an invalid one changes nothing", () => {
  const saveSessionToken = vi.fn(() => Promise.reject(new Error("keychain locked")));
  vi.stubGlobal("tolviraDesktop", { saveSessionToken });
  // The good token goes first, so that a bad one which cleared or replaced it would show. Spaces
  // around it are trimmed; 16 characters are enough, while 15, 513 or a "=" are refused. The shell
  // must be called just once, and its rejection must not cost the token in memory.
  for (const value of [` ${TOKEN} `, "b".repeat(15), "b".repeat(513), `${TOKEN}=`]) setSessionToken(value);
  expect(getSessionToken()).toBe(TOKEN);
  expect(saveSessionToken.mock.calls).toEqual([[TOKEN]]);
  expect(localStorage.length + sessionStorage.length).toBe(0);
});

test("copies that earlier builds left are purged on every cookie domain", () => {
  fakeLocation("https://app.tolvira.example/");
  localStorage.setItem("tolvira_session", TOKEN);
  sessionStorage.setItem("tolvira_session", TOKEN);
  const setCookie = vi.spyOn(document, "cookie", "set");
  // The old token is not taken over: asking for the session answers null and clears both storages.
  // The cookie is expired three times, without a domain, for the full host and for the parent
  // domain.
  expect(getSessionToken()).toBeNull();
  expect(localStorage.length + sessionStorage.length).toBe(0);
  expect(setCookie.mock.calls.flat()).toEqual(
    ["", "; Domain=app.tolvira.example", "; Domain=tolvira.example"].map(
      (domain) => `tolvira_session=; Path=/; Max-Age=0; SameSite=Strict; Secure${domain}`,
    ),
  );
});

test.each([
  ["a good answer", async () => ({ ok: true, token: TOKEN }), TOKEN],
  ["a refusal", async () => ({ ok: false, token: TOKEN }), null],
  ["a malformed token", async () => ({ ok: true, token: "short" }), null],
  ["a failure", () => Promise.reject(new Error("cancelled")), null],
])("Touch ID with %s", async (_, unlockSession, expected) => {
  vi.stubGlobal("tolviraDesktop", { unlockSession });
  // The unlock is awaited before memory is read, so both values must agree. The refusal carries a
  // valid token to show that `ok` decides, not the token's form.
  expect([await unlockSessionWithTouchId(), getSessionToken()]).toEqual([expected, expected]);
});

test("outside the desktop shell there is no Touch ID session", async () => {
  expect([await hasTouchIdSession(), await unlockSessionWithTouchId()]).toEqual([false, null]);
});

test("an earlier build's auto-login block becomes the resume block", () => {
  sessionStorage.setItem("tolvira_autologin_block", "1");
  // The first call moves the old block to the new key, and the second finds it there. Had the
  // first merely removed the old key, the second would answer false.
  expect([isSessionResumeBlocked(), isSessionResumeBlocked()]).toEqual([true, true]);
  expect(sessionStorage.getItem("tolvira_autologin_block")).toBeNull();
  clearSessionResumeBlock();
  expect(isSessionResumeBlocked()).toBe(false);
});
