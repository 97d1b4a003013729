/*
 * Follows files from the send dialog to `sendFile`, and the composer's text into the caption and
 * back. `setUp` joins the real dialog feature to a signed-in store, a plain object in place of the
 * composer and a `sendFile` that accepts by default. Tests then confirm, cancel or refuse and
 * check where files and text end up. The last test covers the naming of pasted files.
 */
import { expect, test, vi } from "vitest";
import type { AppState } from "../../core/model/app-state";
import type { ChatTarget } from "../../core/model/chat-target";
import { placeOnShow } from "../../core/model/state/dialogs";
import { blobOfObjectUrl } from "../../core/platform/object-urls";
import { signedInStore } from "../../testing/app-store";
import { fakeDevice, USER_AGENTS } from "../../testing/fakes/fake-device";
import { PEER, PEER_KEY } from "../../testing/messages";
import { markForAutoSend } from "./auto-send";
import { copyOf } from "./chosen-files";
import { nameClipboardFile } from "./composer-file-drop";
import { createFileSendModalFeature } from "./file-send-modal";

const photo = () => new File(["x"], "a.png", { type: "image/png" });
const song = () => new File(["x"], "a.mp3", { type: "audio/mpeg" });

function setUp(state: Partial<AppState> = {}) {
  // Input, draft and composer start with the same text, so a test can see whether all of them are
  // emptied or refilled together. The trailing blank shows where trimming happens.
  const store = signedInStore({ input: "слово ", drafts: { [PEER_KEY]: "слово " }, ...state });
  const composer = { text: "слово " };
  const sendFile = vi.fn((_file: File, _target: ChatTarget, _caption: string) => true);
  const feature = createFileSendModalFeature({
    store,
    sendFile,
    getComposerText: () => composer.text,
    setComposerText: (text) => Object.assign(composer, { text }),
  });

  // Returns the modal as it was on opening, already narrowed to the file dialog, so tests can hold
  // on to its files after it closes.
  function open(...files: File[]) {
    feature.openFileSendModal(files, PEER);
    const { modal } = store.get();
    if (modal?.kind !== "file_send") throw new Error("The dialog did not open");
    return modal;
  }
  return { store, composer, sendFile, open, ...feature };
}

test("the composer's text moves into the caption and goes with the first file alone", () => {
  const { store, composer, open, confirmFileSend, sendFile } = setUp();
  // Only the photo gets a preview, and as a promise, since it is prepared after the dialog has
  // opened. The song has null in its place.
  expect(open(photo(), song())).toMatchObject({ caption: "слово", previewUrls: [expect.any(Promise), null] });
  confirmFileSend("подпись \n");
  expect(sendFile.mock.calls.map(([, , caption]) => caption)).toEqual(["подпись", ""]);
  // After a confirmed send the text counts as used: it returns to none of the places it was taken
  // from.
  expect([composer.text, store.get().input, store.get().drafts]).toEqual(["", "", {}]);
});

test("an edit that has come back beneath the dialog takes nothing from the caption", () => {
  const { store, open, confirmFileSend, sendFile } = setUp();
  open(song());
  // The edit starts only once the dialog is open, so it is present when the confirmation runs and
  // could interfere with the caption.
  store.set({ editing: { key: PEER_KEY, id: 1, prevDraft: "" } });
  confirmFileSend("подпись");
  expect(sendFile.mock.lastCall?.[2]).toBe("подпись");
});

test("a cancelled dialog frees its previews and gives the text back, in front of what another tab has written", async () => {
  const { open, store, composer, closeModalIfFileSend } = setUp();
  const url = (await open(song()).previewUrls[0]) ?? "";
  expect(blobOfObjectUrl(url)).not.toBeNull();
  // Imitates another tab that writes a draft while the dialog holds the first text. On closing,
  // the held text goes in front and the other follows on a new line, so neither is lost.
  store.set({ drafts: { [PEER_KEY]: "второе" } });
  closeModalIfFileSend();
  expect(composer.text).toBe("слово\nвторое");
  expect(store.get()).toMatchObject({ input: "слово\nвторое", drafts: { [PEER_KEY]: "слово\nвторое" } });
  await Promise.resolve();
  expect(blobOfObjectUrl(url)).toBeNull();
});

test("the files of a cancelled dialog are no longer read", async () => {
  fakeDevice({ userAgent: USER_AGENTS.android }, ["(pointer: coarse)"]);
  const { open, closeModalIfFileSend } = setUp();
  const { files } = open(photo(), song());
  closeModalIfFileSend();
  // After the cancellation `copyOf` yields the original file itself. Comparing by identity shows
  // that no copy was made in its place.
  const copies = await Promise.all(files.map(copyOf));
  expect(copies.every((copy, index) => copy === files[index])).toBe(true);
});

test("a page that is left gives the text back once, also when the browser means to keep the page", () => {
  const { open, composer, closeModalIfFileSend } = setUp();
  open(song());
  // `persisted` is not an option of the plain `Event` constructor, so it is assigned. The text
  // must be back already at this point, as the page may never run again.
  window.dispatchEvent(Object.assign(new Event("pagehide"), { persisted: true }));
  expect(composer.text).toBe("слово");
  // Closing afterwards must not return the text a second time, which would double it.
  closeModalIfFileSend();
  expect(composer.text).toBe("слово");
});

test("files that are refused stay in the dialog with their caption, and it says why", () => {
  const { open, store, sendFile, confirmFileSend } = setUp();
  const { files } = open(song());
  // The refusal explains itself through the status, and the dialog is expected to show that same
  // text as its message.
  sendFile.mockImplementation(() => {
    store.set({ status: "Вы не участник чата" });
    return false;
  });
  confirmFileSend("другое");
  expect(store.get().modal).toMatchObject({ files, caption: "другое", message: "Вы не участник чата" });
});

test.each([
  ["a computer reads a document again that could not be read", USER_AGENTS.mac, 2],
  ["an Android phone does not, since it can get an empty one from a cloud", USER_AGENTS.android, 1],
])("once its user has been told, %s", async (_, userAgent, reads) => {
  fakeDevice({ userAgent });
  const { open, sendFile, confirmFileSend } = setUp();
  const plan = new File(["x"], "План.txt");
  // Only the first `stream` call throws; a later one reaches the real file. The first `slice` is
  // spoilt below as well, so no other way of reading can rescue the first attempt.
  const read = vi.spyOn(plan, "stream").mockImplementationOnce(() => {
    throw new Error("The drive is away");
  });
  vi.spyOn(plan, "slice").mockReturnValueOnce(Object.assign(new Blob(), { arrayBuffer: () => Promise.reject() }));
  open(plan);
  // Null marks a file whose reading has failed. Waiting for it makes sure that the confirmation
  // comes after the failure.
  await vi.waitFor(() => expect(copyOf(plan)).toBeNull());
  sendFile.mockReturnValue(false);
  confirmFileSend("");
  // Lets pending promise callbacks run, so that a second read would have been counted by now.
  await new Promise((done) => setTimeout(done));
  expect(read).toHaveBeenCalledTimes(reads);
});

test("of several files, only a refused one comes back, without what went with the others", () => {
  const { open, store, sendFile, confirmFileSend, closeModalIfFileSend, composer } = setUp();
  const [empty, whole] = [photo(), song()];
  open(empty, whole);
  // The accepted file overwrites the status after the refusal. The dialog must therefore keep the
  // message that belonged to the refused file.
  sendFile.mockImplementation((file) => {
    store.set({ status: file === empty ? "Нельзя отправить пустой файл" : "Файл предложен: a.mp3" });
    return file !== empty;
  });
  confirmFileSend("подпись");
  // The first file was refused, so the caption went with the next one. That is why the dialog
  // comes back with an empty caption and closing it returns nothing to the composer.
  expect(sendFile.mock.lastCall).toEqual([whole, PEER, "подпись"]);
  const refused = { files: [empty], caption: "", message: "Нельзя отправить пустой файл" };
  expect(store.get().modal).toMatchObject(refused);
  closeModalIfFileSend();
  expect(composer.text).toBe("");
});

test("the files page opens the dialog at once and leaves the composer alone", () => {
  const { store, openFileSendModal, composer } = setUp({ page: "files" });
  // `restoreInput` is null because no text was taken, so there is none to give back.
  openFileSendModal([photo()], PEER, { place: placeOnShow(store.get()) });
  expect(store.get().modal).toMatchObject({ caption: "", restoreInput: null });
  expect(composer.text).toBe("слово ");
});

test("a confirmed note goes to the queue without a connection, and waits in the dialog when it is refused", () => {
  const { store, composer, openFileSendModal, sendFile } = setUp({ conn: "disconnected" });
  const note = markForAutoSend(song(), "voice_record");
  // True means that the note was taken, and no dialog appears although the connection is down.
  // With a refusal the call returns false and the dialog opens with the note in it.
  expect(openFileSendModal([note], PEER, { caption: "" })).toBe(true);
  expect(store.get().modal).toBeNull();

  sendFile.mockReturnValue(false);
  expect(openFileSendModal([note], PEER, { caption: "" })).toBe(false);
  expect(store.get().modal).toMatchObject({ files: [note], caption: "" });
  expect(composer.text).toBe("слово ");
});

// A blank name counts as missing and is built from the time and the type: "image/svg+xml" gives
// "svg". Without a type there is no extension, and a real name is kept.
test.each([
  ["", "image/jpeg", "clipboard-5000.jpg"],
  [" ", "image/svg+xml", "clipboard-5000.svg"],
  ["", "image/x-icon", "clipboard-5000.ico"],
  ["", "", "clipboard-5000"],
  ["план.png", "image/png", "план.png"],
])("a pasted %j of type %j is named %s", (name, type, expected) => {
  // The generated name contains the current time in milliseconds, so the clock is fixed at 5000.
  vi.useFakeTimers({ now: 5000 });
  expect(nameClipboardFile(new File(["x"], name, { type })).name).toBe(expected);
});
