import { expect, type Page } from "@playwright/test";
import sharp from "sharp";
import { openChat } from "../support/chat";
import { fileRow } from "../support/files";
import { test } from "../support/fixture";
import { naturalWidth, openFilesPage, openInViewer } from "../support/viewer";

const SCRIPT = `<script>localStorage.setItem("hacked", location.href)</script>`;
const HTML = `<!doctype html><html><body>${SCRIPT}</body></html>`;
const SVG = `<svg xmlns="http://www.w3.org/2000/svg" width="320" height="200"><circle r="90"/>${SCRIPT}</svg>`;

/** As "open in a new tab" does with any link, picture or frame. An address that is saved instead aborts the visit. */
async function visitEveryAddress(page: Page): Promise<number> {
  const addresses = await page
    .locator('[src^="blob:"], [href^="blob:"], [data-url^="blob:"], img[src^="data:"]')
    .evaluateAll((all) => all.map((each) => each.getAttribute("src") ?? each.getAttribute("href") ?? each.dataset.url));
  const tab = await page.context().newPage();
  for (const address of new Set(addresses)) await tab.goto(address ?? "").catch(() => {});
  await tab.close();
  return addresses.length;
}

/**
 * Resolves when the click has ended in a loaded window or in a saved file. The bytes of a picture that cannot be drawn
 * are given up, so it can only be saved anew.
 */
async function pressOpen(page: Page, name: string): Promise<void> {
  const opened = page.context().waitForEvent("page");
  const outcome = Promise.any([opened.then((tab) => tab.waitForLoadState()), page.waitForEvent("download")]);
  await fileRow(page, name)
    .getByText(/^(Открыть|Скачать)$/)
    .first()
    .click();
  await outcome;
}

const FILES = [
  { name: "report.pdf", mime: "text/html", bytes: HTML },
  { name: "photo.png", mime: "text/html", bytes: HTML },
  { name: "page.html", mime: "image/png", bytes: HTML },
  { name: "logo.svg", mime: "image/svg+xml", bytes: SVG, isDrawn: true },
  { name: "cat.jpg", mime: "IMAGE/SVG+XML; charset=utf-8", bytes: SVG, isDrawn: true },
];

for (const { isDrawn, ...file } of FILES) {
  test(`${file.name} sent as ${file.mime} runs no script`, async ({ anna, boris, seed, openAs, pageErrors }) => {
    await seed.file(boris, anna, file);
    const page = await openAs(anna);
    await openChat(page, boris);
    await openInViewer(page, file.name);
    if (isDrawn) await expect.poll(() => naturalWidth(page.locator(".viewer-img-loaded"))).toBe(320);
    else await expect(page.getByText(/^Не удалось загрузить$|^Если PDF не открылся/)).toBeVisible();
    expect(await visitEveryAddress(page)).toBeGreaterThan(0);
    await page.keyboard.press("Escape");
    // An SVG of a few hundred bytes can take minutes to draw, so the chat shows its thumbnail or none.
    await expect(page.locator('.chat-host img[src^="data:"]')).toHaveCount(0);

    await openFilesPage(page);
    await visitEveryAddress(page);
    if (!file.name.endsWith(".pdf")) await pressOpen(page, file.name);
    await page.getByRole("button", { name: "Очистить завершенные" }).click();
    await expect(fileRow(page, file.name)).toContainText("В кэше");
    await pressOpen(page, file.name);

    expect(await page.evaluate(() => localStorage.getItem("hacked"))).toBeNull();
    // A data address opened as a page runs without an origin, where the storage refuses it.
    const errors = pageErrors.splice(0);
    expect(errors.filter(({ message }) => !message.includes("'data:' URLs"))).toEqual([]);
  });
}

/** A browser plays it whatever type it is sent as, and fetches what it lists. */
const PLAYLIST = `#EXTM3U
#EXT-X-TARGETDURATION:9
#EXTINF:9,
http://elsewhere.localhost/seen.ts
#EXT-X-ENDLIST`;

for (const file of [
  { name: "clip.mp4", mime: "video/mp4" },
  { name: "voice.ogg", mime: "audio/ogg" },
]) {
  test(`a playlist sent as ${file.name} calls no other address`, async ({ anna, boris, seed, openAs }) => {
    await seed.file(boris, anna, { ...file, bytes: PLAYLIST });
    const page = await openAs(anna);
    const called: string[] = [];
    await page.route("http://elsewhere.localhost/**", (route, request) => {
      called.push(request.url());
      return route.abort();
    });
    const refused = page.evaluate(
      () =>
        new Promise<void>((done) => document.addEventListener("error", () => done(), { capture: true, once: true })),
    );
    await openChat(page, boris);
    await refused;
    expect(called).toEqual([]);
  });
}

/** Whether each picture of the chat that opens next shows from the first moment on. */
function picturesAtOnce(page: Page): Promise<Record<string, boolean>> {
  return page.evaluate(
    () =>
      new Promise((done) => {
        new MutationObserver((_, observer) => {
          const pictures = [...document.querySelectorAll<HTMLImageElement>(".chat-file-img")];
          if (pictures.length === 0) return;
          observer.disconnect();
          done(Object.fromEntries(pictures.map((it) => [it.alt, it.checkVisibility({ visibilityProperty: true })])));
        }).observe(document.body, { childList: true, subtree: true });
      }),
  );
}

test("a picture with huge sides is left to the viewer, and others show at once when their chat opens again", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  const vera = seed.user("Вера");
  seed.contacts(anna, vera);
  seed.message(vera, anna, "Привет");
  await seed.picture(boris, anna, { name: "photo.jpg" });
  const plain = sharp({ create: { width: 10_000, height: 10_000, channels: 3, background: "navy" } });
  // Without a type it gets no thumbnail.
  await seed.file(boris, anna, { name: "huge.png", bytes: await plain.png({ palette: true }).toBuffer() });
  const page = await openAs(anna);
  await openChat(page, boris);
  const photo = page.getByAltText("photo.jpg");
  await expect(photo).toBeVisible();
  await expect(page.locator(".chat-file-preview[data-url] .chat-file-placeholder")).toBeVisible();
  await expect(page.locator(".chat-file-img")).toHaveCount(1);

  await openChat(page, vera);
  // The browser now forgets each picture that nothing holds any more.
  await page.requestGC();
  const pictures = picturesAtOnce(page);
  await openChat(page, boris);
  expect(await pictures).toEqual({ "photo.jpg": true, "huge.png": false });

  await openFilesPage(page);
  await expect(page.locator(".file-preview-placeholder")).toBeVisible();
});
