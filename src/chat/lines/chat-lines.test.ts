/*
 * Draws chats through createChatLines and checks the resulting elements: how messages are grouped
 * into runs and albums, what is redrawn or kept when data changes, and which placeholders appear.
 * Most tests draw twice into the same chat and compare element identity, since a kept line
 * preserves its player or picture. Others compare the kept lines with a fresh drawing of the same
 * state, which shows whether an update in place missed something.
 */
import { beforeAll, expect, test, vi } from "vitest";
import type { AppState } from "../../core/model/app-state";
import type { FileTransfer } from "../../core/model/files";
import type { ChatMessage } from "../../core/model/message";
import { nowSeconds } from "../../core/platform/clock";
import { signedInState } from "../../testing/app-store";
import { fileTransfer } from "../../testing/file-transfers";
import { BASE_TS, incoming, outgoing, PEER_ID, PEER_KEY, unsent } from "../../testing/messages";
import { preloadChatSurfaces } from "../surfaces";
import { type ChatLinesOptions, createChatLines } from "./chat-lines";

/**
 * A history with nothing left to fetch, so no placeholder comes before the lines. The placeholder
 * cases override single fields.
 */
const LOADED = { loaded: true, loading: false, hasMore: false, loadingSlots: 0, previewOnly: false };

// The tests read the lines right after drawing them, so the surfaces have to be ready before the
// first one.
beforeAll(preloadChatSurfaces);

/**
 * Each call opens a separate chat, and the function it returns redraws that same chat. Calling it
 * twice therefore tests reuse, while a second openChat gives a drawing without any past. By
 * default the window covers all messages.
 */
function openChat() {
  const { element, renderChatLines } = createChatLines();
  return (msgs: ChatMessage[], state: Partial<AppState> = {}, options: Partial<ChatLinesOptions> = {}) => {
    renderChatLines({
      state: signedInState(state),
      msgs,
      chatKey: PEER_KEY,
      mobileUi: false,
      boardUi: false,
      virtualStart: 0,
      virtualEnd: msgs.length,
      unreadInsertIdx: -1,
      unreadCount: 0,
      selectedKeys: new Set(),
      searchHits: new Set(),
      activeHitIdx: null,
      albumLayout: { maxWidth: 420, minWidth: 100, spacing: 1 },
      timeZone: 0,
      history: { ...LOADED, previewOnly: state.historyPreviewOnly?.[PEER_KEY] ?? false },
      topSpacerPx: 0,
      bottomSpacerPx: 0,
      ...options,
    });
    // The copy matters: children is a live collection, and the result of an earlier drawing would
    // otherwise change with the next one.
    return [...element.children].filter((line) => line instanceof HTMLElement);
  };
}

/**
 * The file id follows the message id, so message 1 carries f1, which the transfers, offers and
 * thumbnails below refer to.
 */
const withFile = (id: number, name: string, fields: Partial<ChatMessage> = {}) =>
  incoming(id, { text: "", attachment: { kind: "file", name, size: 10, fileId: `f${id}` }, ...fields });
const photo = (id: number, fields: Partial<ChatMessage> = {}) => withFile(id, "a.jpg", fields);
/**
 * Compares by identity: a line that was rebuilt with the same content still counts as new.
 */
const newOnes = (before: HTMLElement[], after: HTMLElement[]) => after.filter((line) => !before.includes(line));

/**
 * Turns a line into one word: a separator gives its kind, a system message "sys", and any other
 * line its role in the sender's run, followed by the index range of an album, as in "single[0-1]".
 */
function outline({ dataset }: HTMLElement): string {
  const album = dataset.msgAlbum ? `[${dataset.msgGroupStart}-${dataset.msgGroupEnd}]` : "";
  return dataset.sepKind ?? (dataset.msgKind === "sys" ? "sys" : `${dataset.msgGroupRole}${album}`);
}

/**
 * Midnight in the local time zone, in seconds like the message times. The month counts from zero,
 * so 4 is May.
 */
const midnight = new Date(2024, 4, 2).getTime() / 1000;

// An album holds at most twelve photos, so the thirteenth gets a line of its own but stays in the
// run. Photos 121 s apart still join, and 122 s splits even the run. A second caption starts a new
// line as well. In the window case the roles are "middle" because neighbours outside the window
// still count.
test.each<[string, ChatMessage[], string, Partial<ChatLinesOptions>?]>([
  ["a sender's run", [incoming(1), incoming(2), incoming(3), outgoing(4)], "date start middle end single"],
  ["a system line", [incoming(1), incoming(2, { kind: "sys" }), incoming(3)], "date single sys single"],
  ["the divider", [incoming(1), incoming(2)], "date single unread single", { unreadInsertIdx: 1 }],
  ["a board", [incoming(1), incoming(2)], "date start middle", { boardUi: true }],
  ["a window", [1, 2, 3, 4].map((id) => incoming(id)), "middle middle", { virtualStart: 1, virtualEnd: 3 }],
  ["an album", [1, 2, 3, 4].map((id) => photo(id)), "date single[0-1] unread single[2-3]", { unreadInsertIdx: 2 }],
  ["own photos at two clocks", [9, 8].map((ts, id) => photo(id, { kind: "out", ts })), "date single[0-1]"],
  ["photos 121 s apart", [photo(0), photo(121)], "date single[0-1]"],
  ["photos 122 s apart", [photo(0), photo(122)], "date single single"],
  ["thirteen photos", Array.from({ length: 13 }, (_, id) => photo(id)), "date start[0-11] end"],
  ["two captions", [photo(1, { text: "a" }), photo(2), photo(3, { text: "b" })], "date start[0-1] end"],
  ["midnight", [photo(1, { ts: midnight - 1 }), photo(2, { ts: midnight })], "date single date single"],
])("lines are grouped around %s", (_, msgs, expected, options) => {
  expect(openChat()(msgs, {}, options).map(outline).join(" ")).toBe(expected);
});

test("a photo whose upload failed leaves its album and offers the retry", () => {
  const fileTransfers = [fileTransfer({ id: "f3", name: "a.jpg", direction: "out", status: "error" })];
  // The failed transfer f3 belongs to the third photo, so the first two keep an album of their own
  // and the third closes the run.
  const lines = openChat()(
    [1, 2, 3].map((id) => photo(id, { kind: "out" })),
    { fileTransfers },
  );
  expect(lines.map(outline).join(" ")).toBe("date start[0-1] end");
  expect(lines.at(-1)?.querySelector("[data-action=file-retry]")?.textContent).toBe("Повторить");
});

// Only an offered file has a mark: queued without a connection, being sent with one. Once the
// upload runs or has failed, the mark is gone.
test.each<[FileTransfer["status"], AppState["conn"], string[]]>([
  ["offering", "disconnected", ["В очереди (нет соединения)"]],
  ["offering", "connected", ["Отправляется…"]],
  ["uploading", "connected", []],
  ["error", "disconnected", []],
])("an own photo (%s, %s) has a text's mark until it leaves, also in an album", (status, conn, titles) => {
  vi.useFakeTimers();
  const photos = ["ft-1", "ft-2"].map((localId) => ({ localId, name: "a.jpg", size: 10 }));
  // Neither an id nor a status is set on the message, so the mark has to come from the transfer
  // and the connection.
  const line = { ...outgoing(0, { id: null, text: "", ts: nowSeconds() }), status: undefined };
  const msgs = photos.map((file) => ({ ...line, attachment: { kind: "file", ...file } as const }));
  const sent = { id: null, url: "blob:a", direction: "out", status } as const;
  const fileTransfers = photos.map((file) => fileTransfer({ ...file, ...sent }));
  // The first round draws one photo and the second an album of two; both must show the same single
  // mark.
  for (const lines of [msgs.slice(1), msgs]) {
    const shown = openChat()(lines, { conn, fileTransfers }).at(-1);
    // Lets a second pass, so that the check sees the mark after any short delay.
    vi.advanceTimersByTime(1000);
    const marks = shown?.querySelectorAll<HTMLElement>(".msg-status:not(.hidden)");
    expect([...(marks ?? [])].map(({ title }) => title)).toEqual(titles);
  }
});

// A single photo and an album are both covered. The text "- a" has to become a list item and not
// stay plain text.
test.each([1, 2])("a board's caption is drawn with its markup under %i photos", (count) => {
  const msgs = [photo(1, { text: "- a" }), photo(2)].slice(0, count);
  const lines = openChat()(msgs, {}, { boardUi: true });
  expect(lines.at(-1)?.querySelector(".msg-caption li")?.textContent).toBe("a");
});

test("a new message builds one line, and its neighbour only changes its role", () => {
  const draw = openChat();
  const msgs = [incoming(1, { kind: "sys" }), photo(2), photo(3), incoming(4)];
  const before = draw(msgs);
  // The profile of somebody who is not in this chat changes too, which must not rebuild any line.
  const after = draw([...msgs, incoming(5)], { profiles: { other: { id: "other" } } }, { activeHitIdx: 3 });

  expect(newOnes(before, after).map(({ dataset }) => dataset.msgKey)).toEqual(["id:5"]);
  // Read from the element of the first drawing: message 4 was the end of its run and is now in the
  // middle, and index 3 makes it the active hit.
  expect(before.at(-1)?.className).toBe("msg msg-in msg-cont msg-group-middle msg-hit-active");
});

test("an older page keeps the lines and moves every index inside them", () => {
  const draw = openChat();
  const msgs = [photo(5), photo(6)];
  const before = draw(msgs);
  // The older message shifts the album from indexes 0 and 1 to 1 and 2. The line's own index is
  // that of its last photo, and each preview inside has to move as well.
  const after = draw([outgoing(1), ...msgs]);
  const previews = [...(after[2]?.querySelectorAll<HTMLElement>(".chat-file-preview") ?? [])];

  expect(newOnes(before, after)).toHaveLength(1);
  expect(after[2]?.dataset).toMatchObject({ msgIdx: "2", msgGroupStart: "1", msgGroupEnd: "2" });
  expect(previews.map(({ dataset }) => dataset.msgIdx)).toEqual(["1", "2"]);
});

test("a renamed user redraws the lines that show the name, and no others", () => {
  const draw = openChat();
  // The peer's name appears on message 1 as the sender and on message 3 in the quoted reply.
  // Message 2 shows no name and must stay.
  const msgs = [incoming(1), outgoing(2), outgoing(3, { reply: { from: PEER_ID } })];
  const before = draw(msgs);
  const after = draw(msgs, { profiles: { [PEER_ID]: { id: PEER_ID, display_name: "Анна" } } });

  expect(newOnes(before, after).map(({ dataset }) => dataset.msgId)).toEqual(["1", "3"]);
});

const THUMB = { url: "blob:thumb", mime: null, ts: 0, w: 4, h: 3, mediaW: null, mediaH: null };
const htmlOf = (lines: readonly HTMLElement[]) => lines.map(({ outerHTML }) => outerHTML);
const OFFER = { id: "f1", from: PEER_ID, name: "a.jpg", size: 10, room: null };
const fetched = (fields: Partial<FileTransfer> = {}) => ({
  fileTransfers: [fileTransfer({ name: "a.jpg", status: "complete", url: "https://files.example/a", ...fields })],
});

// Each row holds a state before and after one change that does not touch the messages, so a check
// of the messages alone would miss it.
test.each<[string, Partial<AppState>, Partial<AppState>]>([
  ["a contact's name", {}, { friends: [{ id: PEER_ID, online: false, unread: 0, last_seen_at: null, handle: "b" }] }],
  ["an offer", {}, { fileOffersIn: [OFFER] }],
  ["a thumbnail", {}, { fileThumbs: { f1: THUMB } }],
  ["a thumbnail's size", { fileThumbs: { f1: THUMB } }, { fileThumbs: { f1: { ...THUMB, w: 900 } } }],
  ["a new address", fetched(), fetched({ url: "blob:a" })],
  ["the way that the file goes", fetched({ status: "uploading" }), fetched({ status: "downloading" })],
  ["a receipt", fetched(), fetched({ receivedBy: [PEER_ID] })],
  ["another error", fetched({ status: "error", error: "forbidden" }), fetched({ status: "error", error: "not_found" })],
  ["the end of a preview", { ...fetched(), historyPreviewOnly: { [PEER_KEY]: true } }, fetched()],
])("a kept line follows %s, and looks like one drawn afresh", (_, before, after) => {
  const draw = openChat();
  // The same file appears in an incoming and an own message, so both kinds of line have to follow
  // the change.
  const msgs = [photo(1), outgoing(2, { attachment: photo(1).attachment })];
  const stale = htmlOf(draw(msgs, before));
  const kept = htmlOf(draw(msgs, after));

  // Guards the test itself: if the change had no visible effect, the comparison with a fresh
  // drawing would prove nothing.
  expect(kept).not.toEqual(stale);
  expect(kept).toEqual(htmlOf(openChat()(msgs, after)));
});

test("progress is written into the drawn row, while a new status redraws it", () => {
  const draw = openChat();
  const msgs = [withFile(1, "report.pdf")];
  const at = (progress: number) => ({ fileTransfers: [fileTransfer({ status: "downloading", progress })] });
  const [, line] = draw(msgs, at(0));

  // The same element must come back, with 49.6 rounded to 50 in both the text and the progress
  // bar's value.
  expect(draw(msgs, at(49.6))[1]).toBe(line);
  expect(line?.querySelector(".file-chip-state")?.textContent).toBe("Скачивание 50%");
  expect(line?.querySelector(".file-progress")?.getAttribute("aria-valuenow")).toBe("50");
  expect(draw(msgs, { fileTransfers: [fileTransfer({ status: "complete" })] })[1]?.textContent).toContain("Готово");
});

test.each(["voice_1.ogg", "film.mp4", "photo.jpg"])("%s keeps its player or picture when the server has it", (name) => {
  const draw = openChat();
  // The unsent note already has its file id. Only its message id and status change afterwards, and
  // with them the key of its line.
  const note = unsent("a", { ts: BASE_TS, attachment: { kind: "file", name, size: 1, fileId: "f1" } });
  const state = { fileTransfers: [fileTransfer({ name, status: "complete", url: "blob:a" })] };
  const player = draw([note], state)[1]?.querySelector("audio, video, img");
  const [, line] = draw([{ ...note, id: 9, status: "sent" }], state);

  expect(line?.dataset.msgKey).toBe("id:9");
  // If no player had been found, contains(null) would be false, so the test cannot pass by
  // accident.
  expect(line?.contains(player ?? null)).toBe(true);
});

test("the photos of an album stay in place while they are sent, also when one gets another address", () => {
  const draw = openChat();
  const attachment = (localId: string) => ({ kind: "file", name: "a.jpg", size: 1, localId }) as const;
  const sent = (localId: string, fields: Partial<FileTransfer>) =>
    fileTransfer({ localId, id: null, name: "a.jpg", direction: "out", url: `blob:${localId}`, ...fields });
  const msgs = ["a", "b"].map((localId) => unsent(localId, { ts: BASE_TS, text: "", attachment: attachment(localId) }));
  const pictures = (line?: Element) => [...(line?.querySelectorAll("img") ?? [])];
  const before = pictures(draw(msgs, { fileTransfers: [sent("a", {}), sent("b", {})] })[1]);
  const after = draw(msgs, {
    fileTransfers: [sent("a", { id: "f1", status: "uploaded" }), sent("b", { status: "uploading" })],
    fileThumbs: { f1: THUMB },
  });

  expect(pictures(after[1])).toEqual(before);
  // The addresses are read from the pictures of the first drawing. Photo a shows the thumbnail
  // only if its own element was updated in place, and b keeps its address.
  expect(before.map(({ src }) => src)).toEqual(["blob:thumb", "blob:b"]);
});

// The counts include the date line. The failed history gives the retry, the date and the message,
// which makes 3; the older page adds a label and two loading slots to the date and the message,
// which makes 5.
test.each([
  ["an empty chat", [], LOADED, /^Пока нет сообщений$/, 1],
  ["the first load", [], { ...LOADED, loaded: false, loading: true }, /^$/, 7],
  ["a failed first load", [], { ...LOADED, loaded: false }, /^История не загружена/, 1],
  ["lines without history", [incoming(1)], { ...LOADED, loaded: false }, /^Повторить загрузку$/, 3],
  ["an older page", [incoming(1)], { ...LOADED, loading: true, hasMore: true, loadingSlots: 2 }, /^Загрузка…$/, 5],
])("%s has its placeholder", (_, msgs, history, firstText, count) => {
  const lines = openChat()(msgs, {}, { history });
  expect(lines[0]?.textContent).toMatch(firstText);
  expect(lines).toHaveLength(count);
});
