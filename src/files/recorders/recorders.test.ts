/*
 * Runs both recorders through `installRecorders` against fake devices and a fake clock, and checks
 * what the user ends up with. Apart from the last test, which calls `isBlackPicture` directly, the
 * tests call `setUp`, act through the buttons, the store or page events, and advance the clock
 * with `wait`. They then look at the tracks still on, the last toast or the files handed to the
 * send dialog. A file marked for auto-send counts as confirmed by the user, an unmarked one as
 * waiting for an answer.
 */
import { afterEach, expect, test, vi } from "vitest";
import type { ToastOptions } from "../../core/appearance/toast-feature";
import { requireElement } from "../../core/dom/require-element";
import { buildInputArea } from "../../core/layout/input-area";
import type { AppState } from "../../core/model/app-state";
import { isCaptureBusy, releaseAllCaptures } from "../../core/platform/capture/capture-arbiter";
import { ONLINE, OUTAGE, signedInStore } from "../../testing/app-store";
import { fakeCapture } from "../../testing/fakes/fake-capture";
import { isMarkedForAutoSend } from "../attach/auto-send";
import { installRecorders } from "./install-recorders";
import { isBlackPicture } from "./panel/self-preview";

/** Longer than any cool-down after an earlier capture. */
const START_MS = 500;
const wait = (ms: number) => vi.advanceTimersByTimeAsync(ms);
const busyDevice = () => new DOMException("", "NotReadableError");

// The capture session lives outside `setUp`, so one left open would make the devices busy for the
// next test.
afterEach(releaseAllCaptures);

function setUp() {
  const devices = fakeCapture();
  const store = signedInStore();
  const { inputWrap, voiceBtn, videoNoteBtn } = buildInputArea(false);
  // The composer must be in the document, because the preview reports no picture problems for a
  // video that is not connected.
  document.body.append(inputWrap);
  const toasts: ({ message: string } & ToastOptions)[] = [];
  const send = vi.fn((_: File[]) => true);
  installRecorders({
    store,
    voiceBtn,
    videoNoteBtn,
    openFileSendModal: send,
    showToast: (message, options) => toasts.push({ message, ...options }),
  });

  async function click(button: HTMLElement, thenMs = START_MS) {
    button.click();
    await wait(thenMs);
  }
  const point = (type: string, clientX = 0) =>
    voiceBtn.dispatchEvent(new PointerEvent(type, { pointerId: 1, clientX }));
  const handedOver = () =>
    send.mock.calls.flatMap(([files]) =>
      files.map((file) => (isMarkedForAutoSend(file) ? "to be sent" : "to be asked about")),
    );
  const strip = () => requireElement(inputWrap, ".composer-recorder");
  return {
    ...devices,
    store,
    voiceBtn,
    videoNoteBtn,
    send,
    handedOver,
    click,
    point,
    strip,
    toast: () => toasts.at(-1),
  };
}

function hidePage(): void {
  vi.spyOn(document, "visibilityState", "get").mockReturnValue("hidden");
  document.dispatchEvent(new Event("visibilitychange"));
}

test("a note that waits in the send dialog is not reported as sent", async () => {
  const { voiceBtn, click, send, toast } = setUp();
  // False stands for a note that waits in the dialog. The recording is long enough to be handed
  // over, so `deliver` reaches the point where it must skip the success toast.
  send.mockReturnValue(false);
  await click(voiceBtn, 2000);
  await click(voiceBtn);
  expect(send).toHaveBeenCalledOnce();
  expect(toast()).toBeUndefined();
});

test("a late stop notice still sends its note and leaves the next recording alone", async () => {
  const { voiceBtn, click, send, recorder, liveTracks, strip, toast } = setUp();
  // The stop notice comes 4000 ms after the stop, but the recorder waits only 1400 ms before it
  // frees the devices. The third click starts a new take, and the old notice arrives 2600 ms into
  // it. `release` must then find that the old take is no longer current, while its file is still
  // delivered.
  recorder.noticeDelayMs = 4000;
  await click(voiceBtn, 3400);
  await click(voiceBtn, 1400);
  expect(liveTracks()).toEqual([]);

  await click(voiceBtn, 3000);
  const file = send.mock.lastCall?.[0][0];
  expect(file?.name).toMatch(/^voice_[\d.]+\.ogg$/);
  expect(file?.type).toBe("audio/webm;codecs=opus");
  expect(toast()?.message).toBe("Голосовое 3 сек");
  expect(liveTracks()).toHaveLength(1);
  expect(strip().textContent).toContain("Запись закреплена");
});

test("a tap that is over before the microphone opens is too short, and its click starts nothing", async () => {
  const { voiceBtn, point, click, send, toast } = setUp();
  point("pointerdown");
  point("pointerup");
  await click(voiceBtn);
  expect(toast()?.message).toBe("Запись слишком короткая");
  expect(send).not.toHaveBeenCalled();
  expect(isCaptureBusy()).toBe(false);
});

test("a press that is refused in an outage records nothing when it is released after that", async () => {
  const { voiceBtn, point, click, store, toast, liveTracks } = setUp();
  store.set(OUTAGE);
  point("pointerdown");
  expect(toast()?.message).toBe("Нет соединения");
  // The connection is back before the button is released, so the release and its click could now
  // start a recording if the refused press were forgotten.
  store.set(ONLINE);
  await wait(1000);
  point("pointerup");
  await click(voiceBtn);
  expect(liveTracks()).toEqual([]);
});

test("a double click on the voice button ends a recording and starts no other", async () => {
  const { voiceBtn, click, point, recorder, liveTracks, handedOver } = setUp();
  recorder.noticeDelayMs = 100;
  await click(voiceBtn, 2000);
  // Each round is a full press: down, up 60 ms later, then click. The second begins 120 ms after
  // the first, close to the stop notice that is delayed by 100 ms.
  for (const _ of [1, 2]) {
    point("pointerdown");
    await wait(60);
    point("pointerup");
    await click(voiceBtn, 60);
  }
  await wait(START_MS);
  expect(handedOver()).toEqual(["to be sent"]);
  expect(liveTracks()).toEqual([]);
});

test("the voice button neither records nor clears the strip while the camera is on", async () => {
  const { videoNoteBtn, point, click, strip, toast, liveTracks } = setUp();
  await click(videoNoteBtn);
  point("pointerdown");
  // A drag of 100 px to the left is the gesture for canceling, and here it must not touch the
  // video recorder's strip.
  point("pointermove", -100);
  point("pointerup");
  expect(toast()?.message).toBe("Сначала завершите запись видео");
  expect(strip().textContent).toContain("Камера готова. Нажмите запись, чтобы начать.");
  expect(liveTracks()).toHaveLength(2);
});

test("a busy camera is asked again for less, and then the user may retry", async () => {
  const { videoNoteBtn, click, getUserMedia, toast } = setUp();
  // Both attempts fail: the first request and the second one with an ideal width of 480. Later
  // requests succeed again, so the retry can open the camera.
  getUserMedia.mockRejectedValueOnce(busyDevice()).mockRejectedValueOnce(busyDevice());
  await click(videoNoteBtn, 1000);
  expect(getUserMedia.mock.calls[1]?.[0].video).toMatchObject({ width: { ideal: 480 } });
  expect(toast()?.message).toMatch(/^Камера или микрофон сейчас недоступны/);

  toast()?.actions?.[0]?.onClick?.();
  await wait(START_MS);
  expect(toast()?.message).toBe("Камера готова");
});

test("a camera unplugged during the preview is reported instead of recorded", async () => {
  const { videoNoteBtn, click, liveTracks, toast } = setUp();
  await click(videoNoteBtn);
  // Index 1 is the camera. `stop()` fires no "ended" event, so the loss is found by the picture
  // check after 1600 ms.
  liveTracks()[1]?.stop();
  await wait(1600);
  expect(toast()?.message).toMatch(/^Камера подключена, но изображение не поступает/);
  await click(videoNoteBtn);
  expect(toast()).toMatchObject({ actions: [{ label: "Включить снова" }] });
  expect(liveTracks()).toEqual([]);
});

test.each([
  [
    "restricted",
    "granted",
    "Доступ к камере ограничен macOS. Разрешите Толвире в настройках приватности.",
    "Настройки камеры",
  ],
  ["granted", " Denied ", "Разрешите Толвире доступ к микрофону в настройках macOS", "Настройки микрофона"],
])("the desktop shell's camera %j and microphone %j get their advice", async (camera, microphone, message, label) => {
  const permissions = { camera: { status: camera }, microphone: { status: microphone } };
  vi.stubGlobal("tolviraDesktop", { mediaPermissions: { request: async () => ({ ok: true, permissions }) } });
  const { videoNoteBtn, click, toast, getUserMedia } = setUp();
  await click(videoNoteBtn);
  expect(toast()).toMatchObject({ message, actions: [{ label, primary: true }, { label: "Проверить снова" }] });
  expect(videoNoteBtn.dataset.mediaPerm).toBe("denied");
  expect(getUserMedia).not.toHaveBeenCalled();
  expect(isCaptureBusy()).toBe(false);
});

test.each([
  ["a browser", undefined, 0],
  ["the desktop shell", {}, 1],
])("hiding the page in %s ends the recording, which waits for the user's word", async (_, shell, tracksAfter44s) => {
  vi.stubGlobal("tolviraDesktop", shell);
  const { voiceBtn, click, liveTracks, handedOver } = setUp();
  await click(voiceBtn, 2000);
  hidePage();
  await wait(44_000);
  // The two checks bracket the desktop shell's limit: the microphone is still on after 44 s and
  // off by 45.1 s. In a browser it is off by 44 s.
  expect(liveTracks()).toHaveLength(tracksAfter44s);
  await wait(1100);
  expect(liveTracks()).toEqual([]);
  expect(handedOver()).toEqual(["to be asked about"]);
});

// The number is the index in `liveTracks`: the microphone comes first, and a video note has the
// camera second.
test.each([
  ["voice", "microphone", 0],
  ["video", "microphone", 0],
  ["video", "camera", 1],
])("a %s note that loses its %s ends there and waits for the user's word", async (kind, _, at) => {
  const { voiceBtn, videoNoteBtn, click, liveTracks, handedOver } = setUp();
  const button = kind === "voice" ? voiceBtn : videoNoteBtn;
  if (kind === "video") await click(button);
  await click(button, 2000);
  const lost = liveTracks()[at];
  lost?.dispatchEvent(new Event("ended"));
  await wait(100);
  expect(liveTracks()).toEqual([]);
  expect(handedOver()).toEqual(["to be asked about"]);

  // Late news of the old device leave the next note alone.
  await click(voiceBtn);
  lost?.dispatchEvent(new Event("ended"));
  await wait(100);
  expect(liveTracks()).toHaveLength(1);
});

test("a screen that the browser agrees to keep on when the note is over may go dark again", async () => {
  const { voiceBtn, click } = setUp();
  const release = vi.fn();
  // `setTimeout` passes its third argument to `grant`, so the lock is granted 5 s after the
  // request, when the 2-second note is already over.
  const request = () => new Promise((grant) => setTimeout(grant, 5000, { release }));
  Object.assign(navigator, { wakeLock: { request } });
  await click(voiceBtn, 2000);
  await click(voiceBtn, 5000);
  expect(release).toHaveBeenCalledOnce();
});

test("logging out turns off a microphone that is still opening", async () => {
  const { voiceBtn, click, store, getUserMedia, liveTracks } = setUp();
  getUserMedia.mockRejectedValueOnce(busyDevice());
  // Lets a cool-down from an earlier capture pass, so that the first, failing request falls within
  // the 100 ms after the click.
  await wait(START_MS);
  await click(voiceBtn, 100);
  store.set({ selfId: null, authed: false });
  // Forgets the failed request, so the later check sees only a retry made after the logout.
  getUserMedia.mockClear();
  await wait(1000);
  expect(getUserMedia).not.toHaveBeenCalled();
  expect(liveTracks()).toEqual([]);
  expect(isCaptureBusy()).toBe(false);
});

test("a camera that opens after the page was hidden is turned off", async () => {
  const { videoNoteBtn, getUserMedia, liveTracks } = setUp();
  videoNoteBtn.click();
  hidePage();
  await wait(2000);
  expect(getUserMedia).toHaveBeenCalledOnce();
  expect(liveTracks()).toEqual([]);
});

const CALL = { kind: "call", callId: "c1", roomName: "r", mode: "audio", from: "", title: "", phaseAt: 0 } as const;

// A change that leaves `selfId` alone at most interrupts the take, and the note waits for an
// answer. Only the plain logout changes `selfId`; it calls `stop`, and nothing is handed over.
test.each<[string, Partial<AppState>, string[]]>([
  ["a ringing call", { modal: { ...CALL, incoming: true, phase: "ringing" } }, ["to be sent"]],
  ["an answered call", { modal: { ...CALL, incoming: true, phase: "active" } }, ["to be asked about"]],
  ["a placed call", { modal: { ...CALL, phase: "creating" } }, ["to be asked about"]],
  ["a phone's chat list", { selected: null }, ["to be sent"]],
  ["an outage", OUTAGE, ["to be sent"]],
  ["a logout from another device", { authed: false, authMode: "login" }, ["to be asked about"]],
  ["a logout", { selfId: null, authed: false }, []],
])("%s comes during a recording", async (_, change, becomesOfIt) => {
  const { voiceBtn, click, store, liveTracks, handedOver } = setUp();
  await click(voiceBtn, 2000);
  store.set(change);
  await wait(28_000);
  // Still recording means that the change was ignored; the click then ends the note as the user's
  // own choice, so it is marked to be sent.
  if (liveTracks().length > 0) await click(voiceBtn);
  expect(handedOver()).toEqual(becomesOfIt);
});

test.each([
  ["a phone's chat list", null],
  ["another chat", { kind: "dm", id: "300" } as const],
])("a camera that records nothing yet is turned off when %s is opened", async (_, selected) => {
  const { videoNoteBtn, click, store, liveTracks } = setUp();
  await click(videoNoteBtn);
  store.set({ page: "files" });
  expect(liveTracks()).toHaveLength(2);
  store.set({ selected });
  expect(liveTracks()).toEqual([]);
});

test.each([
  [2, true],
  [3, false],
])("a dark picture with %i bright pixels counts as black: %s", (bright, black) => {
  // 1024 bytes are 256 pixels. With 3 bright ones the mean level is (3 × 255 + 253 × 2) / 256 ≈ 5,
  // still under 8, so only the count of bright pixels, 3 against the tolerated 2, decides.
  const pixels = Uint8ClampedArray.from({ length: 1024 }, (_, at) => (at % 4 === 3 || at < bright * 4 ? 255 : 2));
  expect(isBlackPicture(pixels)).toBe(black);
});
