import { expect, test, vi } from "vitest";
import { BASE_TS, incoming, outgoing, PEER_ID, PEER_KEY, SELF_ID } from "../../testing/messages";
import { signedIn } from "../../testing/signed-in";
import { loadLastReadForUser } from "../stores/last-read";
import { createReadReceiptsFeature } from "./read-receipts";

function reader(unread: number) {
  vi.useFakeTimers();
  const { store, send, sent } = signedIn({
    friends: [{ id: PEER_ID, online: true, unread, last_seen_at: null }],
    conversations: { [PEER_KEY]: [incoming(1), incoming(2), outgoing(3)] },
  });
  return { store, sent, receipts: createReadReceiptsFeature({ store, send }) };
}

test.each([
  ["the whole chat", 2, undefined, [{}], 0, 3],
  ["up to the newest incoming message", 2, 2, [{ up_to_id: 2 }], 0, 2],
  ["only part of what is unread", 2, 1, [{ up_to_id: 1 }], 2, 1],
  ["a chat with nothing unread", 0, undefined, [], 0, undefined],
])("reading %s", (_, unread, upToId, frames, unreadAfter, markId) => {
  const { store, sent, receipts } = reader(unread);
  receipts.maybeSendMessageRead(PEER_ID, upToId);
  receipts.maybeSendMessageRead(PEER_ID, upToId);
  expect(sent).toEqual(frames.map((frame) => ({ type: "message_read", peer: PEER_ID, ...frame })));
  expect(store.get().friends[0]?.unread).toBe(unreadAfter);
  expect(loadLastReadForUser(SELF_ID)[PEER_KEY]).toEqual(markId && { id: markId, ts: BASE_TS + markId });
});

test("a room's mark only rises, at most once in 1.2 s, and each rise is reported", () => {
  const { store, sent, receipts } = reader(0);
  for (const [id, pauseMs] of [
    [5, 1199],
    [6, 1],
    [4, 0],
    [7, 0],
  ] as const) {
    receipts.recordRoomLastReadEntry("room:r", incoming(id));
    vi.advanceTimersByTime(pauseMs);
  }
  receipts.maybeRecordLastRead(PEER_KEY);
  expect(sent).toEqual([5, 7].map((up_to_id) => ({ type: "message_read", room: "r", up_to_id })));
  expect(store.get().lastRead).toEqual({ "room:r": { id: 7, ts: BASE_TS + 7 } });
});
