/*
 * Mounts the room page on a chosen state and checks what it shows and which callbacks it fires.
 * `open` builds the page with recording options and the view id "r", and returns the page helpers
 * beside the record. Tests that need a later state push it through the store, so they exercise
 * updates of an existing page, not a second build.
 */
import { expect, test, vi } from "vitest";
import { hasUnsavedForm } from "../../core/dom/fields/unsaved-form";
import type { AppState } from "../../core/model/app-state";
import type { RoomKind } from "../../core/model/chat-target";
import { storeAvatar } from "../../persistence/avatars/avatar-store";
import { fileTransfer } from "../../testing/file-transfers";
import { PEER_ID, SELF_ID } from "../../testing/messages";
import { showPage } from "../../testing/page-view";
import { pngUrl } from "../../testing/pictures";
import { room } from "../../testing/rooms";
import type { RoomPageOptions } from "./room-options";
import { createRoomPage } from "./room-page";

const INVITE = {
  kind: "group_invite",
  groupId: "r",
  from: PEER_ID,
  name: null,
  handle: null,
  description: null,
  rules: null,
} as const;

function open(state: Partial<AppState>, kind: RoomKind = "group") {
  const calls: unknown[][] = [];
  // Any option read from this proxy is a function that records its name and arguments, so a new
  // callback needs no stub. A press therefore appears as, say, ["onGroupJoinAccept", "r", "999"].
  const options = new Proxy({} as RoomPageOptions, {
    get:
      (_, name) =>
      (...args: unknown[]) =>
        calls.push([name, ...args]),
  });
  // `state` is spread last so that a test can override the view id, as `groupViewId: null` does
  // below.
  return { calls, ...showPage(createRoomPage(kind, options), { [`${kind}ViewId`]: "r", ...state }) };
}

// The expected texts are in page order: the owner's row comes before the members' rows, and the
// user's own row has no block button. The member's case also holds an invitation to the same room,
// which must not bring back the accept and decline buttons.
test.each<[string, RoomKind, Partial<AppState>, string[]]>([
  [
    "the owner of a group",
    "group",
    { groups: [room("r", { members: [PEER_ID], post_banned: [PEER_ID] })] },
    ["Профиль", "Профиль", "Блокировать", "Разрешить писать", "Удалить", "Удалить чат (для всех)"],
  ],
  [
    "the owner of a board",
    "board",
    { boards: [room("r", { members: [PEER_ID] })], blocked: [PEER_ID] },
    ["Профиль", "Профиль", "Разблокировать", "Удалить", "Удалить доску (для всех)"],
  ],
  [
    "a member",
    "group",
    { groups: [room("r", { owner_id: PEER_ID, members: [SELF_ID] })], pendingGroupInvites: [INVITE] },
    ["Профиль", "Блокировать", "Профиль", "Покинуть чат"],
  ],
  ["a stranger", "group", {}, ["Запросить вступление"]],
  ["an invited user", "group", { pendingGroupInvites: [INVITE] }, ["Принять", "Отклонить"]],
])("%s is offered what they may do", (_, kind, state, offered) => {
  // These do not depend on the user's standing, so they are filtered out before the comparison.
  const general = ["Копировать", "Открыть «Файлы»", "Сохранить", "Открыть чат", "Обновить"];
  expect(
    open(state, kind)
      .texts("button")
      .filter((text) => !general.includes(text)),
  ).toEqual(offered);
});

test("without a room nothing can be pressed", () => {
  const { texts } = open({ groupViewId: null });
  // Covers the buttons of the cards as well as the two pinned ones.
  expect(texts("button:not(:disabled)")).toEqual([]);
  expect(texts(".profile-name, .profile-handle")).toEqual(["—", "Ссылка не задана"]);
});

test("the server's texts replace only a field without an edit, and another room replaces both", () => {
  const { store, field, type, button, calls } = open({ groups: [room("r", { description: "старое" })] });
  // Differs from the stored text only in outer whitespace, which does not count as an edit.
  type("group-description", " старое\n");
  expect([button("Сохранить").disabled, hasUnsavedForm()]).toEqual([true, false]);

  type("group-description", "моё ");
  expect(hasUnsavedForm()).toBe(true);
  // Focus alone must not shield a field: the rules still take the server's text in the next step.
  field("group-rules").focus();
  store.set({ groups: [room("r", { description: "чужое", rules: "тишина" }), room("other")] });
  button("Сохранить").click();
  // The edited description wins over the server's and is sent trimmed, while the untouched rules
  // carry the new text.
  expect(calls).toEqual([["onInfoSave", "group", "r", "моё", "тишина"]]);

  store.set({ groupViewId: "other" });
  expect([field("group-description").value, field("group-rules").value]).toEqual(["", ""]);
  expect(hasUnsavedForm()).toBe(false);
});

test("nothing can be written over the texts of a room before they have come", () => {
  // An undefined description means that the texts have not come. It locks the rules field too.
  const { store, field } = open({ groups: [room("r", { description: undefined })] });
  const areReadOnly = () =>
    ["group-description", "group-rules"].map((id) => (field(id) as { readOnly: boolean }).readOnly);
  expect(areReadOnly()).toEqual([true, true]);
  store.set({ groups: [room("r")] });
  expect(areReadOnly()).toEqual([false, false]);
});

test("a row stays the same element while the roster and other people's pictures change around it", () => {
  const request = { kind: "group_join_request", groupId: "r", from: "999", name: null, handle: null } as const;
  const { store, button, texts, calls } = open({
    groups: [room("r", { members: [PEER_ID] })],
    pendingGroupJoinRequests: [request],
  });
  // Both buttons are taken before the updates, so the clicks below go to the old elements.
  const pressed = [button("Принять"), button("Запретить писать")];
  storeAvatar("dm", SELF_ID, pngUrl());
  store.set({ avatarsRev: 1, friends: [{ id: PEER_ID, online: true, unread: 1, last_seen_at: null }] });
  expect(texts(".member-row:has(.avatar-img) .member-sub")).toEqual([`ID: ${SELF_ID}`]);

  // A button that an update had replaced would be disconnected and skipped here, and its call
  // would then be missing from the record.
  for (const control of pressed) if (control.isConnected) control.click();
  expect(calls).toEqual([
    ["onGroupJoinAccept", "r", "999"],
    ["onWriteToggle", "group", "r", PEER_ID, true],
  ]);
});

test("the six newest files of the room are listed with their day", () => {
  // Months count from zero, so this is noon on 13 May, which makes the 13th today and the 12th
  // yesterday.
  vi.useFakeTimers({ now: new Date(2026, 4, 13, 12) });
  // The local id carries the time in milliseconds that the row shows; "old" below has none.
  const on = (day: number) => `ft-${new Date(2026, 4, day, 9, 5).getTime()}-x`;
  const fileTransfers = ["old", ...[7, 13, 8, 12, 9, 10, 11].map(on)].map((localId) =>
    fileTransfer({ localId, room: "r", size: 1536, status: "complete" }),
  );
  const { texts } = open({ fileTransfers: [...fileTransfers, fileTransfer({ room: "other" })] });
  // The page has already been rendered with the fixed clock. Restoring it before the assertions
  // keeps a failed one from leaving it to later tests.
  vi.useRealTimers();

  // Seven dated files and "old" make 8; the other room's file is not counted. The list stops at
  // six, so the 7th and "old" drop out.
  expect(texts(".profile-members-count")[0]).toBe("8");
  expect(texts(".member-sub")).toEqual(
    ["Сегодня", "Вчера", "11 мая ·", "10 мая ·", "09 мая ·", "08 мая ·"].map(
      (day) => `${day} 09:05 · 1.5 KB · complete`,
    ),
  );
});
