/*
 * Runs the menu features on a real store, with the services that reach outside replaced by spies.
 * A case opens a menu, may change the store under it as the server or another device would, then
 * chooses an item and checks the frames, toasts and state that result. Messages are addressed by
 * their index in one conversation, so that conversation has to be filled before a menu is opened
 * on it.
 */
import { describe, expect, type Mock, test, vi } from "vitest";
import { createChatSelectionFeature } from "../../../chat/selection/chat-selection";
import type { AppState } from "../../../core/model/app-state";
import type { ContextMenuTarget } from "../../../core/model/dialogs/context-menu";
import type { MenuItemId } from "../../../core/model/dialogs/menu-items";
import type { ChatMessage } from "../../../core/model/message";
import { OUTAGE, signedInStore } from "../../../testing/app-store";
import { incoming, outboxEntry, outgoing, PEER_ID, PEER_KEY, unsent } from "../../../testing/messages";
import { room } from "../../../testing/rooms";
import { createContextMenuFeature } from "../context-menu";
import { createContextMenuActionsFeature } from "./context-menu-actions";
import type { MenuServices } from "./menu-services";
import { translatorLink } from "./message/translator-link";

const CONTACT = { kind: "dm", id: PEER_ID } as const;
const TOOLS = { kind: "sidebar_tools", id: "main" } as const;
/**
 * Without a fileId it stands for a file that is still waiting; the rows where the server has the
 * file add one.
 */
const FILE = { kind: "file", name: "a.jpg", size: 1, localId: "ft-1" } as const;
/**
 * The id is the position in the conversation, not the message's own id: with outgoing(7) as the
 * sole message, line(0) opens the menu of message 7.
 */
const line = (index: number) => ({ kind: "message", id: String(index) }) as const;
const chatOf = (...lines: ChatMessage[]) => ({ conversations: { [PEER_KEY]: lines } });

/** The services that these tests reach. */
const SPIED = [
  "send",
  "showToast",
  "copyText",
  "getComposerText",
  "applyComposerInput",
  "scheduleFocusComposer",
  "ensureVirtualHistoryIndexVisible",
  "jumpToChatMsgIdx",
  "flushSaveOutbox",
  "sendNow",
  "openRenameModal",
  "beginEditingMessage",
  "onBlockToggle",
] as const;

/**
 * Gives a case its own store and spies. Selection, the menu and its closing are real code working
 * on that store, so their effects can be read from it.
 */
function menus(state: Partial<AppState> = {}) {
  const store = signedInStore(state);
  // The cast promises a spy for each service, but only the names in SPIED have one. A case that
  // reaches another service needs its name added there, or the call fails on undefined.
  const spies = Object.fromEntries(SPIED.map((name) => [name, vi.fn()])) as Record<keyof MenuServices, Mock>;
  const { toggleChatSelection } = createChatSelectionFeature({ store });
  const services = { ...spies, store, toggleChatSelection, closeModal: () => store.set({ modal: null }) };
  // By default the socket accepts each frame; a case about a refusal overrides this.
  spies.send.mockReturnValue(true);
  const { openContextMenu, setMsgContextSelection } = createContextMenuFeature({ store, markUserActivity() {} });
  const { handleContextMenuAction: choose } = createContextMenuActionsFeature(services);
  function open(target: ContextMenuTarget): void {
    // The message is looked up at opening and handed to the menu. A later store.set therefore
    // leaves the menu with the earlier version, which is what the cases with a change in between
    // rely on.
    const message = target.kind === "message" ? store.get().conversations[PEER_KEY]?.[Number(target.id)] : undefined;
    openContextMenu({ ...target, message }, 0, 0);
  }

  return {
    store,
    spies,
    open,
    choose,
    setMsgContextSelection,
    // Keeps just the first argument of each call, the frame.
    sent: () => spies.send.mock.calls.map(([frame]) => frame),
    lastToast: () => spies.showToast.mock.lastCall?.[0],
    // Opens and chooses with no change in between. A case that needs one calls open and choose
    // itself.
    async pick(target: ContextMenuTarget, itemId: MenuItemId) {
      open(target);
      await choose(itemId);
    },
  };
}

describe("a message's menu", () => {
  const stored = outgoing(7);

  // A row holds the event, the message the menu opens on, the conversation afterwards and the
  // expected frames. The second row links both versions by the localId "a"; the third has no such
  // id, and what its versions share is the attachment.
  test.each([
    ["an older page arrives", stored, [outgoing(5), outgoing(6), stored], [{ type: "message_delete", id: 7 }]],
    [
      "the server confirms it",
      unsent("a"),
      [outgoing(5), outgoing(8, { localId: "a" })],
      [{ type: "message_delete", id: 8 }],
    ],
    [
      "the server accepts its file",
      unsent("", { localId: undefined, attachment: FILE }),
      [outgoing(5), outgoing(8, { attachment: { ...FILE, fileId: "f1" } })],
      [{ type: "message_delete", id: 8 }],
    ],
    ["it is deleted elsewhere", stored, [outgoing(9)], []],
  ])("never acts on another message when %s meanwhile", async (_, opened, later, frames) => {
    const { store, open, choose, sent } = menus(chatOf(opened));
    open(line(0));
    // Index 0 now holds message 5, or 9 in the last row. Acting by position would delete that one
    // instead of 7 or 8.
    store.set(chatOf(...later));
    await choose("msg_delete");
    expect(sent()).toEqual(frames);
    expect(store.get().modal).toBeNull();
  });

  test("choosing the own reaction takes it back", async () => {
    // The own reaction is 👍, so choosing it again sends null, while choosing 🔥 sends the new
    // emoji.
    const { pick, sent } = menus(chatOf(incoming(1, { reactions: { counts: { "👍": 1 }, mine: "👍" } })));
    await pick(line(0), "react:👍");
    await pick(line(0), "react:🔥");
    expect(sent()).toEqual([null, "🔥"].map((emoji) => ({ type: "reaction_set", id: 1, emoji })));
  });

  // A toggle worked out afresh at the choice would go wrong here: in the first row it would remove
  // the 👍 just set elsewhere, and in the last it would replace 🔥 with 👍.
  test.each([
    ["set", null, "👍"],
    ["taken back", "👍", null],
    ["replaced", "👍", "🔥"],
  ])("a reaction that another device has %s under the open menu stays so", async (_, before, now) => {
    const reactedWith = (mine: string | null) => chatOf(incoming(1, { reactions: { counts: {}, mine } }));
    const { store, open, choose, sent } = menus(reactedWith(before));
    open(line(0));
    store.set(reactedWith(now));
    await choose("react:👍");
    expect(sent()).toEqual([]);
    expect(store.get().modal).toBeNull();
  });

  test("a deletion that the socket refuses is not shown as under way", async () => {
    const { store, spies, pick } = menus(chatOf(stored));
    spies.send.mockReturnValue(false);
    await pick(line(0), "msg_delete");
    expect(store.get().status).toBe("Нет соединения");
  });

  // The text typed before the edit waits in prevDraft and has to return to the input, whichever
  // way the message is deleted.
  test.each(["msg_delete", "msg_delete_local"] as const)("%s ends the edit of its message", async (item) => {
    const { store, pick } = menus({ ...chatOf(stored), editing: { key: PEER_KEY, id: 7, prevDraft: "draft" } });
    await pick(line(0), item);
    expect(store.get()).toMatchObject({ editing: null, input: "draft" });
  });

  test("a photo's caption is changed in its own album, not in the one beside it", async () => {
    // The keys are message ids, one above the array index.
    const captions: Record<number, string> = { 5: "первый", 15: "второй" };
    // An album of twelve, and one of four.
    const photos = Array.from({ length: 16 }, (_, index) =>
      outgoing(index + 1, { text: captions[index + 1] ?? "", attachment: { ...FILE, fileId: `f${index}` } }),
    );
    const { spies, pick } = menus(chatOf(...photos));
    // Indexes 11 and 12 are messages 12 and 13, the last photo of the first album and the first of
    // the second. Neither has a caption itself, so the edit must find the one in its own album:
    // message 5, then 15.
    for (const index of [11, 12]) await pick(line(index), "msg_edit");
    expect(spies.beginEditingMessage.mock.calls).toEqual([
      [PEER_KEY, 5, "первый"],
      [PEER_KEY, 15, "второй"],
    ]);
  });

  test("the selected text is copied in place of the message, by that one menu only", async () => {
    const { store, spies, pick, setMsgContextSelection } = menus(chatOf(incoming(1, { text: "раз два" })));
    // The selection is used up by the first menu, so the second copy takes the whole text.
    setMsgContextSelection({ key: PEER_KEY, idx: 0, text: "два" });
    await pick(line(0), "msg_copy");
    await pick(line(0), "msg_copy");
    expect(spies.copyText.mock.calls).toEqual([["два"], ["раз два"]]);
    expect(store.get().modal).toBeNull();
  });

  test("a quote goes below the typed text, but never into an edit", async () => {
    // Both \r\n and \v have to count as line breaks, which makes three quoted lines.
    const { store, spies, pick, lastToast } = menus(chatOf(incoming(1, { text: "раз\r\nдва\vтри" })));
    spies.getComposerText.mockReturnValue("слово  ");
    await pick(line(0), "msg_quote");
    store.set({ editing: { key: PEER_KEY, id: 2, prevDraft: "" } });
    await pick(line(0), "msg_quote");
    // The spaces after the typed word are dropped and a blank line separates it from the quote.
    // The single call also shows that the second attempt, made during an edit, left the composer
    // alone.
    expect(spies.applyComposerInput.mock.calls).toEqual([["слово\n\n> раз\n> два\n> три\n"]]);
    expect(lastToast()).toBe("Сначала завершите редактирование");
  });

  test("the replies are counted and the first one is brought into view", async () => {
    const reply = { id: 1 };
    const { spies, pick, lastToast } = menus(
      chatOf(incoming(1), incoming(2), outgoing(3, { reply }), incoming(4, { reply })),
    );
    // The replies to message 1 sit at indexes 2 and 3, so the jump goes to 2 and the toast counts
    // two.
    await pick(line(0), "msg_view_replies");
    expect(spies.ensureVirtualHistoryIndexVisible).toHaveBeenCalledWith(PEER_KEY, 4, 2, false);
    expect(spies.jumpToChatMsgIdx).toHaveBeenCalledWith(2);
    expect(lastToast()).toBe("Ответов: 2");
  });

  test("the newest pin comes first, and one that is deleted on this device hands the bar to the next", async () => {
    // The chat starts with its pinned bar hidden, and pinning must drop that entry so the bar
    // shows again.
    const { store, pick } = menus({ ...chatOf(incoming(1), incoming(2)), pinnedBarHidden: { [PEER_KEY]: "9" } });
    await pick(line(0), "msg_pin_toggle");
    await pick(line(1), "msg_pin_toggle");
    expect(store.get().pinnedMessages).toEqual({ [PEER_KEY]: [2, 1] });
    expect(store.get().pinnedBarHidden).toEqual({});

    // Index 1 is message 2, the newest pin. With it gone, message 1 is left in the list.
    await pick(line(1), "msg_delete_local");
    expect(store.get().pinnedMessages).toEqual({ [PEER_KEY]: [1] });
    expect(store.get().pinnedMessageActive).toEqual({ [PEER_KEY]: 1 });
  });

  test("deleting a waiting message on this device calls it off", async () => {
    const { store, spies, pick } = menus({ ...chatOf(unsent("a")), outbox: { [PEER_KEY]: [outboxEntry("a")] } });
    await pick(line(0), "msg_delete_local");
    // The chat's key goes along with its last entry; an empty list is not left behind.
    expect(store.get().outbox).toEqual({});
    expect(spies.flushSaveOutbox).toHaveBeenCalled();
  });

  test("a message that arrives under its menu is not hidden, or its sender could not delete it for everybody", async () => {
    const { store, open, choose, lastToast } = menus(chatOf(unsent("a")));
    open(line(0));
    // The shared localId makes this the same message, now with an id from the server. The open
    // menu was built before that, so the deletion is refused and the message stays in the
    // conversation.
    store.set(chatOf(outgoing(8, { localId: "a" })));
    await choose("msg_delete_local");
    expect(store.get().conversations[PEER_KEY]).toHaveLength(1);
    expect(lastToast()).toBe("Не найдено в очереди отправки");
  });

  test("a message that has left the outbox cannot be sent now", async () => {
    // The message is still in the conversation but has no outbox entry, and the entry is what
    // sending now depends on.
    const { spies, pick, lastToast } = menus(chatOf(unsent("a")));
    await pick(line(0), "msg_send_now");
    expect(lastToast()).toBe("Не найдено в очереди отправки");
    expect(spies.sendNow).not.toHaveBeenCalled();
  });

  test("the translator gets the beginning of a long text, without half an emoji", () => {
    // An emoji takes two UTF-16 units, so the head is 2 + 1797 = 1799 units long. A cut at 1800
    // would keep the first half of the next emoji.
    const head = `😀${"я".repeat(1797)}`;
    expect(new URL(translatorLink(`${head}😀 и ещё`)).searchParams.get("text")).toBe(head);
  });
});

describe("a chat's menu", () => {
  test.each([
    ["connected", [{ type: "prefs_set", values: { chat_pins: [PEER_KEY] } }]],
    ["disconnected", []],
  ] as const)("a pin holds while %s, and the server hears of it when it can", async (conn, frames) => {
    // The pin is stored on the device in both rows; the connection decides only whether a frame
    // goes out.
    const { store, pick, sent } = menus({ conn });
    await pick(CONTACT, "pin_toggle");
    expect(store.get().pinned).toEqual([PEER_KEY]);
    expect(sent()).toEqual(frames);
  });

  test("a folder is made around the chat, emptied, renamed and deleted", async () => {
    const { store, pick, sent, lastToast } = menus();
    // One answer for each prompt, in order: the new folder's name, then three renames, of which
    // one is blank, one is cancelled with null and one succeeds.
    const answers = [" Работа ", "  ", null, "Дом"];
    vi.stubGlobal("prompt", () => answers.shift());
    vi.stubGlobal("confirm", () => true);
    await pick(CONTACT, "folder_create");
    // A new folder becomes the active one, which is how its generated id is found for the item
    // names below.
    const id = store.get().sidebarFolderId;
    expect(store.get().chatFolders).toMatchObject([{ id, title: "Работа", include: [PEER_KEY] }]);

    // The folder was made around this chat, so the toggle takes the chat out and leaves include
    // empty.
    await pick(CONTACT, `folder_toggle:${id}`);
    await pick(TOOLS, `folder_rename:${id}`);
    expect(lastToast()).toBe("Пустое название папки");
    await pick(TOOLS, `folder_rename:${id}`);
    await pick(TOOLS, `folder_rename:${id}`);
    expect(store.get().chatFolders).toMatchObject([{ title: "Дом", include: [] }]);

    await pick(TOOLS, `folder_delete:${id}`);
    // Creating, emptying, the one successful rename and deleting make four frames. The blank and
    // the cancelled rename send nothing.
    expect(sent()).toHaveLength(4);
    expect(sent().at(-1).values.chat_folders).toEqual({ v: 1, active: "all", folders: [] });
  });

  test("selecting begins with the newest message that the server has, not with a file that still waits", async () => {
    const waitingFile = unsent("", { localId: undefined, status: undefined, attachment: FILE });
    const { store, pick, lastToast } = menus(chatOf(incoming(1), incoming(2), waitingFile));
    await pick(CONTACT, "chat_select_messages");
    expect(store.get().chatSelection?.ids).toEqual(["id:2"]);

    // The selection must be cleared first, or the item would return early for a chat already in
    // selection and show no toast.
    store.set({ ...chatOf(waitingFile), chatSelection: null });
    await pick(CONTACT, "chat_select_messages");
    expect(lastToast()).toBe("Нет сообщений для выбора");
  });

  test("muting can be undone from its toast, also when the connection has gone", async () => {
    const { store, spies, pick, sent } = menus();
    await pick(CONTACT, "mute_toggle");
    expect(spies.showToast).toHaveBeenCalledWith(`Заглушено: ${PEER_ID}`, expect.objectContaining({ kind: "info" }));
    store.set(OUTAGE);
    // The undo is taken from the toast's options and called after the outage. It must still pass
    // its frame to send, with the value turned back to false.
    spies.showToast.mock.lastCall?.[1].undo();
    expect(sent()).toEqual([true, false].map((value) => ({ type: "mute_set", peer: PEER_ID, value })));
  });

  // Each change is already what the item was offering when the menu opened. Choosing it must leave
  // the state as it is, where a plain toggle would reverse it.
  test.each<[MenuItemId, Partial<AppState>]>([
    ["block_toggle", { blocked: [PEER_ID] }],
    ["mute_toggle", { muted: [PEER_ID] }],
    ["pin_toggle", { pinned: [PEER_KEY] }],
    ["archive_toggle", { archived: [PEER_KEY] }],
  ])("%s does not undo what another device has done under the open menu", async (itemId, change) => {
    const { store, spies, open, choose } = menus();
    open(CONTACT);
    store.set(change);
    await choose(itemId);
    expect(store.get()).toMatchObject({ ...change, modal: null });
    for (const act of [spies.send, spies.onBlockToggle]) expect(act).not.toHaveBeenCalled();
  });

  // Connection and ownership have to hold at the moment of the choice, not just when the menu
  // opened. The refusal is told in the status, and the rename dialog stays closed.
  test.each<[string, Partial<AppState>, string]>([
    ["the connection", OUTAGE, "Нет соединения"],
    ["the room", { groups: [room("g", { owner_id: PEER_ID })] }, "Только владелец может переименовать чат"],
  ])("an owner who loses %s under the open menu is refused", async (_, change, status) => {
    const { store, spies, open, choose } = menus({ groups: [room("g")] });
    open({ kind: "group", id: "g" });
    store.set(change);
    await choose("group_rename");
    expect(store.get()).toMatchObject({ status, modal: null });
    expect(spies.openRenameModal).not.toHaveBeenCalled();
  });
});
