// What the user has asked of a file holds until it is done: through the sender's upload, a lost connection or a step on.

import { randomBytes } from "node:crypto";
import { readFile } from "node:fs/promises";
import { expect, type Page } from "@playwright/test";
import type { User } from "../../dev/gateway/data/records";
import { openChat } from "../support/chat";
import { waitForWorker } from "../support/device/service-worker";
import { fileRow, MIB, newestDigest, sha256, shareFile } from "../support/files";
import { test } from "../support/fixture";
import { statusLine } from "../support/locators";
import type { TestGateway } from "../support/test-gateway";
import { openFilesPage, openInViewer, recordClip, viewer } from "../support/viewer";

const NAME = "archive.zip";
const CHUNK_BYTES = 64 * 1024;

/**
 * A locator is looked up again on each use, so this one still finds its button after the row has
 * been drawn anew.
 */
const saveButton = (page: Page) => fileRow(page, NAME).getByRole("button", { name: "Скачать" });

/** Offers a file as another client does. The returned function uploads it. */
async function offerFile(gateway: TestGateway, from: User, to: User, bytes: Buffer): Promise<() => Promise<void>> {
  const sender = await gateway.connectAs(from);
  await sender.send({ type: "file_offer", local_id: "1", to: to.id, name: NAME, size: bytes.length });
  // The connection is fresh, so the first result on it answers the offer just sent. The chunks and
  // the completion below must carry this id.
  const file_id = String(sender.received("file_offer_result")[0]?.file_id);
  return async () => {
    // The loop ends once a chunk would start at or past the end. For 150,000 bytes the starts are
    // 0, 65,536 and 131,072, so seq runs from 0 to 2 and the last chunk holds 18,928 bytes, as
    // subarray cuts off at the end. An empty buffer sends no chunk.
    for (let seq = 0; seq * CHUNK_BYTES < bytes.length; seq++) {
      const data = bytes.subarray(seq * CHUNK_BYTES, (seq + 1) * CHUNK_BYTES).toString("base64");
      await sender.send({ type: "file_chunk", file_id, seq, data });
    }
    await sender.send({ type: "file_upload_complete", file_id });
  };
}

/** Keeps every whole file (but no thumbnail) from the page, until the returned function is called. */
async function holdDownloads(page: Page): Promise<() => void> {
  // The executor below runs at once, so by the return this holds the resolver. The empty function
  // gives the variable a value that TypeScript accepts.
  let release = () => {};
  const released = new Promise<void>((resolve) => (release = resolve));
  await page.route("**/files/download*", async (route) => {
    // Once released, the promise stays resolved, so later downloads pass without a wait.
    await released;
    await route.continue();
  });
  return release;
}

for (const [size, where] of [
  [MIB, ""],
  [9 * MIB, ", through the worker's stream"],
] as const) {
  test(`a file asked for during its upload is saved when it is there${where}`, async ({
    anna,
    boris,
    seed,
    gateway,
    openAs,
  }) => {
    seed.message(boris, anna, "Привет");
    const page = await openAs(anna);
    // The larger file is to come through the worker's stream, so the worker must be there before
    // the file is asked for.
    await waitForWorker(page);
    await openChat(page, boris);
    const bytes = randomBytes(size);
    const upload = await offerFile(gateway, boris, anna, bytes);

    // The wait starts before the click, or a quick download could begin unheard.
    const download = page.waitForEvent("download");
    await saveButton(page).click();
    // This text shows that the wish was taken while no byte had been sent. Uploading sooner would
    // test an ordinary download instead.
    await expect(statusLine(page)).toHaveText("Ожидаем файл от отправителя");
    await upload();
    // path() resolves when the download has finished. Comparing digests keeps a failure message
    // short, where the bytes would fill the report.
    expect(sha256(await readFile(await (await download).path()))).toBe(sha256(bytes));
  });
}

test("a large file that nobody has asked for leaves nothing on the files page", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  seed.message(boris, anna, "Привет");
  const page = await openAs(anna);
  await openChat(page, boris);
  await seed.file(boris, anna, { name: NAME, bytes: randomBytes(13 * MIB), live: true });
  await expect(saveButton(page)).toBeVisible();
  const upload = await offerFile(gateway, boris, anna, randomBytes(13 * MIB));
  await upload();
  // The offer must have been answered before the files page is looked at. Otherwise "Нет передач"
  // could be seen merely because the page had not reacted yet.
  await gateway.waitFor("file_accept");
  // Both files have the same name, so the row of the second offer is the last one.
  await expect(fileRow(page, NAME).last()).not.toContainText("Ожидание отправителя");
  await openFilesPage(page);
  await expect(page.getByText("Нет передач")).toBeVisible();
});

test("an answer lost with the connection is asked for again after the sign-in", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  const bytes = randomBytes(MIB);
  await seed.file(boris, anna, { name: NAME, bytes });
  const page = await openAs(anna);
  await openChat(page, boris);
  gateway.loseReply("file_url");
  const download = page.waitForEvent("download");
  await saveButton(page).click();
  // The request has to reach the gateway before the sockets drop. Then it is the answer that is
  // lost, and the download can come only from asking again, as the button is not clicked a second
  // time.
  await gateway.waitFor("file_get");
  gateway.dropSockets();
  expect(sha256(await readFile(await (await download).path()))).toBe(sha256(bytes));
});

test("an upload counts as sent only once the server has it, also after a lost connection", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  seed.message(anna, boris, "Привет");
  const page = await openAs(anna);
  await openChat(page, boris);
  gateway.loseRequest("file_upload_complete");
  const release = gateway.holdReplies("file_error");
  const bytes = randomBytes(1000);
  await shareFile(page, NAME, "application/zip", bytes);
  // A lost request is still recorded on arrival, so this wait ends although the server never acts
  // on it.
  await gateway.waitFor("file_upload_complete");
  await expect(fileRow(page, NAME)).not.toContainText("Готово");
  gateway.dropSockets();
  release();
  // The done mark may appear only now, after the reconnection has let the completion be sent
  // again. The count of two below is the lost one and its repeat.
  await expect(fileRow(page, NAME)).toContainText("Готово");
  expect(newestDigest(gateway)).toBe(sha256(bytes));
  expect(gateway.received("file_upload_complete")).toHaveLength(2);
});

test("a step to a film that must be downloaded gets there, unless the viewer is closed meanwhile", async ({
  anna,
  boris,
  seed,
  openAs,
  page: blank,
}) => {
  await seed.picture(boris, anna, { name: "a.jpg" });
  const bytes = await recordClip(blank);
  // Each file is seeded after the one before it, which fixes the order that the arrow key steps
  // through: a.jpg, b.webm, c.webm.
  for (const name of ["b.webm", "c.webm"]) await seed.file(boris, anna, { name, mime: "video/webm", bytes });
  // With this browser setting nothing is downloaded unasked.
  const saveData = () => Object.defineProperty(navigator, "connection", { value: { saveData: true } });
  const page = await openAs(anna, { prepare: (blank) => blank.addInitScript(saveData) });
  await openChat(page, boris);
  await openInViewer(page, "a.jpg");
  await page.keyboard.press("ArrowRight");
  await expect(viewer(page)).toHaveAttribute("aria-label", "b.webm");

  // Downloads are held from here on, so the step to b.webm was free and the one to c.webm hangs
  // until the release.
  const release = await holdDownloads(page);
  await page.keyboard.press("ArrowRight");
  await expect(page.locator(".viewer-notice")).toHaveText("Скачивание: c.webm");
  await page.keyboard.press("Escape");
  await expect(viewer(page)).toBeHidden();
  release();
  // The address on the preview shows that the download has ended. Only then does the next check
  // mean something, since a closed viewer would pass it at once even if it were about to open
  // again.
  await expect(page.locator('.chat-file-preview[data-name="c.webm"][data-url]')).toBeVisible();
  await expect(viewer(page)).toBeHidden();
});

test("a failed upload is still a failure after the list of transfers was cleared", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  seed.message(anna, boris, "Привет");
  const page = await openAs(anna);
  await openChat(page, boris);
  gateway.refuseUpload(405);
  // Both obstacles are set before the file is shared, so its first attempt already meets them.
  gateway.loseRequest("file_chunk");
  await shareFile(page, NAME, "application/zip", randomBytes(1000));
  // The failure must be on show before the list is cleared, or the transfer might still be running
  // and stay in it.
  await expect(fileRow(page, NAME).locator(".file-chip-state")).toContainText("Ошибка");

  await openFilesPage(page);
  await page.getByRole("button", { name: "Очистить завершенные" }).click();
  await page.keyboard.press("Escape");
  await expect(fileRow(page, NAME).getByRole("button", { name: "Повторить" })).toBeVisible();
});
