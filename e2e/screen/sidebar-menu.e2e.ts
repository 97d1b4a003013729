/*
 * These tests drive the sidebar's row menu by right click, keyboard and long press, and check
 * where focus, selection and scroll position end up. Each one seeds its data first, opens the app
 * as one user, acts on a row, and reads the outcome from the page or from what the gateway
 * received. Menus belong to the whole page, so a menu has to be closed before the next one is
 * opened.
 */
import { expect } from "@playwright/test";
import { putFinger } from "../support/device/touch";
import { test } from "../support/fixture";
import { chatRow, sidebarTab } from "../support/locators";
import { chooseFromMenu, expectInViewport, menu, menuItem, openMenuOn } from "../support/menus";

test("a right click opens a row's menu, not its chat, and the list stays where it was", async ({
  anna,
  seed,
  openAs,
}) => {
  // Counting from 10 gives 40 names with two digits, 10 to 49, so a text such as "Коллега 25"
  // matches a single row.
  seed.contacts(anna, ...Array.from({ length: 40 }, (_, index) => seed.user(`Коллега ${index + 10}`)));
  const page = await openAs(anna);
  const body = page.locator(".sidebar-body");
  const colleague = page.locator(".row", { hasText: "Коллега 25" });
  await colleague.scrollIntoViewIfNeeded();
  const top = await body.evaluate((list) => list.scrollTop);
  // At 0 the list could not move up, and the scroll check below would pass without proving
  // anything.
  expect(top).toBeGreaterThan(0);

  await openMenuOn(colleague);
  await expectInViewport(menu(page));
  // The open menu has to hold the list still: 100 px up is asked for, and the offset must stay the
  // same.
  await body.evaluate((list) => list.scrollBy(0, -100));
  await expect(body).toHaveJSProperty("scrollTop", top);
  await page.keyboard.press("Escape");
  await expect(menu(page)).toBeHidden();
  await expect(page.locator(".row-sel")).toBeHidden();
  await colleague.click();
  await expect(page.locator(".row-sel")).toContainText("Коллега 25");

  await body.evaluate((list) => list.scrollTo(0, 0));
  await page.locator(".row", { hasText: "Коллега 10" }).click();
  await expect(page.locator(".row-sel")).toContainText("Коллега 10");
  await expect(body).toHaveJSProperty("scrollTop", 0);
});

test("a contact is muted, copied and removed, also without a mouse", async ({ anna, boris, gateway, openAs }) => {
  const page = await openAs(anna);
  await page.context().grantPermissions(["clipboard-read", "clipboard-write"]);
  await chooseFromMenu(chatRow(page, boris.id), "copy_id");
  expect(await page.evaluate(() => navigator.clipboard.readText())).toBe(boris.id);
  await chooseFromMenu(chatRow(page, boris.id), "mute_toggle");
  expect(await gateway.waitFor("mute_set")).toMatchObject({ peer: boris.id, value: true });

  await chatRow(page, boris.id).press("Shift+F10");
  await expect(menu(page)).toBeFocused();
  // Escape hands focus back to the row. The ContextMenu key below goes to whatever has focus, so
  // it depends on this.
  await page.keyboard.press("Escape");
  await expect(chatRow(page, boris.id)).toBeFocused();

  await page.keyboard.press("ContextMenu");
  // End jumps to the last item, which is the removal; Enter then opens its question, and a second
  // Enter confirms it.
  await page.keyboard.press("End");
  await page.keyboard.press("Enter");
  await expect(page.getByText("Удалить контакт?")).toBeVisible();
  await page.keyboard.press("Enter");
  await expect(chatRow(page, boris.id)).toBeHidden();
});

test("the owner renames a group from its row and deletes it from the top bar", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  const group = seed.group("Дача", [anna, boris]);
  const page = await openAs(anna);
  await sidebarTab(page, "Группы").click();
  await chatRow(page, group.id).click();
  await chooseFromMenu(chatRow(page, group.id), "group_rename");
  await page.locator("#rename-name").fill("Баня");
  await page.keyboard.press("Enter");
  await expect(chatRow(page, group.id)).toContainText("Баня");

  await page.locator('[data-action="chat-topbar-menu"]').click();
  await menuItem(page, "group_disband").click();
  await page.getByRole("button", { name: "Удалить чат" }).click();
  await expect(chatRow(page, group.id)).toBeHidden();
});

test("on a phone a long press opens a sheet and a swipe turns the tab", async ({ anna, boris, openAs }) => {
  const page = await openAs(anna, { phone: true });
  await expectInViewport(chatRow(page, boris.id));
  const middle = await chatRow(page, boris.id).evaluate((it) => it.getBoundingClientRect().top + it.clientHeight / 2);

  const press = await putFinger(page, 250, middle);
  // The menu must show while the finger is still down, so the lift comes after this check.
  await expect(menu(page)).toBeVisible();
  await press.lift();
  await expect(menu(page)).toHaveAttribute("data-menu-layout", "compact-sheet");
  await expectInViewport(menu(page));
  await menu(page).getByRole("button", { name: "Закрыть" }).tap();
  await expect(menu(page)).toBeHidden();

  const finger = await putFinger(page, 300, middle);
  await finger.moveBy(-210);
  await finger.lift();
  await expect(sidebarTab(page, "Группы")).toHaveAttribute("aria-selected", "true");
});
