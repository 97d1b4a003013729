/*
 * Fills the browser's file cache beyond a limit of 50 MB, then moves the page's clock on by days,
 * and checks which bodies are left. The three files differ in size, so a size is enough to tell
 * which file was kept.
 */
import { expect, type Page } from "@playwright/test";
import { DAY_MS } from "../../src/core/units";
import { openChat } from "../support/chat";
import { fileRow, MIB } from "../support/files";
import { test } from "../support/fixture";
import { reloadAs } from "../support/sign-in";
import { openFilesPage } from "../support/viewer";

/** The sizes of the bodies that the browser really holds, whatever the index says, in MiB. */
function storedSizes(page: Page): Promise<number[]> {
  // The callback runs in the browser and cannot see this module's constants, so the divisor is
  // passed in.
  return page.evaluate(async (mib) => {
    const responses = await (await caches.open("tolvira_file_blob_cache_v1")).matchAll();
    return Promise.all(responses.map(async (response) => (await response.blob()).size / mib));
  }, MIB);
}

test("the file cache drops what exceeds its size, and later what has lain unused", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  for (const size of [20, 21, 22])
    await seed.file(boris, anna, { name: `${size}.zip`, bytes: Buffer.alloc(size * MIB) });
  // With a worker, files of this size would be streamed to the disk and never cached.
  const page = await openAs(anna, { serviceWorkers: "block", prepare: (page) => page.clock.install() });
  await openFilesPage(page);
  await page.getByRole("combobox", { name: "Лимит кэша" }).selectOption({ label: "50 МБ" });
  await page.keyboard.press("Escape");
  await openChat(page, boris);

  async function save(size: number, expectedSizes: number[]): Promise<void> {
    await fileRow(page, `${size}.zip`).getByText("Скачать").click();
    await expect.poll(() => storedSizes(page)).toEqual(expectedSizes);
  }
  await save(20, [20]);
  await save(21, [20, 21]);
  await page.clock.setSystemTime(Date.now() + 3 * DAY_MS);
  // 20 and 21 fit together as 41, but 22 more would make 63, so the oldest goes and 43 remain.
  await save(22, [21, 22]);

  // By now 21 has lain unused for eight days and 22 for five, so only the first is due to go.
  await page.clock.setSystemTime(Date.now() + 8 * DAY_MS);
  await reloadAs(page, anna);
  await expect.poll(() => storedSizes(page)).toEqual([22]);
});
