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
