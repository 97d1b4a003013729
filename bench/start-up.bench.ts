/*
 * Sums the gzipped size of the scripts that a page requests before it reports having booted, once
 * for desktop and once for phone, and then that of all style sheets in the built site. Sizes come
 * from compressing the files on disk, not from the network.
 */
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { gzipSync } from "node:zlib";
import { expect, type Page } from "@playwright/test";
import { SITE_DIR, test } from "../e2e/support/fixture";
import { report } from "./support/figures";

const BOOTED = "tolvira:booted";

function gzipKb(paths: string[]): number {
  // Every file is compressed by itself, and a KB is 1000 bytes.
  return paths.reduce((bytes, path) => bytes + gzipSync(readFileSync(join(SITE_DIR, path))).length, 0) / 1000;
}

function markBoot(page: Page): Promise<unknown> {
  return page.addInitScript((name) => window.addEventListener(name, () => performance.mark(name)), BOOTED);
}

async function scriptsRequestedUntilBoot(page: Page): Promise<string[]> {
  // A request is listed only once it has ended.
  await page.waitForLoadState("networkidle");
  const paths = await page.evaluate((name) => {
    // Without a boot mark the limit is 0, no request lies before it, and the check for an empty
    // list below fails the test.
    const bootedAt = performance.getEntriesByName(name)[0]?.startTime ?? 0;
    const requests = performance.getEntriesByType("resource").filter(({ startTime }) => startTime < bootedAt);
    return requests.map((request) => new URL(request.name).pathname);
  }, BOOTED);
  // A script requested twice counts once.
  const scripts = [...new Set(paths)].filter((path) => path.endsWith(".js"));
  expect(scripts).not.toEqual([]);
  return scripts;
}

test("start-up", async ({ openApp }) => {
  for (const phone of [false, true]) {
    const scripts = await scriptsRequestedUntilBoot(await openApp({ phone, prepare: markBoot }));
    const measure = `JavaScript requested until booted, gzip, ${phone ? "phone" : "desktop"}`;
    report({ measure, value: gzipKb(scripts), unit: "KB", atMost: 108 });
  }
  const sheets = readdirSync(SITE_DIR, { recursive: true, encoding: "utf8" }).filter((path) => path.endsWith(".css"));
  report({ measure: "all style sheets, gzip", value: gzipKb(sheets), unit: "KB", atMost: 30 });
});
