/*
 * Checks when isIdleForPwaUpdate lets an update restart the page. Each case builds a store state
 * and, where needed, real focused fields in the document, then asks through the isIdle helper,
 * whose defaults describe a user who has been quiet for a minute with nothing pending. A case
 * therefore changes just the facts it is about, and a false answer can be traced to them.
 */
import { afterEach, expect, test } from "vitest";
import { buildElement } from "../../core/dom/build-element";
import { markUnsavedForm } from "../../core/dom/fields/unsaved-form";
import type { AppState } from "../../core/model/app-state";
import { dropSessionToken, setSessionToken } from "../../core/platform/identity/session-token";
import { signedInStore } from "../../testing/app-store";
import { fakeDevice, USER_AGENTS } from "../../testing/fakes/fake-device";
import { PEER_KEY } from "../../testing/messages";
import { isIdleForPwaUpdate } from "./user-idleness";

const COMPOSER = { "data-ios-assistant": "composer" };
const DEVICES = {
  browser: () => fakeDevice({ userAgent: USER_AGENTS.windows }),
  installed: () => fakeDevice({ userAgent: USER_AGENTS.android }, ["(display-mode: standalone)"]),
  "installed on iOS": () => fakeDevice({ userAgent: USER_AGENTS.iphone }, ["(display-mode: standalone)"]),
};

afterEach(dropSessionToken);

function isIdle(state: Partial<AppState> = {}, { quietMs = 60_000, share = false } = {}): boolean {
  // Fixed before the call, so time spent in between only lengthens the quiet. The 3000 and 12000
  // rows sit exactly on their limits and still pass, because the limits compare with "less than".
  const lastInputAt = Date.now() - quietMs;
  return isIdleForPwaUpdate(signedInStore(state).get(), {
    getLastUserInputAt: () => lastInputAt,
    hasWaitingShare: () => share,
    hasPendingHistoryActivityForUpdate: () => false,
    hasPendingPreviewActivityForUpdate: () => false,
  });
}

// A blank composer needs 3 seconds of quiet, and a draft in the installed app 12. In a browser tab
// or on iOS a draft blocks however long the quiet lasts, as does focus in a field that is not the
// composer, even an empty one.
test.each<[keyof typeof DEVICES, Record<string, string>, string, number, boolean]>([
  ["browser", COMPOSER, " ", 2000, false],
  ["browser", COMPOSER, " ", 3000, true],
  ["browser", {}, "", 60_000, false],
  ["browser", COMPOSER, "черновик", 60_000, false],
  ["installed", COMPOSER, "черновик", 11_000, false],
  ["installed", COMPOSER, "черновик", 12_000, true],
  ["installed on iOS", COMPOSER, "черновик", 60_000, false],
])("%s, a focused field %j holding '%s' for %i ms is idle: %s", (device, attributes, value, quietMs, idle) => {
  DEVICES[device]();
  // The value is set as a property, as typing would do, and Object.assign hands back the element
  // to focus.
  Object.assign(document.body.appendChild(buildElement("textarea", attributes)), { value }).focus();
  expect(isIdle({}, { quietMs })).toBe(idle);
});

test.each<[string, Partial<AppState>]>([
  ["a reply", { replyDraft: { key: PEER_KEY, preview: "Привет" } }],
  ["a new group", { page: "group_create" }],
  ["a new board", { page: "board_create" }],
])("%s is not idle although no field has the focus", (_, state) => {
  expect(isIdle(state)).toBe(false);
});

test("a form with typed text is not idle until it is saved", () => {
  const form = document.body.appendChild(buildElement("form"));
  markUnsavedForm(form, true);
  // The page "group" is not among the form pages, so only the mark on the form can make the
  // difference here.
  expect(isIdle({ page: "group" })).toBe(false);
  markUnsavedForm(form, false);
  expect(isIdle({ page: "group" })).toBe(true);
});

test("the sign-in page is idle until it is filled in, unless a session or shared content waits", () => {
  const signedOut = { authed: false, authRememberedId: "100-200-300" };
  const [id, password] = ["auth-id", "auth-pw"].map((id) => document.body.appendChild(buildElement("input", { id })));
  Object.assign(id ?? {}, { value: signedOut.authRememberedId });
  // Focus alone does not count while signed out: that branch looks at what the fields hold, and
  // the remembered id counts as untouched.
  password?.focus();
  expect(isIdle(signedOut)).toBe(true);
  expect(isIdle(signedOut, { share: true })).toBe(false);

  Object.assign(password ?? {}, { value: "s" });
  expect(isIdle(signedOut)).toBe(false);
  // Emptied again, so that the token is all that differs from the first check.
  Object.assign(password ?? {}, { value: "" });
  setSessionToken("token-of-sixteen-characters");
  expect(isIdle(signedOut)).toBe(false);
  const refused = { ...signedOut, authMode: "login" } as const;
  expect(isIdle(refused), "the session has been refused").toBe(true);
  // For a signed-in user any open modal would make the page busy.
  expect(isIdle({ ...refused, modal: { kind: "reactions", chatKey: PEER_KEY, msgId: 1 } }), "over a menu").toBe(true);
});
