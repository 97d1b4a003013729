import { expect, test } from "vitest";
import { PEER_KEY } from "../../../testing/messages";
import { signedIn } from "../../../testing/signed-in";
import { setPinnedChats } from "./chat-prefs";

test("a tab without the connection leaves the server's arrangement to the one that has it", () => {
  const { store, receive } = signedIn({ netLeader: false, pinned: [PEER_KEY] });
  receive({ type: "prefs", muted: ["a"], chat_pins: ["dm:old"] });
  expect(store.get()).toMatchObject({ muted: ["a"], pinned: [PEER_KEY] });
});

test("what the user has arranged offline outlives the server's older copy, and the server hears of it", () => {
  const { store, receive, sent, send } = signedIn({ conn: "disconnected", pinned: ["dm:old"] });
  setPinnedChats({ store, send }, [PEER_KEY]);
  expect(sent).toEqual([]);
  for (const _ of ["the next sign-in", "the one after it"]) receive({ type: "prefs", chat_pins: ["dm:old"] });
  expect(sent).toEqual([{ type: "prefs_set", values: { chat_pins: [PEER_KEY] } }]);
  expect(store.get().pinned).toEqual(["dm:old"]);
});
