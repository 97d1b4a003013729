import { expect, type Page } from "@playwright/test";

export async function openPage(page: Page, key: string, title: string): Promise<void> {
  // The hotkeys are loaded when the browser is idle.
  await expect(async () => {
    await page.keyboard.press(key);
    await expect(page.locator(".page > .chat-title")).toHaveText(title, { timeout: 1000 });
  }).toPass();
}
