/*
 * Tests the emoji picker in its two uses, writing into the message field and choosing a reaction,
 * with a mouse and by touch. The helpers find everything inside the dialog by its accessible name,
 * so an emoji in the chat is never taken for one on offer. Many checks are about the focus and the
 * caret, because typing goes on right after a choice or after the picker closes. The results are
 * read from the field, from the reactions in the chat or from what the gateway received.
 */
import { expect, type Page } from "@playwright/test";
import type { User } from "../../dev/gateway/data/records";
import { composer, openChat, openChatToWrite } from "../support/chat";
import { withoutServiceWorker } from "../support/device/service-worker";
import { test } from "../support/fixture";

const picker = (page: Page) => page.getByRole("dialog", { name: "Эмодзи" });
const emojiButton = (page: Page) => page.getByRole("button", { name: "Открыть эмодзи" });
/**
 * The same emoji can stand among the recents and in its own section, and Playwright refuses to
 * click a locator that matches twice.
 */
const emoji = (page: Page, text: string) => picker(page).locator(`[data-emoji="${text}"]`).first();

test("an emoji found by search replaces the selection", async ({ anna, boris, seed, openAs }) => {
  seed.message(boris, anna, "Привет");
  const page = await openAs(anna);
  await openChat(page, boris);
  await composer(page).fill("наш дом тут");
  // "наш " takes positions 0 to 3, so 4 to 7 selects exactly "дом".
  await composer(page).evaluate((field: HTMLTextAreaElement) => field.setSelectionRange(4, 7));
  await emojiButton(page).click();
  await picker(page).getByRole("searchbox").fill("нет-такого");
  await expect(picker(page)).toContainText("Ничего не найдено");
  await picker(page).getByRole("searchbox").fill("дом");
  await emoji(page, "🏠").click();
  // The search box had the focus before the choice. The "!" right behind the house shows that both
  // focus and caret are back in the message.
  await page.keyboard.type("!");
  await expect(composer(page)).toHaveValue("наш 🏠! тут");

  // The search has to be cleared first, so that the sections are there to jump to.
  await picker(page).getByRole("button", { name: "Очистить поиск" }).click();
  await picker(page).getByTitle("Флаги").click();
  await expect(emoji(page, "🇷🇺")).toBeInViewport();
  await expect(picker(page).getByTitle("Флаги")).toHaveAttribute("aria-selected", "true");
  await page.keyboard.press("Escape");
  await expect(picker(page)).toBeHidden();
});

test("whoever closes the picker with a button writes on where they were, and Enter sends", async ({
  anna,
  boris,
  gateway,
  openAs,
}) => {
  const page = await openChatToWrite(await openAs(anna), boris);
  const closeButton = picker(page).getByRole("button", { name: "Закрыть эмодзи" });
  // The two spaces leave a gap for the time. Eight steps to the left, the length of " у входа",
  // put the caret between them.
  await page.keyboard.type("Буду в  у входа");
  for (let letter = 0; letter < " у входа".length; letter++) await page.keyboard.press("ArrowLeft");
  // The first round closes the picker with the button that opened it, the second with the picker's
  // own. "17" and ":30" meet in the gap as "17:30" only if the caret is kept both times.
  for (const [button, text] of [
    // Playwright has no keys for Russian letters, and would put them into the field that had the focus last.
    [emojiButton(page), "17"],
    [closeButton, ":30"],
  ] as const) {
    await emojiButton(page).click();
    await expect(picker(page)).toBeVisible();
    await button.click();
    await expect(picker(page)).toBeHidden();
    await page.keyboard.type(text);
  }
  // If the focus had stayed on a button, Enter would press that button and send nothing.
  await page.keyboard.press("Enter");
  expect(await gateway.waitFor("send")).toMatchObject({ text: "Буду в 17:30 у входа" });
});

test("repeated taps write one emoji, which leads the recents from the next opening on", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  seed.message(boris, anna, "Привет");
  const page = await openAs(anna, { phone: true });
  await openChat(page, boris);
  const recents = page.locator("#emoji-section-recent .emoji-btn");
  await emojiButton(page).tap();
  // The place is measured once and all twenty taps go to it. If the recents were reordered after
  // the first tap, the later ones would hit another emoji.
  const { x = 0, y = 0 } = (await recents.nth(2).boundingBox()) ?? {};
  for (let tap = 0; tap < 20; tap++) await page.touchscreen.tap(x + 20, y + 20);
  await expect(composer(page)).toHaveValue("😂".repeat(20));
  // The picker moves when the keyboard comes or goes.
  await expect(composer(page)).not.toBeFocused();
  const search = picker(page).getByRole("searchbox");
  await search.tap();
  // A choice made while the search has the focus must leave it there, as a change of focus would
  // make the keyboard go and the picker move.
  await recents.nth(2).tap();
  await expect(search).toBeFocused();
  // The first tap closes the picker and the second opens it anew, which is when the recents may
  // change.
  await emojiButton(page).tap();
  await emojiButton(page).tap();
  await expect(recents).toHaveText(["😂"]);
});

test("two rows of emoji are in view on a phone that lies on its side", async ({ anna, boris, openAs }) => {
  const page = await openChatToWrite(await openAs(anna, { phone: true, viewport: { width: 844, height: 390 } }), boris);
  await emojiButton(page).tap();
  // The last of the recents stands at the end of the lowest row, so its being in view covers the
  // rows above. The ratio leaves room for fractions of a pixel.
  await expect(picker(page).locator("#emoji-section-recent .emoji-btn").last()).toBeInViewport({ ratio: 0.99 });
});

for (const phone of [false, true]) {
  test(`a reaction is picked by search ${phone ? "by touch" : "with a mouse"}`, async ({
    anna,
    boris,
    seed,
    openAs,
  }) => {
    seed.message(boris, anna, "Гол!", { reactions: [[boris, "👍"]] });
    const page = await openAs(anna, { phone });
    // The name of the locator's method is chosen once, so both runs share the same steps and
    // differ only in the kind of input.
    const press = phone ? "tap" : "click";
    await openChat(page, boris);
    await page.locator('[data-action="msg-react-add"]')[press]();
    await picker(page).getByRole("searchbox").fill("футбол");
    await emoji(page, "⚽️")[press]();
    await expect(picker(page)).toBeHidden();
    await expect(page.locator(".chat-lines")).toContainText("⚽️");
    // The emoji must have become a reaction only, and not have been written into the message as
    // well.
    await expect(composer(page)).toHaveValue("");
  });
}

test("a picker that failed to load is fetched again at the next use", async ({ anna, boris, seed, openAs }) => {
  seed.message(boris, anna, "Привет");
  // Requests that a service worker answers don't pass through `page.route`, so with one in place
  // the failures below might never happen.
  const page = await openAs(anna, { prepare: withoutServiceWorker });
  await openChat(page, boris);
  // Each module fails once and loads after that. The first click therefore gets no picker at all,
  // the second a picker without its emoji, and the third a complete one.
  await page.route("**/emoji-popover-*.js*", (route) => route.abort(), { times: 1 });
  await page.route("**/emoji-sections-*.js*", (route) => route.abort(), { times: 1 });
  // The listener has to be there before the click, or the message could be logged unheard.
  const refusal = page.waitForEvent("console", (message) => message.text().includes("A module failed to load"));
  await emojiButton(page).click();
  await refusal;
  await expect(picker(page)).toHaveCount(0);

  await emojiButton(page).click();
  await expect(picker(page)).toContainText("Не удалось загрузить эмодзи");
  // Closing the picker makes the next click a new opening, which fetches the missing emoji again.
  await emojiButton(page).click();
  await expect(picker(page)).toBeHidden();

  await emojiButton(page).click();
  await expect(emoji(page, "👍")).toBeVisible();
  await page.locator(".chat-host").click({ position: { x: 5, y: 5 } });
  await expect(picker(page)).toBeHidden();
});

test("a reader who may not post on a board reacts through the dialog of all reactions", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  const board = seed.board("Афиша", [boris, anna]);
  // Spreading the string splits it by code points, so each fruit stays whole. Every one comes from
  // a user of its own, which gives thirteen different reactions.
  const fans = [..."🍎🍏🍐🍊🍋🍌🍉🍇🍓🍈🍒🍑🥭"].map((fruit, index): [User, string] => [
    seed.user(`fan${index}`),
    fruit,
  ]);
  seed.message(boris, board, "Концерт", { reactions: fans });
  const page = await openAs(anna, { phone: true });
  await openChat(page, board);
  await page.getByRole("button", { name: "Показать все реакции" }).tap();
  // Joining in with an existing reaction comes first, so that the next step changes a reaction
  // instead of adding one.
  await page.locator('[data-action="modal-react-set"][data-emoji="🍎"]').tap();
  await page.getByRole("button", { name: "Изменить реакцию" }).tap();
  await emoji(page, "🔥").first().tap();
  // The check fails if two elements match, so 🍎 must no longer be marked as the reader's own.
  await expect(page.locator(".chat-lines .msg-react.is-active")).toHaveAttribute("data-emoji", "🔥");
});
