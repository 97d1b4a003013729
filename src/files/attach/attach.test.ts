import { expect, test, vi } from "vitest";
import type { AppState } from "../../core/model/app-state";
import type { ChatTarget } from "../../core/model/chat-target";
import { blobOfObjectUrl } from "../../core/platform/object-urls";
import { signedInStore } from "../../testing/app-store";
import { PEER, PEER_KEY } from "../../testing/messages";
import { markForAutoSend } from "./auto-send";
import { nameClipboardFile } from "./composer-file-drop";
import { createFileSendModalFeature } from "./file-send-modal";

const photo = () => new File(["x"], "a.png", { type: "image/png" });
const song = () => new File(["x"], "a.mp3", { type: "audio/mpeg" });

function setUp(state: Partial<AppState> = {}) {
  const store = signedInStore({ input: "слово ", drafts: { [PEER_KEY]: "слово " }, ...state });
  const composer = { text: "слово " };
  const sendFile = vi.fn((_file: File, _target: ChatTarget, _caption: string) => true);
  const feature = createFileSendModalFeature({
    store,
    sendFile,
    getComposerText: () => composer.text,
    setComposerText: (text) => Object.assign(composer, { text }),
  });

  function open(...files: File[]) {
    feature.openFileSendModal(files, PEER);
    const { modal } = store.get();
    if (modal?.kind !== "file_send") throw new Error("The dialog did not open");
    return modal;
  }
  return { store, composer, sendFile, open, ...feature };
}

type Rig = ReturnType<typeof setUp>;

test("the composer's text moves into the caption and goes with the first file alone", () => {
  const { store, composer, open, confirmFileSend, sendFile } = setUp();
  expect(open(photo(), song())).toMatchObject({ caption: "слово", previewUrls: [expect.any(String), null] });
  confirmFileSend("подпись \n");
  expect(sendFile.mock.calls.map(([, , caption]) => caption)).toEqual(["подпись", ""]);
  expect([composer.text, store.get().input, store.get().drafts]).toEqual(["", "", {}]);
});

test.each<[string, (rig: Rig) => void]>([
  ["is cancelled", (rig) => rig.closeModalIfFileSend()],
  [
    "has its first file refused",
    (rig) => {
      rig.sendFile.mockReturnValue(false);
      rig.confirmFileSend("другое");
    },
  ],
])("a dialog that %s gives the text back and frees its previews", (_, end) => {
  const rig = setUp();
  const url = rig.open(song()).previewUrls[0] ?? "";
  expect(blobOfObjectUrl(url)).not.toBeNull();
  end(rig);
  expect(rig.composer.text).toBe("слово");
  expect(rig.store.get()).toMatchObject({ input: "слово", drafts: { [PEER_KEY]: "слово" } });
  expect(blobOfObjectUrl(url)).toBeNull();
});

test("the files page leaves the composer alone", () => {
  const { open, composer } = setUp({ page: "files" });
  expect(open(photo())).toMatchObject({ caption: "", restoreInput: null });
  expect(composer.text).toBe("слово ");
});

test("a recorded note is dropped without a connection", () => {
  const { store, openFileSendModal, sendFile } = setUp({ conn: "disconnected" });
  expect(openFileSendModal([markForAutoSend(song(), "voice_record")], PEER)).toBe(false);
  expect(store.get()).toMatchObject({ status: "Нет соединения", modal: null });
  expect(sendFile).not.toHaveBeenCalled();
});

test.each([
  ["", "image/jpeg", "clipboard-5000.jpg"],
  [" ", "image/svg+xml", "clipboard-5000.svg"],
  ["", "image/x-icon", "clipboard-5000.ico"],
  ["", "", "clipboard-5000"],
  ["план.png", "image/png", "план.png"],
])("a pasted %j of type %j is named %s", (name, type, expected) => {
  vi.useFakeTimers({ now: 5000 });
  expect(nameClipboardFile(new File(["x"], name, { type })).name).toBe(expected);
});
