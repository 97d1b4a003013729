/*
 * Opens a target's context menu with a right click and picks items by id, waiting for the menu to
 * show and then to hide, so that the next step never meets a menu still open.
 */
import { expect, type Locator, type Page } from "@playwright/test";

export const menu = (page: Page) => page.locator(".ctx-menu");
export const menuItem = (page: Page, id: string) => menu(page).locator(`[data-item-id="${id}"]`);

export async function openMenuOn(target: Locator): Promise<void> {
  await target.click({ button: "right" });
  await expect(menu(target.page())).toBeVisible();
}

export async function chooseFromMenu(target: Locator, itemId: string): Promise<void> {
  await openMenuOn(target);
  await menuItem(target.page(), itemId).click();
  await expect(menu(target.page())).toBeHidden();
}

export async function expectInViewport(element: Locator): Promise<void> {
  // The ratio leaves room for rounding of fractional pixels.
  await expect(element).toBeInViewport({ ratio: 0.99 });
}
