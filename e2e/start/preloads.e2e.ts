/*
 * Checks which lazily loaded modules the page has fetched at each stage: at the start, after
 * sign-in, and once a chat's menu opens. The helpers compare module names with the URLs in the
 * browser's resource timings, and the lists above the tests group the modules by what they show.
 */
import { expect, type Page } from "@playwright/test";
import { test } from "../support/fixture";
import { chatRow } from "../support/locators";
import { openMenuOn } from "../support/menus";
import { signIn } from "../support/sign-in";

const DIALOGS = ["forward-picker", "secondary-dialogs", "viewer-dialog", "call-dialog"];
const PAGES = ["help", "profile", "sessions", "contact", "room", "search", "files"].map((name) => `${name}-page`);
const CHAT_SURFACES = ["media-surface", "system-surface", "aux-surface"];

/** Those of the modules that the page has not fetched yet. A built file is named "<module>-<hash>.js". */
async function notFetched(page: Page, modules: string[]): Promise<string[]> {
  const urls = await page.evaluate(() => performance.getEntriesByType("resource").map(({ name }) => name));
  // The slash ties the match to the start of the file name, and the hyphen to the end of the
  // module's name.
  return modules.filter((module) => !urls.some((url) => url.includes(`/assets/${module}-`)));
}

async function expectFetched(page: Page, ...modules: string[]): Promise<void> {
  await expect.poll(() => notFetched(page, modules)).toEqual([]);
}

test("what would open on a placeholder is fetched one step ahead of the user", async ({ anna, boris, openApp }) => {
  const page = await openApp();
  await expectFetched(page, "tab-lists", "context-menu", "room-moderation", "create-pages", ...DIALOGS, ...PAGES);

  await signIn(page, anna);
  await expectFetched(page, ...CHAT_SURFACES);

  // Read once, without polling: if the module were already here, the check after the menu opens
  // would prove nothing.
  expect(await notFetched(page, ["menu-actions"])).toEqual(["menu-actions"]);
  await openMenuOn(chatRow(page, boris.id));
  await expectFetched(page, "menu-actions");
});

test("a phone has its chat list by the time the user has signed in", async ({ openApp }) => {
  await expectFetched(await openApp({ phone: true }), "mobile");
});
