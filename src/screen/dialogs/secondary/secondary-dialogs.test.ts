/*
 * Drives the secondary dialogs through a test screen: each test opens a dialog from a modal
 * record, types, clicks or changes the store, then checks the drawn texts and the calls that
 * reached the actions. Several tests change the store while a dialog is open, to prove that a
 * redraw keeps what the user has entered.
 */
import { afterEach, expect, test, vi } from "vitest";
import type { ModalOf } from "../../../core/model/dialogs/modal-state";
import { DAY_MS } from "../../../core/units";
import { find, openDialog, press, shownTexts, typeInto } from "../../../testing/dialog-screen";
import { incoming, PEER_ID, PEER_KEY, SELF_ID } from "../../../testing/messages";

const target = { kind: "dm", id: PEER_ID } as const;
/**
 * Two rooms from here differ only in id and owner, which is what the invitation test needs.
 */
const room = (id: string, owner_id: string) => ({
  id,
  owner_id,
  name: "Команда",
  handle: null,
  description: null,
  rules: null,
});
const fileSend: ModalOf<"file_send"> = {
  kind: "file_send",
  target,
  files: [new File(["x"], "a.pdf")],
  previewUrls: [null],
  caption: "черновик",
  captionDisabled: false,
  captionHint: "",
  restoreInput: null,
};

afterEach(() => {
  // Puts the real clock back after the test that fixes the date, so that the date does not leak
  // into others.
  vi.useRealTimers();
});

test("the name is selected once; a refused submit shows its warning and leaves text and caret alone", async () => {
  const modal = {
    kind: "rename",
    targetKind: "group",
    targetId: "grp-1",
    title: "Чат",
    currentName: "Старое",
  } as const;
  const { store, actions } = await openDialog(modal);
  const name = find("#rename-name");
  // The old name has six letters, so a selection from 0 to 6 covers all of it.
  expect([document.activeElement, name.selectionStart, name.selectionEnd]).toEqual([name, 0, 6]);

  typeInto("#rename-name", "Новое");
  press("Enter");
  expect(actions.onRename.mock.calls).toEqual([["Новое"]]);
  name.setSelectionRange(2, 2);
  // The new record still carries the old name, so a form built again from it would lose the typed
  // text.
  store.set({ modal: { ...modal, message: "Нет соединения" } });
  // Lets queued microtasks run first, since a late focus move could select the text again and
  // shift the caret.
  await Promise.resolve();

  expect([find("#rename-name").value, name.selectionEnd, find(".modal-warn").textContent]).toEqual([
    "Новое",
    2,
    "Нет соединения",
  ]);
});

test("a deleted caption stays deleted", async () => {
  const { store, actions } = await openDialog(fileSend);
  expect(find("#file-send-caption").value).toBe("черновик");
  typeInto("#file-send-caption", "");
  // An unrelated change of state, which must not bring the draft from the modal record back.
  store.set({ status: "Новое сообщение" });
  press("Enter", { ctrlKey: true });
  expect(actions.onFileSendConfirm.mock.calls).toEqual([[""]]);
});

test("several files are counted and summed, and a disabled caption is not sent", async () => {
  const files = ["a.pdf", "b.zip", "c.txt"].map((name) => new File(["x".repeat(512)], name));
  // Three files of 512 bytes make 1536 bytes, shown as 1.5 KB. The draft caption is still in the
  // record, yet an empty string is expected at the submit.
  const { actions } = await openDialog({ ...fileSend, files, previewUrls: [], captionDisabled: true });
  find(".btn-primary").click();
  expect(shownTexts(".file-send-badge")).toEqual(["PDF", "ZIP", "TXT"]);
  expect(shownTexts(".file-send-meta > *, .file-send-hint")).toEqual([
    "Файлов: 3",
    "Общий размер: 1.5 KB",
    "Подпись недоступна",
  ]);
  expect(actions.onFileSendConfirm.mock.calls).toEqual([[""]]);
});

test("only own rooms are offered for an invitation, and a tick outlives a change of the list", async () => {
  const groups = [room("grp-1", SELF_ID), room("grp-2", PEER_ID)];
  const { store, actions } = await openDialog({ kind: "invite_user", peer: PEER_ID }, { groups });
  expect(shownTexts(".invite-list")).toEqual(["Команда (grp-1)", "У вас нет досок, где вы владелец"]);
  find(".invite-row input").click();
  // A new room now stands before the ticked one, which also gets another name. The tick has to
  // stay with the id, not with the position or the label.
  store.set({ groups: [room("grp-0", SELF_ID), { ...room("grp-1", SELF_ID), name: "Другое имя" }] });
  expect(find("input[value='grp-1']").checked).toBe(true);
  press("Enter");
  expect(actions.onInviteUser.mock.calls).toEqual([[{ group: ["grp-1"], board: [] }]]);
});

test.each([
  ["too soon", 30_000, "2026-01-13T10:01"],
  ["too late", 400 * DAY_MS, "2027-01-13T10:00"],
  ["missing", null, "2026-01-13T11:00"],
])("a proposed time that is %s is replaced", async (_, aheadMs, value) => {
  // The clock stands at 10:00 on 13 January 2026. The limits are one minute and 365 days ahead,
  // hence 10:01 and the same day of 2027.
  vi.setSystemTime(new Date(2026, 0, 13, 10));
  // Spreading null adds nothing, so the "missing" case opens with no suggested time at all.
  await openDialog({ kind: "send_schedule", target, text: "", ...(aheadMs && { suggestedAt: Date.now() + aheadMs }) });
  expect(find("#send-schedule-at").value).toBe(value);
});

test("waiting for the contact is offered only while they are offline", async () => {
  const friend = { id: PEER_ID, online: false, unread: 0, last_seen_at: null };
  const { store } = await openDialog({ kind: "send_schedule", target, text: "я".repeat(120) }, { friends: [friend] });
  // The 120 letters are cut to 93 and an ellipsis.
  expect(shownTexts(".modal-line, .btn")).toEqual([
    `${"я".repeat(93)}…`,
    "Отмена",
    "Когда будет онлайн",
    "Запланировать",
  ]);
  store.set({ friends: [{ ...friend, online: true }] });
  expect(shownTexts(".btn")).toEqual(["Отмена", "Запланировать"]);
});

test("the reactions follow the message", async () => {
  const { store } = await openDialog({ kind: "reactions", chatKey: PEER_KEY, msgId: 7 });
  // The store has no message 7 yet, so there is neither a chip nor a picker button.
  expect(shownTexts("button")).toEqual(["Закрыть"]);
  const reactions = { counts: { "🔥": 2, "👍": 1, "🙂": 3, "🎉": 5 }, mine: "🔥" };
  store.set({ conversations: { [PEER_KEY]: [{ ...incoming(7), reactions }] } });
  // The expected counts run 1, 2, 5, 3, so the chips are not ordered by count.
  expect(shownTexts("button")).toEqual(["👍1", "🔥2", "🎉5", "🙂3", "Изменить реакцию", "Закрыть"]);
  expect(find(".is-active").dataset).toMatchObject({ action: "modal-react-set", emoji: "🔥" });
});
