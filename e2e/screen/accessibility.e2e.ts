/*
 * Runs the accessibility scanner over the main screens, in both colour themes and on a phone, and
 * then checks things that such a scan is not asked about. Chats come either from the ready demo
 * users or from messages seeded before the page opens. The scans go through a local helper that
 * labels its result with the screen's name. The later tests read accessible names and computed
 * styles from the page, under forced colours where the browser replaces the page's own palette.
 */
import { expect } from "@playwright/test";
import { findAccessibilityFaults } from "../support/accessibility";
import { composer, openChat } from "../support/chat";
import { test } from "../support/fixture";
import { line } from "../support/locators";
import { openMenuOn } from "../support/menus";
import { openPage } from "../support/pages";
import { openInViewer } from "../support/viewer";

/** Named for what they do rather than by what they show, such as "info (F1)" for the key cap "F1 info". */
const NAMED_BY_PURPOSE = { "label-content-name-mismatch": ".hk-btn, .profile-avatar-btn, .viewer-zoom-level" };

const PAGES = { F1: "Info", F2: "Профиль", F7: "Файлы" };

// The loop registers a separate test for each theme, so a fault in one does not hide the other's
// result.
for (const colorScheme of ["light", "dark"] as const) {
  test(`the main screens have no serious accessibility fault in the ${colorScheme} theme`, async ({ demo, openAs }) => {
    const page = await openAs(demo.anna, { reducedMotion: "reduce", colorScheme });
    // The scan reads colours as they are at that moment, so the theme has to be in place before
    // the first check.
    await expect(page.locator("html")).toHaveAttribute("data-theme", colorScheme);
    // A soft expectation notes the failure and lets the test go on, so one run reports the faults
    // of all the screens. The screen's name is the message that tells them apart.
    const check = async (screen: string) =>
      expect.soft(await findAccessibilityFaults(page, "html", NAMED_BY_PURPOSE), screen).toEqual([]);

    for (const [screen, chat] of Object.entries({ direct: demo.boris, group: demo.group, board: demo.board })) {
      await openChat(page, chat);
      await check(screen);
    }
    for (const [key, title] of Object.entries(PAGES)) {
      await openPage(page, key, title);
      await check(title);
    }
  });
}

test("a phone's list, chat, viewer and emoji picker have no serious accessibility fault", async ({ demo, openAs }) => {
  const page = await openAs(demo.anna, { phone: true, reducedMotion: "reduce" });
  const check = async (screen: string) =>
    expect.soft(await findAccessibilityFaults(page, "html", NAMED_BY_PURPOSE), screen).toEqual([]);
  await check("list");

  await openChat(page, demo.boris);
  // The pictures arrive after the chat itself, and all three have to be there before one is
  // opened.
  await expect(page.locator(".chat-file-img")).toHaveCount(3);
  await openInViewer(page, "Долина.jpg");
  await check("viewer");
  // The viewer has to go before the emoji button beneath it can be tapped.
  await page.keyboard.press("Escape");

  await page.getByRole("button", { name: "Открыть эмодзи" }).tap();
  const search = page.getByRole("dialog", { name: "Эмодзи" }).getByRole("searchbox");
  // The first word finds emoji, and the second phrase means "no such thing", so the picker is
  // scanned with different contents.
  for (const word of ["дом", "нет такого"]) {
    await search.fill(word);
    await check(`emoji: ${word}`);
  }
});

test("a screen reader hears who wrote a message, and how far an own one has come", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  seed.message(boris, anna, "Ты где?");
  seed.message(anna, boris, "Здесь");
  const page = await openAs(anna);
  await openChat(page, boris);
  // The group is looked up by its accessible name, so the test fails if the sender's name is shown
  // but not exposed to assistive technology.
  const lineOf = (name: string) => page.locator(".chat-lines").getByRole("group", { name });
  await expect(lineOf("Борис")).toContainText("Ты где?");
  await expect(lineOf("Анна")).toContainText("Здесь");
  await expect(lineOf("Анна").getByRole("img", { name: "Прочитано" })).toBeVisible();
});

test("forced colours leave the icons, the delivery marks, the edges and the open chat's row to be seen", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  seed.message(anna, boris, "Привет");
  const page = await openAs(anna, { forcedColors: "active" });
  await openChat(page, boris);
  // The page's ground is the measure for the marks below: a mark drawn by its background colour
  // vanishes when both colours are equal.
  const ground = await page.locator("body").evaluate((body) => getComputedStyle(body).backgroundColor);
  // Without a pseudo-element the second argument is undefined, and getComputedStyle then answers
  // for the element itself.
  const colorOf = (selector: string, pseudo?: string) =>
    page.locator(selector).evaluate((mark, part) => getComputedStyle(mark, part).backgroundColor, pseudo);
  expect(await colorOf(".nav-toggle", "::before")).not.toBe(ground);
  expect(await colorOf(".msg-status")).not.toBe(ground);
  for (const edged of [".row-sel", ".msg-body"]) await expect(page.locator(edged)).toHaveCSS("outline-style", "solid");
});

test("forced colours show which field has the focus, and which message is chosen", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  // Two messages are needed, so that a chosen one can be told from one that is not.
  for (const text of ["Привет", "Пока"]) seed.message(anna, boris, text);
  const page = await openAs(anna, { forcedColors: "active" });
  await openChat(page, boris);
  for (const [field, outlined] of [
    [composer(page), ".composer-field"],
    [page.getByRole("searchbox", { name: "Поиск" }), ".sidebar-search-input"],
  ] as const) {
    await field.focus();
    await expect(page.locator(outlined)).toHaveCSS("outline-style", "solid");
    // A transparent outline also has the style "solid", so the style alone would not prove that
    // anything is seen.
    await expect(page.locator(outlined)).not.toHaveCSS("outline-color", "rgba(0, 0, 0, 0)");
  }

  await openMenuOn(line(page, "Привет"));
  await page.locator(".ctx-item", { hasText: "Выбрать" }).click();
  const ticks = page.locator(".msg-select");
  // evaluateAll does not wait for elements, so the count has to settle before the styles are read.
  await expect(ticks).toHaveCount(2);
  const shown = await ticks.evaluateAll((all) => all.map((tick) => getComputedStyle(tick, "::before").visibility));
  // The order is that of the document: "Привет" was seeded first and chosen, "Пока" was not.
  expect(shown).toEqual(["visible", "hidden"]);
});
