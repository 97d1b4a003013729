/*
 * Drives the read tracker with fake timers and a mocked layout, and checks that a visible message
 * is reported both normally and after the clock jumps back.
 */
import { expect, test, vi } from "vitest";
import { buildElement } from "../../core/dom/build-element";
import { signedInStore } from "../../testing/app-store";
import { incoming, PEER_ID, PEER_KEY } from "../../testing/messages";
import { createReadTracker } from "./read-tracking";

const HOUR_MS = 3_600_000;

test("what the user sees is read at once, also after the device's clock was set back", () => {
  vi.useFakeTimers();
  // Every element gets the same 100 px box, which puts the only line in view.
  vi.spyOn(Element.prototype, "getBoundingClientRect").mockReturnValue(new DOMRect(0, 0, 100, 100));
  const store = signedInStore({ conversations: { [PEER_KEY]: [incoming(1)] } });
  const host = buildElement("div", {}, [
    buildElement("div", { class: "chat-lines" }, [buildElement("p", { "data-msg-idx": 0 })]),
  ]);
  const maybeSendMessageRead = vi.fn();
  const tracker = createReadTracker(store, host, { maybeSendMessageRead, recordRoomLastReadEntry: vi.fn() });

  for (const changeMs of [0, -HOUR_MS]) {
    vi.setSystemTime(Date.now() + changeMs);
    tracker.scheduleViewportReadUpdate();
    // In the second round the last update seems almost an hour ahead. The wait is capped at 160
    // ms, which leaves 40 ms for the frame.
    vi.advanceTimersByTime(200);
  }
  expect(maybeSendMessageRead.mock.calls).toEqual([
    [PEER_ID, 1],
    [PEER_ID, 1],
  ]);
});
