/*
 * Checks which entries and chats survive normalizing, and how the outbox is written to device
 * storage, even when that is nearly full.
 */
import { expect, test } from "vitest";
import { signedInState } from "../../testing/app-store";
import { limitDeviceStorage } from "../../testing/fakes/storage-quota";
import { BASE_TS, incoming, outboxEntry, PEER_KEY } from "../../testing/messages";
import { saveHistoryCacheForUser } from "../snapshot/snapshot-store";
import { normalizeOutbox } from "./outbox-records";
import { loadOutboxForUser, saveOutboxForUser } from "./outbox-store";

test("the outbox is stored bare, even when empty", () => {
  saveOutboxForUser("u", {});
  // Loading gives null for a missing value, so an emptied outbox has to be written to be told
  // apart from one never stored.
  expect(localStorage.getItem("tolvira_outbox_v1:u")).toBe("{}");
});

test("entries that cannot be sent are dropped, and the rest are put in time order with their white space", () => {
  const late = outboxEntry("late", { ts: BASE_TS + 1, text: " a\r\nb " });
  // "room:g" is dropped because its entry names no room, and "other" because it is not a
  // conversation key.
  const stored = {
    [PEER_KEY]: [late, outboxEntry("blank", { text: " " }), outboxEntry("a"), outboxEntry("a")],
    "room:g": [late],
    other: [late],
  };
  expect(normalizeOutbox(stored)).toEqual({ [PEER_KEY]: [outboxEntry("a"), { ...late, text: " a\nb " }] });
});

test("of too many chats the most recently written ones are kept", () => {
  // One chat over the limit, with times rising by index, so "dm:0" is the one to go.
  const chats = Array.from({ length: 81 }, (_, index) => [`dm:${index}`, [outboxEntry("a", { ts: BASE_TS + index })]]);
  const keys = Object.keys(normalizeOutbox(Object.fromEntries(chats)));
  expect([keys.length, keys[0], keys.at(-1)]).toEqual([80, "dm:80", "dm:1"]);
});

test("in a full storage the history snapshot gives way to the outbox", () => {
  limitDeviceStorage(3000);
  const text = "x".repeat(2000);
  const outbox = { [PEER_KEY]: [outboxEntry("a", { text })] };
  saveHistoryCacheForUser("u", signedInState({ conversations: { [PEER_KEY]: [incoming(1, { text })] } }));
  expect(localStorage.length).toBe(1);
  // Two texts of 2000 characters cannot share a limit of 3000, so this write succeeds only if the
  // snapshot goes.
  saveOutboxForUser("u", outbox);
  expect(loadOutboxForUser("u")).toEqual(outbox);
});
