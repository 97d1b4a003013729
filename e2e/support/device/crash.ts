import type { Page } from "@playwright/test";

/** Ends the page's process, as the system does when memory runs out: no event is fired and nothing is saved. */
export async function killTab(page: Page): Promise<void> {
  const session = await page.context().newCDPSession(page);
  // The command is never answered.
  session.send("Page.crash").catch(() => {});
  await page.waitForEvent("crash");
}

/**
 * Shuts the computer down with the app open, and starts it again. Browsers write the device's storage to the disk only
 * now and then, so it is back at `kept`, while databases and the server have everything.
 */
export async function restartComputer(page: Page, kept: Record<string, string>): Promise<Page> {
  await killTab(page);
  const tab = await page.context().newPage();
  // No code of the app runs here.
  await tab.goto("/icons/icon.svg");
  await tab.evaluate((values) => {
    localStorage.clear();
    for (const [key, value] of Object.entries(values)) localStorage.setItem(key, value);
  }, kept);
  await tab.goto("/");
  return tab;
}
