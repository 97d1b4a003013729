/*
 * Sends files between tabs and a test gateway while requests, replies, sockets and whole tabs are
 * lost on purpose, and checks that the bytes arrive whole and leave no stray cards. A test opens
 * the chat first, then sets its fault, and only then shares the file, so that the fault meets that
 * file. Digests are compared where the file ends up, in a row of the chat or in the gateway's
 * database, and the frames received show whether the client asked again or deleted a message. The
 * last tests turn to photos and to the poster of a video.
 */
import { randomBytes } from "node:crypto";
import { expect, type Page } from "@playwright/test";
import { openChat } from "../support/chat";
import { killTab } from "../support/device/crash";
import { setTabHidden, switchTab } from "../support/device/visibility";
import { fileRow, heldDigest, MIB, newestDigest, sha256, shareFile } from "../support/files";
import { test } from "../support/fixture";
import { readyChat } from "../support/locators";
import { openTab, reloadAs } from "../support/sign-in";
import type { TestGateway } from "../support/test-gateway";
import { openFilesPage, recordClip } from "../support/viewer";

const PDF = "application/pdf";
const NAME = "report.pdf";
/**
 * One refusal is queued for each attempt of an upload. With fewer, a later attempt would get
 * through and no error would show; with more, the rest would meet the retry.
 */
const UPLOAD_ATTEMPTS = 5;
const ALL_ATTEMPTS_MS = 30_000;

/**
 * Each row holds a title, the disturbance and a proof that the route was taken. Without the proof,
 * a file that went the usual way would pass too. HEAD shows the client asking how far a cut upload
 * got, and 206 shows it fetching only the rest.
 */
const routes: [string, (gateway: TestGateway) => void, (gateway: TestGateway) => unknown][] = [
  ["over HTTP", () => {}, ({ transfers }) => transfers.some(({ method }) => method === "PATCH")],
  [
    "after a cut upload",
    (gateway) => gateway.cutUpload(),
    ({ transfers }) => transfers.some(({ method }) => method === "HEAD"),
  ],
  [
    "after a cut download",
    (gateway) => gateway.cutDownload(),
    ({ transfers }) => transfers.some(({ status }) => status === 206),
  ],
  [
    "with an expired address",
    (gateway) => gateway.refuseDownload(401),
    ({ transfers }) => transfers.some(({ status }) => status === 401),
  ],
  [
    "uploaded through the socket",
    (gateway) => gateway.refuseUpload(405),
    (gateway) => gateway.received("file_chunk").length,
  ],
];

for (const [route, disturb, wasTaken] of routes) {
  test(`a file arrives whole ${route}`, async ({ anna, boris, seed, gateway, openAs }) => {
    seed.message(anna, boris, "Привет");
    const [sender, receiver] = await Promise.all([openAs(anna), openAs(boris)]);
    await Promise.all([openChat(sender, boris), openChat(receiver, anna)]);
    // 1,048,569 bytes, an odd number, so the file does not divide evenly into pieces whose size is
    // a power of two.
    const bytes = randomBytes(MIB - 7);
    // Set only now, when both chats are open, and before the upload it is meant for.
    disturb(gateway);
    await shareFile(sender, NAME, PDF, bytes);

    await expect(fileRow(sender, NAME)).toContainText(/Приняли|Получили/);
    expect(await heldDigest(fileRow(receiver, NAME))).toBe(sha256(bytes));
    // Truthy rather than true, because the socket route answers with a count of chunks.
    expect(wasTaken(gateway)).toBeTruthy();
  });
}

const stateChip = (page: Page) => fileRow(page, NAME).locator(".file-chip-state");

/**
 * The upload is passed as a function, because the faults have to be in place before it starts.
 */
const failures: [string, (gateway: TestGateway, upload: () => Promise<void>) => Promise<void>][] = [
  [
    "a refused upload",
    (gateway, upload) => {
      for (let attempt = 0; attempt < UPLOAD_ATTEMPTS; attempt++) gateway.refuseUpload(403);
      return upload();
    },
  ],
  [
    "an upload with a hole",
    (gateway, upload) => {
      // 405 turns the client from HTTP to the socket, and one of the chunks sent there is then
      // lost.
      gateway.refuseUpload(405);
      gateway.loseRequest("file_chunk");
      return upload();
    },
  ],
];

for (const [failure, fail] of failures) {
  test(`${failure} is an error, and the retry delivers the file once`, async ({
    anna,
    boris,
    seed,
    gateway,
    openAs,
  }) => {
    seed.message(anna, boris, "Привет");
    const [sender, receiver] = await Promise.all([openAs(anna), openAs(boris)]);
    await Promise.all([openChat(sender, boris), openChat(receiver, anna)]);
    const bytes = randomBytes(200_000);
    await fail(gateway, () => shareFile(sender, NAME, PDF, bytes));
    // The error shows only when the attempts have run out, which takes longer than a usual wait.
    await expect(stateChip(sender)).toContainText("Ошибка", { timeout: ALL_ATTEMPTS_MS });

    // Without a connection the click is refused.
    await expect(readyChat(sender)).toBeVisible();
    await fileRow(sender, NAME).getByRole("button", { name: "Повторить" }).click();
    // The refusals are used up by now, so the retry gets through and the receiver can be asked for
    // the bytes.
    expect(await heldDigest(fileRow(receiver, NAME))).toBe(sha256(bytes));
    // A retry that left the failed card behind would show two rows, on one side or on both.
    for (const page of [sender, receiver]) await expect(fileRow(page, NAME)).toHaveCount(1);
  });
}

/**
 * Each row holds a title, the loss, and the cards expected in order. If the offer itself is lost,
 * the server knows nothing of it, and each file has one card. If only the answer is lost, the
 * server has made a message already, and the repeated offer adds another.
 */
const lostOffers: [string, (gateway: TestGateway) => void, string[]][] = [
  ["an offer", (gateway) => gateway.loseRequest("file_offer"), ["1.pdf", "2.pdf"]],
  // The message of the first offer stays: nobody can tell it from the same file, sent from another device.
  ["the answer to an offer", (gateway) => gateway.loseReply("file_offer_result"), ["1.pdf", "1.pdf", "2.pdf"]],
];

for (const [frame, lose, rows] of lostOffers) {
  test(`${frame} is lost with the connection, and the files still arrive by themselves and in order`, async ({
    anna,
    boris,
    seed,
    gateway,
    openAs,
  }) => {
    seed.message(anna, boris, "Привет");
    const [sender, receiver] = await Promise.all([openAs(anna), openAs(boris)]);
    await Promise.all([openChat(sender, boris), openChat(receiver, anna)]);
    lose(gateway);
    const files = ["1.pdf", "2.pdf"].map((name) => ({ name, bytes: randomBytes(1000) }));
    for (const { name, bytes } of files) await shareFile(sender, name, PDF, bytes);
    await gateway.waitFor("file_offer");
    // Dropped only after an offer has reached the gateway, so the loss and the break fall
    // together, and the client has to offer again on its new connection.
    gateway.dropSockets();

    for (const { name, bytes } of files) {
      // Where 1.pdf has two cards, the later one belongs to the repeated offer and holds the
      // bytes.
      expect(await heldDigest(fileRow(receiver, name).last())).toBe(sha256(bytes));
    }
    // Given a list, the check wants exactly as many rows as it has names, and in the same order.
    for (const page of [sender, receiver]) await expect(page.locator(".file-row")).toContainText(rows);
  });
}

test("a phone put away right after sending leaves no empty card", async ({ anna, boris, seed, gateway, openAs }) => {
  seed.message(anna, boris, "Привет");
  const page = await openAs(anna, { phone: true });
  await openChat(page, boris);
  // Holds the answer until it is called, so that the answer reaches a page that is already hidden.
  const answer = gateway.holdReplies("file_offer_result");
  const bytes = randomBytes(1000);
  await shareFile(page, NAME, PDF, bytes);
  await gateway.waitFor("file_offer");
  await setTabHidden(page, true);
  answer();
  // One entry with the right digest: an offer whose bytes never came would stand here without one.
  await expect.poll(() => [...gateway.db.files.values()].map((file) => file.sha256)).toEqual([sha256(bytes)]);

  await setTabHidden(page, false);
  await expect(fileRow(page, NAME)).toContainText("Готово");
});

test("a slow answer to an offer is not lost to who goes on in another tab, and leaves no empty card", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  seed.message(anna, boris, "Привет");
  const sender = await openAs(anna);
  const reader = await openTab(sender, anna);
  await openChat(sender, boris);
  await openChat(reader, boris);
  // Both tabs are open, but only one can be in front, so the reader starts out hidden.
  await setTabHidden(reader, true);
  const answer = gateway.holdReplies("file_offer_result");
  const bytes = randomBytes(1000);
  await shareFile(sender, NAME, PDF, bytes);
  await gateway.waitFor("file_offer");
  await switchTab(sender, reader);
  // The answer is held for eight seconds more, so it comes when the sender has been in the
  // background for a while.
  await reader.waitForTimeout(8000);
  answer();
  await expect.poll(() => [...gateway.db.files.values()].map((file) => file.sha256)).toEqual([sha256(bytes)]);
});

test("a lost offer leaves the same file alone that has arrived from another device", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  seed.message(anna, boris, "Привет");
  const [phone, laptop] = [await openAs(anna), await openAs(anna)];
  await Promise.all([openChat(phone, boris), openChat(laptop, boris)]);
  const bytes = randomBytes(1000);
  // Set before the phone shares, so it is the phone's offer that is lost, not the one the laptop
  // makes later.
  gateway.loseRequest("file_offer");
  await shareFile(phone, NAME, PDF, bytes);
  await gateway.waitFor("file_offer");
  await shareFile(laptop, NAME, PDF, bytes);
  await expect.poll(() => newestDigest(gateway)).toBe(sha256(bytes));

  // The phone now offers its file again. The laptop's card has the same name and the same bytes,
  // so the phone could take it for a leftover of its own first offer.
  gateway.dropSockets();
  for (const page of [phone, laptop]) await expect(fileRow(page, NAME)).toHaveCount(2);
  // Two entries with the same digest: both files are complete, and neither took the other's place.
  await expect
    .poll(() => [...gateway.db.files.values()].map((file) => file.sha256))
    .toEqual(Array(2).fill(sha256(bytes)));
  expect(gateway.received("message_delete")).toEqual([]);
});

test("a file that has arrived counts as sent, though its page had ended before it knew", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  seed.message(anna, boris, "Привет");
  const page = await openAs(anna);
  await openChat(page, boris);
  // The bytes are sent, but the page never gets the reply that would tell it so, and the reload
  // ends it in that state.
  gateway.loseReply("file_url");
  await shareFile(page, NAME, PDF, randomBytes(1000));
  await gateway.waitFor("file_get");

  await reloadAs(page, anna);
  await openChat(page, boris);
  await expect(fileRow(page, NAME)).toContainText("Отправлено");
  // One request from the page that ended, and one from its successor, which learned from the reply
  // that the file is there.
  expect(gateway.received("file_get")).toHaveLength(2);
});

test("a second try deletes nothing that the server still works on, though the page was killed right after the upload", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  seed.message(anna, boris, "Привет");
  const page = await openAs(anna);
  await openChat(page, boris);
  // Turns each file_url into a "not_found" and lets other frames pass unchanged, so the server
  // seems not to have the file although its bytes came in.
  gateway.takeLiberties([
    { says: (frame) => (frame.type === "file_url" ? { ...frame, type: "file_error", reason: "not_found" } : frame) },
  ]);
  // The server gets the bytes, but its answer is lost.
  await page.evaluate(() => {
    // The real request is finished first and the error thrown after it, with the type fetch uses
    // for a network failure. The patch lives in this page only, so the tab opened later uploads
    // normally.
    const { fetch } = window;
    window.fetch = async (url, init) => {
      const answer = await fetch(url, init);
      if (init?.method === "PATCH") throw new TypeError("Failed to fetch");
      return answer;
    };
  });
  await shareFile(page, NAME, PDF, randomBytes(1000));
  await gateway.waitFor("file_upload_complete");

  await killTab(page);
  const next = await openTab(page, anna);
  await openChat(next, boris);
  await fileRow(next, NAME).getByRole("button", { name: "Повторить" }).click();
  // Waiting for the second offer gives the check below its meaning: a deletion sent ahead of that
  // offer would have come in by now.
  await expect.poll(() => gateway.received("file_offer").length).toBe(2);
  expect(gateway.received("message_delete")).toEqual([]);
});

test("a failed upload is still an error after a reload, and is sent again from the cache", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  seed.message(anna, boris, "Привет");
  const page = await openAs(anna);
  await openChat(page, boris);
  for (let attempt = 0; attempt < UPLOAD_ATTEMPTS; attempt++) gateway.refuseUpload(403);
  const bytes = randomBytes(1000);
  await shareFile(page, NAME, PDF, bytes);
  // The error has to be there before the reload, or the test would reload amid the attempts.
  await expect(stateChip(page)).toContainText("Ошибка", { timeout: ALL_ATTEMPTS_MS });

  await reloadAs(page, anna);
  await openChat(page, boris);
  await expect(stateChip(page)).toContainText("Ошибка");
  await fileRow(page, NAME).getByRole("button", { name: "Повторить" }).click();
  // The file is not chosen again after the reload, so the bytes of the retry have to come from
  // what the browser kept.
  await expect.poll(() => newestDigest(gateway)).toBe(sha256(bytes));
  await expect(fileRow(page, NAME)).toHaveCount(1);
});

test("a file that is refused for now can be sent after a reload, and is then there once", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  seed.message(anna, boris, "Привет");
  const page = await openAs(anna);
  await openChat(page, boris);
  // Only the sender's offer is dropped, and the test then writes the refusal itself in place of
  // the server.
  gateway.loseRequest("file_offer", anna);
  const bytes = randomBytes(1000);
  await shareFile(page, NAME, PDF, bytes);
  const offer = await gateway.waitFor("file_offer");
  // The client's own local_id is sent back, so that it can tell which upload was refused.
  const refusal = { ok: false, reason: "too_many_offers", local_id: offer?.local_id };
  gateway.push(anna, { type: "file_offer_result", ...refusal });
  await expect(fileRow(page, NAME)).toContainText("слишком много активных отправок");

  await reloadAs(page, anna);
  await openChat(page, boris);
  // The gateway never got the bytes, so this digest comes from the browser's own copy, which
  // outlived the reload.
  expect(await heldDigest(fileRow(page, NAME))).toBe(sha256(bytes));
  await fileRow(page, NAME).getByRole("button", { name: "Повторить" }).click();
  await expect.poll(() => newestDigest(gateway)).toBe(sha256(bytes));
  // A list of one also demands that there is exactly one chip.
  await expect(stateChip(page)).toHaveText(["Готово"]);
  // A second reload brings up whatever was stored, so a remnant of the refused try would appear as
  // another card or as an error.
  await reloadAs(page, anna);
  await openChat(page, boris);
  await expect(fileRow(page, NAME)).toHaveCount(1);
  await expect(stateChip(page)).not.toContainText("Ошибка");
  await openFilesPage(page);
  await expect(page.locator(".files-metric", { hasText: "В кэше" })).toContainText("1");
});

test("an upload whose tab was killed is shown as failed, not as sent", async ({ anna, boris, seed, openAs }) => {
  seed.message(anna, boris, "Привет");
  const page = await openAs(anna);
  await openChat(page, boris);
  // Resolves when the first upload request arrives. The handler neither continues nor aborts it,
  // so the upload hangs until the tab is killed.
  const stalled = new Promise((reached) => void page.context().route("**/uploads/*", reached));
  await shareFile(page, NAME, PDF, randomBytes(1000));
  await stalled;

  await killTab(page);
  const next = await openTab(page, anna);
  await openChat(next, boris);
  await expect(stateChip(next)).toContainText("Ошибка");
  await expect(fileRow(next, NAME).getByRole("button", { name: "Повторить" })).toBeVisible();
});

test("a file whose page is reloaded before the server has answered is there once, as failed", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  seed.message(anna, boris, "Привет");
  const page = await openAs(anna);
  await openChat(page, boris);
  // The returned function is dropped, because these replies are never to be released.
  gateway.holdReplies("file_offer_result", anna);
  await shareFile(page, NAME, PDF, randomBytes(1000));
  await gateway.waitFor("file_offer");

  await reloadAs(page, anna);
  await openChat(page, boris);
  // A list of one pattern: a single card, and in the failed state.
  await expect(stateChip(page)).toHaveText([/Ошибка/]);
});

test("a tab without a socket of its own uploads through the leader's", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  seed.message(anna, boris, "Привет");
  // The inner tab comes first and holds the socket; the one opened from it is the follower.
  const follower = await openTab(await openAs(anna), anna);
  await openChat(follower, boris);
  // Without the refusal the follower would upload over HTTP by itself, and the leader's socket
  // would not be needed.
  gateway.refuseUpload(405);
  const bytes = randomBytes(2 * MIB);
  await shareFile(follower, NAME, PDF, bytes);
  await expect.poll(() => newestDigest(gateway)).toBe(sha256(bytes));
});

test("photos fill in by themselves, and come from the cache after a reload", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  for (const text of ["Утро", "Вечер"]) await seed.picture(boris, anna, { text });
  const page = await openAs(anna);
  async function expectWholePhotos(): Promise<void> {
    await openChat(page, boris);
    // Counts only previews that have their data, so the test cannot go on with empty frames.
    await expect(page.locator(".chat-file-preview[data-url] img")).toHaveCount(2);
    await expect(page.locator(".chat-file-img").last()).not.toHaveJSProperty("naturalWidth", 0);
  }
  await expectWholePhotos();
  // Awaited before the traffic is counted and the page reloaded, so that the cache is complete
  // when the second visit relies on it.
  await expect
    .poll(() => page.evaluate(async () => (await (await caches.open("tolvira_file_blob_cache_v1")).keys()).length))
    .toBe(4);
  const traffic = () => [gateway.received("file_get").length, gateway.transfers.length];
  const before = traffic();
  expect(gateway.transfers).toHaveLength(2);

  await reloadAs(page, anna);
  await expectWholePhotos();
  // Neither a request nor a transfer was added, so both photos came from the cache.
  expect(traffic()).toEqual(before);
});

test("a second tab downloads nothing that the first one asked for", async ({ anna, boris, seed, gateway, openAs }) => {
  seed.message(boris, anna, "Привет");
  const first = await openAs(anna);
  const second = await openTab(first, anna);
  await Promise.all([openChat(first, boris), openChat(second, boris)]);
  // Sent live while both tabs have the chat open, so both want the picture at the same moment.
  await seed.picture(boris, anna, { live: true });

  for (const tab of [first, second]) await expect(tab.locator(".chat-file-img")).toBeVisible();
  await expect(first.locator(".chat-file-preview[data-url]")).toBeVisible();
  // Both tabs show the picture, yet it was fetched once.
  expect(gateway.transfers).toHaveLength(1);
});

/** In Safari, a video has nothing to draw until some time after its "seeked". */
function delayFrames(): void {
  // Holds, for each source, the time from which it can be drawn. The weak keys let a video go once
  // the page has dropped it.
  const readyAt = new WeakMap<object, number>();
  const { drawImage } = CanvasRenderingContext2D.prototype;
  Object.assign(CanvasRenderingContext2D.prototype, {
    drawImage(source: object, ...area: number[]) {
      // The first attempt sets the time: tried at 1000 ms, a source can be drawn from 1030 ms on.
      // A draw at 1010 ms does nothing and throws nothing, so the canvas stays blank.
      if (!readyAt.has(source)) readyAt.set(source, Date.now() + 30);
      if (Date.now() >= Number(readyAt.get(source))) Reflect.apply(drawImage, this, [source, ...area]);
    },
  });
}

test("a sent video gets a poster drawn from its own bytes", async ({ anna, boris, seed, openAs }) => {
  seed.message(anna, boris, "Привет");
  // An init script runs before the page's own scripts and in the browser, so delayFrames may use
  // nothing from this module.
  const page = await openAs(anna, { prepare: (page) => page.addInitScript(delayFrames) });
  await openChat(page, boris);
  await shareFile(page, "film.webm", "video/webm", await recordClip(page));
  const video = page.locator("video.chat-file-video");
  await expect(video).toHaveAttribute("poster", /^blob:/);
  const brightness = await video.evaluate(async ({ poster }: HTMLVideoElement) => {
    const still = await createImageBitmap(await (await fetch(poster)).blob());
    // An offscreen canvas has a context class of its own, so the delay put on
    // CanvasRenderingContext2D does not touch this measurement.
    const context = new OffscreenCanvas(still.width, still.height).getContext("2d");
    context?.drawImage(still, 0, 0);
    // Takes the brightest of red, green and blue at one pixel. Alpha is left out, because it is
    // 255 even for opaque black and would pass the check. Without a context the maximum of nothing
    // is -Infinity, which fails.
    return Math.max(...(context?.getImageData(9, 9, 1, 1).data.subarray(0, 3) ?? []));
  });
  expect(brightness).toBeGreaterThan(100);
});
