/*
 * Plays the server to a history engine on a fake clock and checks which preview requests go out,
 * and in what order. A shared helper builds a client with 41 contacts and one room, and returns a
 * function that reconnects and reports the chats asked within two seconds. The tests feed in
 * answers, deletions and refusals by hand and move the clock past the queue's delays, so each
 * expectation depends on the time advanced before it.
 */
import { expect, test, vi } from "vitest";
import { dmKey } from "../../../core/model/chat-target";
import { historyRig, idRange, useFakeClock, wireRow } from "../../../testing/history-rig";
import { incoming, SELF_ID } from "../../../testing/messages";
import { room } from "../../../testing/rooms";

/**
 * Only contact 3 is unread. Its message is too old for the 30 most recent chats, 40 down to 11, so
 * it is asked because of its unread count alone.
 */
const contact = (number: number) => ({
  id: `${number}`,
  online: false,
  unread: number === 3 ? 1 : 0,
  last_seen_at: null,
});

/** Contacts 1 to 40, each with a message that is newer than the last contact's, and contact 41 with none. */
async function clientWithChats() {
  useFakeClock();
  const chats = idRange(1, 40).map((number) => [dmKey(`${number}`), [incoming(number)]]);
  const rig = historyRig([], {
    selected: null,
    friends: idRange(1, 41).map(contact),
    groups: [room("g")],
    conversations: Object.fromEntries(chats),
  });

  rig.history.refreshPreviews();
  await vi.dynamicImportSettled();

  function comeBack(): string[] {
    rig.requests.length = 0;
    rig.reconnect();
    rig.history.refreshPreviews();
    // Enough for all 33 chats: a drain takes 20 of them and the next follows 120 ms later, so two
    // drains are over after 240 ms.
    vi.advanceTimersByTime(2000);
    return rig.requests.map(({ peer, room: roomId }) => peer ?? roomId ?? "");
  }

  return { rig, comeBack };
}

test("each sign-in refreshes the listed rooms, the unread and the most recent chats, and only once those with nothing to show", async () => {
  const { rig, comeBack } = await clientWithChats();
  const likeliest = ["3", ...idRange(11, 40).reverse().map(String)];
  expect(comeBack()).toEqual(["g", ...likeliest, "41"]);

  rig.receive({ type: "history_result", peer: "41", before_id: 0, rows: [], preview: true });
  expect(comeBack()).toEqual([]);
  rig.disconnect();
  // The room is left out because no room list has come since the connection was lost, and contact
  // 41 because even an empty answer settles it.
  expect(comeBack()).toEqual(likeliest);
  rig.receive({ type: "groups", groups: [{ id: "g" }] });
  // A new boards array, even an empty one, shows that the room lists have come on this connection.
  rig.receive({ type: "boards", boards: [] });
  expect(comeBack()).toEqual(["g"]);
});

test("a preview that was lost with the connection is asked for again", async () => {
  const { rig, comeBack } = await clientWithChats();
  comeBack();
  // Losing the connection gives back the preview budget of chats without an answer, or contact 41
  // could be held back by its first request.
  rig.disconnect();
  expect(comeBack()).toContain("41");
});

test("a tab that does not own the connection asks only for chats that have nothing to show", async () => {
  const { rig, comeBack } = await clientWithChats();
  rig.store.set({ netLeader: false });
  expect(comeBack()).toEqual(["41", "g"]);
});

test("a refused request for a room's unread messages doesn't make the connection slow", async () => {
  useFakeClock();
  const rig = historyRig([], { selected: null, groups: [room("g")] });
  rig.history.refreshPreviews();
  await vi.dynamicImportSettled();
  vi.advanceTimersByTime(200);
  const rows = [{ id: 9, from: "1", ts: 9, text: "привет" }];
  rig.receive({ type: "history_result", room: "g", preview: true, before_id: 0, read_up_to_id: 1, rows });
  expect(rig.requests.at(-1)).toMatchObject({ room: "g", since_id: 1 });
  rig.history.clearPendingRequests();
  vi.advanceTimersByTime(6000);
  rig.open();
  expect(rig.requests.at(-1)).toMatchObject({ before_id: 0, limit: 200 });
});

test("a room's unread messages are fetched for its badge, but not twice", async () => {
  const { rig, comeBack } = await clientWithChats();
  const answer = (fields: object) => rig.receive({ type: "history_result", room: "g", preview: true, ...fields });
  const row = (id: number) => ({ id, from: "1", ts: id, text: "привет" });
  comeBack();
  answer({ before_id: 0, has_more: true, read_up_to_id: 50, rows: [row(54)] });
  expect(rig.requests.at(-1)).toEqual({ type: "history", room: "g", since_id: 50, limit: 100, preview: true });
  answer({ since_id: 50, read_up_to_id: 50, rows: idRange(51, 54).map(row) });
  expect(rig.store.get().conversations["room:g"]).toHaveLength(4);

  const { length } = rig.requests;
  // The delta's answer has closed the exchange, so a repeated preview finds no open request and
  // starts no fetch.
  answer({ before_id: 0, has_more: true, read_up_to_id: 50, rows: [row(54)] });
  expect(rig.requests).toHaveLength(length);
});

// None of these pages is a preview or has before_id 0, so the room's request stays open. The delta
// brings 53 and 54 but tells nothing of 51 and 52, so the fetch must still start at 50.
test.each([
  ["an older page", { before_id: 41, rows: [wireRow(40)] }],
  ["a delta", { since_id: 52, rows: [wireRow(53), wireRow(54)] }],
  ["a page without bounds", { rows: [wireRow(40)] }],
])("a room's unread messages are fetched for its badge also when %s overtakes the preview", async (_, page) => {
  const { rig, comeBack } = await clientWithChats();
  comeBack();
  rig.receive({ type: "history_result", room: "g", ...page });
  const preview = { before_id: 0, has_more: true, read_up_to_id: 50, rows: [wireRow(54)], preview: true };
  rig.receive({ type: "history_result", room: "g", ...preview });
  expect(rig.requests.at(-1)).toEqual({ type: "history", room: "g", since_id: 50, limit: 100, preview: true });
});

test("a room's unread messages are asked for once, also when the answer does not say what it answers", async () => {
  const { rig, comeBack } = await clientWithChats();
  comeBack();
  // The first answer starts the fetch, the second passes for the answer to that fetch, and the
  // third finds nothing open.
  for (let answers = 0; answers < 3; answers++) {
    rig.receive({
      type: "history_result",
      room: "g",
      preview: true,
      before_id: 0,
      read_up_to_id: 50,
      rows: [{ id: 54, from: "1", ts: 54, text: "привет" }],
    });
  }
  expect(rig.requests.filter(({ since_id }) => since_id)).toHaveLength(1);
});

test("when the newest message of a closed chat is deleted, the one before it is asked for, once", async () => {
  const { rig, comeBack } = await clientWithChats();
  const previewOf40 = { type: "history", peer: "40", before_id: 0, limit: 1, preview: true };
  comeBack();
  rig.receive({ type: "history_result", peer: "40", before_id: 0, rows: [], preview: true });
  rig.requests.length = 0;
  // Gaps of 900 ms are shorter than the pause of 1000 ms, so a further deletion starts the pause
  // over.
  for (const id of [39, 40, 38]) {
    rig.receive({ type: "message_deleted", ok: true, id, from: "40", to: SELF_ID });
    vi.advanceTimersByTime(900);
  }
  expect(rig.requests).toEqual([]);
  vi.advanceTimersByTime(900);
  expect(rig.requests).toEqual([previewOf40]);

  // The next deletion overtakes the answer.
  rig.receive({ type: "message_deleted", ok: true, id: 37, from: "40", to: SELF_ID });
  // This answer holds the very message that was deleted. The chat stays queued, because the
  // deletion has already struck the earlier request off the unanswered ones.
  rig.receive({ type: "history_result", peer: "40", before_id: 0, rows: [wireRow(37)], preview: true });
  vi.advanceTimersByTime(1800);
  expect(rig.requests).toEqual([previewOf40, previewOf40]);
});

test("after an error, the chats without an answer are asked for again, later, slowly and not for ever", async () => {
  const { rig } = await clientWithChats();
  const askedWithin = (ms: number) => {
    rig.requests.length = 0;
    vi.advanceTimersByTime(ms);
    return rig.requests.map(({ peer, room: roomId }) => peer ?? roomId);
  };
  rig.reconnect();
  rig.history.refreshPreviews();
  expect(askedWithin(120)).toHaveLength(20);

  rig.history.clearPendingRequests();
  rig.receive({ type: "history_result", room: "g", before_id: 0, rows: [], preview: true });
  rig.history.refreshPreviews();
  expect(askedWithin(29_000)).toEqual([]);
  // The pause ends after 30 seconds, and then one chat goes every 500 ms: at 30.0, 30.5 and 31.0
  // seconds. The room has been answered and is skipped.
  expect(askedWithin(2000)).toEqual(["3", "40", "39"]);

  const repeats: unknown[] = [];
  for (let refusals = 0; refusals < 100; refusals++) {
    rig.history.clearPendingRequests();
    repeats.push(...askedWithin(31_000));
  }
  // Three attempts are the limit. Contact 40 has used two before this loop, contact 41 none.
  expect(repeats.filter((id) => id === "40")).toHaveLength(1);
  expect(repeats.filter((id) => id === "41")).toHaveLength(3);
  rig.history.clearPendingRequests();
  expect(askedWithin(600_000)).toEqual([]);
});
