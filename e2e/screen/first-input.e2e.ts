/*
 * Checks that input counts while the code that handles it more fully is still on its way. The
 * shared preparation stops that code from arriving, and the tests then use the very first right
 * click, key and long press.
 */
import { expect, type Page } from "@playwright/test";
import { withoutServiceWorker } from "../support/device/service-worker";
import { putFinger } from "../support/device/touch";
import { test } from "../support/fixture";
import { chatRow } from "../support/locators";
import { menu, openMenuOn } from "../support/menus";
import { openPage } from "../support/pages";

/** Holds back the code that the first screen can do without. */
async function prepare(page: Page): Promise<void> {
  await withoutServiceWorker(page);
  // The handler neither answers nor aborts, so the request hangs for the whole test. The service
  // worker is kept out because it could answer requests without this route seeing them.
  await page.route("**/navigation-deferred-*.js", () => {});
}

test("the first right click and the first key count, however slow the link is", async ({ anna, boris, openAs }) => {
  const page = await openAs(anna, { prepare });
  await openMenuOn(chatRow(page, boris.id));
  await page.keyboard.press("Escape");
  await expect(menu(page)).toBeHidden();
  await openPage(page, "F1", "Info");
});

test("so does the first long press on a phone, which opens the menu and not the chat", async ({
  anna,
  boris,
  openAs,
}) => {
  const page = await openAs(anna, { phone: true, prepare });
  await expect(chatRow(page, boris.id)).toBeInViewport();
  // A raw finger needs a point on the screen: a row with its top at 120 and a height of 60 gives
  // 150.
  const middle = await chatRow(page, boris.id).evaluate((it) => it.getBoundingClientRect().top + it.clientHeight / 2);
  const press = await putFinger(page, 250, middle);
  await expect(menu(page)).toBeVisible();
  // The finger is lifted after the menu has opened, and that release must not count as a tap on
  // the row.
  await press.lift();
  await menu(page).getByRole("button", { name: "Закрыть" }).tap();
  await expect(menu(page)).toBeHidden();
  // On a phone an opened chat would have taken the list's place.
  await expect(chatRow(page, boris.id)).toBeInViewport();
});
