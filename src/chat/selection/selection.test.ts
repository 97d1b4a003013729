/*
 * Tests the selection handlers together on one signed-in store, with mocks in place of the
 * network, the clipboard, toasts and downloads. Selections are mostly made through the real
 * toggle, so the rules for what can be selected are exercised too. Expectations read the store,
 * the recorded calls and the buttons of the rendered bar.
 */
import { describe, expect, test, vi } from "vitest";
import type { AppState } from "../../core/model/app-state";
import { type ChatMessage, messageSelectionKey } from "../../core/model/message";
import { signedInStore } from "../../testing/app-store";
import { incoming, outgoing, PEER_KEY, unsent } from "../../testing/messages";
import { describeSelection, renderSelectionBar } from "../bars/selection-bar";
import { createChatSelectionFeature } from "./chat-selection";
import { createChatSelectionCopyFeature } from "./selection-copy";
import { createChatSelectionPinFeature } from "./selection-pin";
import { createChatSelectionSendDeleteFeature } from "./selection-send-delete";

/**
 * Every factory gets the same options object, and its mocks are returned beside the handlers for
 * inspection. `state` is spread last, so it can override the conversations as well.
 */
function chatWith(lines: ChatMessage[], state: Partial<AppState> = {}) {
  const store = signedInStore({ conversations: { [PEER_KEY]: lines }, ...state });
  const options = {
    store,
    send: vi.fn(() => true),
    copyText: vi.fn(async () => true),
    showToast: vi.fn(),
    sendNow: vi.fn(),
    beginDownload: vi.fn(),
  };
  return {
    ...options,
    ...createChatSelectionFeature(options),
    ...createChatSelectionCopyFeature(options),
    ...createChatSelectionSendDeleteFeature(options),
    ...createChatSelectionPinFeature(options),
    // Gives undefined, not an empty list, once the selection has ended.
    selected: () => store.get().chatSelection?.ids,
  };
}

/**
 * Toggles the lines one after another. A line that cannot be selected is passed over, so the
 * selection may be shorter than `lines`.
 */
function allSelected(lines: ChatMessage[], state: Partial<AppState> = {}) {
  const chat = chatWith(lines, state);
  for (const line of lines) chat.toggleChatSelection(PEER_KEY, line);
  return chat;
}

/**
 * Serves both as a starting state and as the expected one.
 */
const pins = (ids: number[], active: number) => ({
  pinnedMessages: { [PEER_KEY]: ids },
  pinnedMessageActive: { [PEER_KEY]: active },
});

test("a range takes what the server has, and replaces another chat's selection", () => {
  // The system line and the one without a server id are left out. Message 3 counts although it is
  // still queued, because it has an id.
  const lines = [incoming(1), incoming(2, { kind: "sys" }), outgoing(3, { status: "queued" }), unsent("a")];
  const chat = chatWith(lines, { chatSelection: { key: "dm:other", ids: ["id:9"] } });
  // The bounds are reversed and lie outside the four lines, and still cover the whole
  // conversation.
  chat.addChatSelectionRange(PEER_KEY, 99, -5);
  expect(chat.selected()).toEqual(["id:1", "id:3"]);
  // All that can be selected in this range already is, so the toggle takes it out, and an empty
  // selection is stored as null.
  chat.toggleChatSelectionRange(PEER_KEY, 0, 3);
  expect(chat.store.get().chatSelection).toBeNull();
});

test("a failed message, with which nothing can be done, is not selected", () => {
  expect(allSelected([unsent("a", { status: "error" }), incoming(5)]).selected()).toEqual(["id:5"]);
});

test("the anchor follows its message over an older page, and goes with it or with the selection", () => {
  const chat = allSelected([incoming(5), incoming(6)]);
  chat.setChatSelectionAnchorIdx(0);
  // Two older messages now come before message 5, which moves the anchor from index 0 to 2.
  chat.store.set({ conversations: { [PEER_KEY]: [incoming(3), incoming(4), incoming(5)] } });
  expect(chat.getChatSelectionAnchorIdx()).toBe(2);
  chat.store.set({ conversations: { [PEER_KEY]: [incoming(6)] } });
  expect(chat.getChatSelectionAnchorIdx()).toBeNull();

  // A fresh selection and anchor for the second way of losing it: here message 6 stays and only
  // the selection ends.
  chat.toggleChatSelection(PEER_KEY, incoming(6));
  chat.setChatSelectionAnchorIdx(0);
  chat.store.set({ chatSelection: null });
  expect(chat.getChatSelectionAnchorIdx()).toBeNull();
});

test("a message that its author deletes leaves the selection, and the last one ends it", () => {
  const chat = allSelected([incoming(5), incoming(6)]);
  // The steps build on each other: the second one starts from the selection that the first has
  // left.
  for (const [lines, selected] of [
    [[incoming(6)], ["id:6"]],
    [[], undefined],
  ] as const) {
    chat.store.set({ conversations: { [PEER_KEY]: [...lines] } });
    expect(chat.selected()).toEqual(selected);
  }
});

// In the second row whenOnline is still set, but the message has a server id and no longer counts
// as held back, so send-now is not offered. The mixed selection in the last row offers the actions
// of both kinds.
test.each([
  ["a message that waits for its contact", [unsent("a", { whenOnline: true })], ["send-now"]],
  [
    "one that has waited for its contact and is sent",
    [outgoing(1, { localId: "a", whenOnline: true, status: "delivered" })],
    ["forward", "copy", "delete", "pin"],
  ],
  ["a stored message", [incoming(1)], ["forward", "copy", "delete", "pin"]],
  ["one of each", [incoming(1), unsent("a", { whenOnline: true })], ["forward", "copy", "send-now", "delete", "pin"]],
])("the bar offers what can be done with %s", (_, lines, actions) => {
  const keys = new Set(lines.map((line) => messageSelectionKey(line) ?? ""));
  const bar = renderSelectionBar(describeSelection(lines, keys, []));
  // Buttons are read in document order, so the test fixes the order of the actions too.
  const enabled = [...bar.querySelectorAll<HTMLElement>(".chat-selection-action:not([disabled])")];
  expect(enabled.map(({ dataset }) => dataset.action)).toEqual(actions.map((name) => `chat-selection-${name}`));
});

test("a text is copied as it was written, and a file without a caption by name; it is downloaded once", async () => {
  // Begins with a tab and contains what looks like a file label, so trimming or stripping it would
  // show in the copied text.
  const text = "\t[file]\tsize\nJan\t1\t2";
  // This text is only the label of the attachment, so the name is copied instead. The third
  // message has a real caption, which wins over the name. Both share the file id "f", hence one
  // download.
  const file = { text: "[file] a.jpg", attachment: { kind: "file", name: "a.jpg", size: 1, fileId: "f" } } as const;
  const chat = allSelected([
    incoming(1, { text }),
    incoming(2, file),
    incoming(3, { ...file, text: "look" }),
    unsent("a"),
  ]);
  await chat.handleChatSelectionCopy();
  chat.handleChatSelectionDownload();
  expect(chat.copyText.mock.calls).toEqual([[`${text}\n\na.jpg\n\nlook`]]);
  expect(chat.beginDownload.mock.calls).toEqual([["f"]]);
  expect(chat.showToast.mock.calls.map(([text]) => text)).toEqual(["Скопировано", "Скачиваем файлов: 1"]);
});

test("sending now releases the lines that are held back, though they have no server id", () => {
  // Must lie further ahead than the grace time in isHeldBack, or the line would not count as
  // waiting.
  const later = unsent("later", { scheduleAt: Date.now() + 60_000 });
  const chat = allSelected([later, unsent("online", { whenOnline: true }), incoming(1)]);
  chat.handleChatSelectionSendNow();
  expect(chat.sendNow.mock.calls).toEqual([[PEER_KEY, ["later", "online"]]]);
  expect(chat.selected()).toEqual(["id:1"]);
});

describe("deleting", () => {
  const lines = [outgoing(5), incoming(6)];

  test("leaves own messages to the server and hides the others here, with their pins", () => {
    // Message 6 is the active pin and gets hidden, so the active place has to pass to 2.
    const chat = allSelected(lines, pins([6, 2], 6));
    chat.handleChatSelectionDelete();
    expect(chat.send.mock.calls).toEqual([[{ type: "message_delete", id: 5 }]]);
    // Message 5 is still there, because an own message goes only once the server has deleted it.
    const left = { conversations: { [PEER_KEY]: [outgoing(5)] }, hiddenMessages: [6], chatSelection: null };
    expect(chat.store.get()).toMatchObject({ ...left, ...pins([2], 2) });
  });

  // In the first row the delete of message 5 cannot be sent, so the received message 6 stays as
  // well. The second row has no own messages and needs no connection.
  test.each([
    ["refuses own messages", lines, lines, "Нет соединения"],
    ["still hides received ones", [incoming(6)], [], ""],
  ])("offline it %s", (_, selected, left, status) => {
    const chat = allSelected(selected, { conn: "disconnected" });
    chat.handleChatSelectionDelete();
    expect(chat.store.get()).toMatchObject({ conversations: { [PEER_KEY]: left }, status });
  });
});

// In the first row 2 is put before 1, which remains active. In the second both selected pins go,
// and 7, the only one left, becomes active.
test.each([
  ["pins the rest", pins([1], 1), pins([2, 1], 1)],
  ["unpins when all are pinned", pins([2, 1, 7], 2), pins([7], 7)],
])("pinning %s", (_, before, after) => {
  const chat = allSelected([incoming(1), incoming(2)], before);
  chat.handleChatSelectionPin();
  expect(chat.store.get()).toMatchObject({ ...after, chatSelection: null });
});
