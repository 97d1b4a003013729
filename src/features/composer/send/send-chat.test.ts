/*
 * Runs `sendChat` on a signed-in store with a fake socket and a fake composer, then checks three
 * things: the frames written, the state left in the store and the text left in the composer. The
 * cases cover a direct send, replies and forwards from other chats, refusals, messages that must
 * wait, edits, and forwards that leave the composer alone. `composing` builds a fresh set-up for
 * each case, with the same text in the composer, in `input` and in the open chat's draft.
 */
import { expect, test, vi } from "vitest";
import type { AppState } from "../../../core/model/app-state";
import type { SendChatOptions } from "../../../core/model/composer";
import type { Send } from "../../../core/model/frames/gateway-message";
import { SIGN_IN_FIRST } from "../../../core/model/state/dialogs";
import { signedInStore } from "../../../testing/app-store";
import { outboxEntry, outgoing, PEER_ID, PEER_KEY } from "../../../testing/messages";
import { createSendChatFeature } from "./send-chat";

/**
 * `overrides` is spread last, so a case can replace the input or the drafts as well as add state.
 */
function composing(text: string, overrides: Partial<AppState> = {}) {
  const store = signedInStore({ input: text, drafts: { [PEER_KEY]: text }, ...overrides });
  const composer = { text };
  // The fake socket accepts what it is given. An empty list of frames therefore means that `send`
  // was not called, not that it failed.
  const send = vi.fn<Send>(() => true);
  const { sendChat } = createSendChatFeature({
    store,
    send,
    getComposerText: () => composer.text,
    setComposerText: (next) => Object.assign(composer, { text: next }),
    focusComposer: vi.fn(),
    markChatAutoScroll: vi.fn(),
    flushSaveOutbox: vi.fn(),
    drainOutbox: vi.fn(),
  });
  // `frames` is a function so that it reads the calls made up to the moment of the check.
  return { store, composer, send, sendChat, frames: () => send.mock.calls.map(([frame]) => frame) };
}

const editing = { key: PEER_KEY, id: 7, prevDraft: "draft" };

test("a plain message goes out at once with its reply, and the composer is emptied", () => {
  const replyDraft = { key: PEER_KEY, preview: "p", id: 3 };
  // Just the end of the text is trimmed: " hi \n" goes out as " hi", with its leading space.
  const { store, composer, sendChat, frames } = composing(" hi \n", { replyDraft });
  expect(sendChat({ silent: true })).toBe(true);
  expect(frames()).toEqual([{ type: "send", to: PEER_ID, text: " hi", silent: true, reply: { id: 3 } }]);
  expect(store.get()).toMatchObject({
    conversations: { [PEER_KEY]: [{ status: "sending", id: null, reply: { id: 3 } }] },
    outbox: { [PEER_KEY]: [{ status: "sending", attempts: 1 }] },
    replyDraft: null,
  });
  // The emptied chat leaves no entry in `drafts`, not even one with an empty text.
  expect([composer.text, store.get().input, store.get().drafts]).toEqual(["", "", {}]);
});

test("a reply or a forward that was begun in another chat stays there", () => {
  const begun = { key: "room:g", preview: "p", id: 3 };
  // Both drafts have the key "room:g" while the open chat is the peer's. No target is passed along
  // with them, so neither is used.
  const { sendChat, frames } = composing("hi", { replyDraft: begun, forwardDraft: begun });
  sendChat();
  expect(frames()).toEqual([{ type: "send", to: PEER_ID, text: "hi" }]);
});

test("a message to another chat than the open one takes its own draft, and leaves what the open one holds", () => {
  const drafts = { "dm:other": "later", [PEER_KEY]: "hi" };
  const replyDraft = { key: PEER_KEY, preview: "p", id: 3 };
  const { store, composer, sendChat } = composing("hi", { drafts, replyDraft });
  // Without `preserveComposer` the draft of "dm:other" is cleared, but the composer and the reply
  // belong to the open chat and must survive.
  sendChat({ mode: "schedule", scheduleAt: 2e12, target: { kind: "dm", id: "other" }, text: "later" });
  expect(store.get().outbox).toMatchObject({ "dm:other": [{ text: "later" }] });
  expect(store.get()).toMatchObject({ input: "hi", replyDraft });
  expect([composer.text, store.get().drafts]).toEqual(["hi", { [PEER_KEY]: "hi" }]);
});

// The columns are the name, the state, the options and the expected state. A blank message leaves
// the status empty, so it is refused without a word; 4001 characters are one over the limit; and
// the edit fails because no conversation holds a line with id 7.
test.each<[string, Partial<AppState>, SendChatOptions, Partial<AppState>]>([
  ["blank", {}, { text: " \n" }, { status: "" }],
  ["too long", {}, { text: "x".repeat(4001) }, { status: "Слишком длинное сообщение (4001/4000)" }],
  ["signed out", { authed: false }, {}, { modal: { kind: "auth", message: SIGN_IN_FIRST } }],
  ["without a chat", { selected: null }, {}, { status: "Выберите контакт или чат слева" }],
  ["without its time", {}, { mode: "schedule" }, { status: "Некорректная дата отправки" }],
  ["an edit of a message that is gone", { editing }, {}, { status: "Нельзя изменить это сообщение" }],
])("a message that is %s is refused, and the composer keeps its text", (_, state, options, outcome) => {
  const { store, composer, sendChat, frames } = composing("hi", state);
  expect(sendChat(options)).toBe(false);
  expect(store.get()).toMatchObject(outcome);
  expect([composer.text, frames(), store.get().outbox]).toEqual(["hi", [], {}]);
});

// The fourth case shows that a user who is still being signed in automatically may write already.
// The last has an earlier message in the same chat, which the new one must not overtake.
test.each<[Partial<AppState>, SendChatOptions, string]>([
  [{}, { mode: "schedule", scheduleAt: 2e12 }, "Сообщение запланировано"],
  [{}, { mode: "when_online" }, "Сообщение будет отправлено, когда контакт в сети"],
  [{ conn: "disconnected" }, {}, "Нет соединения: сообщение в очереди"],
  [{ authed: false, authMode: "auto" }, {}, "Сообщение в очереди"],
  [{ outbox: { [PEER_KEY]: [outboxEntry("earlier")] } }, {}, "Сообщение в очереди"],
])("with %o and %o the message waits", (state, options, status) => {
  const { store, sendChat, frames } = composing("hi", state);
  sendChat(options);
  expect([frames(), store.get().status]).toEqual([[], status]);
  // The new entry is the last one, behind "earlier" where there is one, and no attempt has been
  // counted for it.
  expect(store.get().outbox[PEER_KEY]?.at(-1)).toMatchObject({ text: "hi", status: "queued", attempts: 0 });
});

// `outgoing(7)` supplies the line that the edit looks for; without it the edit would be refused.
test("an edit sends no new message and brings the former draft back", () => {
  const { store, composer, sendChat, frames } = composing("new", {
    editing,
    conversations: { [PEER_KEY]: [outgoing(7)] },
  });
  sendChat();
  expect(frames()).toEqual([{ type: "message_edit", id: 7, text: "new" }]);
  expect([composer.text, store.get().editing, store.get().outbox]).toEqual(["draft", null, {}]);
});

test("a forward without a comment carries the preview, and leaves the composer and its edit alone", () => {
  const { store, composer, sendChat, frames } = composing("new", { editing });
  const forwardDraft = { key: "room:g", preview: "Фото: a.png", from: "x" };
  // The forward comes from "room:g" but counts because its destination is passed with it. The
  // empty `text` makes the preview the message, and since it is given together with
  // `preserveComposer`, the open edit is not saved with it.
  sendChat({ text: "", target: { kind: "dm", id: PEER_ID }, forwardDraft, preserveComposer: true });
  expect(frames()).toEqual([{ type: "send", to: PEER_ID, text: "Фото: a.png", forward: { from: "x" } }]);
  expect([composer.text, store.get().editing]).toEqual(["new", editing]);
});
