/*
 * Checks when a change whose answer was lost with the connection is sent again. The tests cut the
 * connection after a change and then feed in history rows, which show what the server has. A
 * repeat is due only if the row still holds the value from before the change.
 */
import { expect, test, vi } from "vitest";
import type { OutgoingFrame, Send } from "../../core/model/frames/gateway-message";
import { signedInStore } from "../../testing/app-store";
import { incoming, outgoing, PEER_KEY } from "../../testing/messages";
import { createLostChanges } from "./lost-changes";

const EDIT: OutgoingFrame = { type: "message_edit", id: 1, text: "в девять" };
const DELETION: OutgoingFrame = { type: "message_delete", id: 1 };
const REACTION: OutgoingFrame = { type: "reaction_set", id: 2, emoji: "👍" };

/**
 * Message 1 starts as "в семь". That is the earlier value with which the text in a history row is
 * compared.
 */
function setUp() {
  const conversations = { [PEER_KEY]: [outgoing(1, { text: "в семь" }), incoming(2)] };
  const sendFrame = vi.fn<Send>(() => true);
  return { sendFrame, ...createLostChanges(signedInStore({ conversations }), sendFrame) };
}

test.each<[string, OutgoingFrame, object | null, number]>([
  ["an edit that the server lacks", EDIT, { id: 1, text: "в семь" }, 2],
  ["an edit that it has", EDIT, { id: 1, text: "в девять" }, 1],
  ["an edit that another device has overtaken", EDIT, { id: 1, text: "в десять" }, 1],
  ["a deletion that it lacks", DELETION, { id: 1, text: "в семь" }, 2],
  ["a deletion that it has", DELETION, null, 1],
  ["a reaction that it lacks", REACTION, { id: 2 }, 2],
  ["a reaction that it has", REACTION, { id: 2, reactions: { counts: { "👍": 1 }, mine: "👍" } }, 1],
])("%s is sent as often as it must be", (_, frame, row, times) => {
  const { send, sendFrame, onDisconnect, onHistory } = setUp();
  send(frame);
  onDisconnect();
  // The first answer settles the matter and takes the change off the lost ones, so a copy of the
  // same answer must not cause another repeat. Null becomes an empty list, in which a deletion
  // finds no row to act on.
  for (const _ of ["the answer", "its copy"]) onHistory({ type: "history_result", rows: row ? [row] : [] });
  expect(sendFrame).toHaveBeenCalledTimes(times);
});

test("a lost edit does not overwrite the one that was made after the return", () => {
  const { send, sendFrame, onDisconnect, onHistory } = setUp();
  send(EDIT);
  onDisconnect();
  const newer: OutgoingFrame = { ...EDIT, text: "в десять" };
  send(newer);
  // The server has written this answer before it read the newer edit.
  onHistory({ type: "history_result", rows: [{ id: 1, text: "в семь" }] });
  // A third call with "в девять" would undo the newer text.
  expect(sendFrame.mock.calls).toEqual([
    [EDIT, undefined],
    [newer, undefined],
  ]);
});

// The refusal names no message, so it counts for the first unanswered change that it could be
// about. Once answered, nothing is left for `onDisconnect` to mark as lost, even if a row shows
// the old text.
test.each([
  { type: "message_edited", id: 1 },
  { type: "message_edited", ok: false, reason: "too_late" },
])("after %j an edit is not repeated", (answer) => {
  const { send, sendFrame, noteAnswer, onDisconnect, onHistory } = setUp();
  send(EDIT);
  noteAnswer(answer);
  onDisconnect();
  onHistory({ type: "history_result", rows: [{ id: 1, text: "в семь" }] });
  expect(sendFrame).toHaveBeenCalledOnce();
});
