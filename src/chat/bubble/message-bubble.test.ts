/*
 * Renders whole message lines from a signed-in state and checks what a reader would see: marks,
 * reactions, quotes, file states and invitations. The helper draw follows the same path as the
 * chat, resolving the attachment and the people before calling renderMessage, and returns two
 * query functions. File cases go through drawFile, which varies the transfer and keeps the message
 * the same.
 */
import { beforeAll, expect, test } from "vitest";
import type { AppState } from "../../core/model/app-state";
import type { FileTransfer } from "../../core/model/files";
import type { ChatMessage } from "../../core/model/message";
import { signedInState } from "../../testing/app-store";
import { fileTransfer } from "../../testing/file-transfers";
import { incoming, outgoing, PEER_ID, unsent } from "../../testing/messages";
import { resolveAttachmentInfo } from "../media/attachment-info";
import { preloadChatSurfaces } from "../surfaces";
import { renderMessage } from "./message-bubble";
import { describePeople } from "./sender";

/**
 * The line break matters: quotes are shown with it turned into a space, and are compared without
 * regard to the kind of white space.
 */
const QUOTED = { from: PEER_ID, text: "Встреча в\nсемь" };

// Parts drawn by on-demand modules have to be loaded first, because the tests read each line right
// after it is built.
beforeAll(preloadChatSurfaces);

function draw(message: ChatMessage, state: Partial<AppState> = {}, mobileUi = false) {
  // Selection mode is on throughout, so a missing toggle means that the message cannot be
  // selected.
  const options = { mobileUi, boardUi: false, msgIdx: 0, selectionMode: true, selected: false };
  const full = signedInState(state);
  const content = {
    message,
    info: resolveAttachmentInfo(full, message, { history: { previewOnly: false } }),
    ...describePeople(full, message),
  };
  const line = renderMessage(content, options);
  const all = (selector: string) => [...line.querySelectorAll<HTMLElement>(selector)];
  return { all, texts: (selector: string) => all(selector).map(({ textContent }) => textContent) };
}

function drawFile(fields: Partial<FileTransfer>, mobileUi = false) {
  // The attachment has an empty name and no size, so the names and states that the tests read come
  // from the transfer in the state.
  const message = outgoing(1, { attachment: { kind: "file", name: "", size: 0, fileId: "f1", localId: "gone" } });
  return draw(message, { fileTransfers: [fileTransfer(fields)] }, mobileUi);
}

// The same waiting state gives "…" for a message without a server id and "✓" for one with an id.
// Only messages the server holds without an error get a toggle. The scheduled case lies one hour
// ahead, so its title names the time and not the reason for waiting.
test.each([
  [unsent("a"), "…", /нет соединения/, 0],
  [unsent("a", { whenOnline: true }), "…", /адресат оффлайн/, 0],
  [unsent("a", { scheduleAt: Date.now() + 3_600_000 }), "…", /^Запланировано на \d\d /, 0],
  [outgoing(1, { status: "queued" }), "✓", /адресат оффлайн/, 1],
  [outgoing(1, { status: "error" }), "!", /Ошибка отправки/, 0],
  [outgoing(1, { status: "read" }), "✓✓", /Прочитано/, 1],
])("delivery state %# has its mark, and can be selected only once sent", (message, glyph, title, toggles) => {
  const { all, texts } = draw(message);
  expect(texts(".msg-status")).toEqual([glyph]);
  expect(all(".msg-status")[0]?.title).toMatch(title);
  expect(all(".msg-select")).toHaveLength(toggles);
});

test("reactions show the default emoji first, then the most given, twelve at most", () => {
  // Eleven letters with two votes each, plus three emoji, make 14 kinds.
  const rare = Object.fromEntries([..."abcdefghijk"].map((emoji) => [emoji, 2]));
  const { all, texts } = draw(
    incoming(1, { reactions: { counts: { ...rare, "🎉": 5, "🔥": 1, "👍": 1 }, mine: "🔥" } }),
  );

  // 👍 and 🔥 lead with one vote each because they belong to the default set; 🎉 follows with five.
  // Nine letters fill the twelve places, and j and k are left for "+2". The last sign is the
  // button that adds a reaction.
  expect(texts(".msg-react").join(" ")).toBe("👍1 🔥1 🎉5 a2 b2 c2 d2 e2 f2 g2 h2 i2 +2 ＋");
  expect(all(".is-active").map(({ title }) => title)).toEqual(["Убрать реакцию 🔥"]);
});

// A forward whose text is only the quoted text, differing in spaces, would say it twice, so the
// quote is dropped. An answer keeps its quote even when the words are equal.
test.each([
  ["a forward without a comment", outgoing(1, { text: "Встреча  в семь", forward: QUOTED }), []],
  ["a forward with a comment", outgoing(1, { text: "Смотри", forward: QUOTED }), ["Встреча в семь"]],
  ["an answer in the same words", outgoing(1, { text: "Встреча в семь", reply: QUOTED }), ["Встреча в семь"]],
])("%s has the quote that it needs", (_, message, quotes) => {
  expect(draw(message).texts(".msg-ref-text")).toEqual(quotes);
});

test("a forward does not give away a hidden profile", () => {
  const ref = { from: PEER_ID, text: "[file] a", hidden_profile: true } as const;
  const parts = ".msg-ref-avatar, .msg-ref-title, .msg-ref-meta, .msg-ref-text";

  // The list is exact, so an avatar would add an entry and fail the test. The quoted "[file] a" is
  // also replaced by a neutral word.
  expect(draw(outgoing(1, { forward: ref })).texts(parts)).toEqual(["Переслано", "Скрытый профиль", "Сообщение"]);
  // The flag affects forwards only: an answer with the same reference still names its sender.
  expect(draw(outgoing(1, { reply: ref })).texts(".msg-ref-title")).toEqual([`Ответ: ${PEER_ID}`]);
});

// Each row gives the state text followed by the buttons in order. A failed transfer offers a retry
// and no download, even with a url, while a rejected one can still be downloaded. Progress is
// rounded, 37.6 to 38. The two offering rows show that the wording depends on the direction.
test.each<[Partial<FileTransfer>, string[]]>([
  [{ status: "complete", name: "scan_001.pdf" }, ["Готово", "Открыть PDF", "Скачать"]],
  [{ status: "error", url: "blob:own-copy", name: "a.zip" }, ["Ошибка: неизвестно", "Повторить"]],
  [{ status: "rejected", url: "blob:own-copy", name: "a.zip" }, ["Отклонено", "Скачать"]],
  [{ status: "uploading", progress: 37.6, name: "a.zip" }, ["Загрузка 38%", "Загружается"]],
  [{ status: "offering", url: "javascript:alert(1)", name: "a.zip" }, ["Ожидание отправителя", "Скачать"]],
  [
    { status: "offering", url: "blob:own-copy", name: "a.zip", direction: "out" },
    ["Ожидание подтверждения", "Скачать"],
  ],
])("a file with the transfer %j shows %j", (transfer, expected) => {
  expect(drawFile(transfer).texts(".file-chip-state, .file-action")).toEqual(expected);
});

// The transfer's state replaces the message's own status in the delivery mark, which is how "!"
// wins here.
test("a file that failed to leave is not marked as sent, though the server has its message", () => {
  expect(drawFile({ status: "error", direction: "out" }).texts(".msg-status")).toEqual(["!"]);
});

// The transfer lists two people who accepted, and the message is matched against that list. A copy
// in a room or an incoming copy has no such recipient to name and falls back to the plain sent
// state.
test.each([
  ["the message that sent it", outgoing(1), `Приняли: ${PEER_ID}`],
  ["a copy for somebody else", outgoing(1, { to: "300-000-003" }), "Приняли: 300-000-003"],
  ["a copy in a room", outgoing(1, { room: "g-1" }), "Отправлено"],
  ["a copy that came back", incoming(1), "Отправлено"],
])("a message names only its own recipients among those who have accepted the file: %s", (_, message, state) => {
  const attachment = { kind: "file", name: "a.zip", size: 1, fileId: "f1" } as const;
  const acceptedBy = [PEER_ID, "300-000-003"];
  const transfer = fileTransfer({ id: "f1", direction: "out", peer: PEER_ID, status: "uploaded", acceptedBy });
  const { texts } = draw({ ...message, attachment }, { fileTransfers: [transfer] });
  expect(texts(".file-chip-state")).toEqual([state]);
});

// The limit is 8 * 2^20 = 8388608 bytes and is inclusive: one byte more removes the player. On a
// phone even 1000 bytes get none.
test.each([
  [8 * 2 ** 20, false, 1],
  [8 * 2 ** 20 + 1, false, 0],
  [1000, true, 0],
])("a video of %i bytes (phone: %s) has %i players in the bubble", (size, mobileUi, players) => {
  const { all } = drawFile({ name: "a.mp4", status: "complete", url: "blob:a", size }, mobileUi);
  expect([all("video").length, all("[data-action=media-toggle]").length]).toEqual([players, players]);
});

/**
 * The leading quote and bracket would end an attribute and its tag if the string were parsed as
 * HTML, so the text would then turn into an element.
 */
const MARKUP = `"><iframe src=x onload=alert(1)>`;
const HOSTILE_FILE = { kind: "file", name: MARKUP, size: 1, fileId: MARKUP } as const;
const HOSTILE_REF = { from: PEER_ID, text: MARKUP, via_bot: MARKUP, post_author: MARKUP };
const HOSTILE_ROOM = { groupId: "7", from: MARKUP, name: MARKUP, handle: null, description: MARKUP, rules: MARKUP };

// Each row puts the string into another field and names the element that shows it. The first needs
// no field, since the sender's name comes from the profile below.
test.each<[string, Partial<ChatMessage>]>([
  [".msg-from-name", {}],
  [".msg-text", { text: `https://a.example/${MARKUP}` }],
  [".msg-ref-text", { forward: HOSTILE_REF }],
  [".msg-caption", { text: MARKUP, attachment: HOSTILE_FILE }],
  [".msg-react-emoji", { reactions: { counts: { [MARKUP]: 1 }, mine: null } }],
  [".msg-pre", { kind: "sys", attachment: { kind: "action", payload: { kind: "group_invite", ...HOSTILE_ROOM } } }],
])("markup stays text in %s", (selector, fields) => {
  const profiles = { [PEER_ID]: { id: PEER_ID, display_name: MARKUP, handle: MARKUP } };
  const { all, texts } = draw(incoming(1, fields), { profiles });
  // Both checks are needed: the string must still be readable in full, and no element may have
  // come out of it.
  expect(texts(selector)[0]).toContain(MARKUP);
  expect(all("iframe, [onload]")).toEqual([]);
});

test("an invitation is a card whose answers name the room", () => {
  const room = { groupId: "77", from: PEER_ID, name: null, handle: "team", description: null, rules: null };
  const attachment = { kind: "action", payload: { kind: "group_invite", ...room } } as const;
  const { all, texts } = draw(incoming(1, { kind: "sys", text: "", attachment }));

  // Without a name the room is shown by its handle, and the missing description and rules share
  // one line.
  expect(texts(".invite-title, .invite-meta-line, .invite-empty").join("|")).toBe(
    `Приглашение в чат|Чат: @team|От: ${PEER_ID}|Описание и правила не указаны`,
  );
  // Whole datasets are compared, so an extra data attribute on a button fails the test as well.
  expect(all("button").map(({ dataset }) => ({ ...dataset }))).toEqual(
    ["accept", "decline", "block"].map((answer) => ({
      action: `group-invite-${answer}`,
      groupId: "77",
      from: PEER_ID,
    })),
  );
});
