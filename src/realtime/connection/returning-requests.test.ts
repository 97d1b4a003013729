/*
 * Expects of `keepUntilResumed` that requests made during a resumption wait for the store to
 * change, and that some are given up by then. Each test starts with the same unfinished sign-in,
 * makes its requests, and then changes the store, since no call announces the session's return.
 */
import { expect, test, vi } from "vitest";
import type { CallModalState } from "../../core/model/dialogs/modal-state";
import type { Send } from "../../core/model/frames/gateway-message";
import { signedInStore } from "../../testing/app-store";
import { PEER_ID, SELF_ID } from "../../testing/messages";
import { keepUntilResumed } from "./returning-requests";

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
  const store = signedInStore({ authed: false, conn: "connecting", authMode: "auto" });
  const sendFrame = vi.fn(() => true);
  const send = keepUntilResumed(store, sendFrame);
  expect(send({ type: "message_edit", id: 1, text: "a" })).toBe(true);
  store.set({ conn: "connected" });
  expect(sendFrame).not.toHaveBeenCalled();
  send({ type: "auth", session: "a" });
  // The one call so far is the sign-in frame, which is why the final count is 1 plus the expected
  // one.
  expect(sendFrame).toHaveBeenCalledOnce();

  store.set(outcome);
  // A second change of the store shows that the wait ends with the first.
  store.set({ authed: true, selfId: "another" });
  expect(sendFrame).toHaveBeenCalledTimes(1 + expected);
});

test("of several calls that the caller has placed meanwhile, only the one not given up rings", () => {
  const store = signedInStore({ authed: false, conn: "connecting", authMode: "auto" });
  const sendFrame = vi.fn<Send>(() => true);
  const send = keepUntilResumed(store, sendFrame);
  for (const local_id of ["a", "b"]) {
    store.set({ modal: null });
    // The dialog is closed and opened anew, so each call belongs to a dialog object of its own.
    store.set({ modal: creatingCall() });
    send({ type: "call_create", mode: "audio", local_id, peer: PEER_ID });
  }
  store.set({ authed: true, conn: "connected" });
  expect(sendFrame.mock.calls.map(([frame]) => frame)).toMatchObject([{ local_id: "b" }]);
});

test("after an outage a chat is not cleared any more, but an edit is made", () => {
  vi.useFakeTimers();
  const store = signedInStore({ authed: false, conn: "connecting", authMode: "auto" });
  const sendFrame = vi.fn<Send>(() => true);
  const send = keepUntilResumed(store, sendFrame);
  send({ type: "chat_clear", peer: PEER_ID });
  send({ type: "message_edit", id: 1, text: "a" });
  // The clock must move before the session returns, because the age of a request is judged at that
  // moment.
  vi.advanceTimersByTime(60_000);
  store.set({ authed: true, conn: "connected" });
  expect(sendFrame.mock.calls.map(([{ type }]) => type)).toEqual(["message_edit"]);
});
