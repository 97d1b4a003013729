/*
 * Checks how the file viewer gets its bytes when nothing has been fetched ahead: a picture through
 * the worker's stream, a video by download. The openOnIphone fixture hands over a function instead
 * of a page, so a test first seeds the file and then opens the chat that shows it. Two more tests
 * are built from a table of actions, each done while the gateway holds back its file_url replies.
 */
import { expect, type Page } from "@playwright/test";
import { openChat } from "../support/chat";
import { HOME_SCREEN, shareSheets } from "../support/device/home-screen";
import { waitForWorker } from "../support/device/service-worker";
import { test as base } from "../support/fixture";
import { statusLine } from "../support/locators";
import { naturalWidth, openInViewer, recordClip, viewer } from "../support/viewer";

const test = base.extend<{ openOnIphone: () => Promise<Page> }>({
  /** The chat in the app installed on iOS, with nothing fetched ahead: only there does the viewer stream. */
  openOnIphone: ({ anna, boris, openAs }, use) =>
    use(async () => {
      // This prepare replaces the one spread in from HOME_SCREEN below, so it has to call that one
      // itself. The init script runs before the page's own scripts, so the zero limits are in
      // place at their first read.
      async function prepare(page: Page): Promise<void> {
        await HOME_SCREEN.prepare(page);
        await page.addInitScript((userId) => {
          const prefs = { photoMaxBytes: 0, videoMaxBytes: 0, fileMaxBytes: 0 };
          localStorage.setItem(`tolvira_auto_download_prefs_v1:${userId}`, JSON.stringify(prefs));
        }, anna.id);
      }
      const page = await openAs(anna, { ...HOME_SCREEN, prepare });
      await waitForWorker(page);
      await openChat(page, boris);
      return page;
    }),
});

const fullPicture = (page: Page) => expect.poll(() => naturalWidth(page.locator(".viewer-img-loaded"))).toBe(1280);

test("a picture is shown from the worker's stream", async ({ anna, boris, seed, openOnIphone }) => {
  await seed.picture(boris, anna, { name: "sea.jpg" });
  const page = await openOnIphone();
  await openInViewer(page, "sea.jpg");
  await fullPicture(page);
  await expect(page.locator(".viewer-img")).toHaveAttribute("src", /__tolvira_stream__/);
});

/**
 * Each action runs while the reply is held and returns its final check as a function, because the
 * result can be awaited only after the release.
 */
const WISHES: Record<string, (page: Page) => Promise<() => Promise<unknown>>> = {
  async "opened again"(page) {
    await page.keyboard.press("Escape");
    await openInViewer(page, "sea.jpg");
    return () => fullPicture(page);
  },
  async saved(page) {
    await viewer(page).locator(".viewer-download-btn").click();
    return () => expect.poll(() => shareSheets(page)).toEqual([["sea.jpg"]]);
  },
};

for (const [wish, make] of Object.entries(WISHES)) {
  test(`a picture ${wish} while its stream is under way still arrives`, async ({
    anna,
    boris,
    seed,
    gateway,
    openOnIphone,
  }) => {
    await seed.picture(boris, anna, { name: "sea.jpg" });
    const page = await openOnIphone();
    await expect(page.locator(".chat-file-img")).toBeVisible();
    // Replies are held before the viewer opens; otherwise the picture could arrive before the
    // action under test.
    const release = gateway.holdReplies("file_url");
    // Not awaited yet: the listener has to be waiting before the viewer opens, or the event could
    // pass unheard.
    const streamOpened = page.evaluate(() => new Promise((done) => addEventListener("tolvira:pwa-stream-ready", done)));
    await openInViewer(page, "sea.jpg");
    await streamOpened;

    const fulfilled = await make(page);
    await expect(statusLine(page)).toHaveText("Скачивание: sea.jpg");
    release();
    await fulfilled();
  });
}

test("a video, whose player asks for ranges that no stream serves, is downloaded instead", async ({
  anna,
  boris,
  seed,
  openOnIphone,
  page: blank,
}) => {
  // The clip is recorded in Playwright's ordinary page, apart from the app's page that is opened
  // next.
  await seed.file(boris, anna, { name: "clip.webm", mime: "video/webm", bytes: await recordClip(blank) });
  const page = await openOnIphone();
  await page.locator(".chat-file-preview").click({ position: { x: 20, y: 60 } });
  await expect(page.locator(".viewer-video")).toHaveJSProperty("videoWidth", 640);
});
