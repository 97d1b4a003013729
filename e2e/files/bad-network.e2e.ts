/*
 * Sends files one after another over a slowed link, breaks the link a short while into each send,
 * and polls the gateway until the digests it holds equal the list of those sent. A worker fixture
 * puts the link in front of the gateway's port, and a module variable hands it to the test. The
 * whole list is compared in order, so a file that is missing, doubled, damaged or out of place
 * fails the run.
 */
import { randomBytes } from "node:crypto";
import { expect } from "@playwright/test";
import { openChat } from "../support/chat";
import { setTabHidden } from "../support/device/visibility";
import { createDice } from "../support/dice";
import { sha256, shareFile } from "../support/files";
import { test as base } from "../support/fixture";
import { type Link, OUTAGES, openLink } from "../support/link";

/**
 * Feeds the dice, which pick sizes, delays and outages. The contents come from randomBytes and
 * differ between runs with the same seed.
 */
const SEED = process.env.EVENING_SEED ?? "1";
const FILES = Number(process.env.EVENING_FILES ?? 3);
const KIB = 1024;
const KIB_PER_SECOND = 150;
/** Of one to five pieces. */
const SIZES = [100, 300, 700, 1200].map((kib) => kib * KIB);
const OUTAGES_MS = [300, 1000, 3000, 7000, 13_000];
const GLANCES_MS = [300, 1000, 3000, 7000];
const UPLOADED_AFTER_MS = [300, 1000, 2500];
/** After so long, a connection counts as stable, and the client returns quickly when it is lost. */
const CALM_MS = 10_500;
const RECOVERY_MS = 60_000;

let link: Link;
/** The browser reaches the gateway through a link that tests can slow down and break. */
const test = base.extend({
  loopback: [
    async ({ loopback }, use) => {
      link = await openLink(loopback.port);
      await use({ ...loopback, port: link.port });
      link.close();
    },
    { scope: "worker" },
  ],
});

test(`on a bad network, ${FILES} files arrive whole, once and by themselves (seed ${SEED})`, async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  // With 3 files this is 240 s: a full recovery wait per file, and a minute more for setup and the
  // pauses, which take up to 13 s a file.
  test.setTimeout((FILES + 1) * RECOVERY_MS);
  seed.message(anna, boris, "Привет");
  const page = await openAs(anna, { phone: true });
  await openChat(page, boris);
  // Slowed only once the chat is open, so that loading the page costs no extra time.
  link.slowDown(KIB_PER_SECOND);
  const dice = createDice(SEED);
  const sent: string[] = [];
  // A file without a digest yet adds nothing to the list, so it cannot match early.
  const arrived = () => [...gateway.db.files.values()].flatMap(({ sha256 }) => sha256 ?? []);

  async function glanceAway(): Promise<void> {
    await setTabHidden(page, true);
    await page.waitForTimeout(dice.one(GLANCES_MS));
    await setTabHidden(page, false);
  }

  for (let count = 1; count <= FILES; count++) {
    await page.waitForTimeout(CALM_MS);
    const bytes = randomBytes(dice.one(SIZES));
    sent.push(sha256(bytes));
    await shareFile(page, `${count}.bin`, "application/octet-stream", bytes);
    // At 150 KiB a second, 1200 KiB take 8 s, so the outage falls amid the upload; 100 KiB may be
    // through before it starts.
    await page.waitForTimeout(dice.one(UPLOADED_AFTER_MS));
    const outage = { kind: dice.one(OUTAGES), ms: dice.one(OUTAGES_MS), isUnseen: dice.either(true, false) };
    await test.step(JSON.stringify(outage), async () => {
      // Both start together, so the page may return before the link does, or after it.
      await Promise.all([link.fail(outage.kind, outage.ms), outage.isUnseen && glanceAway()]);
      await expect.poll(arrived, { timeout: RECOVERY_MS }).toEqual(sent);
    });
  }
  await expect(page.locator(".file-row", { hasText: "Готово" })).toHaveCount(FILES);
});
