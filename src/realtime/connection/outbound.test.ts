/*
 * Drives frames from `send` to a mocked gateway, together with the code for lost changes, and
 * counts or compares what the mock receives. The first tests are about requests that must not go
 * out twice, the next about those that wait while a session is being resumed, the rest about
 * changes whose answer was lost with the connection. For these the order matters: a frame is sent,
 * `onSessionLost` follows, and then `onGreeted` or `onHistory` may bring a repeat. First sendings
 * and repeats reach the same mock, so an expected count covers both.
 */
import { expect, test, vi } from "vitest";
import type { AppState } from "../../core/model/app-state";
import type { CallModalState } from "../../core/model/dialogs/modal-state";
import type { OutgoingFrame, Send } from "../../core/model/frames/gateway-message";
import { signedInStore } from "../../testing/app-store";
import { incoming, outgoing, PEER_ID, PEER_KEY, SELF_ID } from "../../testing/messages";
import { createLostChanges } from "./lost-changes";
import { createOutbound } from "./outbound";

/**
 * With `authed` false and the automatic sign-in under way, `keepUntilResumed` holds a request back
 * and answers true for it.
 */
const RETURNING = { authed: false, conn: "connecting", authMode: "auto" } as const;

function setUp(state: Partial<AppState> = {}) {
  const store = signedInStore(state);
  const toGateway = vi.fn<Send>(() => true);
  // The repeats go straight to the mock, past `send`, so neither the check for double requests nor
  // the wait for a session applies to them.
  const lostChanges = createLostChanges(store, toGateway);
  // The order of the spreads matters. `noteAnswer` and `onLogout` exist in both parts, and the
  // later one wins, so the tests call the outbound versions, which also clear the single requests
  // and pass the event on to `lostChanges`.
  return { store, toGateway, ...lostChanges, ...createOutbound(store, toGateway, () => lostChanges) };
}

const CREATE: OutgoingFrame = { type: "board_create", name: "1" };
const JOIN: OutgoingFrame = { type: "group_invite_response", group_id: "g", accept: true };
const answer = (accept: boolean): OutgoingFrame => ({ type: "authz_response", peer: "1", accept });
const invite = (...members: string[]): OutgoingFrame => ({ type: "group_add", group_id: "g", members });

// The number counts frames at the gateway, while both calls return true in each row: a held-back
// double looks like a sent one to its caller. What makes a double depends on the frame. A second
// creation is one even under another name, an invitation only with the same members, and of two
// opposite answers the first one stands.
test.each<[string, OutgoingFrame, OutgoingFrame, number]>([
  ["a creation, even with another name,", CREATE, { type: "board_create", name: "2" }, 1],
  ["the same invitation", invite("1"), invite("1"), 1],
  ["another invitation", invite("1"), invite("2"), 2],
  ["an answer to a request", answer(true), answer(false), 1],
  ["an answer to an invitation", JOIN, JOIN, 1],
  ["a switch", { type: "mute_set", peer: "1", value: true }, { type: "mute_set", peer: "1", value: true }, 2],
])("%s is sent as often as it should be", (_, first, second, times) => {
  const { send, toGateway } = setUp();
  expect([send(first), send(second)]).toEqual([true, true]);
  expect(toGateway).toHaveBeenCalledTimes(times);
});

// A count of 2 means that the event has released the form, 1 that the second sending was still
// taken for a double. An error names no request here and releases the form too, but the result of
// another kind of creation does not.
test.each<[string, (outbound: ReturnType<typeof createOutbound>) => void, number]>([
  ["its answer", ({ noteAnswer }) => noteAnswer({ type: "board_create_result" }), 2],
  ["an error", ({ noteAnswer }) => noteAnswer({ type: "error" }), 2],
  ["a disconnect", ({ onSessionLost }) => onSessionLost(), 2],
  ["another answer", ({ noteAnswer }) => noteAnswer({ type: "group_create_result" }), 1],
])("after %s the form is sent %j", (_, event, times) => {
  const { toGateway, ...outbound } = setUp();
  outbound.send(CREATE);
  event(outbound);
  outbound.send(CREATE);
  expect(toGateway).toHaveBeenCalledTimes(times);
});

test("a second invitation into a group can be answered, though the server was silent about the first answer", () => {
  const { send, toGateway, noteAnswer } = setUp();
  send(JOIN);
  // The new invitation releases the answer to the former one. Without it the second JOIN would be
  // a double, as in the table above.
  noteAnswer({ type: "group_invite", group_id: "g", from: "1" });
  send(JOIN);
  expect(toGateway).toHaveBeenCalledTimes(2);
});

test("a request that did not leave can be made again", () => {
  const { send, toGateway } = setUp();
  // A refused frame must not be remembered as under way, or the user's next try would be swallowed
  // and reported as sent.
  toGateway.mockReturnValue(false);
  expect([send(CREATE), send(CREATE)]).toEqual([false, false]);
  expect(toGateway).toHaveBeenCalledTimes(2);
});

const creatingCall = (): CallModalState => ({
  kind: "call",
  callId: "",
  roomName: "",
  mode: "audio",
  from: SELF_ID,
  to: PEER_ID,
  title: "",
  phase: "creating",
  phaseAt: 0,
});

test.each([
  ["goes out once when the session is resumed", { authed: true }, 1],
  ["is dropped when the user logs out instead", { selfId: null }, 0],
])("a returning user's request %s", (_, outcome, expected) => {
  const { store, send, toGateway } = setUp(RETURNING);
  expect(send({ type: "message_edit", id: 1, text: "a" })).toBe(true);
  store.set({ conn: "connected" });
  expect(toGateway).not.toHaveBeenCalled();
  // The sign-in itself cannot wait for the session that it brings, so it passes at once while the
  // edit stays behind.
  send({ type: "auth", session: "a" });
  expect(toGateway).toHaveBeenCalledOnce();

  store.set(outcome);
  // By now the wait has ended either way. Another user's sign-in must not send the edit again, nor
  // send it in their name after the logout.
  store.set({ authed: true, selfId: "another" });
  expect(toGateway).toHaveBeenCalledTimes(1 + expected);
});

test("of several calls that the caller has placed meanwhile, only the one not given up rings", () => {
  const { store, send, toGateway } = setUp(RETURNING);
  for (const local_id of ["a", "b"]) {
    store.set({ modal: null });
    // Each dialog is a new object, and a waiting call is compared with its own by identity. When
    // the session is back, "a" finds the dialog of "b" in place of its own and is dropped, though
    // the two have equal fields.
    store.set({ modal: creatingCall() });
    send({ type: "call_create", mode: "audio", local_id, peer: PEER_ID });
  }
  store.set({ authed: true, conn: "connected" });
  expect(toGateway.mock.calls.map(([frame]) => frame)).toMatchObject([{ local_id: "b" }]);
});

test("after an outage a chat is not cleared any more, but an edit is made", () => {
  vi.useFakeTimers();
  const { store, send, toGateway } = setUp(RETURNING);
  send({ type: "chat_clear", peer: PEER_ID });
  send({ type: "message_edit", id: 1, text: "a" });
  // The fake clock also moves `Date.now`, by which the wait is measured. A minute is beyond the
  // ten seconds that a brief request may wait, while an edit has no such limit.
  vi.advanceTimersByTime(60_000);
  store.set({ authed: true, conn: "connected" });
  expect(toGateway.mock.calls.map(([{ type }]) => type)).toEqual(["message_edit"]);
});

const EDIT: OutgoingFrame = { type: "message_edit", id: 1, text: "в девять" };
const DELETION: OutgoingFrame = { type: "message_delete", id: 1 };
const REACTION: OutgoingFrame = { type: "reaction_set", id: 2, emoji: "👍" };

const CHATS = { conversations: { [PEER_KEY]: [outgoing(1, { text: "в семь" }), incoming(2)] } };

// The row is what the server's history shows after the return, null if the message is not in it.
// An edit is repeated only over the text that it was made on: "в семь" is still the old text, so 2
// sendings, but "в десять" is neither the old nor the new one, so 1.
test.each<[string, OutgoingFrame, object | null, number]>([
  ["an edit that the server lacks", EDIT, { id: 1, text: "в семь" }, 2],
  ["an edit that it has", EDIT, { id: 1, text: "в девять" }, 1],
  ["an edit that another device has overtaken", EDIT, { id: 1, text: "в десять" }, 1],
  ["a deletion that it lacks", DELETION, { id: 1, text: "в семь" }, 2],
  ["a deletion that it has", DELETION, null, 1],
  ["a deletion of what was never shown here", { ...DELETION, id: 3 }, { id: 3, text: "" }, 2],
  ["a reaction that it lacks", REACTION, { id: 2 }, 2],
  ["a reaction that it has", REACTION, { id: 2, reactions: { counts: { "👍": 1 }, mine: "👍" } }, 1],
])("%s is sent as often as it must be", (_, frame, row, times) => {
  const { send, toGateway, onSessionLost, onHistory } = setUp(CHATS);
  send(frame);
  onSessionLost();
  // The same history comes twice, and the second copy must not bring a third sending.
  for (const _ of ["the answer", "its copy"]) onHistory({ type: "history_result", rows: row ? [row] : [] });
  expect(toGateway).toHaveBeenCalledTimes(times);
});

test("a lost edit does not overwrite the one that was made after the return", () => {
  const { send, toGateway, onSessionLost, onHistory } = setUp(CHATS);
  send(EDIT);
  onSessionLost();
  const newer: OutgoingFrame = { ...EDIT, text: "в десять" };
  send(newer);
  // The server has written this answer before it read the newer edit.
  onHistory({ type: "history_result", rows: [{ id: 1, text: "в семь" }] });
  // Both entries have the tag as a second argument, even if undefined, so they came through
  // `send`. A repeat would show as an entry with the frame alone.
  expect(toGateway.mock.calls).toEqual([
    [EDIT, undefined],
    [newer, undefined],
  ]);
});

// A refusal settles a change as well as a success does, and so does a reaction update that names
// no user. The history that follows still shows the old state, which would bring a repeat if the
// change were still open.
test.each<[object, OutgoingFrame]>([
  [{ type: "message_edited", id: 1 }, EDIT],
  [{ type: "message_edited", ok: false, reason: "too_late" }, EDIT],
  [{ type: "reaction_update", id: 2, user: SELF_ID }, REACTION],
  [{ type: "reaction_update", id: 2 }, REACTION],
])("after %j nothing is repeated or asked", (answer, frame) => {
  const { send, toGateway, noteAnswer, onSessionLost, onGreeted, onHistory } = setUp(CHATS);
  send(frame);
  noteAnswer({ type: "", ...answer });
  onSessionLost();
  onGreeted();
  onHistory({ type: "history_result", rows: [{ id: 1, text: "в семь" }, { id: 2 }] });
  expect(toGateway).toHaveBeenCalledOnce();
});

const room = (details: object) => ({ id: "r", name: "Дача", owner_id: SELF_ID, handle: null, ...details });
const profile = (details: object) => ({ profiles: { [SELF_ID]: { id: SELF_ID, display_name: "Анна", ...details } } });
const INFO = { description: "Дом у реки", rules: null };
const PROFILE = { display_name: "Анна", handle: null, bio: "Рисую карты", status: null };
const BLOCK: OutgoingFrame = { type: "block_set", peer: "1", value: true };
const SAVE: OutgoingFrame = { type: "profile_set", ...PROFILE };

// The second column is the state in which the change has already arrived, so that a repeat would
// be needless.
test.each<[OutgoingFrame, Partial<AppState>]>([
  [{ type: "mute_set", peer: "1", value: true }, { muted: ["1"] }],
  [BLOCK, { blocked: ["1"] }],
  [{ type: "group_post_set", group_id: "r", member_id: "1", value: true }, { groups: [room({ post_banned: ["1"] })] }],
  [{ type: "group_rename", group_id: "r", name: "Школа" }, { groups: [room({ name: "Школа" })] }],
  [{ type: "board_rename", board_id: "r", name: "Школа" }, { boards: [room({ name: "Школа" })] }],
  [{ type: "group_set_info", group_id: "r", ...INFO }, { groups: [room(INFO)] }],
  [{ type: "board_set_info", board_id: "r", ...INFO }, { boards: [room(INFO)] }],
  [SAVE, profile(PROFILE)],
])("%j is repeated after the user's sign-ins until it is answered, unless the server has it", (frame, arrived) => {
  const { store, send, toGateway, noteAnswer, onSessionLost, onGreeted, onLogout } = setUp({
    groups: [room({})],
    boards: [room({})],
    ...profile({}),
  });
  const comeBack = () => {
    onSessionLost();
    onGreeted();
  };
  send(frame);
  for (const _ of ["lost", "lost again"]) comeBack();
  // One sending and two repeats. The tags are left out, because only the first frame has passed
  // through `send`.
  expect(toGateway.mock.calls.map(([sent]) => sent)).toEqual([frame, frame, frame]);
  noteAnswer({ type: `${frame.type}_result`, ok: true });
  comeBack();
  expect(toGateway).toHaveBeenCalledTimes(3);

  send(frame);
  // A logout ends the repeats, so the fourth frame is the last until the user sends again.
  onLogout();
  comeBack();
  expect(toGateway).toHaveBeenCalledTimes(4);

  send(frame);
  store.set(arrived);
  comeBack();
  expect(toGateway).toHaveBeenCalledTimes(5);
});

test("of a lost form, what another device has changed since stays", () => {
  const { store, send, toGateway, onSessionLost, onGreeted } = setUp(profile({}));
  send(SAVE);
  onSessionLost();
  store.set(profile({ status: "В отпуске" }));
  onGreeted();
  // The repeat is put together field by field: the bio is the one from the user's form, and the
  // status, which the form had left empty, is the other device's.
  expect(toGateway).toHaveBeenLastCalledWith({ ...SAVE, status: "В отпуске" });
});

test("only the last value is repeated, and one that was saved offline goes out too", () => {
  const { store, send, toGateway, onSessionLost, onGreeted } = setUp({ ...profile({}), ...CHATS });
  const unblock: OutgoingFrame = { ...BLOCK, value: false };
  for (const frame of [BLOCK, unblock]) send(frame);
  onSessionLost();
  // The server still has the first value, so the unblocking is needed. The two frames below are
  // then refused by the gateway.
  store.set({ blocked: ["1"], conn: "connecting", isOutage: true });
  toGateway.mockReturnValue(false);
  for (const frame of [SAVE, EDIT]) send(frame);
  store.set({ conn: "connected", isOutage: false });
  toGateway.mockReset().mockReturnValue(true);
  onGreeted();
  // The profile is noted although it was refused, the edit is not: otherwise the greeting would
  // also ask for its message.
  expect(toGateway.mock.calls).toEqual([[unblock], [SAVE]]);
});

test("a server that never answers a request gets it a few times", () => {
  const { send, toGateway, onSessionLost, onGreeted } = setUp();
  send(BLOCK);
  for (let signIns = 0; signIns < 20; signIns++) {
    onSessionLost();
    onGreeted();
  }
  // The first sending and five repeats, however many sign-ins follow.
  expect(toGateway).toHaveBeenCalledTimes(6);
});

test.each([
  ["and changed", { id: 1, text: "в семь" }, [EDIT]],
  ["once if it is gone", { id: 0, text: "" }, []],
])("the message of a lost edit is asked for by its id %s", (_, row, repeated) => {
  const { send, toGateway, onSessionLost, onGreeted, onHistory } = setUp(CHATS);
  send(EDIT);
  onSessionLost();
  toGateway.mockClear();
  onGreeted();
  onHistory({ type: "history_result", peer: "another", before_id: 2, rows: [] });
  onHistory({ type: "history_result", peer: PEER_ID, before_id: 2, rows: [row] });
  onGreeted();
  // Message 1 is the newest one below 2, so a limit of 1 brings exactly it, or an older one such
  // as 0 if it is gone. The empty history of another chat must not count as the answer, and the
  // second greeting must not ask again.
  const ask = { type: "history", peer: PEER_ID, before_id: 2, limit: 1 };
  expect(toGateway.mock.calls.map(([sent]) => sent)).toEqual([ask, ...repeated]);
});
