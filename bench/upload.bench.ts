/*
 * Measures how fast the app uploads a 100 MB file next to a bare loop of PATCH requests, and how
 * far the page's heap grows meanwhile. One file input in Anna's page supplies the file to both
 * sides. Each round first sends it bare, with an address and token granted to a connection opened
 * as Boris, then hands it to the app and times the upload from the confirming click. The rounds
 * end up in three figures: share, speed and heap.
 */
import { writeFile } from "node:fs/promises";
import { expect, type JSHandle } from "@playwright/test";
import { openChat } from "../e2e/support/chat";
import { confirmFiles } from "../e2e/support/files";
import { test } from "../e2e/support/fixture";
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

/** The baseline: the same pieces of the same file to the same server, one request after another, and nothing else. */
function uploadBare(picker: JSHandle<HTMLInputElement>, url: string, token: string): Promise<void> {
  return picker.evaluate(
    async ({ files }, grant) => {
      // This callback runs inside the page, where the module's constants don't exist: the size is
      // declared here, and the address and token come in as the argument `grant`.
      const PIECE_BYTES = 256 * 1024;
      const file = files?.[0] ?? new Blob();
      for (let offset = 0; offset < file.size; offset += PIECE_BYTES) {
        const headers = {
          Authorization: `Bearer ${grant.token}`,
          "Content-Type": "application/offset+octet-stream",
          "Tus-Resumable": "1.0.0",
          "Upload-Offset": String(offset),
        };
        // `slice` stops at the end of the file: of 100,000,000 bytes, 381 full pieces cover
        // 99,876,864, and the 382nd carries the remaining 123,136.
        const body = file.slice(offset, offset + PIECE_BYTES);
        const { ok, status } = await fetch(grant.url, { method: "PATCH", headers, body });
        if (!ok) throw new Error(`A piece was refused with ${status}`);
      }
    },
    { url, token },
  );
}

test("upload", async ({ anna, boris, seed, gateway, openAs }, testInfo) => {
  const path = testInfo.outputPath("archive.zip");
  await writeFile(path, bigFile());
  seed.message(boris, anna, "Жду архив");
  const page = await openAs(anna);
  const meter = await attachMeter(page);
  await openChat(page, boris);
  const picker = await page.evaluateHandle(() => Object.assign(document.createElement("input"), { type: "file" }));
  await picker.setInputFiles(path);
  const other = await gateway.connectAs(boris);
  const stranger = seed.user("Вера");
  seed.contacts(boris, stranger);

  const offerToApp = () =>
    picker.evaluate(({ files }) => {
      window.dispatchEvent(new CustomEvent("tolvira:pwa-share", { detail: { files: [...(files ?? [])] } }));
    });

  /** From the click that sends the file until the app tells the server that the last piece is there. */
  async function uploadInApp(): Promise<void> {
    const completed = () => gateway.received("file_upload_complete").length;
    // Messages of earlier rounds stay in the list, so the wait is for one more than there were
    // before the click.
    const before = completed();
    await confirmFiles(page);
    await expect.poll(completed, { intervals: [10] }).toBeGreaterThan(before);
  }

  const rounds = await repeat(ROUNDS, async (round) => {
    const offer = { local_id: `bare-${round}`, name: "archive.zip", size: FILE_BYTES, to: stranger.id };
    await other.send({ type: "file_offer", transport: "http", ...offer });
    const grant = other.received("file_offer_result").at(-1);
    await meter.untilQuiet();
    const bare = await elapsedMs(() => uploadBare(picker, String(grant?.upload_url), String(grant?.upload_auth_token)));
    // Offered before the clock starts, so that only the upload itself is timed.
    await offerToApp();
    return { bare, ...(await watchTransfer(meter, uploadInApp)) };
  });

  // A bare upload of 2 s against 2.5 s in the app gives 0.8, which is reported as 80 %.
  const shares = rounds.map(({ app, bare }) => bare / app);
  const times = rounds.map(({ app }) => app);
  report(
    shareFigure("100 MB upload against a bare fetch loop", shares),
    speedFigure("the app", times),
    heapFigure("100 MB upload, peak growth of the page's heap", rounds),
  );
});
