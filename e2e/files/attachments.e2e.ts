/*
 * Covers the ways a file gets into a chat: the file chooser, the clipboard, and drag and drop.
 * Most tests attach something, look at the dialog that opens, confirm or cancel it, and compare
 * the result with the original bytes or text. Several change, remove or delay the source file
 * between choosing and sending, so the order of those steps is what they test. Real files are
 * written to the test's own output folder, and each test starts with one message from Boris, so
 * that the chat exists for Anna.
 */
import { mkdirSync, rmSync, truncateSync, utimesSync, writeFileSync } from "node:fs";
import { expect, type Locator, type Page } from "@playwright/test";
import { drawLandscape } from "../../dev/gateway/demo/pictures";
import { composer, openChat } from "../support/chat";
import { withFilesInCloud } from "../support/device/cloud-files";
import { lookAwayAndBack } from "../support/device/visibility";
import { confirmFiles, fileRow, MIB, newestDigest, sha256 } from "../support/files";
import { test } from "../support/fixture";
import { statusLine } from "../support/locators";

const drawPictures = () => Promise.all([0, 1, 2].map((seed) => drawLandscape(seed, 640, 480)));

/**
 * A DataTransfer lives in the page, so the bytes travel there as plain number arrays and a handle
 * to the finished object comes back. The files have an empty name, unlike those given to the
 * chooser.
 */
function carry(page: Page, pictures: Uint8Array[]) {
  return page.evaluateHandle(
    (contents) => {
      const data = new DataTransfer();
      for (const bytes of contents) data.items.add(new File([Uint8Array.from(bytes)], "", { type: "image/jpeg" }));
      return data;
    },
    pictures.map((bytes) => [...bytes]),
  );
}

/**
 * Each way takes the same page and pictures, so one test can run through them all; later tests
 * reuse the button.
 */
const WAYS: Record<string, (page: Page, pictures: Uint8Array[]) => Promise<void>> = {
  async button(page, pictures) {
    // The wait begins before the click, or the event could pass unnoticed.
    const chooser = page.waitForEvent("filechooser");
    await page.getByRole("button", { name: "Прикрепить файл" }).click();
    const files = pictures.map((bytes, at) => ({
      name: `${at}.jpg`,
      mimeType: "image/jpeg",
      buffer: Buffer.from(bytes),
    }));
    await (await chooser).setFiles(files);
  },

  async paste(page, pictures) {
    await composer(page).evaluate(
      (field, clipboardData) => field.dispatchEvent(new ClipboardEvent("paste", { clipboardData, cancelable: true })),
      await carry(page, pictures),
    );
  },

  async drop(page, pictures) {
    const dataTransfer = await carry(page, pictures);
    await composer(page).dispatchEvent("dragenter", { dataTransfer });
    // The drop hint must appear while something is dragged over and be gone after the drop.
    await expect(page.locator(".composer-drag")).toBeVisible();
    await composer(page).dispatchEvent("drop", { dataTransfer });
    await expect(page.locator(".composer-drag")).toHaveCount(0);
  },
};

test.beforeEach(({ seed, anna, boris }) => {
  seed.message(boris, anna, "Покажешь?");
});

for (const [way, attach] of Object.entries(WAYS)) {
  test(`pictures attached by ${way} arrive as an album with the typed caption`, async ({ anna, boris, openAs }) => {
    const [sender, receiver] = await Promise.all([openAs(anna), openAs(boris)]);
    await Promise.all([openChat(sender, boris), openChat(receiver, anna)]);
    // The trailing space is there on purpose: the caption is expected without it.
    await composer(sender).fill("Вид с перевала ");
    await attach(sender, await drawPictures());
    await expect(sender.getByLabel("Описание")).toHaveValue("Вид с перевала");
    await sender.locator(".modal-file-send").getByRole("button", { name: "Отправить", exact: true }).click();

    await expect(receiver.locator(".chat-album-item img")).toHaveCount(3);
    await expect(receiver.locator(".chat-lines").getByText("Вид с перевала")).toHaveCount(1);
    // The text moved into the caption, so it must not stay behind as a draft and be sent twice.
    await expect(composer(sender)).toHaveValue("");
  });
}

test("what an office program copies is pasted as text, and a copied picture as a file", async ({
  anna,
  boris,
  openAs,
}) => {
  const page = await openAs(anna, { permissions: ["clipboard-write"] });
  await openChat(page, boris);
  async function pasteWithPicture(text: string, markup: string): Promise<void> {
    await page.evaluate(
      async ([plain, html]) => {
        // The blob is left as a promise, which ClipboardItem accepts as a value.
        const picture = (await fetch("icons/icon-192.png")).blob();
        const copied = { "text/plain": plain, "text/html": html, "image/png": picture };
        await navigator.clipboard.write([new ClipboardItem(copied)]);
      },
      [text, markup] as const,
    );
    await composer(page).press("Control+V");
  }

  await pasteWithPicture("Чай\t120\n", "<table><tr><td>Чай<td>120</table>");
  await pasteWithPicture("Смета на май", "<p>Смета на <b>май</b></p>");
  // Both pastes carried a picture too, yet only their text went in, one after the other, with the
  // tab and line break kept.
  await expect(composer(page)).toHaveValue("Чай\t120\nСмета на май");
  // The markup holds just an image and an object replacement character, no real text, so here the
  // picture wins over the plain text.
  await pasteWithPicture("Озеро", '<p>\ufffc<img src="https://example.org/lake.png" alt="Озеро"></p>');
  await expect(page.locator(".modal-file-send")).toContainText("image.png");
});

test("photos from a phone's gallery stand in one album as they were picked, at every moment", async ({
  anna,
  boris,
  gateway,
  openAs,
}) => {
  const page = await openAs(anna, { phone: true });
  await openChat(page, boris);
  // Notes the order of the album's pictures, by their alt texts, at each change of the chat. The
  // set stays in the page and drops repeats, so a single passing wrong order would remain in it as
  // a second entry.
  const seen = await page.locator(".chat-host").evaluateHandle((host) => {
    const albums = new Set<string>();
    const note = () =>
      albums.add([...host.querySelectorAll<HTMLImageElement>(".chat-album-item img")].map(({ alt }) => alt).join(" "));
    new MutationObserver(note).observe(host, { childList: true, subtree: true });
    return albums;
  });
  await WAYS.button?.(page, await drawPictures());
  // The gallery has hidden the page.
  await lookAwayAndBack(page);
  await confirmFiles(page);

  await expect.poll(() => [...gateway.db.files.values()].filter(({ sha256 }) => sha256).length).toBe(3);
  // Changes made before the album appears are noted as an empty string, which the filter removes.
  expect(await seen.evaluate((albums) => [...albums].filter(Boolean))).toEqual(["0.jpg 1.jpg 2.jpg"]);
});

test("a photo that lies only in the cloud arrives, also if it is sent before the phone has fetched it", async ({
  anna,
  boris,
  gateway,
  openAs,
}) => {
  const page = await openAs(anna, { phone: true, prepare: withFilesInCloud });
  await openChat(page, boris);
  const [lake = [], hill = []] = await drawPictures();
  await WAYS.button?.(page, [Buffer.from(lake)]);
  await confirmFiles(page);
  // Confirmed while its bytes are still out of reach, the photo stands as a placeholder with its
  // name until the fetch below.
  await expect(page.locator(".chat-lines .chat-file-placeholder")).toContainText("0.jpg");
  await page.evaluate("fetchFromCloud()");
  await expect(page.locator(".chat-lines img")).toHaveJSProperty("naturalWidth", 640);
  await expect.poll(() => newestDigest(gateway)).toBe(sha256(Buffer.from(lake)));

  await WAYS.button?.(page, [Buffer.from(hill)]);
  // The second photo takes the other order: it is already shown in the dialog when the user
  // confirms.
  await expect(page.locator(".modal-file-send img")).toHaveJSProperty("naturalWidth", 640);
  await confirmFiles(page);
  await expect.poll(() => newestDigest(gateway)).toBe(sha256(Buffer.from(hill)));
});

test("a document that is saved again once it was chosen arrives as it was, and a large file must be chosen anew", async ({
  anna,
  boris,
  gateway,
  openAs,
}, testInfo) => {
  const page = await openAs(anna, { phone: true });
  await openChat(page, boris);
  const [plan = "", photo = "", film = ""] = ["План.txt", "Вид.jpg", "Фильм.bin"].map((name) =>
    testInfo.outputPath(name),
  );
  writeFileSync(plan, "План");
  writeFileSync(photo, await drawLandscape(0, 640, 480));
  writeFileSync(film, "");
  // Truncating to a greater length extends the empty file, which makes 65 MiB without writing
  // them.
  truncateSync(film, 65 * MIB);
  const chooser = page.waitForEvent("filechooser");
  await page.getByRole("button", { name: "Прикрепить файл" }).click();
  await (await chooser).setFiles([plan, photo, film]);
  // The photo is copied last, and shown from its copy.
  await expect(page.locator(".modal-file-send img")).toHaveJSProperty("naturalWidth", 640);
  // All three are overwritten after being chosen and before being sent. The two small ones must
  // arrive with their old content, while the large one fails as unreadable.
  for (const path of [plan, photo, film]) writeFileSync(path, "Другое");
  await confirmFiles(page);

  await expect(statusLine(page)).toHaveText("Ошибка загрузки: Фильм.bin (Файл не читается)", { timeout: 20_000 });
  const reason = fileRow(page, "Фильм.bin").locator(".file-chip-state");
  // Text wider than its box would make scrollWidth exceed clientWidth; 0 means that nothing is cut
  // off.
  expect(await reason.evaluate((line) => line.scrollWidth - line.clientWidth), "the card tells all of it").toBe(0);
  // A Map gives its values in the order of insertion, so the first two records are expected to be
  // the text and the photo, as they were chosen.
  const [first, second] = gateway.db.files.values();
  expect(first?.sha256).toBe(sha256(Buffer.from("План")));
  // Relies on drawLandscape giving the same bytes for the same arguments.
  expect(second?.sha256).toBe(sha256(Buffer.from(await drawLandscape(0, 640, 480))));
  await fileRow(page, "Фильм.bin").getByRole("button", { name: "Повторить" }).click();
  await expect(statusLine(page)).toHaveText("Выберите файл");
});

test("cancelling the dialog gives the composer its text back", async ({ anna, boris, openAs, gateway }) => {
  const page = await openAs(anna, { phone: true });
  await openChat(page, boris);
  await composer(page).fill("черновик");
  await WAYS.button?.(page, await drawPictures());
  // The caption is changed before cancelling, to show that the composer gets back its own text and
  // not the edited caption.
  await page.getByLabel("Описание").fill("другое");
  await page.getByRole("button", { name: "Отмена" }).click();
  await expect(composer(page)).toHaveValue("черновик");
  expect(gateway.received("file_offer")).toEqual([]);
});

/** Drops a link, or files of the disk, as a user does: a dispatched event would neither insert nor read them. */
async function dropOn(field: Locator, { link = "", paths = [] as string[] }): Promise<void> {
  // A field without a box falls back to the page's corner. The 10 pixels added below put the
  // pointer inside the field rather than on its edge.
  const { x = 0, y = 0 } = (await field.boundingBox()) ?? {};
  // A link is offered as plain text and as a URI list, both with the same data; with no link there
  // are just the file paths.
  const items = link ? ["text/plain", "text/uri-list"].map((mimeType) => ({ mimeType, data: link })) : [];
  const data = { items, files: paths, dragOperationsMask: 1 };
  const session = await field.page().context().newCDPSession(field.page());
  // The order matters: the browser must see the drag enter and move over the field before it
  // drops.
  for (const type of ["dragEnter", "dragOver", "drop"] as const)
    await session.send("Input.dispatchDragEvent", { type, x: x + 10, y: y + 10, data });
}

test("a photo of the chat cannot be dragged away as its thumbnail", async ({ anna, boris, seed, openAs }) => {
  await seed.picture(boris, anna, { name: "sea.jpg" });
  const page = await openAs(anna);
  await openChat(page, boris);
  const photo = page.getByAltText("sea.jpg");
  await expect(photo).toBeVisible();
  // Collects the targets of drags that start in the page. The list must exist before the attempt
  // and still be empty after it.
  const drags = await page.evaluateHandle(() => {
    const dragged: EventTarget[] = [];
    addEventListener("dragstart", ({ target }) => target && dragged.push(target));
    return dragged;
  });
  await photo.dragTo(composer(page));
  expect(await drags.evaluate(({ length }) => length)).toBe(0);
});

test("an old photo that is gone from the disk once it has been dropped arrives", async ({
  anna,
  boris,
  gateway,
  openAs,
}, testInfo) => {
  const page = await openAs(anna);
  await openChat(page, boris);
  const path = testInfo.outputPath("Снимок.jpg");
  const picture = await drawLandscape(0, 640, 480);
  writeFileSync(path, picture);
  // Sets both file times to the start of 1970, which makes the photo an old one.
  utimesSync(path, 0, 0);
  await dropOn(composer(page), { paths: [path] });
  // The file may be removed only once the dialog shows the photo, as its bytes have been read by
  // then.
  await expect(page.locator(".modal-file-send img")).toHaveJSProperty("naturalWidth", 640);
  rmSync(path);
  await confirmFiles(page);
  await expect.poll(() => newestDigest(gateway)).toBe(sha256(Buffer.from(picture)));
});

test("fields take what is dropped on them, but for folders", async ({ anna, boris, openAs }, testInfo) => {
  const [folder, plan] = [testInfo.outputPath("Папка"), testInfo.outputPath("План.txt")];
  mkdirSync(folder);
  writeFileSync(plan, "План");
  const page = await openAs(anna);
  await openChat(page, boris);

  await dropOn(composer(page), { paths: [folder] });
  // The folder dropped just before must leave no trace: the field is expected to hold the link
  // alone.
  await dropOn(composer(page), { link: "https://a.example/" });
  await expect(composer(page)).toHaveValue("https://a.example/");
  await dropOn(composer(page), { paths: [folder, plan] });
  await expect(page.locator(".modal-file-send")).toContainText("План.txt");
  // Opening the dialog moves the composer's text, here the dropped link, into the caption.
  await expect(page.getByLabel("Описание")).toHaveValue("https://a.example/");
  await page.getByRole("button", { name: "Отмена" }).click();

  await page.getByRole("button", { name: "Файлы" }).click();
  const chooser = page.getByLabel("Файл", { exact: true });
  await dropOn(chooser, { paths: [plan] });
  // A folder dropped after a file must not replace the file already picked.
  await dropOn(chooser, { paths: [folder] });
  await expect(page.locator(".files-pick")).toContainText("План.txt");
});
