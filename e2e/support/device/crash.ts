import type { Page } from "@playwright/test";

/** Ends the page's process, as the system does when memory runs out: no event is fired and nothing is saved. */
export async function killTab(page: Page): Promise<void> {
  const session = await page.context().newCDPSession(page);
  // The command is never answered.
  session.send("Page.crash").catch(() => {});
  await page.waitForEvent("crash");
}
