import { expect, type Locator, type Page } from "@playwright/test";

export const menu = (page: Page) => page.locator(".ctx-menu");
export const menuItem = (page: Page, id: string) => menu(page).locator(`[data-item-id="${id}"]`);

/** The gestures arrive when the page is first idle, so an early right click is repeated. */
export async function openMenuOn(target: Locator): Promise<void> {
  await expect(async () => {
    if (await menu(target.page()).isHidden()) await target.click({ button: "right", timeout: 1000 });
    await expect(menu(target.page())).toBeVisible({ timeout: 500 });
  }).toPass();
}

export async function chooseFromMenu(target: Locator, itemId: string): Promise<void> {
  await openMenuOn(target);
  await menuItem(target.page(), itemId).click();
  await expect(menu(target.page())).toBeHidden();
}

export async function expectInViewport(element: Locator): Promise<void> {
  await expect(element).toBeInViewport({ ratio: 0.99 });
}
