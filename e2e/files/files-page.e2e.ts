/*
 * Drives the files page in a real browser, from choosing a file and sending it to the caches and
 * their limits. The first test follows one file between two signed-in pages, and the second reads
 * the playing position of a video before and after it is sent. The last is one long run whose
 * steps build on each other: viewing a picture fills the cache, the limits are chosen and
 * reloaded, and the clearing at the end is checked against those choices. Its steps therefore
 * cannot be reordered freely.
 */
import { readFile } from "node:fs/promises";
import { expect } from "@playwright/test";
import { findAccessibilityFaults } from "../support/accessibility";
import { openChat } from "../support/chat";
import { confirmFiles, fileRow } from "../support/files";
import { test } from "../support/fixture";
import { reloadAs } from "../support/sign-in";
import { naturalWidth, openFilesPage, openInViewer, recordClip } from "../support/viewer";

test("a file is sent from the page, and the other side saves it", async ({ anna, boris, openAs }) => {
  const [sender, receiver] = [await openAs(anna), await openAs(boris)];
  await openFilesPage(sender);
  await openFilesPage(receiver);
  // This is 2,097,152 bytes, which the page shows as "2.0 MB" because it divides by 1024 twice.
  // Dividing by a million would give 2.1.
  const buffer = Buffer.alloc(2 * 1024 * 1024, 7);
  await sender
    .locator(".page-files input[type=file]")
    .setInputFiles({ name: "a.zip", mimeType: "application/zip", buffer });
  await expect(sender.locator(".files-pick")).toHaveText("a.zip · 2.0 MB");
  await sender.getByLabel("Адресат").selectOption(boris.id);
  await sender.locator(".page-files").getByRole("button", { name: "Отправить" }).click();
  // Two buttons share this name. The one on the page opens the dialog and the one in the dialog
  // confirms, so each is looked up within its own part.
  await sender.getByRole("dialog").getByRole("button", { name: "Отправить" }).click();

  // The receiver has clicked nothing so far, so the file arrives there unasked.
  await expect(fileRow(receiver, "a.zip")).toContainText("Готово");
  await expect(receiver.locator(".files-group-title")).toHaveText("Получено · 1 файл");
  const saving = receiver.waitForEvent("download");
  await fileRow(receiver, "a.zip").getByText("Скачать").click();
  expect((await readFile(await (await saving).path())).equals(buffer)).toBe(true);

  await receiver.locator(".file-peer-link").click();
  await expect(receiver.locator(".page-files")).toBeHidden();
});

test("in Safari, which shows nothing of a video at its very beginning, videos stand a little further", async ({
  anna,
  boris,
  openAs,
}) => {
  const page = await openAs(anna, {
    prepare: (page) =>
      page.addInitScript(() => Object.defineProperty(navigator, "vendor", { value: "Apple Computer, Inc." })),
  });
  const buffer = await recordClip(page);
  await openFilesPage(page);
  const choice = { name: "film.webm", mimeType: "video/webm", buffer };
  await page.locator(".page-files input[type=file]").setInputFiles(choice);
  await page.getByLabel("Адресат").selectOption(boris.id);
  await page.locator(".page-files").getByRole("button", { name: "Отправить" }).click();
  // Returns a function because expect.poll calls it again and again. The position is 0 until the
  // page has moved the video on.
  const positionOf = (player: string) => () =>
    page.locator(player).evaluate((video: HTMLVideoElement) => video.currentTime);
  await expect.poll(positionOf(".file-send-video")).toBeGreaterThan(0);
  await confirmFiles(page);
  await expect.poll(positionOf(".file-preview-video")).toBeGreaterThan(0);
});

test("the caches are shown and cleared, and the limits outlive a reload", async ({ anna, boris, seed, openAs }) => {
  await seed.picture(boris, anna, { name: "sea.jpg" });
  const page = await openAs(anna);
  await openChat(page, boris);
  await openInViewer(page, "sea.jpg");
  // Waits for the full picture, 1280 pixels wide, so that the cache has something to show when the
  // files page opens.
  await expect.poll(() => naturalWidth(page.locator(".viewer-img-loaded"))).toBe(1280);
  await page.keyboard.press("Escape");
  await openFilesPage(page);
  // Both lines share a class and are told apart by position. The locators are resolved on each
  // use, so they also serve after the reload.
  const [fileCache, historyCache] = [page.locator(".file-cache-info").first(), page.locator(".file-cache-info").last()];
  await expect(historyCache).toHaveText("Сообщений: 1 · чатов: 1 · лимит: 3000/чат");
  await expect(page.locator(".files-metric-value")).toHaveText(["0", "0", "1"]);
  const faults = await findAccessibilityFaults(page);
  // Faults that do not mention "file" anywhere are left out, so this looks at the page's own
  // parts.
  expect(faults.filter((fault) => JSON.stringify(fault).includes("file"))).toEqual([]);

  const choices = { "Лимит кэша": "50 МБ", Автоочистка: "Не очищать", "Лимит на чат": "1 000 сообщений", Фото: "5 МБ" };
  // Without exact, a name would also match any longer label that contains it.
  const choice = (name: string) => page.getByRole("combobox", { name, exact: true });
  for (const [name, label] of Object.entries(choices)) await choice(name).selectOption({ label });
  await reloadAs(page, anna);
  await openFilesPage(page);
  for (const [name, label] of Object.entries(choices)) await expect(choice(name).locator(":checked")).toHaveText(label);
  await expect.poll(() => naturalWidth(page.locator(".file-preview-img"))).toBe(1280);
  await page.getByRole("button", { name: "Сбросить" }).click();
  // The reset takes the photo limit from 5 MB back to 1 MB. The cache limits chosen above survive
  // it: the last checks still expect 50.0 MB and 1000 per chat.
  await expect(choice("Фото").locator(":checked")).toHaveText("1 МБ");

  await page.getByRole("button", { name: "Очистить завершенные" }).click();
  await expect(page.getByText("Нет передач")).toBeVisible();
  // The picture alone: its thumbnail is in the cache too.
  await expect(page.locator(".file-row-cached .file-name")).toHaveText(["sea.jpg"]);
  const saved: string[] = [];
  page.on("download", (download) => saved.push(download.suggestedFilename()));
  const cachedRow = page.locator(".file-row-cached");
  // A double click is two clicks, yet the list of saved names must hold one entry. It is read
  // after the popup has opened, so a download started by "Открыть" would show up too.
  await cachedRow.getByText("Скачать").dblclick();
  const opened = page.waitForEvent("popup");
  await cachedRow.getByText("Открыть").click();
  await (await opened).close();
  expect(saved).toEqual(["sea.jpg"]);
  // The other button's name begins with the same words, so exact keeps this click off the history
  // cache.
  await page.getByRole("button", { name: "Очистить кэш", exact: true }).click();
  await expect(fileCache).toHaveText("Используется: 0 B / 50.0 MB · файлов: 0");
  await expect(page.locator(".file-row-cached")).toHaveCount(0);
  await page.getByRole("button", { name: "Очистить кэш истории" }).click();
  await expect(historyCache).toHaveText("Сообщений: 0 · чатов: 0 · лимит: 1000/чат");
});
