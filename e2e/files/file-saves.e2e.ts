/*
 * Saves files from a chat and compares the digest of what reached the disk with that of the seeded
 * bytes, over several routes and after failures. The chatWithFile fixture seeds one file, waits
 * for the worker and opens the chat; a test then sets its disturbance on the gateway, and save()
 * clicks and reads the download. The home-screen tests expect a share sheet in place of a
 * download, and the last test saves a whole selection.
 */
import { randomBytes } from "node:crypto";
import { readFile } from "node:fs/promises";
import { type Download, expect, type Locator, type Page } from "@playwright/test";
import { openChat } from "../support/chat";
import { HOME_SCREEN, shareSheets } from "../support/device/home-screen";
import { waitForWorker } from "../support/device/service-worker";
import { setTabFocused } from "../support/device/visibility";
import { fileRow, MIB, sha256 } from "../support/files";
import { test as base } from "../support/fixture";
import { statusLine } from "../support/locators";
import { chooseFromMenu } from "../support/menus";
import { reloadAs } from "../support/sign-in";
import type { TestGateway } from "../support/test-gateway";
import { BLANK_PDF, openFilesPage, openInViewer, viewer } from "../support/viewer";

const NAME = "Отчёт.zip";

/**
 * The fixture hands out a function, so that each test chooses the size, which also decides whether
 * the save is streamed.
 */
const test = base.extend<{ chatWithFile: (size: number) => Promise<{ page: Page; digest: string }> }>({
  chatWithFile: ({ anna, boris, seed, openAs }, use) =>
    use(async (size) => {
      // Random content makes a lost, repeated or swapped piece change the digest, which a file of
      // zeros could hide.
      const bytes = randomBytes(size);
      await seed.file(boris, anna, { name: NAME, bytes });
      const page = await openAs(anna);
      // The streamed saves go through the worker, so it has to be there before the first click.
      await waitForWorker(page);
      await openChat(page, boris);
      return { page, digest: sha256(bytes) };
    }),
});

const button = (page: Page, name: string) => fileRow(page, NAME).getByRole("button", { name });

async function save(page: Page, label = "Скачать") {
  // The wait begins before the click, or a download that starts at once could be missed.
  const [download] = await Promise.all([page.waitForEvent("download"), button(page, label).click()]);
  const digest = sha256(await readFile(await download.path()));
  // The marker in the address tells a save through the worker's stream from one that the page put
  // together itself.
  return { digest, name: download.suggestedFilename(), streamed: download.url().includes("__tolvira_stream__") };
}

/**
 * Each row holds a title, the disturbance and the statuses of the transfers in order. After a cut,
 * 206 shows that only the rest was fetched; after 401 the file is asked for anew; after 404 no
 * further HTTP transfer follows, as the socket takes over.
 */
const routes: [string, (gateway: TestGateway) => void, number[]][] = [
  ["over HTTP", () => {}, [200]],
  ["with the connection cut", (gateway) => gateway.cutDownload(), [200, 206]],
  ["with an expired address", (gateway) => gateway.refuseDownload(401), [401, 200]],
  ["over the socket fallback", (gateway) => gateway.refuseDownload(404), [404]],
];

for (const [route, disturb, statuses] of routes) {
  for (const streamed of [false, true]) {
    test(`a file is saved whole ${route}${streamed ? ", through the worker's stream" : ""}`, async ({
      chatWithFile,
      gateway,
    }) => {
      // 9 MiB go through the stream and 1 MiB does not, and the comparison of `streamed` below
      // holds the client to that.
      const { page, digest } = await chatWithFile(streamed ? 9 * MIB : MIB);
      disturb(gateway);
      expect(await save(page)).toEqual({ digest, name: NAME, streamed });
      await expect(fileRow(page, NAME).locator(".file-chip-state")).toHaveText("Готово");
      expect(gateway.transfers.map(({ status }) => status)).toEqual(statuses);
    });
  }
}

async function stopWorker(page: Page) {
  // A DevTools session works in Chromium only, and its ServiceWorker domain has to be enabled
  // before it takes the stop command.
  const devtools = await page.context().newCDPSession(page);
  await devtools.send("ServiceWorker.enable");
  await devtools.send("ServiceWorker.stopAllWorkers");
}

/** As with Escape where the browser asks where to save the file: the page has the focus back first. */
async function cancel(page: Page, download: Download) {
  await setTabFocused(page, true);
  await download.cancel();
}

/**
 * Each row holds a title, the way the save ends, the status line that follows, and the label of
 * the button that starts the next save.
 */
const endings: [string, (page: Page, download: Download) => Promise<void>, string, string][] = [
  ["cancelled in the browser", cancel, "Отменено", "Скачать"],
  ["lost with the worker", stopWorker, "Ошибка файла: stream_failed", "Повторить"],
];

for (const [ending, end, status, nextStep] of endings) {
  test(`a save that is ${ending} ends the download, and the next one is whole`, async ({ chatWithFile, gateway }) => {
    const { page, digest } = await chatWithFile(20 * MIB);
    // The stall keeps the download unfinished until it has been ended; without it, 20 MiB could be
    // through before that.
    const release = gateway.stallDownload();
    const [download] = await Promise.all([page.waitForEvent("download"), button(page, "Скачать").click()]);
    await expect(fileRow(page, NAME).locator(".file-chip-state")).toContainText("Скачивание");
    await end(page, download);
    release();
    await expect(statusLine(page)).toHaveText(status);
    // The stall is released by now, so this save runs undisturbed, and its digest shows that
    // nothing of the broken one got into it.
    expect(await save(page, nextStep)).toMatchObject({ digest });
  });
}

test("a holed file is an error, and the retry saves it", async ({ chatWithFile, gateway }) => {
  const { page, digest } = await chatWithFile(MIB);
  // The 404 sends the client to the socket, where one lost chunk then leaves the hole.
  gateway.refuseDownload(404);
  gateway.loseReply("file_chunk");
  await button(page, "Скачать").click();
  await expect(fileRow(page, NAME).locator(".file-chip-state")).toContainText("Ошибка");
  expect(await save(page, "Повторить")).toMatchObject({ digest });
});

test("a cached file is saved without a request", async ({ anna, boris, chatWithFile, gateway }) => {
  const { page, digest } = await chatWithFile(MIB);
  await save(page);
  // The index is awaited so that the reload cannot come before it is written.
  await page.waitForFunction(() => Object.keys(localStorage).some((key) => key.startsWith("tolvira_file_blob_index")));
  await reloadAs(page, anna);
  await openChat(page, boris);
  expect(await save(page)).toMatchObject({ digest });
  // Two saves and one request: the second save took the file from the cache.
  expect(gateway.received("file_get")).toHaveLength(1);
});

test("in an iPhone's home-screen app, each way to save a file leads to the share sheet", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  await seed.file(boris, anna, { name: NAME, bytes: randomBytes(9 * MIB) });
  await seed.file(boris, anna, { name: "План.pdf", mime: "application/pdf", bytes: BLANK_PDF });
  const page = await openAs(anna, HOME_SCREEN);
  const downloads: Download[] = [];
  // Collected from the start, so that the last check covers the whole test: no step may fall back
  // to a plain download.
  page.on("download", (download) => downloads.push(download));
  await waitForWorker(page);
  await openChat(page, boris);

  // Grows by one name with each tap and is compared as a whole, so a sheet that opens twice, or
  // for the wrong file, fails at once.
  const expected: string[][] = [];
  async function expectSheet(control: Locator, name: string): Promise<void> {
    await control.click();
    expected.push([name]);
    await expect.poll(() => shareSheets(page)).toEqual(expected);
  }

  await expectSheet(button(page, "Скачать"), NAME);
  await openInViewer(page, "План.pdf");
  await expectSheet(viewer(page).locator(".viewer-actions a"), "План.pdf");
  await viewer(page).locator(".auth-close").click();
  await openFilesPage(page);
  await expectSheet(fileRow(page, "План.pdf").getByText("Скачать"), "План.pdf");
  // With the finished transfers cleared, the row shows the cached copy, and both of its controls
  // have to lead to the sheet too.
  await page.getByRole("button", { name: "Очистить завершенные" }).click();
  await expect(fileRow(page, "План.pdf")).toContainText("В кэше");
  for (const label of ["Открыть", "Скачать"]) {
    await expectSheet(fileRow(page, "План.pdf").getByText(label), "План.pdf");
  }
  expect(downloads).toEqual([]);
});

test("in an iPhone's home-screen app, a file that comes long after the tap waits for the next one", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  await seed.file(boris, anna, { name: NAME, bytes: randomBytes(MIB) });
  // This prepare replaces the one in HOME_SCREEN, so it has to call that one itself, or the page
  // would lose its home-screen setup.
  async function prepare(page: Page): Promise<void> {
    await page.clock.install();
    await HOME_SCREEN.prepare(page);
  }
  const page = await openAs(anna, { ...HOME_SCREEN, prepare });
  await openChat(page, boris);
  const release = gateway.holdReplies("file_url");
  await button(page, "Скачать").click();
  await gateway.waitFor("file_get");
  // The reply is still held here, so by the page's clock the file comes at least ten seconds after
  // the tap.
  await page.clock.fastForward(10_000);
  release();

  await expect(statusLine(page)).toHaveText(`Нажмите «Скачать», чтобы сохранить: ${NAME}`);
  expect(await shareSheets(page)).toEqual([]);
  // A fresh tap on the button in the header, with the file already at hand, opens the sheet that
  // was missing before.
  await page.locator(".hdr").getByRole("button", { name: "Скачать" }).click();
  await expect.poll(() => shareSheets(page)).toEqual([[NAME]]);
  await expect(statusLine(page)).toHaveText(`Файл готов: ${NAME}`);
});

test("every selected file is saved, also more than the browser takes at once", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  // Each file holds its own name as content, so no two are alike.
  const names = Array.from({ length: 24 }, (_, index) => `${index}.zip`);
  for (const name of names) await seed.file(boris, anna, { name, bytes: name });
  const page = await openAs(anna);
  await openChat(page, boris);
  // The menu selects 23.zip. The next click takes the first box, and the one with Shift takes all
  // up to the last but one: 0 to 22 are 23 files, and 24 with the one from the menu.
  await chooseFromMenu(fileRow(page, "23.zip"), "msg_select_toggle");
  await page.locator(".msg-select").first().click();
  await page
    .locator(".msg-select")
    .nth(-2)
    .click({ modifiers: ["Shift"] });
  await expect(page.locator(".chat-selection-count")).toHaveText("24 сообщения");

  const saved: string[] = [];
  page.on("download", (download) => saved.push(download.suggestedFilename()));
  // What arrives late arrives together.
  const release = gateway.holdReplies("file_url");
  await page.getByRole("button", { name: "Скачать выбранные файлы" }).click();
  await gateway.waitFor("file_get");
  release();
  // Downloads may come in any order, so both lists are sorted; a name saved twice would still
  // show.
  await expect.poll(() => saved.toSorted()).toEqual(names.toSorted());
});
