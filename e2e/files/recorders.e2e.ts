/*
 * Records voice and video notes through the composer and checks what becomes of them: sent,
 * cancelled, locked, or kept waiting after an interruption. Many tests open a page whose camera
 * and microphone tracks are counted, start a recording by mouse, finger or key, wait for its
 * clock, and then look at the gateway's record, the other user's page or the number of live
 * tracks. The counting has to be installed before the page's own scripts run, so it goes in when
 * the page is opened.
 */
import { randomBytes } from "node:crypto";
import { expect, type Locator, type Page } from "@playwright/test";
import { composer, openChat, openChatToWrite } from "../support/chat";
import { standInMeetingService } from "../support/device/meeting";
import { putFinger } from "../support/device/touch";
import { lookAwayAndBack } from "../support/device/visibility";
import { test } from "../support/fixture";
import { chatRow } from "../support/locators";
import { menu, openMenuOn } from "../support/menus";

const strip = (page: Page) => page.locator(".composer-recorder");
const waitingNote = (page: Page) => page.locator(".modal-file-send");
const header = (page: Page) => page.locator("header").first();

/** Keeps the count of the page's live camera and microphone tracks readable from the test. */
function watchDevices(page: Page) {
  return page.addInitScript(() => {
    const tracks: MediaStreamTrack[] = [];
    // The original is kept before it is replaced, and bound because browsers refuse this method
    // when it is called without its object.
    const open = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices);
    navigator.mediaDevices.getUserMedia = async (constraints) => {
      const stream = await open(constraints);
      tracks.push(...stream.getTracks());
      return stream;
    };
    // A getter counts anew on each read. A stopped track turns to "ended" and so drops out without
    // being removed from the list.
    Object.defineProperty(window, "liveTracks", { get: () => tracks.filter((t) => t.readyState === "live").length });
  });
}

const WITH_DEVICES = { permissions: ["camera", "microphone"], prepare: watchDevices };
/**
 * Where the count was never installed this gives undefined, which fails a comparison with 0 rather
 * than passing it.
 */
const liveTracks = (page: Page) => page.evaluate(() => Reflect.get(window, "liveTracks"));

async function expectDevicesReleased(page: Page): Promise<void> {
  await expect(strip(page)).toBeHidden();
  // Read once and not polled: by the time the strip is gone, the devices must already be off.
  expect(await liveTracks(page)).toBe(0);
}

async function pressVoiceButton(page: Page) {
  const { x = 0, y = 0 } = (await page.locator(".composer-voice").boundingBox()) ?? {};
  await page.mouse.move(x + 20, y + 20);
  // The button stays down on return. The caller decides when to let go, after sliding or waiting
  // for the clock.
  await page.mouse.down();
  // Offsets count from the point of the press, not from the last position. The four steps give the
  // page moves in between, as a real drag does.
  return { slide: (dx: number, dy: number) => page.mouse.move(x + 20 + dx, y + 20 + dy, { steps: 4 }) };
}

function untilRecorded(page: Page, seconds: number): Promise<void> {
  // Takes the part after the colon, so "0:03" gives 3. It is meant for waits under a minute, as
  // "1:00" gives 0. A text without a colon gives NaN, which fails the comparison, and the poll
  // goes on.
  const shown = async () => Number((await page.locator(".composer-recorder-time").textContent())?.split(":")[1]);
  return expect.poll(shown).toBeGreaterThanOrEqual(seconds);
}

function expectPlaying(media: Locator): Promise<void> {
  // A position past 0.2 seconds shows that the media really advances, which a play button's look
  // would not.
  return expect.poll(() => media.evaluate((player: HTMLMediaElement) => player.currentTime)).toBeGreaterThan(0.2);
}

test.beforeEach(({ seed, anna, boris }) => {
  seed.message(boris, anna, "Расскажешь?");
});

test("a held voice note is sent on release and plays for the other user", async ({ anna, boris, openAs }) => {
  const [sender, receiver] = await Promise.all([openAs(anna, WITH_DEVICES), openAs(boris)]);
  await Promise.all([openChat(sender, boris), openChat(receiver, anna)]);
  await pressVoiceButton(sender);
  await untilRecorded(sender, 1);
  // A voice note opens the microphone alone, hence one track.
  expect(await liveTracks(sender)).toBe(1);
  await sender.mouse.up();
  await expectDevicesReleased(sender);

  await receiver.locator(".chat-voice-play").click();
  await expectPlaying(receiver.locator(".chat-voice-audio"));
});

test("a voice note that cannot be decoded says so, and does not seem to play", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  await seed.file(boris, anna, { name: "voice_1.ogg", mime: "audio/ogg", bytes: randomBytes(1000) });
  const page = await openAs(anna);
  await openChat(page, boris);
  const voice = page.locator(".chat-voice");
  await voice.getByRole("button", { name: "Воспроизвести", exact: true }).click();
  await expect(voice).toContainText("Не удалось воспроизвести");
  // The state must fall back after the failure, or the note would look as if it were playing.
  await expect(voice).toHaveAttribute("data-voice-state", "paused");
});

test("sliding left cancels a voice note, and sliding up locks it", async ({ anna, boris, openAs, gateway }) => {
  const page = await openAs(anna, WITH_DEVICES);
  await openChat(page, boris);
  const first = await pressVoiceButton(page);
  await untilRecorded(page, 1);
  await first.slide(-80, 0);
  // Checked while the button is still down: the slide itself cancels, not the release that
  // follows.
  await expect(header(page)).toContainText("Запись отменена");
  await page.mouse.up();
  await expectDevicesReleased(page);

  const second = await pressVoiceButton(page);
  await second.slide(0, -80);
  await page.mouse.up();
  // The clock is awaited after the release, which shows that the locked recording goes on without
  // a finger.
  await untilRecorded(page, 1);
  await expect(strip(page)).toContainText("Запись закреплена");
  await page.getByRole("button", { name: "Отправить запись" }).click();
  await gateway.waitFor("file_offer");
  // The array must match in length too, so this single offer also proves that the cancelled note
  // was never sent.
  expect(gateway.received("file_offer")).toMatchObject([{ name: expect.stringMatching(/^voice_/) }]);
  await expectDevicesReleased(page);
});

test("a video note is recorded on a phone and plays for the other user", async ({ anna, boris, openAs }) => {
  const [sender, receiver] = await Promise.all([openAs(anna, { ...WITH_DEVICES, phone: true }), openAs(boris)]);
  await Promise.all([openChat(sender, boris), openChat(receiver, anna)]);
  await sender.locator(".composer-video-note").tap();
  await expectPlaying(strip(sender).locator("video"));
  await sender.getByRole("button", { name: "Начать запись" }).tap();
  // The handle holds on to this very element, where a locator would find a replacement. If the
  // strip were drawn anew during the recording, isConnected below would be false.
  const selfView = await strip(sender).locator("video").elementHandle();
  await untilRecorded(sender, 2);
  expect(await selfView?.evaluate((video) => video.isConnected)).toBe(true);
  await sender.getByRole("button", { name: "Отправить запись" }).tap();
  await expectDevicesReleased(sender);

  const note = receiver.locator(".chat-file-preview-video-note");
  await note.locator('[data-action="media-toggle"]').click();
  await expectPlaying(note.locator("video"));
});

/** From now on, the screen goes dark soon after the last touch, unless it is kept on. iPhones allow that only in a touch. */
function darkenUntouchedScreen(): void {
  const locks = new Set<object>();
  // The time starts to run when the function is installed, as if a touch had just ended.
  let lastTouch = { isOver: true, at: Date.now() };
  for (const type of ["touchstart", "touchend"]) {
    window.addEventListener(type, () => {
      lastTouch = { isOver: type === "touchend", at: Date.now() };
    });
  }

  async function request() {
    // window.event is set only while an event is being handled. A request made after an await in
    // the handler finds it undefined and is refused, and so is one made in touchstart.
    if (!/touchend|click/.test(window.event?.type ?? "")) throw new DOMException("Not in a touch", "NotAllowedError");
    const lock = { released: false, release: async () => locks.delete(lock) };
    locks.add(lock);
    return lock;
  }
  Object.defineProperty(navigator, "wakeLock", { value: { request } });

  const timer = setInterval(() => {
    // The screen stays on while a lock is held, while a finger is down, or for 1.5 seconds after
    // the last touch. With a touch that ends at 0 ms and no lock, the first tick from 1500 ms on
    // turns it dark.
    if (locks.size > 0 || !lastTouch.isOver || Date.now() < lastTouch.at + 1500) return;
    clearInterval(timer);
    // An own property hides the browser's value. Nothing announces such a change, so the event is
    // sent by hand.
    Object.defineProperty(document, "visibilityState", { value: "hidden" });
    document.dispatchEvent(new Event("visibilitychange"));
  }, 100);
}

const HANDS_FREE: Record<string, (page: Page) => Promise<void>> = {
  async voice(page) {
    const { x = 0, y = 0 } = (await page.locator(".composer-voice").boundingBox()) ?? {};
    // Installed before the finger goes down, so that the touches and the lock request of this
    // recording are all seen.
    await page.evaluate(darkenUntouchedScreen);
    const finger = await putFinger(page, x + 20, y + 20);
    await untilRecorded(page, 1);
    await finger.moveBy(0, -80);
    // Lifting the finger gives the touchend in which a lock is granted. Until then the held finger
    // keeps the screen on.
    await finger.lift();
  },

  async video(page) {
    await page.locator(".composer-video-note").tap();
    const start = page.getByRole("button", { name: "Начать запись" });
    await expect(start).toBeVisible();
    // Waits for the start button first, so that opening the camera does not use up the 1.5 seconds
    // before the tap.
    await page.evaluate(darkenUntouchedScreen);
    await start.tap();
  },
};

for (const [kind, record] of Object.entries(HANDS_FREE)) {
  test(`a phone's screen stays on for a hands-free ${kind} note, and no longer`, async ({ anna, boris, openAs }) => {
    const page = await openAs(anna, { ...WITH_DEVICES, phone: true });
    await openChatToWrite(page, boris);
    await record(page);
    // Four seconds outlast the 1.5 that an unlocked screen stays on, so a recording without a lock
    // would be cut off by the dark.
    await untilRecorded(page, 4);
    await page.getByRole("button", { name: "Отправить запись" }).tap();
    await expectDevicesReleased(page);
    // The tap on send was the last touch. The screen can go dark after it only if the page has
    // given its lock back.
    await page.waitForFunction(() => document.visibilityState === "hidden");
  });
}

test("a press that comes before the recorders have loaded still records", async ({ anna, boris, openAs }) => {
  let arrive = () => {};
  const arrival = new Promise<void>((resolve) => {
    arrive = resolve;
  });
  const page = await openAs(anna, {
    permissions: ["microphone"],
    async prepare(opening) {
      // A service worker would serve the module past the route.
      await opening.addInitScript(() => Reflect.deleteProperty(Navigator.prototype, "serviceWorker"));
      // Each request for the module waits for the same promise, so the recorders stay unloaded
      // until arrive is called.
      await opening.route("**/install-recorders*", (route) => arrival.then(() => route.continue()));
    },
  });
  await openChat(page, boris);
  await pressVoiceButton(page);
  // No strip yet, although the button is down: the press has come before the code that handles it.
  await expect(strip(page)).toHaveCount(0);
  arrive();
  // The button has been held all along, so the recording starts from the earlier press without a
  // new one.
  await untilRecorded(page, 1);
  await page.mouse.up();
  await expect(page.locator(".chat-voice")).toBeVisible();
});

test("denied permissions are shown on the buttons and explained", async ({ anna, boris, openAs }) => {
  // Granting one permission denies all the others.
  const page = await openAs(anna, { permissions: ["geolocation"] });
  await openChat(page, boris);
  await page.getByTitle("Голосовое (нет доступа к микрофону)").click();
  // Each click on a button without access must bring its own explanation in the header, so the two
  // are checked in turn.
  await expect(header(page)).toContainText("Разрешите микрофон в настройках приложения или браузера");
  await page.getByTitle("Видео-сота (нет доступа к камере и микрофону)").click();
  await expect(header(page)).toContainText("затем нажмите видео ещё раз");
  await expect(page.getByRole("button", { name: "Проверить снова" })).toBeVisible();
});

test("a running recording stays in sight on another page", async ({ anna, boris, openAs }) => {
  const page = await openAs(anna, WITH_DEVICES);
  await openChatToWrite(page, boris);
  await page.locator(".composer-voice").press("Enter");
  await expect(strip(page)).toBeVisible();
  await page.keyboard.press("F7");
  await expect(page.locator(".page-files")).toBeVisible();
  // The strip has to outlive the row it was started from, as cancelling it is the next step.
  await expect(page.locator(".composer-row")).toBeHidden();
  await strip(page).getByRole("button", { name: "Отменить запись" }).click();
  await expectDevicesReleased(page);
});

test("on a phone a running recording stays within reach while messages are selected, and below the list", async ({
  anna,
  boris,
  openAs,
}) => {
  const page = await openAs(anna, { ...WITH_DEVICES, phone: true });
  await openChatToWrite(page, boris);
  await page.locator(".composer-voice").press("Enter");
  await expect(strip(page)).toBeVisible();
  await openMenuOn(page.locator(".msg-text"));
  await menu(page).getByText("Выбрать", { exact: true }).tap();
  const cancel = strip(page).getByRole("button", { name: "Отменить запись" });
  // A trial tap checks that the button is visible and not covered, but does not press it. The
  // recording must go on for the second half of the test.
  await cancel.tap({ trial: true });
  await page.getByRole("button", { name: "Назад к списку" }).tap();
  await expect(chatRow(page, boris.id)).toBeVisible();
  await cancel.tap();
  await expectDevicesReleased(page);
});

test("a note that is confirmed in an outage is sent after it", async ({ anna, boris, gateway, openAs }) => {
  const page = await openAs(anna, WITH_DEVICES);
  await openChatToWrite(page, boris);
  await page.locator(".composer-voice").press("Enter");
  await untilRecorded(page, 1);
  const comeBack = gateway.goDown();
  // The page must have noticed the outage before the note is confirmed, or the note could still go
  // out the usual way.
  await expect(header(page)).toContainText("Нет соединения");
  await page.getByRole("button", { name: "Отправить запись" }).click();
  // The note already stands in the chat while nothing can be sent. The offer is expected once the
  // gateway is back.
  await expect(page.locator(".chat-voice")).toBeVisible();
  comeBack();
  expect(await gateway.waitFor("file_offer")).toMatchObject({ to: boris.id });
});

test("a note that a glance at another app ends waits in the send dialog", async ({ anna, boris, gateway, openAs }) => {
  const page = await openAs(anna, WITH_DEVICES);
  await openChatToWrite(page, boris);
  await page.locator(".composer-voice").press("Enter");
  await untilRecorded(page, 1);
  await lookAwayAndBack(page);
  // The dialog opens by itself after the interruption, and the note leaves only on this click.
  await waitingNote(page).getByRole("button", { name: "Отправить" }).click();
  expect(await gateway.waitFor("file_offer")).toMatchObject({ to: boris.id });
});

test("a note that a call ends waits in its chat, and leaves the draft there alone", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  const vera = seed.user("Вера");
  seed.contacts(anna, vera);
  const page = await openAs(anna, standInMeetingService().device);
  await openChatToWrite(page, boris);
  await composer(page).fill("Слушай");
  await page.locator(".composer-voice").press("Enter");
  await untilRecorded(page, 1);
  // The recording began in the chat with Boris and goes on while another is open. This lets the
  // test tell the note's own chat from the one on screen when the call comes.
  await openChatToWrite(page, vera);
  await (await gateway.connectAs(vera)).send({ type: "call_create", mode: "audio", local_id: "c", peer: anna.id });
  const call = page.locator(".modal-call");
  await call.getByRole("button", { name: "Принять" }).click();
  // Accepting the call ends the recording, and nobody has confirmed the note.
  await expect(strip(page)).toBeHidden();
  await call.getByRole("button", { name: "Завершить" }).click();

  await chatRow(page, boris.id).click();
  await expect(waitingNote(page)).toContainText(/voice_\d+/);
  await waitingNote(page).getByRole("button", { name: "Отправить" }).click();
  // The recipient is Boris, though Vera's chat was open when the recording ended. The draft
  // checked next must not have been sent or cleared along with the note.
  expect(await gateway.waitFor("file_offer")).toMatchObject({ to: boris.id });
  await expect(composer(page)).toHaveValue("Слушай");
});

for (const name of ["video_note_1.webm", "Выпускной вечер.webm"]) {
  test(`${name} keeps its words clear of the play button before it has loaded`, async ({
    anna,
    boris,
    seed,
    gateway,
    openAs,
  }) => {
    await seed.file(boris, anna, { name, mime: "video/webm", bytes: "note" });
    // Set before the page opens, so the preview stays at its placeholder while it is measured.
    gateway.stallDownload();
    const page = await openAs(anna, { phone: true });
    await openChat(page, boris);

    const video = page.locator(".chat-file-preview-video");
    const button = await video.locator(".chat-file-video-toggle").boundingBox();
    const words = await video.locator(".chat-file-placeholder").evaluate((placeholder) =>
      [...placeholder.childNodes].map((word) => {
        // A text node has no box of its own to ask for, so a range around its contents is measured
        // instead.
        const range = document.createRange();
        range.selectNodeContents(word);
        const { top, bottom } = range.getBoundingClientRect();
        return { top, bottom };
      }),
    );
    const [top, bottom] = [button?.y ?? 0, (button?.y ?? 0) + (button?.height ?? 0)];
    // Two spans overlap when each begins before the other ends. With a button from 100 to 148, a
    // word from 95 to 110 is caught, while one from 90 to 100 merely touches and passes.
    expect(words.filter((word) => word.bottom > top && word.top < bottom)).toEqual([]);
    // For the other file name nothing matches this text, and a locator without a match counts as
    // hidden.
    await expect(video.getByText("video_note_1.webm")).toBeHidden();
  });
}
