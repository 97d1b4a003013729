/*
 * Drives the delivery callbacks and the requeue reducer on a signed-in store, with the history
 * fetch and the outbox savers stubbed. Tests that wait for a delay switch to fake timers before
 * they create the delivery, then run all timers out before the final check.
 */
import { afterEach, expect, test, vi } from "vitest";
import { signedInStore } from "../../testing/app-store";
import { fileTransfer } from "../../testing/file-transfers";
import { outboxEntry, outgoing, PEER, PEER_ID, PEER_KEY, SELF_ID, unsent } from "../../testing/messages";
import { saveFileTransfersForUser } from "../stores/file-transfers";
import { createDelivery } from "./delivery";
import { requeueSendingOnDisconnect } from "./outbox-lines";

afterEach(() => vi.useRealTimers());

test("history that was asked for before a message was written does not fail that message", async () => {
  vi.useFakeTimers();
  const store = signedInStore({ conversations: { [PEER_KEY]: [unsent("a")] } });
  // The first answer is to the earlier request; the server's word on the message follows it.
  const catchUp = vi
    .fn(() => new Promise<boolean>((resolve) => setTimeout(resolve, 1000, true)))
    .mockResolvedValueOnce(true);
  const delivery = createDelivery({ store, catchUp, savers: { adoptOutbox() {}, scheduleSaveOutbox() {} } });
  delivery.onSendWritten({ localId: "a", chatKey: PEER_KEY, own: true });

  delivery.checkAll();
  // The check starts at 1500 ms and its first fetch ends at once. The second lasts until 2500, so
  // the answer below lands in between.
  await vi.advanceTimersByTimeAsync(1600);
  // The id must be above the newest one that the chat held at the time of writing, or it would not
  // go to this message.
  delivery.onAccepted(PEER_KEY, 7, "sent");
  // Also runs the ten-second timer for missing answers, which finds nothing open by then.
  await vi.runAllTimersAsync();
  expect(store.get().conversations[PEER_KEY]).toMatchObject([{ id: 7, status: "sent" }]);
});

test("only unanswered messages go back into the queue", () => {
  const answered = outgoing(5, { localId: "a", status: "sent" });
  // Without an outbox entry the queue could not send it again, so its line must stay as it is.
  const upload = unsent("file", { status: "sending" });
  const state = signedInStore({
    outbox: { [PEER_KEY]: [outboxEntry("a", { status: "sent" }), outboxEntry("b", { status: "sending" })] },
    conversations: { [PEER_KEY]: [answered, unsent("b", { status: "sending" }), upload] },
  }).get();
  const next = requeueSendingOnDisconnect(state);
  expect(next.outbox[PEER_KEY]?.map((entry) => entry.status)).toEqual(["sent", "queued"]);
  expect(next.conversations[PEER_KEY]?.map((line) => line.status)).toEqual(["sent", "queued", "sending"]);
  // The same object must come back when nothing changes, since delivery compares by identity to
  // decide whether to update the store.
  expect(requeueSendingOnDisconnect(next)).toBe(next);
});

test("a file that another tab has sent is fetched, even if the answer does not name its message", async () => {
  vi.useFakeTimers();
  const catchUp = vi.fn(async () => true);
  const store = signedInStore({ selected: PEER });
  const delivery = createDelivery({ store, catchUp, savers: { adoptOutbox() {}, scheduleSaveOutbox() {} } });
  // Carries the file's id but no chat; the one fetched is the chat selected in the store.
  delivery.onFileOfferResult({ type: "file_offer_result", ok: true, file_id: "f" });
  await vi.runAllTimersAsync();
  expect(catchUp).toHaveBeenCalledWith(PEER_KEY);
});

test("the line of a file that waited in another tab goes, but this tab's own stays, also without its message's id", async () => {
  vi.useFakeTimers();
  saveFileTransfersForUser(SELF_ID, [fileTransfer({ direction: "out", peer: PEER_ID, status: "uploaded" })]);
  const file = { kind: "file", localId: "ft-f1", name: "report.pdf", size: 10 } as const;
  // Both attachments share local id, name and size, so only the file id tells this tab's own line
  // from the other.
  const lines = [unsent("waiting", { attachment: file }), unsent("own", { attachment: { ...file, fileId: "f1" } })];
  const store = signedInStore({ conversations: { [PEER_KEY]: lines } });
  const savers = { adoptOutbox() {}, scheduleSaveOutbox() {} };
  const delivery = createDelivery({ store, catchUp: async () => true, savers });
  delivery.onFileOfferResult({ type: "file_offer_result", ok: true, file_id: "f1" });
  await vi.runAllTimersAsync();
  expect(store.get().conversations[PEER_KEY]).toEqual(lines.slice(1));
});
