/*
 * Opens pictures, clips, sound and PDFs in the viewer and drives it by mouse, keys and touch,
 * reading back the counter, the zoom level, the scroll position and the state of the players.
 * Gestures start once the full picture is in, so that they meet the size they were reckoned for.
 * Other tests take away the browser's PDF reader, follow a link inside a document, or seed a
 * picture that cannot be decoded.
 */
import { expect, type Page } from "@playwright/test";
import { openChat } from "../support/chat";
import { putFinger } from "../support/device/touch";
import { fileRow } from "../support/files";
import { test } from "../support/fixture";
import {
  BLANK_PDF,
  LINKING_PDF,
  naturalWidth,
  openFilesPage,
  openInViewer,
  recordClip,
  silentWav,
  viewer,
} from "../support/viewer";

const ALBUM = ["a.jpg", "b.jpg", "c.jpg"];
const counter = (page: Page) => page.locator(".viewer-footer-counter");
const level = (page: Page) => page.locator(".viewer-zoom-level");
const scrollLeft = (page: Page) => page.locator(".viewer-img-scroll").evaluate((scroller) => scroller.scrollLeft);
/**
 * Waits for a width of 1280 pixels, so a smaller preview in the same place does not pass.
 */
const fullPicture = (page: Page) => expect.poll(() => naturalWidth(page.locator(".viewer-img-loaded"))).toBe(1280);

test("a mouse jumps to the message, steps through an album, zooms and pans", async ({ anna, boris, seed, openAs }) => {
  for (const name of ALBUM) await seed.picture(boris, anna, { name });
  const page = await openAs(anna);
  await openChat(page, boris);
  await openInViewer(page, "a.jpg");
  await viewer(page).getByRole("button", { name: "Перейти к сообщению" }).click();
  await expect(viewer(page)).toBeHidden();

  // Going to the message has closed the viewer, so it is opened again for the album.
  await openInViewer(page, "a.jpg");
  await expect(counter(page)).toHaveText("Фото 1 из 3");
  await page.locator(".viewer-switcher-btn-next").click();
  await expect(counter(page)).toHaveText("Фото 2 из 3");
  await page.keyboard.press("ArrowLeft");
  await expect(counter(page)).toHaveText("Фото 1 из 3");
  await viewer(page).getByRole("button", { name: "Открыть: c.jpg" }).click();
  await expect(counter(page)).toHaveText("Фото 3 из 3");
  await fullPicture(page);

  await page.mouse.click(640, 340);
  await expect(level(page)).toHaveText("200%");
  // More than 100 leaves room for the drag below, which takes 80 away and must not stop at the
  // left edge.
  await expect.poll(() => scrollLeft(page)).toBeGreaterThan(100);
  const before = await scrollLeft(page);
  await page.mouse.down();
  await page.mouse.move(720, 340, { steps: 4 });
  await page.mouse.up();
  // The mouse goes from 640 to 720, and the picture follows it, so the scroll position falls by
  // exactly 80.
  expect(await scrollLeft(page)).toBe(before - 80);
  // Letting go after a drag must not count as a click, which would change the zoom.
  await expect(level(page)).toHaveText("200%");

  // Only the number of values matters: four clicks lead from 200% in steps of 50 to the upper
  // limit. The values name the level after each click.
  for (const _ of [250, 300, 350, 400]) await page.locator(".viewer-zoom-in").click();
  await expect(level(page)).toHaveText("400%");
  await expect(page.locator(".viewer-zoom-in")).toBeDisabled();
  // A click on the level goes back to the lowest zoom, where zooming out is disabled.
  await level(page).click();
  await expect(page.locator(".viewer-zoom-out")).toBeDisabled();

  // This point lies beside the picture, and a click there closes the viewer.
  await page.mouse.click(100, 150);
  await expect(viewer(page)).toBeHidden();
});

test("a picture that was shown before is there in the very frame of the step", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  for (const name of ALBUM) await seed.picture(boris, anna, { name });
  const page = await openAs(anna);
  await openChat(page, boris);
  await openInViewer(page, "a.jpg");
  await fullPicture(page);
  await page.locator(".viewer-switcher-btn-next").click();
  await expect(counter(page)).toHaveText("Фото 2 из 3");
  // Both pictures have now been shown in full, so the step back has nothing left to load.
  await fullPicture(page);

  // Click and reading share one evaluate without an await, so no frame and no finished load can
  // come between them. A viewer that fetched the picture anew would not have it in place yet.
  const shown = await page.locator(".viewer-switcher-btn-prev").evaluate((button: HTMLElement) => {
    button.click();
    return document.querySelector<HTMLImageElement>(".viewer-img-loaded")?.alt;
  });
  expect(shown).toBe("a.jpg");
  await expect(page.locator(".viewer-preloader")).toBeHidden();
});

test("a finger swipes through an album, pinches and pans", async ({ anna, boris, seed, openAs }) => {
  for (const name of ALBUM) await seed.picture(boris, anna, { name });
  const page = await openAs(anna, { phone: true });
  await openChat(page, boris);
  await openInViewer(page, "b.jpg");
  // Waits for the full picture first, because each step before it may have brought another one in.
  async function drag(dx: number, dy = 0): Promise<void> {
    await fullPicture(page);
    const finger = await putFinger(page, 200, 380);
    await finger.moveBy(dx, dy);
    await finger.lift();
  }

  // 45 pixels are too short for a step, and 70 down with 70 across is too slanted; only the third
  // drag counts, from 2 to 1. Had one of the first two gone forward, the third would end on 2.
  await drag(-45);
  await drag(-70, 70);
  await drag(70, 20);
  await expect(counter(page)).toHaveText("Фото 1 из 3");
  await drag(-70);
  await expect(counter(page)).toHaveText("Фото 2 из 3");

  await fullPicture(page);
  const session = await page.context().newCDPSession(page);
  // Two fingers around x = 195: 100 apart they are at 145 and 245, and 240 apart at 75 and 315.
  // They spread by 2.4, for which the viewer shows 250%.
  const apart = (px: number) => [-1, 1].map((side, id) => ({ id, x: 195 + (side * px) / 2, y: 380 }));
  // Playwright's touchscreen can only tap, so the pinch is sent through the DevTools protocol. The
  // empty list at the end lifts both fingers.
  await session.send("Input.dispatchTouchEvent", { type: "touchStart", touchPoints: apart(100) });
  await session.send("Input.dispatchTouchEvent", { type: "touchMove", touchPoints: apart(240) });
  await session.send("Input.dispatchTouchEvent", { type: "touchEnd", touchPoints: [] });
  await expect(level(page)).toHaveText("250%");
  await expect.poll(() => scrollLeft(page)).toBeGreaterThan(0);
  const before = await scrollLeft(page);
  // 70 pixels were enough for a step before. Zoomed in, 90 have to move the picture and leave the
  // counter alone.
  await drag(-90);
  await expect.poll(() => scrollLeft(page)).toBeGreaterThan(before + 80);
  await expect(counter(page)).toHaveText("Фото 2 из 3");
});

test("video, audio and PDF are shown, and closing ends a player, also in a small window", async ({
  anna,
  boris,
  seed,
  openAs,
  page: blank,
}) => {
  await seed.file(boris, anna, { name: "clip.webm", mime: "video/webm", bytes: await recordClip(blank) });
  // Sound normally plays in the chat; it reaches the viewer when its name passes for a document.
  await seed.file(boris, anna, { name: "tone.pdf", mime: "audio/wav", bytes: silentWav() });
  await seed.file(boris, anna, { name: "plan.pdf", mime: "application/pdf", bytes: BLANK_PDF, text: "План" });
  const page = await openAs(anna);
  await openChat(page, boris);

  await page.locator('.chat-file-preview[data-name="clip.webm"]').click({ position: { x: 20, y: 20 } });
  // A handle keeps hold of the element itself. After the viewer closes, a locator might find
  // nothing, and the checks below need the old player.
  const video = await page.locator(".viewer-video").evaluateHandle((element: HTMLVideoElement) => element);
  await expect.poll(() => video.evaluate(({ currentTime, muted }) => currentTime > 0 && !muted)).toBe(true);
  // A small window can outlive the element's place in the page, so closing the viewer has to end
  // it as well.
  await video.evaluate((element) => element.requestPictureInPicture());
  await page.keyboard.press("Escape");
  // A readyState of 0 means the player has no media data left, which a mere pause would not bring
  // about.
  await expect.poll(() => video.evaluate(({ paused, readyState }) => paused && readyState === 0)).toBe(true);
  await expect.poll(() => page.evaluate(() => document.pictureInPictureElement)).toBeNull();

  await openInViewer(page, "plan.pdf");
  await expect(page.locator(".viewer-caption")).toHaveText("План");
  const frame = page.locator(".viewer-pdf-frame");
  expect((await frame.boundingBox())?.height).toBeGreaterThan(300);
  // Reads the frame's address back as text, to show that the reader was given the seeded document.
  expect(await frame.evaluate(async ({ src }: HTMLIFrameElement) => (await fetch(src)).text())).toBe(BLANK_PDF);
  await page.keyboard.press("Escape");

  await openInViewer(page, "tone.pdf");
  // Polled, because the duration is NaN until the metadata has loaded.
  await expect.poll(() => page.locator(".viewer-audio").evaluate((audio: HTMLAudioElement) => audio.duration)).toBe(1);
});

test("a browser without a reader gets a PDF's name and saves it, also from the files page", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  await seed.file(boris, anna, { name: "plan.pdf", mime: "application/pdf", bytes: BLANK_PDF });
  // The property is put on navigator itself, where it hides the inherited one. It runs as an init
  // script, so the page sees the false value from its first line on.
  const removeReader = () => Object.defineProperty(navigator, "pdfViewerEnabled", { value: false });
  const page = await openAs(anna, { prepare: (page) => page.addInitScript(removeReader) });
  await openChat(page, boris);
  await openInViewer(page, "plan.pdf");
  await expect(page.locator(".viewer-stage")).toHaveText("FILEplan.pdf");
  await page.keyboard.press("Escape");

  await openFilesPage(page);
  await page.getByRole("button", { name: "Очистить завершенные" }).click();
  // The wait starts before the click and is awaited after it, so a quick download is not missed.
  const saved = page.waitForEvent("download");
  await fileRow(page, "plan.pdf").getByText("Открыть").click();
  expect((await saved).suggestedFilename()).toBe("plan.pdf");
});

/** How a pointer presses the middle of an open document, and how it leaves that. */
const POINTERS: Record<string, { press: (page: Page) => Promise<void>; leave: (page: Page) => Promise<void> }> = {
  mouse: {
    // Presses wherever the mouse already is, so the test has to place it in the middle beforehand.
    press: ({ mouse }) => mouse.down().then(() => mouse.up()),
    leave: ({ mouse }) => mouse.move(0, 0),
  },
  finger: {
    press: ({ touchscreen }) => touchscreen.tap(640, 360),
    leave: (page) => page.locator(".viewer-title").tap(),
  },
};

for (const [pointer, { press, leave }] of Object.entries(POINTERS)) {
  test(`a link that a ${pointer} meets in a PDF ends the session only with the user's consent`, async ({
    anna,
    boris,
    seed,
    openAs,
  }) => {
    await seed.file(boris, anna, { name: "ticket.pdf", mime: "application/pdf", bytes: LINKING_PDF });
    const page = await openAs(anna, { hasTouch: true });
    // Gathers the type of each dialog. Dismissing a "beforeunload" means staying, so the page is
    // still there for the second half of the test.
    const questions: string[] = [];
    page.on("dialog", (dialog) => {
      questions.push(dialog.type());
      void dialog.dismiss();
    });
    await openChat(page, boris);
    // The driver's mouse never gets over a document that is open already, so this one opens under it.
    await page.mouse.move(pointer === "mouse" ? 640 : 0, 360);
    // A dispatched event opens the viewer without moving the mouse, which has to stay where it was
    // put.
    await page.locator('[data-action="open-file-viewer"]').dispatchEvent("click");
    // Chromium shows a PDF in a frame of its built-in extension. Its first thumbnail is taken as
    // the sign that the document can be pressed.
    const browsersReader = () => page.frames().find((frame) => frame.url().startsWith("chrome-extension:"));
    await expect.poll(() => browsersReader()?.locator("viewer-thumbnail").count()).toBe(1);

    await press(page);
    // The press has hit the link, and the page asked before it let the session go.
    await expect.poll(() => questions).toEqual(["beforeunload"]);

    await leave(page);
    const closed = page.waitForEvent("close");
    // With runBeforeUnload the page may still ask, and the call does not wait for the page to
    // close, hence the separate wait for the event. Away from the document no question may come,
    // so the count stays at one.
    await page.close({ runBeforeUnload: true });
    await closed;
    expect(questions).toHaveLength(1);
  });
}

test("a picture that cannot be decoded ends on the retry button", async ({ anna, boris, seed, openAs }) => {
  // The type promises a picture but the bytes are plain text, so the download succeeds and only
  // the decoding fails.
  await seed.file(boris, anna, { name: "broken.heic", mime: "image/heic", bytes: "not a picture" });
  const page = await openAs(anna);
  await openChat(page, boris);
  await openInViewer(page, "broken.heic");
  await expect(page.locator(".viewer-preloader-text")).toHaveText("Не удалось загрузить");
  await expect(page.getByRole("button", { name: "Попробовать ещё раз" })).toBeVisible();
});
