/*
 * Checks what a change of the connection does to the app's state: the sign-in, the status text and
 * the outage flag, which depends on why the connection ended.
 */
import { expect, test } from "vitest";
import { signedInState } from "../../testing/app-store";
import { withConnectionStatus } from "./connection-state";

test("a drop signs the tab out and says why, except on the logout screen", () => {
  const status = { conn: "disconnected", detail: "handoff" } as const;
  expect(withConnectionStatus(signedInState(), status)).toMatchObject({
    authed: false,
    status: "Нет соединения: handoff",
  });
  const loggedOut = signedInState({ modal: { kind: "logout" }, status: "Вы вышли" });
  expect(withConnectionStatus(loggedOut, status)).toMatchObject({ conn: "disconnected", status: "Вы вышли" });
});

test.each([
  ["a lost network", "code=1006", true],
  ["a look at another app", "code=1005; background", false],
  ["another tab that takes the connection over", "handoff", false],
])("%s is an outage until the connection is back: %s", (_, detail, isOutage) => {
  const lost = withConnectionStatus(signedInState(), { conn: "disconnected", detail });
  // `connecting` hands the flag on as it was, so the detail of the drop decides for the whole time
  // until `connected` clears it.
  const retrying = withConnectionStatus(lost, { conn: "connecting" });
  expect([lost, retrying].map((state) => state.isOutage)).toEqual([isOutage, isOutage]);
  expect(withConnectionStatus(retrying, { conn: "connected" }).isOutage).toBe(false);
});
