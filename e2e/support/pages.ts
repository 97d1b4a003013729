/*
 * Presses a key and waits until the page title reads as given.
 */
import { expect, type Page } from "@playwright/test";

export async function openPage(page: Page, key: string, title: string): Promise<void> {
  await page.keyboard.press(key);
  await expect(page.locator(".page > .chat-title")).toHaveText(title);
}
