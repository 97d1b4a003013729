/*
 * Checks what a context menu offers by opening it on a real store and reading the resulting
 * dialog. Most cases reduce the menu to one line of item ids, so order, grouping and disabled
 * items are compared together. The rest cover titles, file labels, an open dialog and a message
 * that has changed place. The menu models are not called directly, so building and opening are
 * tested as one path.
 */
import { expect, test } from "vitest";
import type { AppState } from "../../core/model/app-state";
import type { ContextMenuTarget } from "../../core/model/dialogs/context-menu";
import type { ChatMessage } from "../../core/model/message";
import { signedInStore } from "../../testing/app-store";
import { incoming, outgoing, PEER_ID, PEER_KEY, unsent } from "../../testing/messages";
import { room } from "../../testing/rooms";
import { createContextMenuFeature } from "./context-menu";

/**
 * For a message target the id is an index into the lines of the first conversation in the state,
 * so a case should set up a single chat.
 */
function menuOf(target: ContextMenuTarget, state: Partial<AppState> = {}) {
  const store = signedInStore(state);
  const [lines] = Object.values(store.get().conversations);
  const message = target.kind === "message" ? lines?.[Number(target.id)] : undefined;
  // The message is put on the target because the feature finds it by the message and not by the
  // id. With no lines it is undefined, which is the case of the missing message.
  createContextMenuFeature({ store, markUserActivity() {} }).openContextMenu({ ...target, message }, 10, 20);
  const { modal } = store.get();
  // Opening returns nothing and may quietly do nothing, so the state is the only evidence. The
  // throw also narrows the type for the return below.
  if (modal?.kind !== "context_menu") throw new Error("No menu opened");
  return modal.payload;
}

/** The ids in order: a separator is a bar, and a disabled item stands in brackets. */
function outline(target: ContextMenuTarget, state?: Partial<AppState>): string {
  const { items } = menuOf(target, state);
  // The separator is tested first, since it has to print as a bar whatever else it holds. An
  // enabled reply, a separator and a disabled edit read "msg_reply | (msg_edit)".
  return items.map(({ id, separator, disabled }) => (separator ? "|" : disabled ? `(${id})` : id)).join(" ");
}

/**
 * The id "0" points at the first line that a case puts in the chat.
 */
const FIRST_MESSAGE = { kind: "message", id: "0" } as const;
const TOOLS = { kind: "sidebar_tools", id: "main" } as const;
/**
 * Files the lines under the peer's key, so they belong to the conversation with that contact.
 */
const chatOf = (...lines: ChatMessage[]) => ({ conversations: { [PEER_KEY]: lines } });
/**
 * It already includes the peer's chat, and its id appears in the expected item
 * "folder_toggle:work".
 */
const WORK = { id: "work", title: "Работа", include: [PEER_KEY], exclude: [] };

// A row holds a name, the target, the state laid over a signed-in store, and the expected outline.
// An empty state therefore means signed in with nothing else changed.
test.each<[string, ContextMenuTarget, Partial<AppState>, string]>([
  [
    "the open contact",
    { kind: "dm", id: PEER_ID },
    { ...chatOf(incoming(1)), chatFolders: [WORK] },
    "open profile chat_select_messages pin_toggle archive_toggle | folder_create folder_toggle:work | copy_id invite_user | avatar_set | mute_toggle block_toggle | chat_clear friend_remove",
  ],
  [
    "an own board",
    { kind: "board", id: "b" },
    { boards: [room("b")] },
    "open board_profile pin_toggle archive_toggle | folder_create | board_rename board_add_members board_remove_members | avatar_set | room_clear | board_disband",
  ],
  [
    "someone else's group while offline",
    { kind: "group", id: "g" },
    { groups: [room("g", { owner_id: PEER_ID })], conn: "disconnected" },
    "open group_profile pin_toggle archive_toggle | folder_create | avatar_set | (group_leave)",
  ],
  ["a request", { kind: "auth_in", id: "3" }, {}, "copy_id avatar_set | auth_accept auth_decline block_toggle"],
  [
    "the sidebar while signed out",
    TOOLS,
    { authed: false, selfId: null },
    "(sidebar_status) | (sidebar_profile) (sidebar_search) (sidebar_files) sidebar_info | (sidebar_create_chat) (sidebar_create_board) | (folder_create) | sidebar_login",
  ],
  [
    "an own message while offline",
    FIRST_MESSAGE,
    { ...chatOf(outgoing(1)), conn: "disconnected" },
    "msg_reply msg_forward msg_copy msg_select_toggle | msg_pin_toggle (msg_edit) | msg_translate (msg_profile) | msg_delete_local",
  ],
  [
    "a scheduled message with a reply",
    FIRST_MESSAGE,
    chatOf(unsent("a", { scheduleAt: Date.now() + 3_600_000 }), unsent("b", { reply: { localId: "a" } })),
    "msg_send_now msg_schedule_edit | msg_reply msg_view_replies msg_forward msg_copy msg_select_toggle | (msg_pin_toggle) | msg_translate msg_profile | msg_delete_local",
  ],
  [
    "a message that waits for its contact",
    FIRST_MESSAGE,
    chatOf(unsent("a", { whenOnline: true })),
    "msg_send_now | msg_reply msg_forward msg_copy msg_select_toggle | (msg_pin_toggle) | msg_translate msg_profile | msg_delete_local",
  ],
  [
    "a message that has failed",
    FIRST_MESSAGE,
    chatOf(unsent("a", { status: "error" })),
    "msg_reply msg_forward msg_copy (msg_select_toggle) | (msg_pin_toggle) | msg_translate msg_profile | msg_delete_local",
  ],
  [
    "a photo that the server has not taken",
    FIRST_MESSAGE,
    chatOf(unsent("a", { text: "", status: "error", attachment: { kind: "file", name: "a.jpg", size: 1 } })),
    "msg_reply (msg_forward) msg_copy (msg_select_toggle) | (msg_pin_toggle) | (msg_download) | msg_profile | msg_delete_local",
  ],
  [
    "a missing message",
    FIRST_MESSAGE,
    {},
    "(msg_reply) (msg_forward) (msg_copy) (msg_select_toggle) | (msg_pin_toggle) | (msg_delete_local)",
  ],
])("the menu of %s offers what can be done", (_, target, state, expected) => {
  // Comparing whole strings makes an extra, missing or moved item fail, not only a wrong one.
  expect(outline(target, state)).toBe(expected);
});

test("a long text is cut for the title", () => {
  // The letter is a single UTF-16 unit, so the text's length equals `length`.
  const titleFor = (length: number) => menuOf(FIRST_MESSAGE, chatOf(incoming(1, { text: "я".repeat(length) }))).title;
  // The boundary: 64 characters stay whole, while 65 are cut to 61 letters and an ellipsis, 62 in
  // all.
  expect(titleFor(64)).toHaveLength(64);
  expect(titleFor(65)).toBe(`${"я".repeat(61)}…`);
});

test("a file's item tells its kind and size", () => {
  // 2600 bytes are a little over 2.5 KB, which the item shows rounded as 3 KB.
  const attachment = { kind: "file", fileId: "f", name: "смета.pdf", size: 2600 } as const;
  // The text merely repeats the file's name and so counts as no caption; that is why the copy item
  // below offers the name.
  const { title, items } = menuOf(FIRST_MESSAGE, chatOf(incoming(1, { text: "[file] смета.pdf", attachment })));
  expect(title).toBe("Файл: смета.pdf");
  expect(items.find(({ id }) => id === "msg_download")).toMatchObject({ label: "Скачать PDF", meta: "PDF · 3 KB" });
  expect(items.find(({ id }) => id === "msg_copy")?.label).toBe("Скопировать имя файла");
});

test("no menu opens over a dialog", () => {
  // With a dialog already in the state the feature returns early, the dialog stays, and the helper
  // throws because it is no context menu.
  expect(() => menuOf(TOOLS, { modal: { kind: "auth" } })).toThrow("No menu opened");
});

test("a message that has moved since it was pressed keeps its menu", () => {
  const pressed = incoming(2, { text: "pressed" });
  // The id says index 1, but the pressed message now stands at 0. A lookup by index would find the
  // other message and give another title.
  const target = { kind: "message", id: "1", message: pressed } as const;
  const store = signedInStore(chatOf(pressed, incoming(3)));
  // Opened without `menuOf`, which would replace the pressed message by the one at index 1.
  createContextMenuFeature({ store, markUserActivity() {} }).openContextMenu(target, 0, 0);
  expect(store.get().modal).toMatchObject({ payload: { title: "pressed" } });
});
