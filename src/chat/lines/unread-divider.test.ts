/*
 * Checks where the unread divider stands and which count it shows, then how many unread messages a
 * room has. Each case overrides a few defaults of a direct chat with six messages. An expected
 * index of -1 with a count of 0 means no divider.
 */
import { expect, test } from "vitest";
import { signedInState } from "../../testing/app-store";
import { BASE_TS, incoming, outgoing, PEER_ID } from "../../testing/messages";
import { countRoomUnread } from "../room-unread";
import { computeUnreadDivider } from "./unread-divider";

/**
 * Message n stands at index n - 1. Read up to id 1, the next incoming message is 3, at index 2,
 * and the count of 4 covers messages 3 to 6, own ones included.
 */
const msgs = [incoming(1), outgoing(2), incoming(3), outgoing(4), incoming(5), outgoing(6)];
const FILE = { kind: "file", name: "a.jpg", size: 1, fileId: "f" } as const;
const contactWith = (unread: number) => [{ id: PEER_ID, online: true, unread, last_seen_at: null }];

test.each([
  ["the mark's id, passing over own messages", { lastRead: { id: 1 } }, 2, 4],
  ["the mark's time when it has no id", { lastRead: { id: 0, ts: BASE_TS + 3 } }, 4, 2],
  ["an own text from another device, after an absence", { lastRead: { id: 1 }, wasAway: true }, -1, 0],
  [
    "neither a text that this device had still to send, nor a file",
    {
      msgs: [incoming(1), incoming(2), outgoing(3, { localId: "a" }), outgoing(4, { attachment: FILE })],
      lastRead: { id: 1 },
      wasAway: true,
    },
    1,
    3,
  ],
  ["nothing when only own messages follow the mark", { lastRead: { id: 5 } }, -1, 0],
  ["the contact's count before the mark", { friends: contactWith(2), lastRead: { id: 3 } }, 2, 4],
  ["the contact's count as far as the chat has loaded", { friends: contactWith(9), lastRead: { id: 3 } }, 0, 6],
  ["the contact's count when all was read on another device", { friends: contactWith(0), lastRead: { id: 1 } }, -1, 0],
  ["the saved anchor before all else", { savedAnchor: { msgKey: "id:1" }, friends: contactWith(2) }, 0, 6],
  ["the top of a window that starts below it", { lastRead: { id: 1 }, virtualStart: 3 }, 3, 4],
  ["nothing during a search", { lastRead: { id: 1 }, searchActive: true }, -1, 0],
])("the divider follows %s", (_, options, unreadInsertIdx, unreadCount) => {
  // The case is spread last, so it can replace any default, `msgs` included.
  const divider = computeUnreadDivider({
    msgs,
    searchActive: false,
    selected: { kind: "dm", id: PEER_ID },
    friends: [],
    lastRead: undefined,
    savedAnchor: undefined,
    virtualStart: 0,
    ...options,
  });
  expect(divider).toMatchObject({ unreadInsertIdx, unreadCount });
});

// Unlike the divider, this count leaves out own messages: after id 1 only 3 and 5 remain, which
// makes 2. An empty mark and a direct chat both give 0.
test.each([
  ["room:1", { id: 1 }, 2],
  ["room:1", { ts: BASE_TS + 3 }, 1],
  ["room:1", {}, 0],
  ["dm:1", { id: 1 }, 0],
])("%s read up to %j has %i unread", (key, mark, count) => {
  expect(countRoomUnread(key, signedInState({ conversations: { [key]: msgs }, lastRead: { [key]: mark } }))).toBe(
    count,
  );
});
