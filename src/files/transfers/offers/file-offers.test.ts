import { expect, test, vi } from "vitest";
import { buildElement } from "../../../core/dom/build-element";
import type { AppState } from "../../../core/model/app-state";
import { getLazyTabNotifier } from "../../../realtime/notifier/lazy-tab-notifier";
import { signedInStore } from "../../../testing/app-store";
import { fileTransfer } from "../../../testing/file-transfers";
import { outgoing, PEER_ID, PEER_KEY } from "../../../testing/messages";
import { createFileWishes } from "../file-wishes";
import { createFileOffersFeature } from "./file-offers";

/**
 * The one flag "focused" sets both the document's focus and the kind of alert, so a test gets
 * either toasts or system notifications, not both.
 */
function setUp(state: Partial<AppState> = {}, { focused = true } = {}) {
  vi.spyOn(document, "hasFocus").mockReturnValue(focused);
  // Another tab has the focus whenever this one has not.
  const notifier = getLazyTabNotifier();
  // Although this tab leads, "anyFocused" keeps isAttendingTab false once the document has no
  // focus. An unfocused set-up therefore leaves offers to the list.
  vi.spyOn(notifier, "getSnapshot").mockReturnValue({ anyVisible: true, anyFocused: true, leader: true });
  vi.spyOn(notifier, "shouldShowToast").mockReturnValue(focused);
  vi.spyOn(notifier, "shouldShowSystemNotification").mockReturnValue(!focused);
  const store = signedInStore(state);
  const wishes = createFileWishes(store);
  const options = {
    store,
    wishes,
    fileGet: { awaitAnswer: vi.fn(), enqueue: vi.fn(), isWorthAsking: () => true },
    send: vi.fn(() => true),
    // With HTTP off, an acceptance by the user names no transport. The acceptance for a preview
    // asks for "http" all the same, which the first test relies on.
    isFileHttpDisabled: () => true,
    nextTransferId: () => "ft-1",
    scheduleSaveFileTransfers() {},
    showToast: vi.fn(),
  };
  const offers = createFileOffersFeature(options);
  const receive = (fields = {}) =>
    offers.handleMessage({
      type: "file_offer",
      file_id: "f",
      from: PEER_ID,
      name: "a.pdf",
      size: 5,
      msg_id: 7,
      ...fields,
    });
  return { ...options, offers, receive };
}

// The second, identical offer merges into the line with id 7, and the wish left by the first stops
// another "file_accept". No transfer record appears, because acceptForPreview makes none.
test("an offer into the open chat is shown once and silently accepted", () => {
  const { store, send, receive, showToast, wishes } = setUp();
  receive({ text: "look" });
  receive({ text: "look" });
  expect(store.get()).toMatchObject({
    conversations: { [PEER_KEY]: [{ id: 7, text: "look", attachment: { fileId: "f", name: "a.pdf" } }] },
    fileTransfers: [],
    fileOffersIn: [],
    status: "",
  });
  expect(send.mock.calls).toEqual([[{ type: "file_accept", file_id: "f", transport: "http" }]]);
  // The wish exists, but it is marked as accepted and not as fetched, so it does not count as the
  // user's own.
  expect(wishes.isAsked("f")).toBe(false);
  expect(showToast).not.toHaveBeenCalled();
});

// Room "r" is not the open chat, so the toast is not held back. The second name has 81 characters,
// one more than the toast allows, and the blank one falls back to the name for unnamed files.
test.each([
  ["my \n  file.txt", "my file.txt"],
  ["x".repeat(81), `${"x".repeat(77)}…`],
  [" ", "файл"],
])("an offer of %j into another chat is announced as %s", (name, shown) => {
  const { receive, showToast } = setUp();
  receive({ room: "r", name });
  expect(showToast).toHaveBeenCalledWith(`Входящий файл: ${shown}`, { kind: "info", timeoutMs: 7000 });
});

// The toast in the state has an action, so the announcement goes to the status line. The
// acceptance for a preview that follows leaves the status alone, so the text is still there to be
// checked.
test("an offer is announced after a notice with a button, not in its place", () => {
  const actions = [{ id: "undo", label: "Отмена" }];
  const { store, receive, showToast } = setUp({ toast: { message: "Звук выключен", kind: "info", actions } });
  receive({ room: "r" });
  expect(showToast).not.toHaveBeenCalled();
  expect(store.get().status).toBe("Входящий файл: a.pdf");
});

// For an offer in a room the mute list is searched for the room's id, not the sender's.
test("an offer into a muted chat is not announced", () => {
  const { receive, showToast } = setUp({ muted: ["r"] });
  receive({ room: "r" });
  expect(showToast).not.toHaveBeenCalled();
});

// Both offers come from the muted contact. The first is announced, because in a room only the
// room's own mute counts; the second is a direct one and is dropped. Its different file id makes
// sure that the mute, and not a repeated file, keeps it quiet.
test("a background tab raises a system notification, unless the chat is muted", () => {
  const notification = Object.assign(vi.fn(), { permission: "granted" });
  vi.stubGlobal("Notification", notification);
  const boards = [{ id: "r", name: "News", owner_id: null, handle: null, description: null, rules: null }];
  const profiles = { [PEER_ID]: { id: PEER_ID, handle: "boris" } };
  const { receive } = setUp({ notifyInAppEnabled: true, boards, profiles, muted: [PEER_ID] }, { focused: false });
  receive({ room: "r" });
  receive({ file_id: "from the muted contact" });
  expect(notification).toHaveBeenCalledExactlyOnceWith("Доска: News", {
    body: "@boris: Файл: a.pdf",
    tag: "tolvira:room:r",
    renotify: true,
    silent: true,
  });
});

// The second frame must not add a second entry: acceptOrList finds the offer in the list already.
// Nothing may be sent before the decision, which then turns the listed offer into a transfer
// record.
test.each([
  ["accept", "offering", "Принят файл: a.pdf"],
  ["reject", "rejected", "Отклонен файл: a.pdf"],
] as const)(
  "an offer that this tab did not take is listed until the user chooses to %s it",
  (decision, transferStatus, status) => {
    const { store, send, offers, receive } = setUp({ netLeader: false }, { focused: false });
    receive();
    receive();
    expect([store.get().fileOffersIn.length, send.mock.calls]).toEqual([1, []]);
    offers[decision]("f");
    expect(store.get()).toMatchObject({ fileOffersIn: [], fileTransfers: [{ status: transferStatus }], status });
    expect(send).toHaveBeenCalledWith(expect.objectContaining({ type: `file_${decision}`, file_id: "f" }));
  },
);

// Of the three failed uploads, "b" stays because a line in the loaded chat shows it, and "c"
// because its chat is not loaded and may hold such a line. "d" goes: its chat is loaded and has no
// line for it. The finished "e" stays because the audio element uses its address, while nothing
// uses "blob:f".
test("clearing keeps what still runs or plays, and the failed uploads that a line in the chat stands for", async () => {
  await document.body.appendChild(buildElement("audio", { src: "blob:e" })).play();
  const failedUpload = { direction: "out", status: "error", peer: PEER_ID } as const;
  const kept = [
    fileTransfer({ id: "a", status: "downloading" }),
    fileTransfer({ id: "b", ...failedUpload }),
    fileTransfer({ id: "c", ...failedUpload, peer: "in a chat that is not loaded" }),
    fileTransfer({ id: "e", status: "complete", progress: 100, url: "blob:e" }),
  ];
  const cleared = [fileTransfer({ status: "error", url: "blob:f" }), fileTransfer({ id: "d", ...failedUpload })];
  const line = outgoing(1, { attachment: { kind: "file", fileId: "b", name: "a.pdf", size: 5 } });
  const { store, offers } = setUp({ fileTransfers: [...cleared, ...kept], conversations: { [PEER_KEY]: [line] } });
  offers.clearCompleted();
  expect(store.get()).toMatchObject({ fileTransfers: kept, status: "Список передач очищен" });
});
