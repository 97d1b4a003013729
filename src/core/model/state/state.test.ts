/*
 * Checks the state helpers by calling them directly: the first state read from storage, message
 * and chat keys, the selected chat, navigation, dialogs and the sidebar setter. Most cases build a
 * state with signedInState and a few overrides, run one helper, and compare only the named fields
 * through toMatchObject, so a change in an unlisted field goes unnoticed. Where toBe compares
 * whole states, the helper must hand back the very same object because nothing had to change.
 */
import { expect, test } from "vitest";
import { signedInState } from "../../../testing/app-store";
import { PEER_ID, PEER_KEY } from "../../../testing/messages";
import type { AppState } from "../app-state";
import { normalizeChatTarget } from "../chat-target";
import { messageSelectionKey } from "../message";
import { withAuthModal, withoutDialog, withUpdateDismissed } from "./dialogs";
import { createInitialState } from "./initial-state";
import { applyNavigation, withCreatePage, withPage, withTargetPage } from "./navigation";
import { getSelectedChatKey, getSelectedChatKeyAllowingMenu, isSelectedDm, isSelectedRoom } from "./selected-chat";
import { setSidebarQuery } from "./sidebar";

const group = { kind: "group", id: "g" } as const;

test("a fresh device starts at the welcome screen and offers registration", () => {
  expect(createInitialState()).toMatchObject({
    modal: { kind: "welcome" },
    authMode: "register",
    status: "Подключаем устройство к серверу…",
    skin: "tolvira-modern",
    theme: "light",
  });
});

test("the first state follows what the device remembers", () => {
  // Storage must be filled before createInitialState runs. The id comes out trimmed as "42" and
  // turns the mode to login, "Other" is lower-cased, and "0" reads as false, while the in-app
  // setting, which is not stored here, stays true.
  localStorage.setItem("tolvira_user_id", " 42 ");
  localStorage.setItem("tolvira_skin", "Other");
  localStorage.setItem("tolvira_notify_sound", "0");
  sessionStorage.setItem("tolvira_resume_block_v1", "1");
  expect(createInitialState()).toMatchObject({
    authMode: "login",
    authRememberedId: "42",
    skin: "other",
    theme: "dark",
    notifySoundEnabled: false,
    notifyInAppEnabled: true,
    status: "Сессия уже активна в другом окне. Чтобы продолжить здесь, подтвердите вход ещё раз.",
  });
});

// A server id wins and loses its fraction, so 7.9 gives "id:7". Zero does not count as an id, so
// the second row falls back to the trimmed local id.
test.each([
  [{ id: 7.9, localId: "a" }, "id:7"],
  [{ id: 0, localId: " a " }, "local:a"],
  [{ id: null }, null],
])("the message %j has the key %s", (message, key) => {
  expect(messageSelectionKey(message)).toBe(key);
});

// Spaces around both fields are forgiven, but a numeric id is rejected, not converted, and so is
// the kind "room".
test.each([
  [
    { kind: " dm ", id: " 5 " },
    { kind: "dm", id: "5" },
  ],
  [{ kind: "dm", id: 5 }, null],
  [{ kind: "room", id: "5" }, null],
])("the stored target %j reads as %j", (value, target) => {
  expect(normalizeChatTarget(value)).toEqual(target);
});

// The last two columns are the expected keys: first from the strict getter, then from the one that
// sees through a context menu.
test.each<[string, Partial<AppState>, string, string]>([
  ["nothing", {}, PEER_KEY, PEER_KEY],
  [
    "a menu",
    { modal: { kind: "context_menu", payload: { target: group, title: "", x: 0, y: 0, items: [] } } },
    "",
    PEER_KEY,
  ],
  ["a dialog", { modal: { kind: "auth" } }, "", ""],
  ["a page", { page: "search" }, "", ""],
])("a chat covered by %s counts as open only where it can be seen", (_, cover, strict, allowingMenu) => {
  const state = signedInState(cover);
  expect([getSelectedChatKey(state), getSelectedChatKeyAllowingMenu(state)]).toEqual([strict, allowingMenu]);
  // isSelectedDm follows the strict key, so it is false under a menu. The room check fails even
  // for the same id, because the kind must match too.
  expect([isSelectedDm(state, PEER_ID), isSelectedRoom(state, PEER_ID)]).toEqual([strict !== "", false]);
});

test("a view id survives only on its own page, and the right panel only on the main page", () => {
  const onUser = signedInState({ page: "user", userViewId: "5", rightPanel: group });
  expect(withPage(onUser, "user")).toMatchObject({ userViewId: "5", rightPanel: null });
  expect(withPage(onUser, "main")).toMatchObject({ userViewId: null, rightPanel: group });
  expect(withTargetPage(onUser, group)).toMatchObject({ page: "group", groupViewId: "g", userViewId: null });
  // An id that is blank after trimming names no chat, so the state comes back untouched.
  expect(withTargetPage(onUser, { kind: "dm", id: " " })).toBe(onUser);
});

test.each<[Parameters<typeof applyNavigation>[1], Partial<AppState>]>([
  [
    { page: "main", selected: null },
    { selected: null, userViewId: null, rightPanel: null },
  ],
  [
    { page: "group", selected: group },
    { selected: group, groupViewId: "g", userViewId: null },
  ],
  [{ page: "group", selected: group, groupViewId: "h" }, { groupViewId: "h" }],
  [{}, { page: "user", userViewId: null, selected: { kind: "dm", id: PEER_ID } }],
])("the saved navigation %j restores as %j", (patch, expected) => {
  // Starting with a view id and a panel shows what a patch drops. An empty patch keeps the page
  // and the selected chat but loses view id "5"; an explicit groupViewId "h" beats the selected
  // group's "g".
  const state = signedInState({ page: "user", userViewId: "5", rightPanel: group });
  expect(applyNavigation(state, patch)).toMatchObject(expected);
});

test("the dialog reducers change only what they are asked to", () => {
  const state = signedInState({
    status: "before",
    updateLatest: "2",
    groupCreateMessage: "g",
    boardCreateMessage: "b",
  });
  expect(withAuthModal(state)).toMatchObject({ status: "before", modal: { kind: "auth" } });
  // A null status clears the line to "", whereas leaving it out, as above, keeps "before".
  expect(withAuthModal(state, { status: null, mode: "login", message: "m" })).toMatchObject({
    status: "",
    authMode: "login",
    modal: { message: "m" },
  });
  expect(withoutDialog(state).updateDismissedLatest).toBeNull();
  expect(withUpdateDismissed(state).updateDismissedLatest).toBe("2");
  expect(withCreatePage(state, "board_create")).toMatchObject({
    page: "board_create",
    groupCreateMessage: "g",
    boardCreateMessage: "",
  });
});

test("a sidebar setter stamps a change and skips a repeat", () => {
  const typed = setSidebarQuery(signedInState(), "an");
  expect(typed.sidebarSync.lastLocalAt).not.toBeNull();
  // The same text again returns the same object, so lastLocalAt gets no new stamp.
  expect(setSidebarQuery(typed, "an")).toBe(typed);
});
