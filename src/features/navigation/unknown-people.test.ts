/*
 * Checks whose profiles the client requests for what is on show, and that it does not repeat
 * itself within one connection. Each test fills a store, installs the feature with a recording
 * send and runs the fake timers until no batch is left. The recorded frames are then compared with
 * the people expected.
 */
import { expect, test, vi } from "vitest";
import type { AppState } from "../../core/model/app-state";
import { UNKNOWN_PEER } from "../../core/model/files";
import type { OutgoingFrame } from "../../core/model/frames/gateway-message";
import { signedInStore } from "../../testing/app-store";
import { fileTransfer } from "../../testing/file-transfers";
import { incoming, SELF_ID } from "../../testing/messages";
import { createUnknownPeopleFeature } from "./unknown-people";

/**
 * The first transfer has the room itself as its peer, so only those who accepted it count as
 * people. The last one has no known peer and must not lead to a request.
 */
const fileTransfers = [
  fileTransfer({ peer: "g", room: "g", direction: "out", acceptedBy: ["reader"] }),
  fileTransfer({ peer: "sender" }),
  fileTransfer({ peer: UNKNOWN_PEER }),
];

test.each<[string, Partial<AppState>, string[]]>([
  ["who has got a file in the open group", { selected: { kind: "group", id: "g" }, fileTransfers }, ["reader"]],
  ["whom the files page lists", { page: "files", selected: null, fileTransfers }, ["reader", "sender"]],
])("the names asked for are those of people %s", (_, state, expected) => {
  vi.useFakeTimers();
  const store = signedInStore(state);
  const send = vi.fn(() => true);
  createUnknownPeopleFeature({ store, send }).installEventListeners();
  vi.runAllTimers();
  // Compares the complete list of calls, so an extra request, such as one for the room g, would
  // fail.
  expect(send.mock.calls).toEqual(expected.map((id) => [{ type: "profile_get", id }]));
  vi.useRealTimers();
});

test("of a large group, only the people on show are asked about, once for each connection", () => {
  vi.useFakeTimers();
  // The ids run from 1000 to 5999, one message from each, so every author is a different stranger.
  const members = Array.from({ length: 5000 }, (_, index) => `${1000 + index}`);
  const group = { kind: "group", id: "grp-1" } as const;
  const room = {
    id: group.id,
    name: "Город",
    owner_id: SELF_ID,
    handle: null,
    description: null,
    rules: null,
    members,
  };
  // A display name of null counts as known, because only undefined leads to a request. The user is
  // therefore not asked about, though they own the group.
  const store = signedInStore({
    profiles: { [SELF_ID]: { id: SELF_ID, display_name: null } },
    groups: [room],
    selected: group,
    rightPanel: group,
    conversations: { "room:grp-1": members.map((from, index) => incoming(index + 1, { from })) },
    historyVirtualStart: { "room:grp-1": 2000 },
  });
  const asked = new Set<string>();
  const send = vi.fn((frame: OutgoingFrame) => Boolean("id" in frame && asked.add(String(frame.id))));
  createUnknownPeopleFeature({ store, send }).installEventListeners();
  vi.runAllTimers();
  // One person from each source: the start of the member list, the first line and a later line of
  // the scrolled window, and the end of the chat.
  const onShow = [members[0], members[2000], members[2100], members.at(-1)];
  expect(onShow.map((id) => asked.has(id ?? ""))).toEqual([true, true, true, true]);
  // At most 100 listed members, 240 lines from the window and 240 from the end, which makes 580.
  expect(asked.size).toBeLessThan(600);
  expect(send).toHaveBeenCalledTimes(asked.size);

  // Losing the connection forgets who was asked. No timer runs before the reconnection, so the
  // forgetting cannot wait for the next batch.
  store.set({ conn: "disconnected" });
  store.set({ conn: "connected", rightPanel: null, selected: null });
  vi.runAllTimers();
  // The group's row still names its last author.
  expect(send).toHaveBeenCalledTimes(asked.size + 1);
  vi.useRealTimers();
});
