import type { Page } from "@playwright/test";

/** The device leaves its network for another one, or for the same, and the page is told of it as the browser would tell it. */
export async function changeNetwork(page: Page): Promise<void> {
  await page.evaluate(() => {
    for (const name of ["offline", "online"]) window.dispatchEvent(new Event(name));
  });
}
