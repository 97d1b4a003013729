/*
 * Checks the gathering of previews against a real store and the real frame handlers. `receive`
 * offers each frame to the batch first and passes it to the dispatcher only when the batch
 * declines it. Fake timers hold the gathering period open until a test runs them, and `passes`
 * counts the store updates.
 */
import { beforeEach, expect, test, vi } from "vitest";
import type { GatewayMessage } from "../../../core/model/frames/gateway-message";
import { signedInStore } from "../../../testing/app-store";
import { frameServices } from "../../../testing/signed-in";
import { frameContext, handleServerMessage } from "../dispatcher";
import { applyHistoryResults } from "./history-handlers";
import { createPreviewBatch } from "./preview-batch";

beforeEach(() => void vi.useFakeTimers());

const previewOf = (peer: string, id: number) => ({
  type: "history_result",
  preview: true,
  before_id: 0,
  has_more: true,
  peer,
  rows: [{ id, from: peer, to: "me", text: `№${id}`, ts: id }],
});

function setUp() {
  const store = signedInStore();
  const services = frameServices(store, () => true);
  const batch = createPreviewBatch(store, (frames) => applyHistoryResults(frames, frameContext(store, services)));
  const passes = vi.fn();
  store.subscribe(passes);
  return {
    store,
    passes,
    // The order matters: when `take` declines a frame, it has already applied the previews
    // gathered so far.
    receive: (frame: GatewayMessage) => batch.take(frame) || handleServerMessage(frame, store, services),
    texts: () => Object.values(store.get().conversations).flatMap((lines) => lines.map(({ text }) => text)),
  };
}

test("a run of previews is drawn once, and before an edit of one of its messages", () => {
  const { receive, passes, texts } = setUp();
  for (const id of [1, 2, 3]) receive(previewOf(`peer-${id}`, id));
  expect(passes).not.toHaveBeenCalled();
  vi.runAllTimers();
  expect(passes).toHaveBeenCalledOnce();

  receive(previewOf("peer-4", 4));
  // No timer runs between the two frames, so the text can be «новый» only if the edit itself
  // caused the waiting preview to be applied first.
  receive({ type: "message_edited", id: 4, from: "peer-4", to: "me", text: "новый" });
  expect(texts()).toEqual(["№1", "№2", "№3", "новый"]);
});

test("previews that a logout overtakes are dropped", () => {
  const { store, receive, texts } = setUp();
  receive(previewOf("peer", 1));
  // The user changes while the preview is waiting, so the id remembered by the batch no longer
  // matches when the timer fires.
  store.set({ selfId: "another" });
  vi.runAllTimers();
  expect(texts()).toEqual([]);
});
