import { randomBytes } from "node:crypto";
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "@playwright/test";
import { waitForWorker } from "../e2e/support/device/service-worker";
import { SITE_DIR, test } from "../e2e/support/fixture";
import { median, repeat, report } from "./support/figures";

const ROUNDS = 7;
/** 1.6 Mbit/s. */
const SLOW_LINK = { offline: false, latency: 150, downloadThroughput: 200_000, uploadThroughput: 200_000 };
const BARE_SCRIPT_BYTES = 105_000;

/** A page that does nothing but connect while it loads so much script, and then show a form. */
function writeBarePage(directory: string): string {
  const ballast = randomBytes(BARE_SCRIPT_BYTES).toString("base64");
  const showForm = `await connected; document.body.innerHTML = '<form id="auth-pages"><input></form>';`;
  const connect = `const connected = new Promise((resolve) => {
    new WebSocket("ws://" + location.host + "/ws").onopen = resolve;
  });`;
  mkdirSync(join(directory, "assets"), { recursive: true });
  writeFileSync(join(directory, "assets/bare.js"), `${showForm}\n//${ballast}`);
  writeFileSync(
    join(directory, "index.html"),
    `<!doctype html><title>Bare</title><body><script type="module" src="/assets/bare.js"></script>
    <script>${connect}</script>`,
  );
  return directory;
}

async function slowDown(page: Page): Promise<void> {
  const session = await page.context().newCDPSession(page);
  await session.send("Network.enable");
  await session.send("Network.emulateNetworkConditions", SLOW_LINK);
}

/** Runs in the page, before any of its scripts. */
function markForm(): void {
  const observer = new MutationObserver(() => {
    if (!document.querySelector("#auth-pages")) return;
    observer.disconnect();
    // A message posted in an animation frame is the first task after that frame's layout and paint.
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => performance.mark("form");
    requestAnimationFrame(() => port2.postMessage(null));
  });
  observer.observe(document, { childList: true, subtree: true });
}

/** Milliseconds from the start of the page load until the form has been drawn. */
async function timeToForm(page: Page): Promise<number> {
  const mark = await page.waitForFunction(() => performance.getEntriesByName("form")[0]?.startTime);
  return mark.evaluate((time) => time ?? Number.NaN);
}

test("first screen", async ({ openApp, gateway }, testInfo) => {
  const bareSite = writeBarePage(testInfo.outputPath("bare"));

  async function visit(site: string, beforeReload?: (page: Page) => Promise<void>) {
    gateway.serveSite(site);
    const page = await openApp({
      async prepare(page) {
        await slowDown(page);
        await page.addInitScript(markForm);
      },
    });
    const first = await timeToForm(page);
    await beforeReload?.(page);
    await page.waitForLoadState("networkidle");
    await page.reload();
    const reload = await timeToForm(page);
    await page.context().close();
    return { first, reload };
  }

  // The two take turns, so each round compares them on an equally busy machine.
  const rounds = await repeat(ROUNDS, async () => ({
    bare: await visit(bareSite),
    app: await visit(SITE_DIR, waitForWorker),
  }));
  for (const [kind, measure, atMost] of [
    ["first", "first visit, slow link: to the sign-in form", 1.3],
    ["reload", "reload, slow link: to the sign-in form", 1],
  ] as const) {
    const times = median(rounds.map(({ app, bare }) => app[kind] / bare[kind]));
    report(
      { measure, value: times, unit: "× a bare page", atMost },
      { measure: "the app", value: median(rounds.map(({ app }) => app[kind])), unit: "ms" },
      { measure: "a bare page", value: median(rounds.map(({ bare }) => bare[kind])), unit: "ms" },
    );
  }
});
