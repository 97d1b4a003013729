/*
 * Sends files between two pages and compares what arrives with what was sent, by digest or by the
 * traffic the test gateway recorded. The first group runs one transfer per route, each with its
 * own disturbance and its own proof that the route was used. The others cover a lasting refusal,
 * the photo cache, sharing between tabs and the poster of a video. Disturbances are set up before
 * the file is shared, as the upload may start at once.
 */
import { randomBytes } from "node:crypto";
import { expect, type Page } from "@playwright/test";
import { openChat } from "./support/chat";
import { fileRow, heldDigest, MIB, sha256, shareFile } from "./support/files";
import { test } from "./support/fixture";
import { openTab, reloadAs } from "./support/sign-in";
import type { TestGateway } from "./support/test-gateway";

const PDF = "application/pdf";
const NAME = "report.pdf";
const UPLOAD_ATTEMPTS = 5;
const ALL_ATTEMPTS_MS = 30_000;

/**
 * Each entry holds a title, the disturbance, and a check of the gateway's records. The check may
 * return a count instead of a boolean, hence toBeTruthy below.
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
    // An odd number of bytes, so no even block size divides it and the last piece would be a short
    // one.
    const bytes = randomBytes(MIB - 7);
    disturb(gateway);
    await shareFile(sender, NAME, PDF, bytes);

    await expect(fileRow(sender, NAME)).toContainText("Файл загружен");
    expect(await heldDigest(fileRow(receiver, NAME))).toBe(sha256(bytes));
    // Without this a file that arrived by the ordinary route would pass for a recovered one.
    expect(wasTaken(gateway)).toBeTruthy();
  });
}

test("a refused upload is shown as an error, also after a reload", async ({ anna, boris, seed, gateway, openAs }) => {
  seed.message(anna, boris, "Привет");
  const page = await openAs(anna);
  await openChat(page, boris);
  // One refusal for each attempt: with fewer, a later attempt could succeed and no error would be
  // shown.
  for (let attempt = 0; attempt < UPLOAD_ATTEMPTS; attempt++) gateway.refuseUpload(403);
  await shareFile(page, NAME, PDF, randomBytes(1000));
  await expect(fileRow(page, NAME).locator(".file-chip-state")).toHaveText("Ошибка", { timeout: ALL_ATTEMPTS_MS });

  await reloadAs(page, anna);
  await openChat(page, boris);
  await expect(fileRow(page, NAME).locator(".file-chip-state")).toHaveText("Ошибка");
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
    await expect(page.locator(".chat-file-preview[data-url] img")).toHaveCount(2);
    // An img element can be present without a picture; a natural width other than 0 means that it
    // has loaded.
    await expect(page.locator(".chat-file-img").last()).not.toHaveJSProperty("naturalWidth", 0);
  }
  await expectWholePhotos();
  // The cache may be filled after the photos appear, so the reload waits until it holds four
  // entries for the two photos.
  await expect
    .poll(() => page.evaluate(async () => (await (await caches.open("tolvira_file_blob_cache_v1")).keys()).length))
    .toBe(4);
  // Counts both the requests for files and the transfers themselves, so a reload that merely asked
  // again would show up too.
  const traffic = () => [gateway.received("file_get").length, gateway.transfers.length];
  const before = traffic();
  expect(gateway.transfers).toHaveLength(2);

  await reloadAs(page, anna);
  await expectWholePhotos();
  expect(traffic()).toEqual(before);
});

test("a second tab downloads nothing that the first one asked for", async ({ anna, boris, seed, gateway, openAs }) => {
  seed.message(boris, anna, "Привет");
  const first = await openAs(anna);
  const second = await openTab(first, anna);
  await Promise.all([openChat(first, boris), openChat(second, boris)]);
  // Sent live once both tabs have the chat open, so both want the picture at the same time, yet
  // one transfer must do.
  await seed.picture(boris, anna, { live: true });

  for (const tab of [first, second]) await expect(tab.locator(".chat-file-img")).toBeVisible();
  await expect(first.locator(".chat-file-preview[data-url]")).toBeVisible();
  expect(gateway.transfers).toHaveLength(1);
});

function recordVideo(page: Page): Promise<number[]> {
  return page.evaluate(async () => {
    const stream = await navigator.mediaDevices.getUserMedia({ video: { width: 640, height: 480 } });
    const recorder = new MediaRecorder(stream, { mimeType: "video/webm" });
    // Listening starts before the recording. With no time slice given to start(), the data comes
    // in one piece after stop(), here about a second of video.
    const recorded = new Promise<BlobEvent>((resolve) => recorder.addEventListener("dataavailable", resolve));
    recorder.start();
    setTimeout(() => recorder.stop(), 1000);
    // A plain array of numbers passes from the page to the test, where it becomes a Buffer again.
    return [...new Uint8Array(await (await recorded).data.arrayBuffer())];
  });
}

test("a sent video gets a poster drawn from its own bytes", async ({ anna, boris, seed, openAs }) => {
  seed.message(anna, boris, "Привет");
  const page = await openAs(anna, { permissions: ["camera"] });
  await openChat(page, boris);
  await shareFile(page, "film.webm", "video/webm", Buffer.from(await recordVideo(page)));
  await expect(page.locator("video.chat-file-video")).toHaveAttribute("poster", /^blob:/);
});
