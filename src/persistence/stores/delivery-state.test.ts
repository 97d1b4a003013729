/*
 * Checks the outbox reducers together with the guards that read their result: each change goes
 * through applyOutboxFromSource or applyOutboxLocal, and the tests look at the sync stamps, the
 * outbox and the chat lines that come out.
 */
import { expect, test } from "vitest";
import { signedInState } from "../../testing/app-store";
import { BASE_TS, outboxEntry, PEER_KEY, SELF_ID, unsent } from "../../testing/messages";
import { addOutboxEntry } from "../outbox/outbox-records";
import { canDrainOutbox, needsOutboxReconcile, shouldMirrorOutbox } from "./delivery-guards";
import { applyOutboxFromSource, applyOutboxLocal } from "./delivery-state";

const outbox = { [PEER_KEY]: [outboxEntry("a")] };
const stamp = expect.any(Number);

test("a slice's status tells where it came from, and a local edit does not hide that", () => {
  const cached = applyOutboxFromSource(signedInState(), outbox, { source: "cache" });
  const edited = applyOutboxLocal(cached, outbox);
  expect(edited.deliverySync.outbox).toEqual({
    loaded: true,
    source: "cache",
    reconcilePending: true,
    lastLocalAt: stamp,
    lastServerAt: null,
  });
  // The outbox is loaded by now, so the first answer rests on reconcilePending alone; the second
  // fails because selfId is another user's.
  expect([needsOutboxReconcile(edited, SELF_ID), needsOutboxReconcile(edited, "other")]).toEqual([true, false]);
  expect(applyOutboxFromSource(edited, {}).deliverySync.outbox).toMatchObject({
    source: "server",
    reconcilePending: false,
    lastServerAt: stamp,
  });
  // Only the stamp of the changed slice is replaced.
  expect(edited.deliverySync.drafts.loaded).toBe(false);
});

test("only the owning tab drains, and only the own outbox is mirrored", () => {
  const state = signedInState({ outbox });
  expect([canDrainOutbox(state), canDrainOutbox({ ...state, netLeader: false })]).toEqual([true, false]);
  expect([shouldMirrorOutbox(state, SELF_ID), shouldMirrorOutbox(state, "other")]).toEqual([true, false]);
});

// Entries are added one at a time, and from the 61st on each addition pushes out the oldest. So m0
// and m1 go: m1 was queued and its line turns to error, while m0 was already sending and its line
// keeps that status.
test("a waiting message pushed out of a full outbox is marked as failed", () => {
  const ids = Array.from({ length: 62 }, (_, index) => `m${index}`);
  const entries = ids.map((id, index) =>
    outboxEntry(id, { ts: BASE_TS + index, status: index === 0 ? "sending" : "queued" }),
  );
  const lines = entries.map(({ localId, status }) => unsent(localId, { status }));
  const state = entries.reduce(
    (next, entry) => applyOutboxLocal(next, addOutboxEntry(next.outbox, PEER_KEY, entry)),
    signedInState({ conversations: { [PEER_KEY]: lines } }),
  );
  expect(state.outbox[PEER_KEY]).toEqual(entries.slice(2));
  expect(state.conversations[PEER_KEY]?.slice(0, 3).map((line) => line.status)).toEqual(["sending", "error", "queued"]);
});
