/*
 * Passes whole frames to the room handlers and checks the state that comes out: room lists and
 * records, open requests, cleared histories, dialogs and status lines. Each test signs in with a
 * prepared state, sends frames through `receive` and reads `store`. Where a test sends several
 * frames, the later ones build on the state left by the earlier ones. The first import supplies an
 * IndexedDB, so the message cache can be written and read back.
 */
import "fake-indexeddb/auto";
import { expect, test } from "vitest";
import type { ModalState } from "../../../core/model/dialogs/modal-state";
import { readCachedHistoryBefore, writeHistoryCachePage } from "../../../persistence/message-cache/history-cache";
import { incoming, PEER_ID, PEER_KEY, SELF_ID, unsent } from "../../../testing/messages";
import { room } from "../../../testing/rooms";
import { signedIn } from "../../../testing/signed-in";

/**
 * Many frames below leave out the description and the members, so finding them afterwards shows
 * that they were taken from this record.
 */
const known = room("r", { description: "О даче", members: ["a"] });

test("a list of rooms keeps what it leaves out of them, and a room's details are complete", () => {
  const { store, receive } = signedIn({ groups: [known, room("gone")], boards: [known, room("gone")] });
  // The record has nothing but an id, so the rest must come from the known room. "gone" is not
  // listed and is dropped.
  receive({ type: "groups", groups: [{ id: "r" }] });
  receive({ type: "boards", boards: [{ id: "r" }] });
  expect(store.get()).toMatchObject({ groups: [known], boards: [known] });

  // A null that is sent clears the description, and the member lists that this complete answer
  // leaves out become empty.
  receive({ type: "group_info_result", ok: true, group_id: "r", group: { description: null } });
  expect(store.get().groups).toEqual([room("r", { members: [], post_banned: [] })]);
});

test("a list without the open room closes it, and one with an answered request settles that", () => {
  const asked = { kind: "group_join_request", groupId: "r", from: "b", name: null, handle: null } as const;
  const { store, receive } = signedIn({
    groups: [known, room("gone", { members: [SELF_ID] })],
    selected: { kind: "group", id: "gone" },
    rightPanel: { kind: "group", id: "guest" },
  });
  // Two requests are opened first, so that the list can settle both: it has "g" among the user's
  // rooms and "b" among the members of "r".
  receive({ type: "group_invite", from: PEER_ID, group_id: "g" });
  receive({ type: "group_join_request", ...asked, group_id: "r" });
  receive({ type: "groups", groups: [{ id: "r", members: ["a", "b"] }, { id: "g" }] });

  const { conversations, pendingGroupInvites, pendingGroupJoinRequests, ...state } = store.get();
  // The user was a member of "gone", so its open chat closes with a status. The panel shows a room
  // that is in neither list and is left alone.
  expect(state).toMatchObject({ selected: null, rightPanel: { id: "guest" }, status: "Удалены из чата: Дача (gone)" });
  expect([pendingGroupInvites, pendingGroupJoinRequests]).toEqual([[], []]);
  // Each line stays in its sender's chat, with the outcome as its text and the attachment gone.
  const settled = [conversations[PEER_KEY], conversations["dm:b"]].flat();
  expect(settled.map((line) => [line?.text, line?.attachment])).toEqual([
    ["Приглашение принято: g", undefined],
    ["Запрос принят: b", undefined],
  ]);
});

test("requests that another tab has answered lose their buttons", () => {
  const { store, receive } = signedIn({ groups: [known] });
  receive({ type: "group_join_request", group_id: "r", from: PEER_ID });
  receive({ type: "board_invite", board_id: "b", name: "Новости", from: PEER_ID });
  receive({ type: "group_invite", group_id: "g", from: PEER_ID });
  // This tab has sent no answer, so the results meet requests that are still open.
  receive({ type: "group_join_response_result", ok: true, group_id: "r", peer: PEER_ID });
  receive({ type: "board_invite_response_result", ok: true, board_id: "b", accept: false });
  receive({ type: "group_invite_response_result", ok: true, group_id: "g", accept: true });

  const { conversations, pendingGroupJoinRequests, pendingBoardInvites, pendingGroupInvites } = store.get();
  expect([pendingGroupJoinRequests, pendingBoardInvites, pendingGroupInvites]).toEqual([[], [], []]);
  // Three requests came from this user but two lines remain: the answered request to join is
  // removed, not rewritten.
  expect(conversations[PEER_KEY]?.map((line) => [line.text, line.attachment])).toEqual([
    ["Приглашение отклонено: b", undefined],
    ["Приглашение принято: g", undefined],
  ]);
});

test("an invitation is kept once, until the group arrives in its place among the others", () => {
  const { store, receive } = signedIn({ groups: [known] });
  const invite = { type: "group_invite", from: PEER_ID, group: { id: "g", name: "Баня", rules: "Тихо" } };
  receive(invite);
  receive(invite);
  // The repeated frame adds neither a second pending invitation nor a second line. The rules are
  // found in the nested record.
  expect(store.get().pendingGroupInvites).toMatchObject([{ groupId: "g", from: PEER_ID, rules: "Тихо" }]);
  expect(store.get().conversations[PEER_KEY]).toMatchObject([
    { text: "Приглашение в чат: Баня", localId: `action:group_invite:g:${PEER_ID}` },
  ]);

  // The group's arrival settles the invitation. "Баня" sorts before "Дача", so "g" comes first
  // although it was added last.
  receive({ type: "group_added", group: invite.group });
  expect(store.get()).toMatchObject({ pendingGroupInvites: [], groups: [{ id: "g" }, { id: "r" }] });
});

test.each([
  ["r", { selected: null, conversations: [] }],
  ["other", { selected: { kind: "group", id: "other" }, conversations: ["room:r"] }],
])("a removed group takes its conversation along only when it is open (open: %s)", (id, expected) => {
  const { store, receive } = signedIn({
    groups: [known],
    selected: { kind: "group", id },
    conversations: { "room:r": [incoming(1)] },
  });
  receive({ type: "group_removed", group_id: "r", name: "Дача", by: "a" });
  const { groups, status, selected, conversations } = store.get();
  // The conversation held only a received message. With nothing unsent to keep, its key goes too
  // when the chat is open.
  expect({ selected, conversations: Object.keys(conversations) }).toEqual(expected);
  expect([groups, status]).toEqual([[], "Удалены из чата: Дача (r) (by a)"]);
});

test("the page and the panel of a removed group stay, as a guest sees them", () => {
  const shown = { page: "group", groupViewId: "r", rightPanel: { kind: "group", id: "r" } } as const;
  const { store, receive } = signedIn({ groups: [known], ...shown });
  receive({ type: "group_removed", group_id: "r" });
  // The page and the panel are expected just as they were set, while the list has lost the room.
  expect(store.get()).toMatchObject({ groups: [], ...shown });
});

test.each([
  [{ type: "chat_cleared", peer: PEER_ID }, PEER_KEY, { [PEER_KEY]: [1] }],
  [{ type: "room_cleared", room: "r" }, "room:r", {}],
])("%j empties the chat on the device as well, but for what still waits to be sent", async (frame, key, pins) => {
  // Reads what the device holds for this chat. The bounds are wide enough to find message 1.
  const cachedRows = async () => (await readCachedHistoryBefore(SELF_ID, key, { beforeId: 9, limit: 9 })).rows;
  await writeHistoryCachePage(SELF_ID, key, [incoming(1)]);
  // Shows that the row was there, so its absence later is the work of the frame.
  expect(await cachedRows()).toHaveLength(1);
  // Neither has an id or has failed, so both still wait and must survive.
  const waiting = [unsent("later", { scheduleAt: Date.now() + 9000 }), unsent("online", { whenOnline: true })];
  // The failed line was never sent either, but its error status means that it waits no longer, and
  // it goes with the rest.
  const lines = [incoming(1), ...waiting, unsent("failed", { status: "error" })];
  const { store, receive } = signedIn({
    conversations: { [key]: lines },
    pinnedMessages: { [key]: [1] },
    replyDraft: { key, id: 1, preview: "hi" },
  });

  receive({ ...frame, ok: true });

  // The handler starts clearing the cache without waiting for it, so this also shows that a read
  // begun afterwards finds the rows gone.
  expect(await cachedRows()).toEqual([]);
  expect(store.get().conversations).toEqual({ [key]: waiting });
  expect(store.get().historySync[key]).toMatchObject({ loaded: true, hasMore: false, cursor: null });
  // Pins go only with a room's history. In a private chat the pin on message 1 stays.
  expect(store.get().pinnedMessages).toEqual(pins);
  // The draft answered message 1, which is gone, so it must not stay.
  expect(store.get().replyDraft).toBeNull();

  // A page that was written before.
  receive({ ...frame, type: "history_result", before_id: 0, rows: [{ id: 1, from: PEER_ID, ts: 1, text: "hi" }] });
  // The late page brings message 1 again. The clearing has noted its deletion, so it reaches
  // neither the chat nor the cache.
  expect(store.get().conversations[key]).toEqual(waiting);
  expect(await cachedRows()).toEqual([]);
});

test.each([
  ["that was submitted shows a refusal, and closes when the room is made", "board", "Хэндл уже занят", "main"],
  ["heeds no answer to another tab's", null, "", "board_create"],
] as const)("a creation form %s", (_, creatingRoom, boardCreateMessage, page) => {
  const { store, receive } = signedIn({ page: "board_create", creatingRoom });
  receive({ type: "board_create_result", ok: false, reason: "handle_taken" });
  // The status tells of the refusal in both cases. Only the message in the form depends on
  // `creatingRoom`.
  expect(store.get()).toMatchObject({ boardCreateMessage, status: "Доска не создана: Хэндл уже занят" });

  // Puts the case's value back, so the second answer does not depend on what the refusal left
  // there.
  store.set({ creatingRoom });
  receive({ type: "board_create_result", ok: true, board: { id: "b-1" } });
  // The board joins the list in both cases, but the page changes only where the form was
  // submitted.
  expect(store.get()).toMatchObject({ page, boardCreateMessage: "", boards: [{ id: "b-1" }] });
});

const dialog: ModalState = { kind: "members_add", targetKind: "group", targetId: "r", title: "" };
/**
 * Serves as both the status and the message in the dialog when nobody was invited.
 */
const NOBODY = "Не найдено подходящих пользователей (существующие + дружба)";

// Five invited ids are shown as a count and the first three. The reason "constructor" is a name
// that plain objects inherit, so it must give the fallback text and not the inherited value.
test.each([
  ["success closes it", { ok: true, group_id: "r", invited: [..."abcde"] }, null, "Приглашены в чат: 5 (a, b, c…)"],
  ["nobody invited keeps it open", { ok: true, group_id: "r" }, { ...dialog, message: NOBODY }, NOBODY],
  [
    "a refusal without an id is written into it",
    { reason: "not_found" },
    { ...dialog, message: "Чат не найден" },
    "Приглашения не отправлены: Чат не найден",
  ],
  [
    "another room's answer leaves it alone",
    { group_id: "x", reason: "constructor" },
    dialog,
    "Приглашения не отправлены: Не удалось отправить приглашения",
  ],
])("the members dialog: %s", (_, fields, modal, status) => {
  const { store, receive } = signedIn({ modal: dialog });
  // The cases without `ok` count as refusals. One without an id is written into the open dialog,
  // while one with the id "x" does not match "r" and changes only the status.
  receive({ type: "group_add_result", ...fields });
  expect([store.get().modal, store.get().status]).toEqual([modal, status]);
});

test.each([
  ["group_remove_result", { group_id: "r", removed: ["a"] }, ["b"]],
  ["board_remove_result", { board_id: "r", removed: ["a"] }, ["b"]],
  ["board_add_result", { board_id: "r", added: ["b", "c"] }, ["a", "b", "c"]],
])("%s changes the members that the room's next record leaves out", (type, fields, members) => {
  // The same room is both a group and a board, so one set-up serves all three cases.
  const rooms = [room("r", { members: ["a", "b"] })];
  const { store, receive } = signedIn({ groups: rooms, boards: rooms });
  receive({ type, ok: true, ...fields });
  // Neither record names any members, so the list that remains is the one the result has made.
  receive({ type: "group_updated", group: { id: "r" } });
  receive({ type: "board_updated", board: { id: "r" } });
  expect(store.get()[type.startsWith("group") ? "groups" : "boards"]).toMatchObject([{ members }]);
});

test("write rights and new texts reach the group without touching its members", () => {
  const { store, receive } = signedIn({ groups: [known] });
  // A true `value` forbids writing: it adds the member to `post_banned`.
  receive({ type: "group_post_set_result", ok: true, group_id: "r", member_id: "a", value: true });
  receive({ type: "group_post_update", group_id: "r", member_id: "b", value: true });
  // The status still speaks of "a", because the update about "b" passes the current status on.
  expect(store.get().status).toBe("Запрещено писать: a");

  // The empty member list in this answer must not replace the known one.
  receive({ type: "group_set_info_result", ok: true, group: { id: "r", rules: "Тихо", members: [] } });
  expect(store.get().groups).toEqual([{ ...known, rules: "Тихо", post_banned: ["a", "b"] }]);
});

// An answer without `accept` gets the neutral text. The reason "closed" has no text here and
// stands as it came, and a refusal without a reason ends in "ошибка".
test.each([
  [{ type: "board_invite_response_result", ok: true, board_id: "b" }, "Приглашение обработано"],
  [{ type: "board_invite_response_result", ok: true, board_id: "b", accept: false }, "Приглашение отклонено: b"],
  [
    { type: "board_invite_response_result", reason: "not_found" },
    "Не удалось обработать приглашение: Доска не найдена",
  ],
  [{ type: "group_disband_result", ok: false }, "Чат не удалён: ошибка"],
  [{ type: "board_join_result", ok: false, reason: "closed" }, "Не удалось вступить: closed"],
  [{ type: "board_remove_result", ok: true }, "Удаление выполнено"],
])("%j is reported", (frame, status) => {
  const { store, receive } = signedIn();
  receive(frame);
  expect(store.get().status).toBe(status);
});
