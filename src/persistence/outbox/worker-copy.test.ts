/*
 * Runs the page's side of the worker copy against fakes: what is posted, which result each outcome
 * reports, and how a reply or a silence is read.
 */
import { expect, test, vi } from "vitest";
import type { OutboxEntry } from "../../core/model/composer";
import { fakeDevice } from "../../testing/fakes/fake-device";
import { fakeServiceWorker } from "../../testing/fakes/fake-service-worker";
import { requestOutboxFromServiceWorker, syncOutboxToServiceWorker } from "./worker-copy";

const outbox = (status: OutboxEntry["status"]) => ({ "dm:7": [{ localId: "a", ts: 1, text: "Да", to: "7", status }] });

test("a message that is on the connection already is not mirrored", async () => {
  const { controller } = fakeServiceWorker({});
  expect(await syncOutboxToServiceWorker(" 1 ", outbox("sending"))).toMatchObject({ status: "synced_no_pending" });
  // An empty map is still posted, so that it replaces an earlier copy. The user id arrives
  // trimmed.
  expect(controller.postMessage).toHaveBeenCalledWith({ type: "PWA_OUTBOX_SYNC", userId: "1", outbox: {} });
});

test.each([
  ["background sync", { sync: { register: async () => {} } }, { ok: true, status: "synced", registered: true }],
  ["no background sync", {}, { ok: true, status: "synced", registered: false }],
  [
    "a refused sync",
    { sync: { register: () => Promise.reject(new Error("denied")) } },
    { ok: false, status: "register_failed", error: "denied" },
  ],
])("a waiting message is mirrored with %s", async (_, registration, result) => {
  fakeServiceWorker(registration);
  // `pending` stays true even when registration is refused, because the copy was posted before
  // that step.
  expect(await syncOutboxToServiceWorker("1", outbox("queued"))).toMatchObject({ pending: true, ...result });
});

test("without a worker a mirror fails only when something waits", async () => {
  fakeDevice({});
  // With nothing waiting, the missing worker costs nothing, so the skipped sync still counts as
  // ok.
  expect(await syncOutboxToServiceWorker("1", {})).toMatchObject({ ok: true, status: "skipped_no_controller" });
  expect(await syncOutboxToServiceWorker("1", outbox("queued"))).toMatchObject({ ok: false });
});

test("the copy is taken from the worker's reply, and a silent worker costs 900 ms", async () => {
  const { controller } = fakeServiceWorker({});
  // Only the first request is answered, through the port handed over with it; the second one below
  // meets silence.
  controller.postMessage.mockImplementationOnce((_, [port]) => port.postMessage({ outbox: outbox("queued") }));
  expect(await requestOutboxFromServiceWorker("1")).toEqual(outbox("queued"));

  // Fake timers must be in place before the second request, so that its time limit runs on them
  // and not in real time.
  vi.useFakeTimers();
  const unanswered = requestOutboxFromServiceWorker("1");
  await vi.advanceTimersByTimeAsync(900);
  expect(await unanswered).toBeNull();
});
