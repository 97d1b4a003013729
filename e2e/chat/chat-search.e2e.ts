/*
 * Drives the search inside a chat: stepping through hits, matching «е» with «ё», going to a typed
 * date, and coping with a module that can't be fetched. `openSearch` leads into it from the chat
 * with Ctrl+F, and the locators above it are looked up anew at each use. The counter reads as
 * place and total, such as "1/3", and the tests wait for it to learn that a query, a filter or a
 * new message has been taken in.
 */
import { expect, type Page } from "@playwright/test";
import type { User } from "../../dev/gateway/data/records";
import { composer, openChat } from "../support/chat";
import { withoutServiceWorker } from "../support/device/service-worker";
import { test } from "../support/fixture";
import { chatRow, sidebarTab } from "../support/locators";
import { chooseFromMenu } from "../support/menus";

const control = (page: Page, action: string) => page.locator(`[data-action="chat-search-${action}"]`);
const field = (page: Page) => page.locator("#chat-search-input");
const counter = (page: Page) => page.locator(".chat-search-count");
const line = (page: Page, text: string) => page.locator(".chat-lines").getByText(text);
/**
 * Months count from zero in `Date.UTC`, so 2 is March, and the result is in seconds: `noonOf(4)`
 * is noon UTC on 4 March 2024.
 */
const noonOf = (day: number) => Date.UTC(2024, 2, day, 12) / 1000;

async function openSearch(page: Page, peer: User): Promise<void> {
  await openChat(page, peer);
  await page.keyboard.press("Control+f");
  await expect(field(page)).toBeVisible();
}

test("hits are stepped through by keys, arrows, filter and list", async ({ anna, boris, seed, openAs }) => {
  // Twenty other messages after each hit keep the hits apart, so that seeing one in the viewport
  // tells which was gone to.
  for (const text of ["первый отчёт", "второй отчёт https://example.org", "третий отчёт"]) {
    seed.message(boris, anna, text);
    seed.messages(boris, anna, 20);
  }
  const page = await openAs(anna);
  await openSearch(page, boris);
  await expect(field(page)).toBeFocused();
  await page.keyboard.type("ОТЧЁТ");
  await expect(counter(page)).toHaveText("1/3");
  await expect(line(page, "первый отчёт")).toBeInViewport();
  // Stepping wraps round both ends: back from the first hit leads to the third, and on from the
  // third to the first.
  await page.keyboard.press("Shift+Enter");
  await expect(line(page, "третий отчёт")).toBeInViewport();
  await control(page, "next").click();
  await expect(line(page, "первый отчёт")).toBeInViewport();

  await page.getByRole("tab", { name: "Ссылки" }).click();
  await expect(counter(page)).toHaveText("1/1");
  await expect(line(page, "второй отчёт")).toBeInViewport();

  await page.locator('.chat-search-filter[data-filter="all"]').click();
  // The new hit is the latest, so it adds to the total and leaves the current hit in place 1.
  seed.message(boris, anna, "свежий отчёт", { live: true });
  await expect(counter(page)).toHaveText("1/4");
  await counter(page).click();
  // `nth` counts from zero, so this picks the third result and the counter goes to "3/4".
  await control(page, "result").nth(2).click();
  await expect(counter(page)).toHaveText("3/4");
  await expect(page.locator(".chat-search-results")).toBeHidden();
  await expect(line(page, "третий отчёт")).toBeInViewport();

  await page.keyboard.press("Escape");
  await expect(page.locator(".chat-search-footer")).toBeHidden();
  await expect(composer(page)).toBeFocused();
});

test("«е» finds «ё» in the chat list, in a chat and among the chats to forward to", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  const group = seed.group("Ёлка", [anna, boris]);
  const semyon = seed.user("Семён");
  seed.contacts(anna, semyon);
  seed.message(semyon, anna, "Где Ёлка?");
  const page = await openAs(anna);
  const chats = page.locator(".sidebar-search-input");
  await chats.fill("семен");
  await expect(chatRow(page, boris.id)).toBeHidden();
  await openSearch(page, semyon);
  await field(page).fill("елка");
  await expect(counter(page)).toHaveText("1/1");

  await chooseFromMenu(line(page, "Где Ёлка?"), "msg_forward");
  await page.keyboard.type("елка");
  // Given a list, `toHaveText` also demands the number of elements, so «Ёлка» has to be the only
  // chat offered.
  await expect(page.locator(".modal .forward-list").getByRole("option")).toHaveText([/Ёлка/]);
  await page.keyboard.press("Escape");
  await sidebarTab(page, "Группы").click();
  await chats.fill("елка");
  await expect(chatRow(page, group.id)).toBeVisible();
});

test("a typed date leads to its day, and its field toggles nothing", async ({ anna, boris, seed, openAs }) => {
  // Thirty messages a day from 4 to 6 March, one second apart to fix their order. Number 30 is the
  // first of 5 March.
  for (let n = 0; n < 90; n++) seed.message(boris, anna, `запись ${n}.`, { ts: noonOf(4 + Math.floor(n / 30)) + n });
  // The locale puts the month first in the date field, so the digits typed below mean 5 March
  // 2024.
  const page = await openAs(anna, { timezoneId: "UTC", locale: "en-US" });
  await openSearch(page, boris);
  await field(page).fill("запись");
  const date = page.locator("#chat-search-date");
  await date.click({ position: { x: 14, y: 16 } });
  await page.keyboard.type("03052024");
  await expect(line(page, "запись 30.")).toBeInViewport();
  await expect(date).toBeFocused();
  await expect(page.locator(".chat-search-results")).toBeHidden();
  const nothingThatDay = page.getByText("Сообщений за эту дату нет").first();
  await expect(nothingThatDay).toBeHidden();

  await date.fill("2024-03-09");
  await expect(nothingThatDay).toBeVisible();
  await control(page, "date-clear").click();
  await expect(date).toHaveValue("");
});

test("the search takes the keys and counts without its module, and fetches it again at the next use", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  seed.message(boris, anna, "иголка");
  seed.messages(boris, anna, 60);
  const page = await openAs(anna, { prepare: withoutServiceWorker });
  // The service worker is kept out because requests that it handles would not come through this
  // route.
  await page.route("**/search-feature-*.js*", (route) => route.abort());
  await openSearch(page, boris);
  // The wait starts before the typing, since `waitForEvent` sees only what comes after it.
  const refusal = page.waitForEvent("console", (message) => message.text().includes("A module failed to load"));
  await page.keyboard.type("иголка");
  await refusal;
  await expect(counter(page)).toHaveText("1/1");
  // The hit is counted but not gone to: it lies above 60 newer messages.
  await expect(line(page, "иголка")).not.toBeInViewport();

  await page.unrouteAll({ behavior: "wait" });
  await control(page, "next").click();
  await expect(line(page, "иголка")).toBeInViewport();
});
