/*
 * Tests the way of a share from the window event to the composer or the send dialog. `setUp` joins
 * the share feature to the real dialog feature over one store and replaces only the sending of
 * files, which it records in `sent`. The tests change the state or answer the dialog and then look
 * at what was offered, sent or written into the text field. They cover the order of the queue, its
 * limit, the reasons to wait, and what logout and editing do to a share.
 */
import { expect, onTestFinished, test } from "vitest";
import type { AppState } from "../../core/model/app-state";
import { dispatchPwaEvent } from "../../core/platform/service-worker/window-events";
import { createFileSendModalFeature } from "../../files/attach/file-send-modal";
import { signedInStore } from "../../testing/app-store";
import { SELF_ID } from "../../testing/messages";
import { createPwaShareFeature } from "./share-intake";

const EMPTY_FILE = "Нельзя отправить пустой файл";
const CHAT = { kind: "dm", id: "7" } as const;
const ROOM = { id: "r", name: null, owner_id: "9", handle: null, description: null, rules: null };

/**
 * One byte unless told otherwise. An empty string as content makes the file that `sendFile` below
 * refuses.
 */
const file = (name: string, content = "x") => new File([content], name);
const share = (payload: object) => dispatchPwaEvent("tolvira:pwa-share", payload);

function setUp(state: Partial<AppState> = {}) {
  // A chat is selected by default, so a share is delivered at once unless the test overrides part
  // of the state.
  const store = signedInStore({ selected: CHAT, ...state });
  const input = document.body.appendChild(document.createElement("textarea"));
  const sent: string[][] = [];
  const setComposerText = (text: string) => void Object.assign(input, { value: text });
  // The real dialog is used here, so caption, file list and the `onSent` count pass through the
  // code that the app runs.
  const dialogs = createFileSendModalFeature({
    store,
    getComposerText: () => input.value,
    setComposerText,
    // Stands in for the upload: an empty file is refused with a status and the answer false, any
    // other is recorded along with the caption it was given.
    sendFile({ name, size }, _, caption) {
      if (size === 0) store.set({ status: EMPTY_FILE });
      else sent.push([name, caption]);
      return size > 0;
    },
  });
  const feature = createPwaShareFeature({
    store,
    input,
    setComposerText,
    // Toasts land in the same field as status messages, so `status` holds whichever was written
    // last.
    showToast: (status) => store.set({ status }),
    // The dialog is at hand from the start, so the callback for asking again is not needed.
    wantFileSendModal: () => dialogs.openFileSendModal,
  });
  feature.installEventListeners();
  // Otherwise the listeners of a finished test would still receive the shares of the next one.
  onTestFinished(feature.dispose);
  // Asynchronous so that a test can await it: the feature retries in a microtask, which gets its
  // turn before the test goes on.
  const change = async (patch: Partial<AppState>) => store.set(patch);
  /** The dialog that is open, as the user sees it. */
  const offered = () => {
    const { modal } = store.get();
    // The names of the files come first and the caption last, so `["a", ""]` is one file without a
    // caption.
    return modal?.kind === "file_send" ? [...modal.files.map(({ name }) => name), modal.caption] : null;
  };
  // True confirms with the caption as it stands, false closes the dialog. Awaiting it leaves time
  // for the next share in the queue.
  const answer = async (confirms: boolean) => {
    const { modal } = store.get();
    if (!confirms) dialogs.closeModalIfFileSend();
    else if (modal?.kind === "file_send") dialogs.confirmFileSend(modal.caption);
  };
  return { store, input, sent, feature, change, offered, answer };
}

test("shared files leave when the user confirms, and the first that is accepted carries the caption", async () => {
  const { store, input, sent, offered, answer } = setUp();
  input.value = "черновик";
  share({ files: [file("empty", ""), file("a"), file("b")], title: " Смотри ", url: "https://x.test" });
  // The title is trimmed and joined to the address by a line break. Nothing has been sent before
  // the user confirms.
  expect([offered(), sent]).toEqual([["empty", "a", "b", "Смотри\nhttps://x.test"], []]);
  await answer(true);
  // The empty file is refused, so the caption passes to "a", and "b" goes without one. The count
  // reported below is therefore two.
  expect(sent).toEqual([
    ["a", "Смотри\nhttps://x.test"],
    ["b", ""],
  ]);
  expect([store.get().status, input.value]).toEqual(["Поделиться: отправлено файлов — 2", "черновик"]);
  // With no file accepted there is no message of success, and the reason of the refusal stays in
  // view.
  share({ files: [file("empty", "")] });
  await answer(true);
  expect(store.get().status).toBe(EMPTY_FILE);
});

test("waiting shares take turns, and wait for any dialog to close", async () => {
  // A dialog that has nothing to do with sharing holds the queue back just as well.
  const { input, sent, offered, answer, change } = setUp({ modal: { kind: "welcome" } });
  share({ files: [file("a")], text: "к первому" });
  share({ text: "в поле" });
  share({ files: [file("b")] });
  expect(offered()).toBeNull();
  await change({ modal: null });
  // The first share opens its dialog, and the text behind it has to wait, so the text field is
  // still empty.
  expect([offered(), input.value]).toEqual([["a", "к первому"], ""]);
  await answer(false);
  // Closing the first dialog lets the text into the composer and then opens the next one. That
  // share has no text of its own, so its dialog shows what the composer holds.
  expect(offered()).toEqual(["b", "в поле"]);
  await answer(true);
  expect(sent).toEqual([["b", "в поле"]]);
});

test.each<[string, Partial<AppState>]>([
  ["Нет соединения", { conn: "disconnected" }],
  ["Сначала войдите или зарегистрируйтесь", { authed: false }],
  ["Выберите контакт или чат слева", { selected: null }],
  ["На доске писать может только владелец", { selected: { kind: "board", id: "r" }, boards: [ROOM] }],
  [
    "Вам запрещено писать в чате",
    { selected: { kind: "group", id: "r" }, groups: [{ ...ROOM, post_banned: [SELF_ID] }] },
  ],
])("after %j a text waits for a chat that takes it", async (reason, state) => {
  const { store, input, change } = setUp(state);
  share({ text: "новое" });
  expect(store.get().status).toBe(reason);
  input.value = "старое";
  // Restores all that the cases above take away, so one patch serves each of them.
  await change({ conn: "connected", authed: true, selected: CHAT });
  // What the user typed in the meantime stays, and the shared text follows on a new line.
  expect(input.value).toBe("старое\nновое");
  // The text must also reach the state and the draft of the chat, and not the text field alone.
  expect(store.get()).toMatchObject({ input: input.value, drafts: { "dm:7": input.value } });
});

test("the newest eight shares wait, and none outlives a logout", async () => {
  const { input, feature, change } = setUp({ authed: false });
  // Goes through the string character by character, which makes ten shares. The first two fall out
  // of the queue of eight.
  for (const text of "0123456789") share({ text });
  await change({ authed: true });
  expect(input.value).toBe([..."23456789"].join("\n"));

  await change({ selected: null });
  // No chat is selected, so this share is still waiting when the logout empties the queue.
  share({ text: "чужое" });
  feature.onLogout();
  await change({ selected: CHAT });
  expect(input.value).not.toContain("чужое");
});

test("an edit in progress takes neither a text nor a caption", async () => {
  const { store, input, offered } = setUp({ editing: { key: "dm:7", id: 1, prevDraft: "" } });
  share({ text: "текст" });
  share({ text: "подпись", files: [file("a")] });
  // The file is offered all the same; only its text is left out, and the message being edited is
  // untouched.
  expect([input.value, offered()]).toEqual(["", ["a", ""]]);
  expect(store.get().status).toBe("Подпись из share не добавлена: вы редактируете сообщение");
});

test("the search page shares into the chat that it covers", () => {
  // The chat stays selected while the search page is shown, and that is what counts here.
  const { input, feature } = setUp({ page: "search" });
  expect(feature.tryAppendShareTextToSelected("найдено")).toBe(true);
  expect([input.value, document.activeElement]).toEqual(["найдено", input]);
});
