import { expect, test, vi } from "vitest";
import type { Send } from "../../core/model/frames/gateway-message";
import { signedInStore } from "../../testing/app-store";
import { PEER_ID } from "../../testing/messages";
import { keepUntilResumed } from "./returning-requests";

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
  expect(sendFrame).toHaveBeenCalledOnce();

  store.set(outcome);
  store.set({ authed: true, selfId: "another" });
  expect(sendFrame).toHaveBeenCalledTimes(1 + expected);
});

test("a call that the caller has given up meanwhile never rings", () => {
  const store = signedInStore({ authed: false, conn: "connecting", authMode: "auto" });
  const sendFrame = vi.fn(() => true);
  keepUntilResumed(store, sendFrame)({ type: "call_create", mode: "audio", local_id: "a", peer: PEER_ID });
  store.set({ modal: null });
  store.set({ authed: true, conn: "connected" });
  expect(sendFrame).not.toHaveBeenCalled();
});

test("after an outage a chat is not cleared any more, but an edit is made", () => {
  vi.useFakeTimers();
  const store = signedInStore({ authed: false, conn: "connecting", authMode: "auto" });
  const sendFrame = vi.fn<Send>(() => true);
  const send = keepUntilResumed(store, sendFrame);
  send({ type: "chat_clear", peer: PEER_ID });
  send({ type: "message_edit", id: 1, text: "a" });
  vi.advanceTimersByTime(60_000);
  store.set({ authed: true, conn: "connected" });
  expect(sendFrame.mock.calls.map(([{ type }]) => type)).toEqual(["message_edit"]);
});
