/*
 * Runs the moderation handlers against a signed-in client's store, together with the real dialog
 * openers and the real confirm handler. Most cases follow one path: a handler is called, the store
 * shows a dialog or a refusal in its status, and the list of sent frames proves whether anything
 * went out. The rest cover undoing from a toast, a failed send and dialogs when signed out.
 */
import { expect, test, vi } from "vitest";
import type { ShowToast } from "../../core/appearance/toast-feature";
import type { AppState } from "../../core/model/app-state";
import type { Send } from "../../core/model/frames/gateway-message";
import { PEER_ID, SELF_ID } from "../../testing/messages";
import { room } from "../../testing/rooms";
import { signedIn } from "../../testing/signed-in";
import { createModalOpenersFeature } from "./modal-openers";
import { createRoomModerationActionsFeature, type RoomModerationFeature } from "./room-moderation";
import { createModalSubmitFeature } from "./submits/modal-submit";

/**
 * A given sendInstead reaches both the moderation handlers and the confirm handler, so a refused
 * send looks the same to either.
 */
function setUp(state: Partial<AppState> = {}, sendInstead?: Send) {
  // The cases rely on "mine" belonging to the signed-in user and "theirs" to someone else. Both
  // ids exist as groups and as boards, so a case can pick either kind.
  const rooms = [room("mine"), room("theirs", { owner_id: PEER_ID })];
  const client = signedIn({ groups: rooms, boards: rooms, ...state });
  const { store } = client;
  const send = sendInstead ?? client.send;
  const showToast = vi.fn<ShowToast>();
  const openers = createModalOpenersFeature({
    store,
    closeMobileSidebar() {},
    resetCreateMembers() {},
    prepareMembersChips() {},
  });
  // The real opener is handed on rather than a mock, so a requested dialog truly lands in the
  // store where confirmSubmit looks for it.
  const { openConfirmModal } = openers;
  const moderation = createRoomModerationActionsFeature({
    store,
    send,
    showToast,
    openConfirmModal,
    saveRoomInfo() {},
  });
  return { ...client, openers, moderation, showToast, ...createModalSubmitFeature({ store, send }) };
}

type Act = (moderation: RoomModerationFeature) => void;

// Each row holds the dialog's text, the call that opens it and the exact frame expected after
// confirmation.
test.each<[string, Act, object]>([
  [
    "Удалить a из чата?",
    (m) => m.onRoomMemberRemove("group", "mine", "a"),
    { type: "group_remove", group_id: "mine", members: ["a"] },
  ],
  ["Покинуть доску «Дача»?", (m) => m.onRoomLeave("board", "theirs"), { type: "board_leave", board_id: "theirs" }],
  [
    "Удалить чат «Дача» для всех?",
    (m) => m.onRoomDisband("group", "mine"),
    { type: "group_disband", group_id: "mine" },
  ],
])("«%s» is sent only once it is confirmed", (message, act, frame) => {
  // Nothing may be sent while the dialog is merely open; confirming must then send exactly one
  // frame and close it.
  const { moderation, store, sent, confirmSubmit } = setUp();
  act(moderation);
  expect(store.get().modal).toMatchObject({ kind: "confirm", message, danger: true });
  expect(sent).toEqual([]);

  confirmSubmit();
  expect([sent, store.get().modal]).toEqual([[frame], null]);
});

// Rows pair a refusal with the call that earns it. The SELF_ID row uses "mine" so that the
// ownership check passes and the later one is reached; "unknown" is in no list and so counts as
// not owned.
test.each<[string, Act]>([
  ["Только владелец может удалять участников", (m) => m.onRoomMemberRemove("board", "theirs", "a")],
  ["Только владелец может менять права", (m) => m.onRoomWriteToggle("group", "theirs", "a", true)],
  ["Нельзя запретить писать владельцу", (m) => m.onRoomWriteToggle("group", "mine", SELF_ID, true)],
  ["Только владелец может удалить чат/доску", (m) => m.onRoomDisband("group", "unknown")],
  ["Создатель не может покинуть доску — удалите её", (m) => m.onRoomLeave("board", "mine")],
])("«%s» sends and opens nothing", (status, act) => {
  const { moderation, store, sent } = setUp();
  act(moderation);
  expect(store.get()).toMatchObject({ status, modal: null });
  expect(sent).toEqual([]);
});

test("a ban on writing can be undone from its toast", () => {
  const { moderation, sent, showToast } = setUp();
  moderation.onRoomWriteToggle("group", "mine", "a", true);
  // Optional chaining hides a missing undo at this point, but the expectation below would then
  // fail for lack of a second frame.
  showToast.mock.lastCall?.[1]?.undo?.();
  expect(sent).toMatchObject([{ type: "group_post_set", member_id: "a", value: true }, { value: false }]);
});

test("a block that could not be sent is not announced", () => {
  // This send reports failure by returning false, which must lead to a status instead of a toast.
  const { moderation, store, showToast } = setUp({}, () => false);
  moderation.onBlockToggle("a");
  expect(showToast).not.toHaveBeenCalled();
  expect(store.get().status).toBe("Нет соединения");
});

test("a room's dialog is titled after it; signed out, none opens and a creation page asks to sign in", () => {
  const { openers, store } = setUp();
  openers.openRenameModal("board", "mine");
  expect(store.get().modal).toMatchObject({ kind: "rename", title: "Доска: Дача", currentName: "Дача" });

  // The rename dialog opened above is cleared as well; otherwise the null check below could not
  // tell whether the members dialog stayed shut.
  store.set({ authed: false, modal: null });
  openers.openMembersAddModal("group", "mine");
  expect(store.get().modal).toBeNull();
  openers.openGroupCreateModal();
  expect(store.get()).toMatchObject({ page: "main", modal: { kind: "auth" } });
});
