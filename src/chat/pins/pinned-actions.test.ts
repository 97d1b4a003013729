/*
 * Checks what the pinned bar's buttons do to the store of a signed-in user. Each test builds a
 * fresh store in which messages 20 and 30 are loaded, calls an action and reads the result back.
 * The jump itself is a mock that records the index it was given.
 */
import { expect, test, vi } from "vitest";
import { signedInStore } from "../../testing/app-store";
import { incoming, PEER_KEY } from "../../testing/messages";
import { createPinnedMessagesUiActions } from "./pinned-actions";

function pinned(ids: number[], active: number) {
  const store = signedInStore({
    conversations: { [PEER_KEY]: [incoming(20), incoming(30)] },
    pinnedMessages: { [PEER_KEY]: ids },
    pinnedMessageActive: { [PEER_KEY]: active },
  });
  const effects = { jumpToDrawnMessage: vi.fn(() => true) };
  const activeId = () => store.get().pinnedMessageActive[PEER_KEY];
  return { store, activeId, ...effects, ...createPinnedMessagesUiActions({ store, ...effects }) };
}

// The pins stand in the order 30, 20, 10. The step on from 10 wraps to 30; 99 is no pin, so its
// step starts at the first, 30, and lands on 20.
test.each([
  [20, "activateNextForSelected", 10],
  [10, "activateNextForSelected", 30],
  [30, "activatePrevForSelected", 10],
  [99, "activateNextForSelected", 20],
  [20, "unpinActiveForSelected", 30],
] as const)("with %i active, %s makes it %i", (active, action, expected) => {
  const pins = pinned([30, 20, 10], active);
  expect(pins[action]()).toBe(true);
  expect(pins.activeId()).toBe(expected);
});

test("unpinning the only pin removes the chat from both maps", () => {
  const pins = pinned([30], 30);
  pins.unpinActiveForSelected();
  expect([pins.store.get().pinnedMessages, pins.store.get().pinnedMessageActive]).toEqual([{}, {}]);
  expect(pins.unpinActiveForSelected()).toBe(false);
});

test("the jump goes to a loaded pin only", () => {
  const pins = pinned([30, 10], 10);
  expect(pins.jumpToActiveForSelected()).toBe(false);
  pins.activateNextForSelected();
  expect(pins.jumpToActiveForSelected()).toBe(true);
  // Pin 10 is not loaded, so the first jump never got here; message 30 is the second loaded one,
  // hence index 1.
  expect(pins.jumpToDrawnMessage.mock.calls).toEqual([[1]]);
});
