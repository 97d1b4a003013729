/*
 * Tests the room commands as a whole: creating rooms, submitting the room dialogs, confirming
 * actions and answering requests. Each test builds a signed-in client, runs commands against its
 * store and looks at the frames sent and the resulting state. Server replies are fed in through
 * receive, which shows how an early settled answer is kept or taken back. The connection state in
 * the store and the socket's willingness to send are set separately, because both matter.
 */
import { describe, expect, test, vi } from "vitest";
import type { RoomDraft } from "../../core/model/app-actions";
import type { AppState } from "../../core/model/app-state";
import { dmKey } from "../../core/model/chat-target";
import type { ConfirmAction } from "../../core/model/dialogs/confirm-action";
import type { MemberTokensResolution } from "../../core/model/directory";
import { PEER_ID, PEER_KEY, SELF_ID } from "../../testing/messages";
import { room } from "../../testing/rooms";
import { signedIn } from "../../testing/signed-in";
import { createRoomCommands } from "./room-commands";

/**
 * Derived from the factory, so the answer table below follows any change in its commands.
 */
type Commands = ReturnType<typeof createRoomCommands>;

/** `entered` is what the chips of the open form come to; null when there are none. */
function setUp(state: Partial<AppState> = {}, entered: MemberTokensResolution | null = null) {
  const client = signedIn(state);
  // An object rather than a plain boolean, so that a test can close the socket after the setup.
  const socket = { isOpen: true };
  const resumeLookups = vi.fn();
  // Without an entered result the form has no tokens, which is how a room without members is
  // created.
  const tokens = () => (entered ? ["token"] : []);
  const resolve = (): MemberTokensResolution => entered ?? { ok: true, members: [] };
  const commands = createRoomCommands({
    store: client.store,
    // Gives false when the socket is closed, and then nothing is recorded as sent.
    send: (frame) => socket.isOpen && client.send(frame),
    membersChips: {
      consumeMembersAddEntry() {},
      consumeCreateMembersEntry() {},
      getMembersAddTokens: tokens,
      getCreateMembersTokens: tokens,
      resolveMembersAddTokensForSubmit: resolve,
      resolveCreateMembersTokensForSubmit: resolve,
      drainMembersAddLookups: resumeLookups,
      drainCreateMembersLookups: resumeLookups,
    },
    showRoomList() {},
  });
  return { ...client, commands, socket, resumeLookups };
}

/**
 * A valid draft by default, so each refusal below has a single cause.
 */
const draft = (fields: Partial<RoomDraft>): RoomDraft => ({
  name: "Дача",
  handle: "",
  description: "",
  rules: "",
  ...fields,
});

describe("creating a room", () => {
  test("sends only what was entered, normalised", () => {
    const board = setUp({}, { ok: true, members: ["a"] });
    board.commands.createBoard(draft({ name: " Новости ", handle: "News", description: "  " }));
    const group = setUp();
    group.commands.createGroup(draft({}));
    expect([...board.sent, ...group.sent]).toStrictEqual([
      { type: "board_create", name: "Новости", handle: "@news", members: ["a"] },
      { type: "group_create", name: "Дача" },
    ]);
  });

  // The first list holds just the room known before, so the page has to stay open. The second adds
  // one with the drafted name and the user as its owner, which serves as the missing answer.
  test("closes its page also when the answer was lost and the room is only listed after the next sign-in", () => {
    const { commands, store, receive } = setUp({ page: "group_create", groups: [room("old")] });
    commands.createGroup(draft({}));
    receive({ type: "groups", groups: [{ id: "old" }] });
    expect(store.get().page).toBe("group_create");
    receive({ type: "groups", groups: [{ id: "old" }, { id: "new", name: "Дача", owner_id: SELF_ID }] });
    expect(store.get()).toMatchObject({ page: "main", status: "Чат создан: Дача" });
  });

  // A handle of spaces is refused, while the empty one in the default draft is simply left out. Of
  // the seven invalid tokens, six are named and an ellipsis stands for the rest.
  test.each<[Partial<RoomDraft>, MemberTokensResolution | null, string]>([
    [{ name: " " }, null, "Введите название доски"],
    [{ rules: "я".repeat(2001) }, null, "Правила слишком длинные"],
    [{ handle: "  " }, null, "Некорректный хэндл (пример: @news)"],
    [{}, { ok: false, reason: "invalid", invalid: [..."abcdefg"] }, "Исправьте участников: a, b, c, d, e, f…"],
    [{}, { ok: false, reason: "pending", pending: ["@a"] }, "Проверяем участников… подождите"],
  ])("is refused on the page (%#)", (fields, entered, message) => {
    const { commands, store, sent, resumeLookups } = setUp({}, entered);
    commands.createBoard(draft(fields));
    // The reason appears on the creation page, and no frame leaves.
    expect([store.get().boardCreateMessage, sent]).toEqual([message, []]);
    // Only members still being looked up make the submission resume the lookups; invalid ones do
    // not.
    expect(resumeLookups).toHaveBeenCalledTimes(entered && "pending" in entered ? 1 : 0);
  });
});

describe("the room dialogs", () => {
  const target = { targetKind: "group", targetId: "g", title: "" } as const;

  test("removal names each member once and never the user", () => {
    const { commands, store, sent } = setUp({ modal: { kind: "members_remove", ...target } });
    // The input mixes a comma and spaces as separators, repeats one member and includes the user.
    commands.membersRemoveSubmit(`5, 5 ${SELF_ID}`);
    expect(sent).toEqual([{ type: "group_remove", group_id: "g", members: ["5"] }]);
    // The dialog is still there after sending and shows the progress.
    expect(store.get().modal).toMatchObject({ message: "Удаляем участников…" });
  });

  test.each([
    ["connected", [{ type: "board_add", board_id: "g", members: ["a"] }], "Добавление участников…"],
    ["disconnected", [], "Нет соединения"],
  ] as const)("members are added only with a connection (%s)", (conn, frames, status) => {
    // The kind comes after the spread, so it replaces the group kind of the shared target.
    const modal = { kind: "members_add", ...target, targetKind: "board" } as const;
    const { commands, store, sent } = setUp({ conn, modal }, { ok: true, members: ["a"] });
    commands.membersAddSubmit();
    expect([sent, store.get().status]).toEqual([frames, status]);
  });

  // A name of 65 characters is already too long and sends nothing. The other one goes out without
  // its outer spaces, and both outcomes are reported in the dialog.
  test.each([
    ["я".repeat(65), [], "Название слишком длинное"],
    [" Баня ", [{ type: "group_rename", group_id: "g", name: "Баня" }], "Сохраняем…"],
  ])("a name is trimmed and limited (%#)", (name, frames, message) => {
    const { commands, store, sent } = setUp({ modal: { kind: "rename", currentName: null, ...target } });
    commands.renameSubmit(name);
    expect(sent).toEqual(frames);
    expect(store.get().modal).toMatchObject({ message });
  });

  test("a user is invited into the chosen groups and boards", () => {
    const { commands, store, sent } = setUp({ modal: { kind: "invite_user", peer: "a" } });
    commands.inviteUserSubmit({ group: ["g"], board: ["b"] });
    // Each chosen room gets a frame of its own, and the two kinds use different types. The status
    // counts both, and the dialog closes.
    expect(sent).toEqual([
      { type: "group_add", group_id: "g", members: ["a"] },
      { type: "board_invite", board_id: "b", members: ["a"] },
    ]);
    expect(store.get()).toMatchObject({ modal: null, status: "Приглашения отправляются (2): a" });
  });

  test("only the owner saves a room's texts", () => {
    const { commands, store, sent } = setUp({ groups: [room("mine"), room("theirs", { owner_id: PEER_ID })] });
    commands.saveRoomInfo("group", "mine", "", "Тихо");
    commands.saveRoomInfo("group", "theirs", "", "Тихо");
    // A single frame proves that the second call sent nothing. The empty description travels as
    // null, which differs from leaving it out.
    expect(sent).toEqual([{ type: "group_set_info", group_id: "mine", description: null, rules: "Тихо" }]);
    expect(store.get().status).toBe("Только владелец может менять описание");
  });
});

test("without a connection, pins can be dropped but a chat cannot be cleared", () => {
  const pinnedMessages = { [PEER_KEY]: [1], "room:g": [2] };
  const { commands, store, sent } = setUp({ conn: "disconnected", pinnedMessages });
  // Opens the confirm dialog directly in the store and submits it, so the second action does not
  // depend on what the first one left behind.
  const confirm = (action: ConfirmAction) => {
    store.set({ modal: { kind: "confirm", title: "", message: "", action } });
    commands.confirmSubmit();
  };
  confirm({ kind: "pinned_messages_unpin_all", chatKey: PEER_KEY });
  // The chat's key disappears entirely instead of keeping an empty list, and the other chat's pins
  // remain.
  expect(store.get().pinnedMessages).toEqual({ "room:g": [2] });

  confirm({ kind: "chat_clear", peer: PEER_ID });
  expect(sent).toEqual([]);
  // The dialog closes even though the request could not be sent.
  expect(store.get()).toMatchObject({ modal: null, status: "Нет соединения" });
});

test.each<[ConfirmAction, string]>([
  [{ kind: "chat_clear", peer: PEER_ID }, `Очистка истории: ${PEER_ID}`],
  [{ kind: "friend_remove", peer: PEER_ID }, `Удаление контакта: ${PEER_ID}`],
  [{ kind: "board_member_remove", boardId: "b", memberId: PEER_ID }, `Удаление участника: ${PEER_ID}`],
  [{ kind: "room_clear", roomId: "b" }, "Очистка истории: b"],
  [{ kind: "group_leave", groupId: "g" }, "Выход из чата: g"],
  [{ kind: "board_disband", boardId: "b" }, "Удаление доски: b"],
])("the status line gives the id of whom or what a request is about: %j", (action, status) => {
  // The person and the board have names here, so a status that used them instead of the ids would
  // fail.
  const profiles = { [PEER_ID]: { id: PEER_ID, display_name: "Вера" } };
  const modal = { kind: "confirm", title: "", message: "", action } as const;
  const rooms = { groups: [room("g")], boards: [room("b", { name: "Новости" })] };
  const { commands, store } = setUp({ profiles, modal, ...rooms });
  commands.confirmSubmit();
  expect(store.get().status).toBe(status);
});

// Each entry follows one request through its life: the frame that creates it, the command that
// answers, the frame this sends, the state expected afterwards and the text of the settled line.
// All of them concern the peer a, so their lines appear in the same direct chat.
describe.each([
  {
    offer: { type: "authz_request", from: "a" },
    answer: (commands: Commands) => commands.acceptAuth("a"),
    frame: { type: "authz_response", peer: "a", accept: true },
    after: { pendingIn: [], status: "Принят запрос: a" },
    line: "Запрос принят: a",
  },
  {
    offer: { type: "authz_request_result", ok: true, to: "a" },
    // Here the request is the user's own, created by the server's confirmation, and the command
    // withdraws it.
    answer: (commands: Commands) => commands.cancelAuth("a"),
    frame: { type: "authz_cancel", peer: "a" },
    after: { pendingOut: [], status: "Отменён запрос: a" },
    line: "Запрос отменён: a",
  },
  {
    offer: { type: "group_invite", from: "a", group_id: "g", name: "Дача" },
    answer: (commands: Commands) => commands.declineGroupInvite("g"),
    frame: { type: "group_invite_response", group_id: "g", accept: false },
    after: { pendingGroupInvites: [], status: "Отклонено приглашение: g" },
    line: "Приглашение отклонено: g",
  },
  {
    offer: { type: "group_join_request", from: "a", group_id: "g" },
    answer: (commands: Commands) => commands.declineGroupJoin("g", "a"),
    frame: { type: "group_join_response", group_id: "g", peer: "a", accept: false },
    after: { pendingGroupJoinRequests: [], status: "Отклонён запрос: a" },
    line: "Запрос отклонён: a",
  },
  {
    offer: { type: "board_invite", from: "a", board_id: "b", name: "Новости" },
    // The status speaks of joining, while the line speaks of the accepted invitation, so the two
    // texts are checked apart.
    answer: (commands: Commands) => commands.joinBoardFromInvite("b"),
    frame: { type: "board_invite_response", board_id: "b", accept: true },
    after: { pendingBoardInvites: [], status: "Вступление в доску: b" },
    line: "Приглашение принято: b",
  },
])("the answer $frame.type", ({ offer, answer, frame, after, line }) => {
  test("settles its line at once", () => {
    const { commands, store, receive, sent } = setUp();
    receive(offer);
    // Takes the buttons off the offered line. The settled line must equal the rest with a new
    // text, and the strict comparison rejects an attachment left as undefined.
    const { attachment: _buttons, ...offered } = store.get().conversations[dmKey("a")]?.[0] ?? {};
    answer(commands);
    expect(sent).toEqual([frame]);
    expect(store.get()).toMatchObject(after);
    expect(store.get().conversations[dmKey("a")]).toStrictEqual([{ ...offered, text: line }]);
  });

  test("is taken back when the server refuses it", () => {
    const { commands, store, receive } = setUp();
    receive(offer);
    const before = store.get();
    answer(commands);
    // The refusal repeats the fields of the answer under its type with _result added, so
    // authz_response is refused by authz_response_result.
    const refusal = { ...frame, type: `${frame.type}_result`, ok: false };
    receive({ ...refusal, reason: "server_error" });
    // Everything returns to the state before the answer, buttons included; only the status
    // differs, as it carries the reason.
    expect(store.get()).toEqual({ ...before, status: expect.stringContaining(": server_error") });

    // The restored request can be answered again. This time the reason is not_found, and the
    // request stays out of the pending list instead of coming back.
    answer(commands);
    receive({ ...refusal, reason: "not_found" });
    expect(store.get()).toMatchObject({ ...after, status: expect.any(String), conversations: {} });
  });

  // Each case breaks one of two conditions. In the second the socket would accept the frame, so
  // the check of the connection state alone has to stop it.
  test.each([
    ["the socket refuses it", "connected", false],
    ["there is no connection, though the leading tab would take it", "disconnected", true],
  ] as const)("changes nothing when %s", (_, conn, isOpen) => {
    const { commands, store, receive, socket } = setUp({ conn });
    receive(offer);
    const before = store.get();
    // Closed only after the offer has arrived, so just the answer is affected.
    socket.isOpen = isOpen;
    answer(commands);
    // The request and its buttons survive, so the user can answer later.
    expect(store.get()).toEqual({ ...before, status: "Нет соединения" });
  });
});

test("an answer to a contact request is taken back when the server's next list contradicts it", () => {
  const { commands, store, receive } = setUp();
  const linesOf = (peer: string) => store.get().conversations[dmKey(peer)];
  const roster = { type: "roster_full", pending_in: ["lost", "withdrawn"] };
  receive(roster);
  // Kept from before the answer, to compare with the line after the second list.
  const offered = linesOf("lost");
  commands.acceptAuth("lost");
  commands.acceptAuth("withdrawn");
  // Both requests were accepted locally, but the list still names lost, so that answer did not
  // take effect and its line returns as offered. The other one is absent from the list, and its
  // chat has no entry any more.
  receive({ ...roster, pending_in: ["lost"] });
  expect([store.get().pendingIn, linesOf("lost"), linesOf("withdrawn")]).toEqual([["lost"], offered, undefined]);
});

// The number is how many frames leave: none when the status names an obstacle, otherwise one.
// Joining the board g succeeds although the user is in a group g, because membership is checked by
// kind. The spaces around new are trimmed.
test.each([
  [(commands: Commands) => commands.requestAuth("asking"), "Есть входящий запрос: asking", 0],
  [(commands: Commands) => commands.requestAuth(" new "), "Запрос отправляется: new", 1],
  [(commands: Commands) => commands.joinGroup("g"), "Вы уже участник: g", 0],
  [(commands: Commands) => commands.joinBoard("g"), "Вступление в доску: g", 1],
])("a request goes out only when it is needed (%#)", (ask, status, frameCount) => {
  const { commands, store, sent } = setUp({ pendingIn: ["asking"], groups: [room("g")] });
  ask(commands);
  expect([store.get().status, sent.length]).toEqual([status, frameCount]);
});
