/*
 * Walks one user through the app in a real Firefox, driven by Puppeteer while Playwright supplies
 * the runner, fixtures and assertions. The app fixture starts a gateway on a loopback port, opens
 * the browser against it and collects uncaught page errors. The steps share one page and one chat,
 * and later steps rely on what earlier ones left there, so their order matters. The temporary
 * folder serves both as the browser's download directory and as the place of the photo to upload.
 */
import { randomBytes } from "node:crypto";
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { test as base, expect } from "@playwright/test";
import type { Page } from "puppeteer-core";
import { drawLandscape } from "../../dev/gateway/demo/pictures";
import { listenOnLoopback } from "../../dev/gateway/gateway";
import { MIB, sha256 } from "../support/files";
import { SITE_DIR } from "../support/fixture";
import { APP_HOST, PASSWORD, startTestGateway, type TestGateway } from "../support/test-gateway";
import { openFirefox } from "./open-firefox";

interface Fixtures {
  folder: string;
  app: { gateway: TestGateway; page: Page };
}

const test = base.extend<Fixtures>({
  // biome-ignore lint/correctness/noEmptyPattern: Playwright reads a fixture's needs from this pattern
  folder: async ({}, use) => {
    const folder = mkdtempSync(join(tmpdir(), "tolvira-firefox-"));
    await use(folder);
    // The app fixture depends on this one and is torn down first, so the browser is closed before
    // its download folder goes.
    rmSync(folder, { recursive: true, force: true, maxRetries: 3 });
  },

  app: async ({ folder }, use, testInfo) => {
    // Port 0 lets the system pick a free port, which Firefox is then told to use in place of the
    // app's usual one.
    const { server, port } = await listenOnLoopback(0);
    const gateway = startTestGateway(server, SITE_DIR);
    const browser = await openFirefox(port, folder);
    const page = await browser.newPage();
    const errors: unknown[] = [];
    page.on("pageerror", (error) => errors.push(error));
    await use({ gateway, page });
    // The screenshot has to come before the browser closes, and is taken just for a test that has
    // already failed.
    if (testInfo.errors.length > 0) await page.screenshot({ path: testInfo.outputPath("page.png") });
    await browser.close();
    await gateway.stop();
    server.close();
    // Checked after the cleanup, so that a failure here leaves no browser or gateway running.
    expect(errors, "uncaught errors in the page").toEqual([]);
  },
});

/** Takes more lines in a narrower window. */
const LONG_STORY = "Мы шли вдоль озера до самого вечера. ".repeat(12);

/**
 * Pixels between the visible bottom and the end of the chat. A content height of 5000, a window of
 * 700 and a scroll position of 4300 give 0. Scroll positions can be fractional, hence the rounding
 * and the tolerance of 1 in the checks.
 */
const chatEndGap = (page: Page) =>
  page.$eval(".chat-host", (host) => Math.round(host.scrollHeight - host.clientHeight - host.scrollTop));

/** Whether Firefox itself may take what is dropped on the element. It opens what no field takes. */
const isDropLeftToFirefox = (page: Page, selector: string, fileName = "") =>
  page.$eval(
    selector,
    (element, name) => {
      const dataTransfer = new DataTransfer();
      if (name) dataTransfer.items.add(new File(["x"], name));
      else dataTransfer.setData("text/uri-list", "https://a.example/");
      // dispatchEvent returns false once a handler has called preventDefault, so true means that
      // the app left the drop to the browser.
      return element.dispatchEvent(new DragEvent("drop", { dataTransfer, bubbles: true, cancelable: true }));
    },
    fileName,
  );

test("a user signs in, talks, reads back, shares a photo and saves a file", async ({ app, folder }) => {
  const { gateway, page } = app;
  const { seed } = gateway;
  const [anna, boris] = [seed.user("Анна"), seed.user("Борис")];
  seed.contacts(anna, boris);
  // The last step scrolls all the way back through these to the first.
  seed.messages(boris, anna, 300);
  const archive = randomBytes(9 * MIB);
  await seed.file(boris, anna, { name: "Отчёт.zip", bytes: archive });

  await test.step("sign in", async () => {
    await page.goto(`http://${APP_HOST}/`);
    await page.locator("#auth-pages button[type=submit]:enabled").wait();
    await page.locator("#auth-pages ::-p-text(Вход)").click();
    await page.locator("#auth-id").fill(anna.id);
    await page.locator("#auth-pw").fill(PASSWORD);
    await page.locator("#auth-pages button[type=submit]").click();
  });

  await test.step("talk", async () => {
    await page.locator(`.row[data-ctx-id="${boris.id}"]`).click();
    await page.locator(".input-wrap textarea").fill("Привет из Firefox");
    await page.keyboard.press("Enter");
    await page.locator(".chat-lines ::-p-text(Привет из Firefox)").wait();
    // The reply is seeded after the gateway has received the user's message, which fixes the order
    // of the two in the chat.
    await gateway.waitFor("send", anna);
    seed.message(boris, anna, `И тебе привет! ${LONG_STORY}`, { live: true });
    await page.locator(".chat-lines ::-p-text(И тебе привет)").wait();
  });

  await test.step("take back a long text that has replaced the draft", async () => {
    await page.locator(".input-wrap textarea").fill("До завтра");
    // insertText goes through the field's editing history, so Ctrl+Z can undo it; assigning to
    // value would not give such a step. Selecting first makes the text replace the draft instead
    // of extending it.
    const replaceDraft = (field: HTMLTextAreaElement, text: string) => {
      field.select();
      document.execCommand("insertText", false, text);
    };
    await page.$eval(".input-wrap textarea", replaceDraft, LONG_STORY.repeat(4));
    // Wait until the composer has reacted to the long text, so that the undo starts from its grown
    // state.
    await page.locator(".input-maxed").wait();
    await page.keyboard.down("Control");
    await page.keyboard.press("z");
    await page.keyboard.up("Control");
    expect(await page.$eval(".input-wrap textarea", ({ value }) => value)).toBe("До завтра");
  });

  await test.step("stay at the end when the window narrows", async () => {
    // A draft that takes more lines makes the composer grow as well.
    for (const draft of ["", LONG_STORY]) {
      await page.locator(".input-wrap textarea").fill(draft);
      // Both directions are checked: narrowing wraps the messages into more lines, and widening
      // shortens them again. Either one changes the scroll height under a fixed scroll position.
      await page.setViewport({ width: 450, height: 844 });
      await expect.poll(() => chatEndGap(page)).toBeLessThanOrEqual(1);
      await page.setViewport({ width: 1440, height: 900 });
      await expect.poll(() => chatEndGap(page)).toBeLessThanOrEqual(1);
    }
    // Empties the composer of the long draft that the last round left in it.
    await page.$eval(".input-wrap textarea", (field) => field.select());
    await page.keyboard.press("Backspace");
  });

  await test.step("drop links and files beside the fields", async () => {
    const search = ".sidebar-search-input";
    // The app takes a link or a file dropped on the chat, and a file dropped on the search field.
    // A link over the search field is left to the browser, which can insert it as text.
    expect(await isDropLeftToFirefox(page, ".chat-host")).toBe(false);
    expect(await isDropLeftToFirefox(page, ".chat-host", "План.txt")).toBe(false);
    expect(await isDropLeftToFirefox(page, search, "План.txt")).toBe(false);
    expect(await isDropLeftToFirefox(page, search)).toBe(true);
    // A field for a date or a time takes no text.
    await page.$eval(search, (field) => field.setAttribute("type", "datetime-local"));
    expect(await isDropLeftToFirefox(page, search)).toBe(false);
    await page.$eval(search, (field) => field.setAttribute("type", "search"));
    // Firefox reports no drag over a disabled field, so the pointer must find what lies behind it.
    const hits = await page.$eval(search, (field) => {
      const { x, y, width, height } = field.getBoundingClientRect();
      // The field's centre is probed first enabled, then disabled, which gives true and then
      // false. The loop ends with the field disabled, so the attribute is removed afterwards.
      return [false, true].map((disabled) => {
        field.toggleAttribute("disabled", disabled);
        return document.elementFromPoint(x + width / 2, y + height / 2) === field;
      });
    });
    expect(hits).toEqual([true, false]);
    await page.$eval(search, (field) => field.removeAttribute("disabled"));
  });

  await test.step("save a file through the worker, byte for byte", async () => {
    await page.locator(".file-row .file-action-download").click();
    // The chip's state can change before the file on disk is complete, so the contents are
    // compared in a poll. Hashes keep a mismatch readable where 9 MiB of bytes would not be.
    await page.locator(".file-chip-state ::-p-text(Готово)").wait();
    // Firefox gives the file its bytes a moment after the last of them has come.
    await expect.poll(async () => sha256(await readFile(join(folder, "Отчёт.zip")))).toBe(sha256(archive));
  });

  await test.step("send a photo", async () => {
    const photo = join(folder, "photo.jpg");
    writeFileSync(photo, await drawLandscape(1, 640, 480));
    // The wait is listed first so that it is already running when the click opens the chooser.
    const [chooser] = await Promise.all([
      page.waitForFileChooser(),
      page.locator('[aria-label="Прикрепить файл"]').click(),
    ]);
    await chooser.accept([photo]);
    await page.locator(".modal-file-send .btn-primary").click();
    await page.locator(".chat-file-preview img").wait();
    // The preview alone does not show that the upload is finished; the gateway has to see its
    // completion as well.
    await gateway.waitFor("file_upload_complete", anna);
  });

  await test.step("open a message's menu", async () => {
    await page.locator(".chat-lines ::-p-text(И тебе привет)").click({ button: "right" });
    await page.locator(".ctx-menu [data-item-id]").wait();
    await page.keyboard.press("Escape");
  });

  await test.step("read back to the first message", async () => {
    // Wheel events go to whatever lies under the pointer, so it is moved over the chat first.
    await page.locator(".chat-host").hover();
    // The whole text is compared, so "Сообщение 10" does not pass for the first message.
    const isFirstInReach = () =>
      page.$$eval(".chat-lines .msg-text", (texts) => texts.some(({ textContent }) => textContent === "Сообщение 1"));
    // There is no limit on the number of turns; if the first message never appears, the test's
    // timeout ends the loop.
    while (!(await isFirstInReach())) await page.mouse.wheel({ deltaY: -2000 });
  });
});
