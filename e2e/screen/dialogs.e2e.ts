/*
 * Checks that an open dialog keeps what the user has put into it while the rest of the screen
 * changes around it. Live messages, a lost reply and a dropped connection are caused through the
 * seed and the gateway while the dialog is open. What the gateway then receives, or the field's
 * value, shows whether ticks, text and caret have survived. The last test covers a refused time
 * and the order in which Escape closes layers.
 */
import { expect } from "@playwright/test";
import { findAccessibilityFaults } from "../support/accessibility";
import { test } from "../support/fixture";
import { chatRow, sidebarTab } from "../support/locators";
import { chooseFromMenu } from "../support/menus";

test("ticks, text and caret in a dialog survive incoming messages", async ({ anna, boris, seed, gateway, openAs }) => {
  const group = seed.group("Дача", [anna]);
  const page = await openAs(anna);

  await chooseFromMenu(chatRow(page, boris.id), "invite_user");
  await page.getByRole("checkbox", { name: "Дача" }).check();
  seed.message(boris, anna, "Позови меня", { live: true });
  // The new text in the row proves that the message has been drawn, so the tick is tested after
  // the redraw and not before it.
  await expect(chatRow(page, boris.id)).toContainText("Позови меня");
  await page.getByRole("button", { name: "Отправить приглашения" }).click();
  expect(await gateway.waitFor("group_add")).toMatchObject({ group_id: group.id, members: [boris.id] });

  await sidebarTab(page, "Группы").click();
  await chooseFromMenu(chatRow(page, group.id), "group_rename");
  const name = page.locator("#rename-name");
  await expect(name).toBeFocused();
  await page.keyboard.type("Бня");
  // The caret goes from 3 to 1 in "Бня", between the first two letters. An "а" typed there gives
  // "Баня", while a caret thrown to the end would give "Бняа".
  for (const key of ["ArrowLeft", "ArrowLeft"]) await page.keyboard.press(key);
  seed.message(boris, group, "Я здесь", { live: true });
  await expect(chatRow(page, group.id)).toContainText("Я здесь");
  await page.keyboard.type("а");
  await expect(name).toHaveValue("Баня");

  const progress = page.getByText("Сохраняем…");
  // Without an answer the dialog stays in its saving state, which can then be seen before the
  // connection is cut.
  gateway.loseReply("group_rename_result");
  await page.keyboard.press("Enter");
  await expect(progress).toBeVisible();
  gateway.dropSockets();
  await expect(progress, "the answer was lost with the connection").toBeHidden();
  await expect(name).toHaveValue("Баня");
});

test("an open dialog keeps its text, caret, ticks and focus through a reconnect", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  seed.message(boris, anna, "Электричка в 9:40");
  const page = await openAs(anna);
  await chatRow(page, boris.id).click();
  await chooseFromMenu(page.locator(".chat-lines .msg-body"), "msg_forward");
  await page.getByRole("option", { name: "Борис" }).click();
  // Unticking the sender is what makes the forward's "from" empty in the last expectation.
  await page.getByLabel("Показывать отправителя").uncheck();
  const comment = page.getByLabel("Добавить сообщение…");
  await comment.fill("Спши");
  // The caret stands at 2 in "Спши", so the later "е" completes "Спеши".
  for (const key of ["ArrowLeft", "ArrowLeft"]) await page.keyboard.press(key);
  expect(await findAccessibilityFaults(page, ".modal")).toEqual([]);

  // The reply to the sign-in is held until admit is called, which keeps the page in its
  // reconnecting state for as long as the test needs.
  const admit = gateway.holdReplies("auth_ok");
  // With the focus taken away first, the later check cannot pass merely because the focus never
  // moved.
  await comment.blur();
  gateway.dropSockets();
  await expect(page.locator(".overlay-auth")).toBeVisible();
  admit();
  await expect(comment).toBeFocused();
  await page.keyboard.type("е");
  await page.keyboard.press("Control+Enter");
  // The comment goes out before the forwarded message, and the match on the whole list also rules
  // out a second sending after the reconnect.
  await expect.poll(() => gateway.received("send")).toMatchObject([{ text: "Спеши" }, { forward: { from: "" } }]);
});

test("a refused time is explained, and Escape closes one layer a press", async ({ anna, boris, openAs }) => {
  const page = await openAs(anna);
  const composer = page.locator(".input-wrap textarea");
  await chatRow(page, boris.id).click();
  await composer.fill("Позже");
  await chooseFromMenu(page.locator('[data-action="composer-send"]'), "composer_send_schedule");
  const time = page.getByLabel("Дата и время");
  // The year 2020 is past on any present clock, so the dialog has to refuse it and keep the value
  // to be corrected.
  await time.fill("2020-01-01T10:00");
  await page.getByRole("button", { name: "Запланировать" }).click();
  await expect(page.getByText("Время уже прошло — выберите будущее")).toBeVisible();
  await expect(time).toHaveValue("2020-01-01T10:00");
  await page.keyboard.press("Escape");
  // Leaving the dialog must not cost the user the text that was to be scheduled.
  await expect(composer).toHaveValue("Позже");

  const search = page.locator("#chat-search-input");
  await page.keyboard.press("Control+f");
  await expect(search).toBeVisible();
  await chooseFromMenu(chatRow(page, boris.id), "chat_clear");
  // Two layers are open, the question over the search bar. The first press may take the question
  // alone, and the next one closes the search.
  await page.keyboard.press("Escape");
  await expect(page.getByText("Очистить историю?")).toBeHidden();
  await expect(search).toBeVisible();
  await page.keyboard.press("Escape");
  await expect(search).toBeHidden();
});
