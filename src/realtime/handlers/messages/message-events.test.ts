/*
 * Feeds raw frames to a signed-in client and checks what comes out: the store, the frames sent
 * back, the notifications and the history cache. `withLines` seeds one direct chat and `live`
 * builds the incoming frames, so a test states only the fields that matter to it. The import on
 * this line puts an in-memory IndexedDB into the globals, which gives the cache code a database to
 * work with.
 */
import "fake-indexeddb/auto";
import { expect, test, vi } from "vitest";
import type { AppState } from "../../../core/model/app-state";
import type { ChatMessage } from "../../../core/model/message";
import { readCachedHistoryTail, writeHistoryCachePage } from "../../../persistence/message-cache/history-cache";
import { BASE_TS, incoming, outgoing, PEER_ID, PEER_KEY, SELF_ID } from "../../../testing/messages";
import { signedIn } from "../../../testing/signed-in";
import { getLazyTabNotifier } from "../../notifier/lazy-tab-notifier";
import { normalizeMessageRef } from "./wire-message";

/**
 * `lines` is a function because it has to read the store anew after each frame. The overrides are
 * spread last, so a test may even replace the seeded conversations.
 */
function withLines(lines: ChatMessage[], overrides: Partial<AppState> = {}) {
  const client = signedIn({ conversations: { [PEER_KEY]: lines }, ...overrides });
  return { ...client, lines: () => client.store.get().conversations[PEER_KEY] };
}

/**
 * The time grows with the id, so both give the same order. `fields` comes last and can override
 * the sender or the text.
 */
const live = (id: number, fields = {}) => ({
  type: "message",
  id,
  ts: BASE_TS + id,
  from: PEER_ID,
  text: "hi",
  ...fields,
});

test("a direct message is confirmed as delivered by the tab that owns the socket", () => {
  const { receive, sent, lines, store } = withLines([]);
  receive(live(1));
  // From here the tab no longer owns the socket. Message 2 still lands in the chat, but only
  // message 1 has a receipt.
  store.set({ netLeader: false });
  receive(live(2));
  expect(lines()).toMatchObject([{ kind: "in", id: 1 }, { id: 2 }]);
  expect(sent).toEqual([{ type: "message_delivered_to_device", peer: PEER_ID, id: 1 }]);
});

test("a new message shows what has become of it, although that was told first", () => {
  const { receive, lines } = withLines([]);
  // Neither message exists yet, so both changes can only be noted by the history. When the live
  // rows follow, 1 takes the new text, 2 is dropped and 3 passes untouched.
  receive({ type: "message_edited", id: 1, from: PEER_ID, text: "new" });
  receive({ type: "message_deleted", id: 2, from: PEER_ID });
  for (const id of [1, 2, 3]) receive(live(id));
  expect(lines()).toMatchObject([{ id: 1, text: "new" }, { id: 3 }]);
});

test("an own message from another device lands without receipts, and is dropped when it names no peer", () => {
  // The seeded line has the id of the frame that follows, so the two must merge into one line. The
  // frame carries neither `localId` nor `reply`, and both have to survive.
  const { receive, sent, store } = withLines([outgoing(1, { localId: "a", reply: { id: 9 } })]);
  receive(live(1, { from: SELF_ID, to: PEER_ID }));
  // Without `to`, an own message yields an empty chat key, and the handler returns before it
  // touches the store.
  receive(live(2, { from: SELF_ID }));
  expect(store.get().conversations).toEqual({
    [PEER_KEY]: [expect.objectContaining({ kind: "out", text: "hi", localId: "a", reply: { id: 9 } })],
  });
  expect(sent).toEqual([]);
});

// The columns are the case, the extra frame fields, the muted list and the expected pairs of title
// and body. In a room the title names the chat and the body starts with the sender. The attachment
// has no name, so the fallback «файл» follows the label.
test.each([
  ["a direct message", {}, [], [[`Сообщение от ${PEER_ID}`, "hi"]]],
  ["a file", { room: "g", text: "", attachment: { kind: "file" } }, [], [["Чат: g", `${PEER_ID}: Файл: файл`]]],
  ["a muted contact", {}, [PEER_ID], []],
  ["a muted room", { room: "g" }, ["g"], []],
])("the alert for %s", (_, fields, muted, expected) => {
  const shown: string[][] = [];
  vi.stubGlobal(
    "Notification",
    class {
      static permission = "granted";
      constructor(title: string, { body }: { body: string }) {
        shown.push([title, body]);
      }
    },
  );
  vi.spyOn(document, "hasFocus").mockReturnValue(false);
  vi.spyOn(getLazyTabNotifier(), "shouldShowSystemNotification").mockReturnValue(true);
  const sound = vi.spyOn(getLazyTabNotifier(), "shouldPlaySound").mockReturnValue(false);
  signedIn({ muted, selected: null, notifyInAppEnabled: true, notifySoundEnabled: true }).receive(live(1, fields));
  expect(shown).toEqual(expected);
  // A muted chat returns before both the notification and the sound, so the sound check runs
  // exactly as often as a notification appears.
  expect(sound).toHaveBeenCalledTimes(expected.length);
});

test("a reference is read in either spelling, and an empty one is none", () => {
  const attachment = { kind: "file", file_id: " f ", size: "7" };
  // The values are cleaned on the way: "5.5" becomes 5, " f " loses its spaces, "7" becomes a
  // number, "yes" becomes true and the missing file name gets the fallback.
  expect(normalizeMessageRef({ msg_id: "5.5", local_id: "a", viaBot: "b", hidden_profile: "yes", attachment })).toEqual(
    {
      id: 5,
      localId: "a",
      via_bot: "b",
      hidden_profile: true,
      attachment: { kind: "file", fileId: "f", name: "файл", size: 7 },
    },
  );
  // Each field fails by itself: 0 is not a positive id, the text is blank and "no" is not a yes.
  // With no key left, the reference is null.
  expect(normalizeMessageRef({ id: 0, text: " ", hidden_profile: "no" })).toBeNull();

  // Names and ids are cut at 255 characters, so of 300 the first 255 remain.
  const long = "x".repeat(300);
  const cut = "x".repeat(255);
  expect(normalizeMessageRef({ from: long, localId: long, attachment: { kind: "file", id: long } })).toMatchObject({
    from: cut,
    localId: cut,
    attachment: { fileId: cut },
  });
});

// The columns are the frame, the status it leaves and the texts of the chat afterwards. Id 8 is in
// no chat, so message 7 stays as it was and the status promises the change after a sync.
test.each([
  [{ type: "message_edited", id: 7, text: "new" }, "Сообщение изменено", ["new"]],
  [{ type: "message_edited", id: 8 }, "Сообщение изменено (обновится после синхронизации)", ["message 7"]],
  [{ type: "message_edited", id: 7, ok: false }, "Не удалось изменить сообщение: ошибка", ["message 7"]],
  [{ type: "message_deleted", id: 7, from: PEER_ID }, "Сообщение удалено", []],
  [{ type: "message_deleted", id: 7, ok: false, reason: "late" }, "Не удалось удалить сообщение: late", ["message 7"]],
])("%o is applied and reported", (frame, status, texts) => {
  // With no chat selected, and no sender in the edit frames, message 7 can be found only by the
  // last step of the search, which goes through all conversations.
  const { receive, store, lines } = withLines([incoming(7)], { selected: null });
  receive(frame);
  expect([store.get().status, lines()?.map(({ text }) => text)]).toEqual([status, texts]);
});

test("an edit reaches the cache although the message is not in memory", async () => {
  await writeHistoryCachePage(SELF_ID, "dm:old", [incoming(50)]);
  // The frame names no chat, so the cached row has to be found by its id alone. The handler does
  // not wait for that write, hence the polling below.
  signedIn().receive({ type: "message_edited", id: 50, text: "new" });
  const cached = async () => (await readCachedHistoryTail(SELF_ID, "dm:old", { limit: 1 })).rows;
  await expect.poll(cached).toMatchObject([{ text: "new", edited: true }]);
});

// Both messages show file `f`. After the first deletion its thumbnail must stay and the active pin
// moves from 1 to 2; after the second, the pins and the thumbnail are gone.
test("a deletion takes the pin and the reply with it but not the edit, and the file once no line shows it", () => {
  const attachment = { kind: "file", fileId: "f", name: "a.png", size: 1 } as const;
  const editing = { key: PEER_KEY, id: 1, prevDraft: "draft" };
  const { receive, store } = withLines([incoming(1, { attachment }), incoming(2, { attachment })], {
    pinnedMessages: { [PEER_KEY]: [1, 2] },
    pinnedMessageActive: { [PEER_KEY]: 1 },
    editing,
    replyDraft: { key: PEER_KEY, id: 1, preview: "photo" },
    fileThumbs: { f: { url: "blob:thumb", mime: null, ts: 1, w: null, h: null, mediaW: null, mediaH: null } },
  });
  receive({ type: "message_deleted", id: 1, from: PEER_ID });
  expect(store.get()).toMatchObject({
    editing,
    replyDraft: null,
    pinnedMessageActive: { [PEER_KEY]: 2 },
  });
  expect(store.get().fileThumbs).toHaveProperty("f");

  receive({ type: "message_deleted", id: 2, from: PEER_ID });
  const { pinnedMessages, pinnedMessageActive, fileThumbs } = store.get();
  expect([pinnedMessages, pinnedMessageActive, fileThumbs]).toEqual([{}, {}, {}]);
});

test("another user's reaction keeps the own one, and taking the last one back clears the tally", () => {
  const { receive, lines } = withLines([incoming(1, { reactions: { counts: { "👍": 1 }, mine: "👍" } })]);
  // The id comes as a string and is still matched, and the count of 0 is left out of the stored
  // tally.
  receive({ type: "reaction_update", id: "1", user: PEER_ID, emoji: "🔥", counts: { "👍": 1, "🔥": 1, "😢": 0 } });
  expect(lines()?.[0]?.reactions).toEqual({ counts: { "👍": 1, "🔥": 1 }, mine: "👍" });
  // An own frame without an emoji and with empty counts leaves nothing to store, so the
  // `reactions` key disappears from the line.
  receive({ type: "reaction_update", id: 1, user: SELF_ID, counts: {} });
  expect(lines()?.[0]?.reactions).toBeUndefined();
});
