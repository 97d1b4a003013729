import { expect, test } from "vitest";
import { signedInState } from "../../testing/app-store";
import { outboxEntry, outgoing, PEER_KEY, unsent } from "../../testing/messages";
import { requeueSendingOnDisconnect, withConnectionStatus } from "./connection-state";

test("a drop signs the tab out and says why, except on the logout screen", () => {
  const status = { conn: "disconnected", detail: "handoff" } as const;
  expect(withConnectionStatus(signedInState(), status)).toMatchObject({
    authed: false,
    status: "Нет соединения: handoff",
  });
  const loggedOut = signedInState({ modal: { kind: "logout" }, status: "Вы вышли" });
  expect(withConnectionStatus(loggedOut, status)).toMatchObject({ conn: "disconnected", status: "Вы вышли" });
});

test("only unanswered messages go back into the queue", () => {
  const answered = outgoing(5, { localId: "a", status: "sent" });
  const upload = unsent("file", { status: "sending" });
  const next = requeueSendingOnDisconnect(
    signedInState({
      outbox: { [PEER_KEY]: [outboxEntry("a", { status: "sent" }), outboxEntry("b", { status: "sending" })] },
      conversations: { [PEER_KEY]: [answered, unsent("b", { status: "sending" }), upload] },
    }),
  );
  expect(next.outbox[PEER_KEY]?.map((entry) => entry.status)).toEqual(["sent", "queued"]);
  expect(next.conversations[PEER_KEY]?.map((line) => line.status)).toEqual(["sent", "queued", "sending"]);
  expect(requeueSendingOnDisconnect(next)).toBe(next);
});
