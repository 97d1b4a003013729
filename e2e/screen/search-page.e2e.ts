/*
 * Drives the search page from the keyboard and the pointer, and checks its results against what
 * was seeded and what the gateway received. Most tests seed users and messages, open the app as
 * anna, call search and then act on contacts, people found on the server or message hits. Some let
 * another user act over a separate connection or add live messages, to show that the page keeps
 * its state while results change beneath it.
 */
import { expect, type Page } from "@playwright/test";
import { findAccessibilityFaults } from "../support/accessibility";
import { afterPaint, composer, openChat, scrollChatTo } from "../support/chat";
import { test } from "../support/fixture";
import { line } from "../support/locators";

const field = (page: Page) => page.locator(".page-search .page-form input");
/**
 * The exact match matters because some labels begin alike, such as "Выбрать" and "Выбрать сервер".
 */
const button = (page: Page, name: string) => page.locator(".page-search").getByRole("button", { name, exact: true });
const hits = (page: Page) => page.locator(".row-history");

/**
 * Waits for the focus before filling, so the page is ready, and leaves the focus in the field for
 * tests that go on typing.
 */
async function search(page: Page, query: string): Promise<void> {
  await page.keyboard.press("F3");
  await expect(field(page)).toBeFocused();
  await field(page).fill(query);
}

test("contacts are ranked, in either keyboard layout, and a message hit opens its chat", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  seed.contacts(anna, seed.user("Иван Борисов"), seed.user("Борислав"), seed.user("Вера"));
  seed.message(boris, anna, "Это Борис, привет");
  const page = await openAs(anna);
  await openChat(page, boris);
  const contacts = page.locator(".search-group-contacts .row-title");

  await search(page, "борис");
  // The full name comes first, then the name that starts with the query, then the one where only
  // the second word does. The seeding order is different, so it can't produce this result by
  // chance.
  await expect(contacts).toHaveText(["Борис", "Борислав", "Иван Борисов"]);
  expect((await findAccessibilityFaults(page)).filter((fault) => /search|result/.test(fault))).toEqual([]);
  // These are the keys for "вера" pressed in the Latin layout.
  await field(page).fill("dthf");
  await expect(contacts).toHaveText(["Вера"]);

  await field(page).fill("привет");
  await hits(page).click();
  await expect(page.locator("#chat-search-input")).toHaveValue("привет");
});

test("a number stays as typed unless it is an id, and the chat finds it too", async ({ anna, boris, seed, openAs }) => {
  seed.message(boris, anna, "Встреча 8 марта 2025 года (2025-03-08), 100-летие, 495-123-45-67, счёт 4081781009");
  const page = await openAs(anna);
  await openChat(page, boris);
  await search(page, "");
  // Only the nine digits of "408178100" are grouped as an id. The ten-digit number passes through
  // that same state while it is typed, so the dashes must go again with the tenth digit.
  for (const [typed, shown] of [
    ["8 марта", "8 марта"],
    ["2025 года", "2025 года"],
    ["2025-03", "2025-03"],
    ["100-лет", "100-лет"],
    ["495-123-45-67", "495-123-45-67"],
    ["4081781009", "4081781009"],
    ["408178100", "408-178-100"],
    ["2025", "2025"],
  ] as const) {
    await field(page).fill("");
    // Typed character by character, unlike fill, so the field reformats after each step as it
    // would for a user.
    await page.keyboard.type(typed);
    await expect(field(page)).toHaveValue(shown);
    await expect(hits(page)).toHaveCount(1);
  }
  await hits(page).click();
  await expect(page.locator("#chat-search-input")).toHaveValue("2025");
  // "2025" occurs twice in the text, yet the count is 1/1, because it counts messages and not
  // occurrences.
  await expect(page.locator(".chat-search-count")).toHaveText("1/1");
});

test("a hit stays in view above a phone's keyboard, and the counter starts from it", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  // Every tenth message is a "План", which makes six hits: 10, 20, 30, 40, 50 and 60.
  for (let number = 1; number <= 60; number++)
    seed.message(boris, anna, `${number % 10 ? "Сообщение" : "План"} ${number}`);
  const page = await openAs(anna, { phone: true });
  await openChat(page, boris);
  await search(page, "план");
  await hits(page).filter({ hasText: "План 30" }).tap();
  await expect(line(page, "План 30")).toBeInViewport();
  // The lower height stands in for the open keyboard. The line must then be wholly visible, hence
  // the ratio of 1 below.
  await page.setViewportSize({ width: 390, height: 480 });
  await afterPaint(page);
  await expect(line(page, "План 30")).toBeInViewport({ ratio: 1 });
  // "План 30" is the third of six counted from the oldest. Counted from the newest it would be the
  // fourth.
  await expect(page.locator(".chat-search-count")).toHaveText("3/6");
});

test("a stranger is found on the server and asked for contact, also by a double click", async ({
  anna,
  seed,
  gateway,
  openAs,
}) => {
  const vera = seed.user("Вера", { handle: "@vera" });
  const page = await openAs(anna);
  // "мукф" is "vera" typed in the Russian layout, so handles are matched across layouts too.
  await search(page, "@мукф");
  const found = page.locator(".search-group-people .result-item");
  await expect(found.locator(".row")).toContainText(vera.id);
  await expect(found.locator(".row")).toBeDisabled();

  // The second click can land on whatever has replaced the button, so the checks below demand a
  // single request and no cancellation.
  await button(page, "Запросить контакт").dblclick({ delay: 40 });
  await expect(found).toContainText("Ожидает подтверждения");
  expect(gateway.received("authz_request")).toMatchObject([{ to: vera.id }]);
  expect(gateway.received("authz_cancel")).toEqual([]);
});

test("a board that was found on the server and joined is also listed by its name", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  seed.board("Новости посёлка", [boris], { handle: "@posel" });
  const page = await openAs(anna);
  await search(page, "@posel");
  await button(page, "Вступить").click();
  // Two rows in this order: the board by its name, then a row starting with "#". The tab's text
  // runs its label and count together, hence "Каналы2".
  await expect(page.locator(".page-results .row")).toHaveText([/Новости посёлка/, /^#/]);
  await expect(page.locator(".search-tab.is-active")).toHaveText("Каналы2");
});

test("an accepted request makes the found user a contact at once, and their id can be forwarded", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  const vera = seed.user("Вера", { handle: "@vera" });
  seed.message(boris, anna, "Как найти Веру?");
  const page = await openAs(anna);
  await openChat(page, boris);
  // Vera asks first, over her own connection, so the search result offers to accept her instead of
  // requesting contact.
  await (await gateway.connectAs(vera)).send({ type: "authz_request", to: anna.id });
  await search(page, vera.id);
  const found = page.locator(".search-group-people .row");
  await button(page, "Принять").click();
  // The row of a stranger is disabled, so becoming enabled shows that she now counts as a contact,
  // without a new search.
  await expect(found).toBeEnabled();
  await expect(button(page, "Запросить контакт")).toBeHidden();

  await button(page, "Выбрать сервер").click();
  await found.click();
  await button(page, "Переслать ID").click();
  await page.keyboard.press("Escape");
  // The forwarded id lands as text in the composer of the chat that was opened before the search,
  // and is not sent.
  await expect(composer(page)).toHaveValue(`Вера (ID: ${vera.id})`);
});

test("on a phone, the date can be reset beside both ways to select results", async ({ anna, boris, seed, openAs }) => {
  seed.user("Вера", { handle: "@vera" });
  // The handle in the message yields a history hit besides the person, so both selection buttons
  // are on the page and compete for room.
  seed.message(boris, anna, "Спроси у @vera");
  const page = await openAs(anna, { phone: true, viewport: { width: 412, height: 844 } });
  await search(page, "@vera");
  await expect(button(page, "Выбрать сервер")).toBeVisible();
  // A trial click checks that the button is visible and not covered, but doesn't press it.
  await button(page, "Сброс").click({ trial: true });
});

test("deleting for everyone reaches the selected message after the list has shifted", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  const first = seed.message(boris, anna, "План один");
  const second = seed.message(anna, boris, "План два");
  seed.message(anna, boris, "План три");
  const page = await openAs(anna);
  await openChat(page, boris);
  await search(page, "план");
  await button(page, "Выбрать").click();
  await hits(page).filter({ hasText: "два" }).click();

  // Boris removes another hit over his own connection, which shifts the list. A selection kept by
  // position would now point at a different message.
  await (await gateway.connectAs(boris)).send({ type: "message_delete", id: first.id });
  await expect(hits(page)).toHaveCount(2);
  await expect(page.locator(".row-history.row-sel")).toContainText("План два");

  await button(page, "Удалить у всех").click();
  await expect(hits(page).locator(".row-sub")).toHaveText(["План три"]);
  // Limited to anna's requests, since boris has sent a message_delete as well.
  expect(gateway.received("message_delete", anna)).toMatchObject([{ id: second.id }]);
});

test("the typed text, the caret and a half-made click survive incoming messages", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  const page = await openAs(anna);
  await search(page, "бос");
  // The caret now stands between "о" and "с", so "ри" completes "борис". If the incoming message
  // moved it to the end, the result would be "босри".
  await page.keyboard.press("ArrowLeft");
  seed.message(boris, anna, "Я босиком", { live: true });
  await expect(hits(page)).toHaveCount(1);
  await page.keyboard.type("ри");
  await expect(field(page)).toHaveValue("борис");

  seed.message(boris, anna, "Борис тут", { live: true });
  await expect(hits(page)).toHaveCount(1);
  await page.locator(".search-group-contacts .row").hover();
  // The button stays down while a new hit arrives. If the update replaced the row, press and
  // release would fall on different elements and the chat would not open.
  await page.mouse.down();
  seed.message(boris, anna, "Снова Борис", { live: true });
  await expect(hits(page)).toHaveCount(2);
  await page.mouse.up();
  await expect(page.locator(".chat-lines")).toContainText("Снова Борис");
});

test("a long list grows as it is scrolled and draws only a window of its rows", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  const groups = Array.from({ length: 50 }, (_, index) => seed.group(`Группа ${index}`, [boris, anna]));
  const page = await openAs(anna);
  // The search starts before there is anything to find, so all 200 hits, four in each of 50
  // groups, have to be added live.
  await search(page, "сообщение");
  for (const group of groups) seed.messages(boris, group, 4, { live: true });
  await expect(page.getByText("История чатов (200)")).toBeVisible({ timeout: 20_000 });
  await button(page, "Показать все").click();
  await expect(hits(page)).toHaveCount(30);

  // Scrolling makes the list grow in steps, so this repeats until neither the spacer below nor the
  // button for more is left. The short inner timeout lets the next scroll follow quickly.
  await expect(async () => {
    await scrollChatTo(page, -100);
    await scrollChatTo(page, -1);
    await expect(page.locator("[data-virtual-spacer=bottom], .search-group__show-more")).toHaveCount(0, {
      timeout: 200,
    });
  }).toPass({ intervals: [100] });
  await scrollChatTo(page, -1);
  // Only 80 of the 200 rows are in the document, and the last one must be among them.
  await expect(hits(page)).toHaveCount(80);
  await expect(hits(page).last()).toBeInViewport();
  // At 64 pixels a row the full list is 12,800 high. Spacers have to make up for the 120 rows that
  // aren't drawn, or the scroll position would jump.
  await expect(page.locator(".search-history-list")).toHaveJSProperty("offsetHeight", 200 * 64);

  // Two jumps in a row: the second comes before the window may move again.
  await page.locator(".chat-host").evaluate(async (host) => {
    host.scrollTop = host.scrollHeight / 2;
    // Two frames give the page time to react to the first jump before the second one is made.
    for (let frame = 0; frame < 2; frame++) await new Promise(requestAnimationFrame);
    host.scrollTop = 0;
  });
  // Without a spacer on top, the window starts at the first row again, so the second jump has not
  // been lost.
  await expect(page.locator("[data-virtual-spacer=top]")).toHaveCount(0);
  await expect(hits(page).first()).toBeInViewport();
});
