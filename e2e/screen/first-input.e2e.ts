import { expect, type Page } from "@playwright/test";
import { withoutServiceWorker } from "../support/device/service-worker";
import { test } from "../support/fixture";
import { chatRow } from "../support/locators";
import { menu, openMenuOn } from "../support/menus";
import { openPage } from "../support/pages";

/** Holds back the code that the first screen can do without. */
async function prepare(page: Page): Promise<void> {
  await withoutServiceWorker(page);
  await page.route("**/navigation-deferred-*.js", () => {});
}

test("the first right click and the first key count, however slow the link is", async ({ anna, boris, openAs }) => {
  const page = await openAs(anna, { prepare });
  await openMenuOn(chatRow(page, boris.id));
  await page.keyboard.press("Escape");
  await expect(menu(page)).toBeHidden();
  await openPage(page, "F1", "Info");
});
