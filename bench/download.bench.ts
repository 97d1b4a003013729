/*
 * Times the app's streamed save of one big file against three bare loops that fetch the same URL:
 * one drops the bytes, one saves them as a blob and one feeds them to the service worker. The test
 * first obtains a URL and token over a second connection, then runs all four variants in turn in
 * each round. The results are ratios taken within a round, along with the app's speed and the
 * growth of the page's heap.
 */
import { randomUUID } from "node:crypto";
import { stat } from "node:fs/promises";
import { expect, type Page } from "@playwright/test";
import { openChat } from "../e2e/support/chat";
import { waitForWorker } from "../e2e/support/device/service-worker";
import { fileRow } from "../e2e/support/files";
import { test } from "../e2e/support/fixture";
import { STREAM_PATH } from "../src/core/platform/service-worker/protocol";
import { repeat, report } from "./support/figures";
import { attachMeter } from "./support/page-meter";
import {
  bigFile,
  elapsedMs,
  FILE_BYTES,
  heapFigure,
  ROUNDS,
  shareFigure,
  speedFigure,
  watchTransfer,
} from "./support/transfers";

const NAME = "archive.zip";

/** The baselines: one request, read piece by piece. The pieces are either dropped, or kept and then saved as a blob. */
function downloadBare(page: Page, request: { url: string; token: string; save: boolean }): Promise<void> {
  return page.evaluate(async ({ url, token, save }) => {
    const { body, ok, status } = await fetch(url, { headers: { Authorization: `Bearer ${token}` }, cache: "no-store" });
    if (!ok || !body) throw new Error(`The download was refused with ${status}`);
    const reader = body.getReader();
    const pieces: BlobPart[] = [];
    // Without saving, each piece becomes garbage as soon as it is read, so the loop measures the
    // transfer alone.
    for (let piece = await reader.read(); !piece.done; piece = await reader.read()) if (save) pieces.push(piece.value);
    if (!save) return;
    const href = URL.createObjectURL(new Blob(pieces));
    Object.assign(document.createElement("a"), { href, download: "bare.zip" }).click();
    URL.revokeObjectURL(href);
  }, request);
}

/** The least that a streamed save can do: every piece goes to the service worker, whose response the browser saves. */
function streamBare(page: Page, request: { url: string; token: string }): Promise<void> {
  // The id ties the parts together: it goes into the iframe's address, selects the worker's answer
  // and marks every message posted afterwards.
  const streamId = randomUUID();
  const src = `${STREAM_PATH}bare?sid=${streamId}&size=${FILE_BYTES}`;
  return page.evaluate(
    async ({ url, token, streamId, src }) => {
      const { serviceWorker } = navigator;
      await new Promise((opened) => {
        // The listener must be in place before the iframe is added, or the worker's answer could
        // be missed. Messages with another stream id are ignored, and the fetch below waits for
        // the matching one.
        serviceWorker.addEventListener("message", ({ data }) => data.streamId === streamId && opened(data));
        document.body.append(Object.assign(document.createElement("iframe"), { src, hidden: true }));
      });
      const { body } = await fetch(url, { headers: { Authorization: `Bearer ${token}` }, cache: "no-store" });
      const post = (message: object, transfer: Transferable[] = []) =>
        serviceWorker.controller?.postMessage({ ...message, streamId }, transfer);
      // Each chunk's buffer is transferred instead of copied, so the page can't read it
      // afterwards. The end message follows only once the pipe has finished, which keeps it behind
      // the last chunk.
      await body?.pipeTo(
        new WritableStream({ write: (chunk) => post({ type: "PWA_STREAM_CHUNK", chunk }, [chunk.buffer]) }),
      );
      post({ type: "PWA_STREAM_END" });
    },
    { ...request, streamId, src },
  );
}

/** Runs the action and waits until the whole file is on the disk. */
async function untilSaved(page: Page, action: () => Promise<unknown>): Promise<void> {
  // Waiting for the event starts before the action, so that a quick download isn't missed. The
  // path is available only when the download has finished, so the size is checked on the complete
  // file.
  const [download] = await Promise.all([page.waitForEvent("download"), action()]);
  expect((await stat(await download.path())).size).toBe(FILE_BYTES);
}

test("download", async ({ anna, boris, seed, gateway, openAs }) => {
  await seed.file(boris, anna, { name: NAME, bytes: bigFile() });
  const page = await openAs(anna);
  const meter = await attachMeter(page);
  await waitForWorker(page);
  await openChat(page, boris);
  const saveButton = fileRow(page, NAME).getByRole("button", { name: "Скачать" });

  const other = await gateway.connectAs(boris);
  await other.send({ type: "file_get", file_id: [...gateway.db.files.keys()][0] ?? "", transport: "http" });
  // The latest answer is the one to the request just sent. Its URL and token serve the bare loops
  // in every round.
  const grant = other.received("file_url").at(-1);
  const request = { url: String(grant?.url), token: String(grant?.auth_token) };

  const rounds = await repeat(ROUNDS, async () => {
    // Work left over from the previous round would otherwise slow the first variant of this one.
    await meter.untilQuiet();
    const dropping = await elapsedMs(() => downloadBare(page, { ...request, save: false }));
    const saving = await elapsedMs(() => untilSaved(page, () => downloadBare(page, { ...request, save: true })));
    const streaming = await elapsedMs(() => untilSaved(page, () => streamBare(page, request)));
    const inApp = await watchTransfer(meter, () => untilSaved(page, () => saveButton.dispatchEvent("click")));
    return { dropping, saving, streaming, ...inApp };
  });

  // The baseline's time is divided by the app's, so higher is better: 800 ms against 1000 ms gives
  // 0.8, and 1 means equally fast.
  const against = (baseline: "saving" | "streaming" | "dropping") => rounds.map((round) => round[baseline] / round.app);
  const times = rounds.map(({ app }) => app);
  report(
    shareFigure("100 MB streamed save against a bare fetch loop that saves a blob", against("saving")),
    shareFigure("100 MB streamed save against a bare fetch loop that feeds the worker", against("streaming")),
    shareFigure("100 MB streamed save against a bare fetch loop that drops its bytes", against("dropping")),
    speedFigure("the app", times),
    heapFigure("100 MB streamed save, peak growth of the page's heap", rounds),
  );
});
