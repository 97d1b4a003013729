/*
 * Checks how focus, keys and clicks behave where screen and pointer don't settle the layout alone:
 * devices with both mouse and touch, and narrow windows. The first two tests start a Chromium of
 * their own with altered pointer settings and therefore sign in by hand, while the last uses the
 * shared openAs and changes the window's size as it goes.
 */
import { chromium, expect, type LaunchOptions, type Page } from "@playwright/test";
import { composer, openChat, openChatToWrite } from "../support/chat";
import { test } from "../support/fixture";
import { menu, openMenuOn } from "../support/menus";
import { openPage } from "../support/pages";
import { signIn } from "../support/sign-in";

/** As Chromium names them. */
const POINTERS = { finger: 2, mouse: 4 };

const searchField = (page: Page) => page.locator("#chat-search-input");

/** A device with a touch screen that also lists a mouse. Playwright's own touch screens never do. */
function launchWithBoth(launchOptions: LaunchOptions, mainPointer: keyof typeof POINTERS) {
  // The kinds add up as flags: 2 for a finger and 4 for a mouse make 6, so both are always listed
  // and only the main one differs.
  const pointers = `availablePointerTypes=6,primaryPointerType=${POINTERS[mainPointer]}`;
  const settings = `--blink-settings=${pointers},availableHoverTypes=2,primaryHoverType=2,maxTouchPoints=5`;
  return chromium.launch({ ...launchOptions, args: [...(launchOptions.args ?? []), settings] });
}

test("a laptop with a touch screen has the chat's search, and shows a photo's button", async ({
  anna,
  boris,
  seed,
  baseURL,
  launchOptions,
}) => {
  await seed.picture(boris, anna);
  // Closes the browser when the test's scope ends, also after a failed check.
  await using browser = await launchWithBoth(launchOptions, "mouse");
  const page = await browser.newPage({ baseURL });
  await page.goto("/");
  await signIn(page, anna);
  await openChat(page, boris);
  // The mouse has not been over the photo, so the button shows without hovering.
  await expect(page.locator(".file-action-download")).toHaveCSS("opacity", "1");
  await page.keyboard.press("Control+f");
  await expect(searchField(page)).toBeFocused();
});

test("a phone that lists a mouse gives no field of the list the focus, and answers no double tap", async ({
  anna,
  boris,
  seed,
  baseURL,
  launchOptions,
}) => {
  seed.message(boris, anna, "Привет");
  await using browser = await launchWithBoth(launchOptions, "finger");
  const page = await browser.newPage({ baseURL, viewport: { width: 390, height: 844 } });
  await page.goto("/");
  await signIn(page, anna);
  await openChatToWrite(page, boris);
  await page.keyboard.press("Control+f");
  // The letter shows where the focus is: it must land in the composer and not in a search field.
  await page.keyboard.type("a");
  await expect(composer(page)).toHaveValue("a");
  await page.locator(".chat-lines").getByText("Привет").dblclick();
  await expect(page.locator("#composer-helper")).toBeHidden();

  await page.getByRole("button", { name: "Назад" }).click();
  await expect(page.locator(".sidebar-tabs button").first()).toBeFocused();
});

test("in a narrow window, no key reaches the chat beneath the list of a new group", async ({ anna, boris, openAs }) => {
  const page = await openAs(anna, { viewport: { width: 560, height: 800 } });
  const list = page.locator(".sidebar-body");

  // Leaves the list in front with the new group made, and relies on the name field having the
  // focus once the page opens.
  async function createGroup(): Promise<void> {
    await openPage(page, "F5", "Создать чат");
    await page.keyboard.type("Поход");
    await page.keyboard.press("Enter");
    await expect(page.locator(".page-create")).toBeHidden();
    await expect(list).toBeVisible();
  }

  await openChatToWrite(page, boris);
  await createGroup();
  await page.keyboard.press("Control+f");
  await expect(searchField(page)).toBeFocused();
  await expect(list).toBeHidden();

  await page.setViewportSize({ width: 700, height: 800 });
  await createGroup();
  await page.keyboard.press("Escape");
  await expect(page.locator(".chat-search-footer")).toBeHidden();
  await openMenuOn(list.getByText("Поход").first());
  await page.keyboard.press("Escape");
  await expect(menu(page)).toBeHidden();
  // No field is clicked first. The list covers the chat, so the keys must not find their way into
  // the composer.
  await page.keyboard.type("Кто идёт?");
  await expect(composer(page)).toHaveValue("");
});
