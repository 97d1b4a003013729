/*
 * Drives the read-receipt feature against a signed-in store and a recorded `send`, and checks both
 * what the user has read and what the server is told. `reader` prepares one direct chat with three
 * messages. A test then calls the feature, moves the fake clock and compares the sent frames with
 * the marks in the store. The clock is fake because a receipt may wait for its chat's gap to pass,
 * so pending timers must run before a test can tell that nothing more is sent.
 */
import { expect, test, vi } from "vitest";
import { ONLINE, OUTAGE } from "../../testing/app-store";
import { setPageHidden } from "../../testing/fakes/fake-tabs";
import { BASE_TS, incoming, outgoing, PEER_ID, PEER_KEY, SELF_ID } from "../../testing/messages";
import { signedIn } from "../../testing/signed-in";
import { loadLastReadForUser } from "../stores/last-read";
import { createReadReceiptsFeature } from "./read-receipts";

function reader(unread = 0) {
  vi.useFakeTimers();
  const { store, send, sent } = signedIn({
    friends: [{ id: PEER_ID, online: true, unread, last_seen_at: null }],
    conversations: { [PEER_KEY]: [incoming(1), incoming(2), outgoing(3)] },
  });
  const receipts = createReadReceiptsFeature({ store, send });
  return {
    store,
    sent,
    receipts,
    // A frame for a whole direct chat has no `up_to_id` and would show up here as false.
    reportedIds: () => sent.map((frame) => "up_to_id" in frame && frame.up_to_id),
    seeInRoom: (id: number) => receipts.recordRoomLastReadEntry("room:r", incoming(id)),
  };
}

test.each([
  ["the whole chat", 2, undefined, [{}], 0, 3],
  ["up to the newest incoming message", 2, 2, [{ up_to_id: 2 }], 0, 2],
  ["only part of what is unread", 2, 1, [{ up_to_id: 1 }], 2, 1],
  ["a chat with nothing unread", 0, undefined, [], 0, undefined],
])("reading %s", (_, unread, upToId, frames, unreadAfter, markId) => {
  const { store, sent, receipts } = reader(unread);
  receipts.maybeSendMessageRead(PEER_ID, upToId);
  // The repeated call must add no frame: by then the counter is cleared or the mark no longer
  // rises. With two unread and `upToId` 1, the counter stays at 2, because incoming message 2 is
  // newer.
  receipts.maybeSendMessageRead(PEER_ID, upToId);
  vi.runAllTimers();
  expect(sent).toEqual(frames.map((frame) => ({ type: "message_read", peer: PEER_ID, ...frame })));
  expect(store.get().friends[0]?.unread).toBe(unreadAfter);
  expect(loadLastReadForUser(SELF_ID)[PEER_KEY]).toEqual(markId && { id: markId, ts: BASE_TS + markId });
});

test("of a burst the first and the newest message are reported, and a mark never falls", () => {
  const { store, reportedIds, seeInRoom } = reader();
  // Message 5 is reported at once and starts the gap. 6 and 7 only raise the mark, and 4 is below
  // it and ignored.
  for (const id of [5, 6, 7, 4]) seeInRoom(id);
  expect(store.get().lastRead).toEqual({ "room:r": { id: 7, ts: BASE_TS + 7 } });
  // One millisecond before the room gap of 1200 ends, 7 must still be waiting. The late receipt
  // names the mark of that moment, so 6 is not reported.
  vi.advanceTimersByTime(1199);
  expect(reportedIds()).toEqual([5]);
  vi.runAllTimers();
  expect(reportedIds()).toEqual([5, 7]);
});

test("what was read without a connection is reported once it is back", () => {
  const { store, reportedIds, seeInRoom, receipts } = reader();
  store.set(OUTAGE);
  seeInRoom(5);
  vi.runAllTimers();
  expect(reportedIds()).toEqual([]);
  store.set(ONLINE);
  receipts.sendWaitingReceipts();
  // The first call took the chat off the waiting list, so this one finds nothing to send.
  receipts.sendWaitingReceipts();
  expect(reportedIds()).toEqual([5]);
});

test("a receipt that may have been lost with the connection is repeated", () => {
  const { reportedIds, seeInRoom, receipts } = reader();
  seeInRoom(5);
  vi.runAllTimers();
  // In the first round the receipt is 1200 ms old, the time the timers ran, and is sent again. In
  // the second the repeat is exactly 60,000 ms old, which no longer counts as doubtful.
  for (const awayMs of [0, 60_000]) {
    vi.advanceTimersByTime(awayMs);
    receipts.onDisconnect();
    receipts.sendWaitingReceipts();
  }
  expect(reportedIds()).toEqual([5, 5]);
});

test("a hidden page reads nothing", () => {
  const { store, sent, receipts, seeInRoom } = reader(2);
  const before = store.get();
  setPageHidden(true);
  receipts.maybeSendMessageRead(PEER_ID);
  receipts.maybeSendMessageRead(PEER_ID, 2);
  seeInRoom(5);
  expect([sent, store.get()]).toEqual([[], before]);
});
