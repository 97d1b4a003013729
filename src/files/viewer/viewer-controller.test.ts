/*
 * Runs opening, stepping, recovery, sharing and deletion against one store, with cache, stream,
 * download and sending replaced by mocks. setUp wires both viewer features to the same store, so a
 * test can open a file by index, change the conversation or the transfers behind the open dialog,
 * and then read the modal, the status or the mock calls. By default the cache misses and sending
 * succeeds, so a file without a known URL has to go by thumbnail, stream or download.
 */
import { expect, test, vi } from "vitest";
import type { AppState } from "../../core/model/app-state";
import type { ChatMessage } from "../../core/model/message";
import { createObjectUrl } from "../../core/platform/object-urls";
import { signedInStore } from "../../testing/app-store";
import { fakeDevice, USER_AGENTS } from "../../testing/fakes/fake-device";
import { fileTransfer } from "../../testing/file-transfers";
import { incoming, outgoing, PEER_ID, PEER_KEY } from "../../testing/messages";
import { createFileViewerActionsFeature } from "./viewer-actions";
import { createFileViewerFeature } from "./viewer-controller";

const file = (id: number, name = `${id}.jpg`): Partial<ChatMessage> => ({
  text: "",
  attachment: { kind: "file", fileId: `f${id}`, name, size: 100 },
});
const THUMB = { url: "blob:thumb", mime: null, ts: 0, w: null, h: null, mediaW: null, mediaH: null };
/**
 * A transfer with a URL counts as bytes at hand, so these files open at once, without cache or
 * download.
 */
const inMemory = (...ids: number[]) => ids.map((id) => fileTransfer({ id: `f${id}`, url: `blob:${id}` }));

function setUp(lines: ChatMessage[], state: Partial<AppState> = {}) {
  const store = signedInStore({
    conversations: { [PEER_KEY]: lines },
    selected: { kind: "dm", id: PEER_ID },
    ...state,
  });
  const edge = {
    closeModal: () => store.set({ modal: null }),
    ensureIndexVisible: vi.fn(),
    jumpToChatMsgIdx: vi.fn(),
    tryOpenFileViewerFromCache: vi.fn(async () => false),
    enqueueFileGet: vi.fn(),
    beginViewerStream: vi.fn(() => "/stream/f1"),
    setPendingFileViewer: vi.fn(),
    send: vi.fn(() => true),
    showToast: vi.fn(),
  };
  const viewer = createFileViewerFeature({ store, ...edge });
  const open = (index: number) => viewer.openFromMessageIndex(PEER_KEY, index);
  return { store, open, ...edge, ...viewer, ...createFileViewerActionsFeature({ store, ...edge }) };
}

test.each([
  ["audio is left to the caller", file(1, "a.mp3"), {}, false, null],
  ["a text is left to the caller", {}, {}, false, null],
  ["a PDF is downloaded", file(1, "a.pdf"), {}, true, "Скачивание: a.pdf"],
  ["nothing is asked offline", file(1), { conn: "disconnected" }, true, "Нет соединения"],
  [
    "a file without an id must wait",
    { attachment: { kind: "file", name: "a.jpg", size: 1 } },
    {},
    true,
    "Файл пока недоступен",
  ],
] as const)("%s", async (_, line, state, handled, status) => {
  // The status starts out blank, so a row with null proves that nothing was announced. A handled
  // file may still leave the modal null: true means that the viewer has dealt with the click, if
  // only by a message.
  const { store, open } = setUp([incoming(1, line)], { ...state, status: "" });
  expect(await open(0)).toBe(handled);
  expect(store.get()).toMatchObject({ modal: null, status: status ?? "" });
});

test("a thumbnail is shown while the picture and its neighbouring pictures are fetched, but never shared", async () => {
  const share = vi.fn();
  fakeDevice({ share, canShare: () => true });
  const app = setUp([incoming(1, file(1)), incoming(2, file(2)), incoming(3, file(3, "3.mp4"))], {
    fileThumbs: { f2: THUMB },
  });
  await app.open(1);
  expect(app.store.get().modal).toMatchObject({ url: "blob:thumb", standIn: true, prevIdx: 0, nextIdx: 2 });
  // The neighbouring photo is fetched silently at low urgency, the neighbouring video not at all,
  // and the photo on show at high priority.
  expect(app.enqueueFileGet.mock.calls).toEqual([
    ["f1", { priority: "prefetch", silent: true }],
    ["f2", { priority: "high" }],
  ]);

  // Only the thumbnail is at hand, so there is neither a public link nor a full file to offer, and
  // the toast is all that is left.
  await app.shareFromFileViewer();
  expect(app.showToast).toHaveBeenCalledWith("Прямая ссылка на защищённый файл отключена", { kind: "info" });
  // With the transfer finished, the same dialog shares the 4 bytes of "full", although its own URL
  // is still the thumbnail's.
  app.store.set({ fileTransfers: [fileTransfer({ id: "f2", url: createObjectUrl(new Blob(["full"])) })] });
  await app.shareFromFileViewer();
  expect(share.mock.calls).toMatchObject([[{ title: "2.jpg", files: [{ name: "2.jpg", size: 4 }] }]]);
});

test("steps and deletion follow the message when the list shifts, and end when it is gone", async () => {
  const lines = [1, 2, 3].map((id) => outgoing(id + 10, file(id)));
  const app = setUp(lines, { fileTransfers: inMemory(1, 2, 3) });
  const setLines = (list: ChatMessage[]) => app.store.set({ conversations: { [PEER_KEY]: list } });
  await app.open(1);
  // Two lines in front move the open message from index 1 to 3, so the next one is at 4, not 2.
  setLines([outgoing(1), outgoing(2), ...lines]);
  app.navigate("next");
  expect(app.store.get().modal).toMatchObject({ fileId: "f3", msgIdx: 4 });

  // Message 13 is gone, and index 4, which the dialog still holds, now belongs to message 14.
  // Going by the index would delete or jump to the wrong message.
  setLines([outgoing(1), outgoing(2), ...lines.slice(0, 2), outgoing(14)]);
  app.deleteFromFileViewer();
  app.jumpFromViewer();
  expect(app.store.get().modal).not.toBeNull();
  // Message 13 is back, now at index 2, and is found again although the dialog still says 4.
  setLines(lines);
  app.deleteFromFileViewer();
  expect(app.send.mock.calls).toEqual([[{ type: "message_delete", id: 13 }]]);
});

test.each([
  ["prev", "f1"],
  ["next", "f3"],
] as const)("from a photo that was deleted elsewhere, %s leads to its neighbour", async (direction, fileId) => {
  const lines = [1, 2, 3].map((id) => outgoing(id, file(id)));
  const app = setUp(lines, { fileTransfers: inMemory(1, 2, 3) });
  await app.open(1);
  // The chat now holds messages 1 and 3 while the dialog still shows 2.
  app.store.set({ conversations: { [PEER_KEY]: lines.toSpliced(1, 1) } });
  app.navigate(direction);
  expect(app.store.get().modal).toMatchObject({ fileId });
});

test("a photo that the user steps to has its own caption", async () => {
  const lines = [incoming(1, { ...file(1), text: "Вид с перевала" }), incoming(2, file(2)), incoming(3, file(3))];
  const app = setUp(lines, { fileTransfers: inMemory(1, 2, 3) });
  await app.open(0);
  app.navigate("next");
  // Both photos belong to one album, yet the caption of the first must not be carried over to the
  // second.
  expect(app.store.get().modal).toMatchObject({ fileId: "f2", caption: null });
  app.openAtIndex(0);
  expect(app.store.get().modal).toMatchObject({ fileId: "f1", caption: "Вид с перевала" });
});

test("the clicked file opens, though the chat shifted while the code of the viewer was loading", async () => {
  const lines = [2, 3].map((id) => outgoing(id + 10, file(id)));
  const app = setUp(lines, { fileTransfers: inMemory(1, 2, 3) });
  // The click was on index 1, but f2 now stands at 0, and the file id decides.
  expect(await app.openFromMessageIndex(PEER_KEY, 1, { fileId: "f2" })).toBe(true);
  expect(app.store.get().modal).toMatchObject({ fileId: "f2", msgIdx: 0 });
  // The bytes of f1 are in memory, but no line of the chat holds it any more, so the viewer
  // declines.
  expect(await app.openFromMessageIndex(PEER_KEY, 0, { fileId: "f1" })).toBe(false);
});

test("a broken video does not push out the next one, for which the user is already waiting", async () => {
  const app = setUp([incoming(1, file(1, "1.mp4")), incoming(2, file(2, "2.mp4"))], { fileTransfers: inMemory(1) });
  await app.open(0);
  await app.open(1);
  // f2 is still awaited, so an automatic recovery of f1 gives way. The explicit retry below may go
  // ahead, because the user asked for it.
  expect(await app.recoverCurrent("failure")).toBe(false);
  expect(app.store.get()).toMatchObject({ modal: { fileId: "f1" }, status: "Скачивание: 2.mp4" });
  expect(app.setPendingFileViewer.mock.calls).toMatchObject([[{ fileId: "f2" }]]);
  expect(await app.recoverCurrent("retry")).toBe(true);
});

test("a failing video tries the stream and a download once each, until the user asks again", async () => {
  vi.useFakeTimers();
  fakeDevice({ userAgent: USER_AGENTS.iphone, standalone: true });
  const app = setUp([incoming(1, file(1, "1.mp4"))]);
  await app.open(0);
  expect(app.store.get()).toMatchObject({ status: "Загрузка: 1.mp4", modal: { url: "/stream/f1", autoplay: true } });

  const fail = () => app.recoverCurrent("failure");
  // The first failure misses the cache and takes the stream, the second takes the download, and
  // the third finds every source used up.
  expect([await fail(), await fail(), await fail()]).toEqual([true, true, false]);
  // A retry clears the tried sources and gets the stream again, but the download after it is
  // refused, as the last one was under 6500 ms ago.
  expect([await app.recoverCurrent("retry"), await fail()]).toEqual([true, false]);
  expect(app.enqueueFileGet.mock.calls).toEqual([["f1", { priority: "high", recover: true }]]);
  expect(app.tryOpenFileViewerFromCache).toHaveBeenCalledTimes(2);
  vi.advanceTimersByTime(6500);
  // The refusal by time did not use up the download, so it is allowed once after the gap.
  expect([await fail(), await fail()]).toEqual([true, false]);
});
