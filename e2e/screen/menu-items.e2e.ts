/*
 * Walks through the menus of messages, contacts, boards and the sidebar's tools, and follows the
 * items to their effects. Small locators find the row, bubble, dialog button or title, and the
 * shared menu helpers open a menu and choose an item by its id. The effect is then read from the
 * page, from the seeded message or from the request that the gateway received. Tests act on the
 * same chat or board from step to step, so later items rely on what earlier ones left.
 */
import { expect, type Page } from "@playwright/test";
import { drawLandscape } from "../../dev/gateway/demo/pictures";
import { composer, openChat, scrollChatTo } from "../support/chat";
import { test } from "../support/fixture";
import { chatRow, sidebarTab, statusLine } from "../support/locators";
import { chooseFromMenu, menu, menuItem, openMenuOn } from "../support/menus";

const row = (page: Page, id: string) => chatRow(page, id).first();
/**
 * The text is matched as a part of the bubble's, so a short word may hit several bubbles, and the
 * first of them is taken.
 */
const bubble = (page: Page, text: string) => page.locator(".chat-lines .msg-body", { hasText: text }).first();
const dialogButton = (page: Page, name: string) => page.locator(".modal").getByRole("button", { name, exact: true });
const pageTitle = (page: Page) => page.locator(".page > .chat-title");

async function chooseTool(page: Page, itemId: string): Promise<void> {
  await page.locator(".sidebar-header-toolbar").getByRole("button", { name: "Меню" }).click();
  await menuItem(page, itemId).click();
}

test("a message is reacted to from the picker and the list, and its replies are found", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  const question = seed.message(boris, anna, "Кто едет?", { reactions: [[boris, "🔥"]] });
  seed.message(boris, anna, "Еду я", { replyTo: question });
  // The later messages push the question and its reply out of sight, so the reply's return to the
  // viewport at the end means something.
  seed.messages(boris, anna, 25);
  const page = await openAs(anna);
  await openChat(page, boris);
  const picker = page.getByRole("dialog", { name: "Эмодзи" });
  // The seeded message is read afresh on each call, and the reaction reaches it when the gateway
  // has handled the request. It therefore has to be polled.
  const ownReaction = () => question.reactions.get(anna.id);

  // The second time the picker's code is already there, and it opens within the click.
  for (const [word, emoji] of Object.entries({ дом: "🏠", футбол: "⚽️" })) {
    await openMenuOn(bubble(page, "Кто едет?"));
    // The last button of the reaction strip opens the full picker instead of setting an emoji.
    await menu(page).locator(".ctx-react").last().click();
    await picker.getByRole("searchbox").fill(word);
    await picker.locator(`[data-emoji="${emoji}"]`).first().click();
    await expect.poll(ownReaction).toBe(emoji);
  }

  await chooseFromMenu(bubble(page, "Кто едет?"), "msg_reactions");
  // The list offers Boris's reaction with its count of 1. Pressing it replaces Anna's football
  // with the same fire.
  await dialogButton(page, "🔥 1").click();
  await expect.poll(ownReaction).toBe("🔥");
  await dialogButton(page, "Изменить реакцию").click();
  await expect(picker).toBeVisible();
  await page.keyboard.press("Escape");

  await chooseFromMenu(bubble(page, "Кто едет?"), "msg_view_replies");
  await expect(page.getByText("Ответов: 1").first()).toBeVisible();
  await expect(bubble(page, "Еду я")).toBeInViewport();
});

test("a message is searched for, translated and saved, and leads to its sender", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  await seed.file(boris, anna, { name: "список.txt", bytes: "хлеб" });
  seed.message(boris, anna, "Hello");
  const page = await openAs(anna);
  await openChat(page, boris);

  const download = page.waitForEvent("download");
  await chooseFromMenu(bubble(page, "список.txt"), "msg_download");
  expect((await download).suggestedFilename()).toBe("список.txt");

  // The route is set on the context because the translator opens in a tab of its own, which a
  // route on this page would not cover. The empty answer keeps the test off the network.
  await page.context().route(/op=translate/, (route) => route.fulfill({ body: "" }));
  const opened = page.context().waitForEvent("page");
  await chooseFromMenu(bubble(page, "Hello"), "msg_translate");
  const translator = await opened;
  await expect(translator).toHaveURL(/\?sl=auto&tl=ru&text=Hello&op=translate$/);
  // The new tab gets no handle on the chat's window and is not told which address it came from.
  expect(await translator.evaluate(() => [window.opener, document.referrer])).toEqual([null, ""]);
  await translator.close();

  const text = bubble(page, "Hello").locator(".msg-text");
  // The menu item searches for the marked text, so the selection has to exist before the menu is
  // opened.
  await text.selectText();
  await chooseFromMenu(text, "msg_search_selection");
  await expect(page.locator("#chat-search-input")).toHaveValue("Hello");
  await expect(page.locator("#chat-search-input")).toBeFocused();

  await chooseFromMenu(bubble(page, "Hello"), "msg_profile");
  await expect(page.locator(".profile-name")).toHaveText("Борис");
});

test("a message is copied, and the reply bar's menu finds it and lets it go", async ({ anna, boris, seed, openAs }) => {
  seed.message(boris, anna, "Адрес");
  seed.messages(boris, anna, 25);
  const page = await openAs(anna, { permissions: ["clipboard-read", "clipboard-write"] });
  await openChat(page, boris);
  await chooseFromMenu(bubble(page, "Адрес"), "msg_copy");
  expect(await page.evaluate(() => navigator.clipboard.readText())).toBe("Адрес");

  const replyBar = page.locator('[data-action="composer-helper-menu"]');
  // The two items are two ways to end a reply, and each round sets up its own. The chat is
  // scrolled in between, so that showing the message has to bring it back.
  for (const itemId of ["composer_helper_reply_another", "composer_helper_cancel"]) {
    await chooseFromMenu(bubble(page, "Адрес"), "msg_reply");
    await scrollChatTo(page, -1);
    await replyBar.click();
    await menuItem(page, "composer_helper_show_message").click();
    await expect(bubble(page, "Адрес")).toBeInViewport();
    await replyBar.click();
    await menuItem(page, itemId).click();
    await expect(replyBar).toBeHidden();
  }
});

test("a waiting message is given a new time", async ({ anna, boris, seed, gateway, openAs }) => {
  seed.message(boris, anna, "Напомни");
  // A fixed clock makes the proposed time predictable and lets the test pass the waiting time at
  // once.
  const page = await openAs(anna, { prepare: (page) => page.clock.install({ time: "2030-05-01T10:00" }) });
  await openChat(page, boris);
  await composer(page).fill("Пора");
  await chooseFromMenu(page.locator('[data-action="composer-send"]'), "composer_send_schedule");
  await dialogButton(page, "Запланировать").click();

  await chooseFromMenu(bubble(page, "Пора"), "msg_schedule_edit");
  // The dialog had proposed about an hour ahead of 10:00, hence 11:0 and any last digit.
  await expect(page.getByLabel("Дата и время")).toHaveValue(/^2030-05-01T11:0/);
  await page.getByLabel("Дата и время").fill("2030-05-01T10:10");
  await dialogButton(page, "Сохранить").click();
  // The string means 11 minutes, not 11 hours: the clock goes from 10:00 to 10:11, past the new
  // time of 10:10 but well short of the old one. The send therefore proves that the change was
  // kept.
  await page.clock.fastForward("11:00");
  expect(await gateway.waitFor("send")).toMatchObject({ text: "Пора" });
});

test("each item of a contact's menu reaches its effect", async ({ anna, boris, seed, gateway, openAs }) => {
  // An unread message is needed for the contact's menu to have something to mark as read.
  seed.message(boris, anna, "Привет", { unread: true });
  const page = await openAs(anna);
  const contact = row(page, boris.id);

  await chooseFromMenu(contact, "mark_read");
  expect(await gateway.waitFor("message_read")).toMatchObject({ peer: boris.id });

  const chooser = page.waitForEvent("filechooser");
  await chooseFromMenu(contact, "avatar_set");
  await (await chooser).setFiles({ name: "б.jpg", mimeType: "image/jpeg", buffer: await drawLandscape(1, 64, 64) });
  await expect(contact.locator(".avatar")).toHaveClass(/avatar-img/);
  await chooseFromMenu(contact, "avatar_remove");
  await expect(contact.locator(".avatar")).not.toHaveClass(/avatar-img/);

  await chooseFromMenu(contact, "profile");
  await expect(page.locator(".profile-name")).toHaveText("Борис");
  // The profile was opened from the menu, and the tab leads back to the contacts for the next
  // items.
  await sidebarTab(page, "Контакты").click();
  await chooseFromMenu(contact, "open");
  await expect(bubble(page, "Привет")).toBeVisible();
  await chooseFromMenu(contact, "chat_select_messages");
  // Choosing from the contact's menu starts the selection with a message already in it.
  await expect(page.locator(".msg-selected")).toContainText("Привет");

  await chooseFromMenu(contact, "chat_clear");
  await dialogButton(page, "Очистить").click();
  await expect(page.getByText("Привет")).toHaveCount(0);

  await chooseFromMenu(contact, "archive_toggle");
  expect(await gateway.waitFor("prefs_set")).toMatchObject({ values: { chat_archived: [`dm:${boris.id}`] } });
  await chooseFromMenu(contact, "block_toggle");
  // The notice after a block offers to take it back, so the gateway gets the value true first and
  // then false.
  await page.getByRole("button", { name: "Отмена" }).click();
  await expect.poll(() => gateway.received("block_set")).toMatchObject([{ value: true }, { value: false }]);
});

test("a refused block ends the notice that told it as done, and a refused mute leaves that alone", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  const page = await openAs(anna);
  const contact = row(page, boris.id);
  for (const request of ["mute", "block"]) {
    // Both requests are lost on the way, so no real answer interferes with the refusals that are
    // pushed by hand below.
    gateway.loseRequest(`${request}_set`, anna);
    await chooseFromMenu(contact, `${request}_toggle`);
  }
  // The mute is refused first, and the newer notice about the block has to stay. When the block
  // itself is refused, its notice gives way to the failure.
  for (const [refused, status] of Object.entries({ mute: "Заблокировано", block: "Не удалось изменить блокировку" })) {
    gateway.push(anna, { type: `${refused}_set_result`, ok: false, peer: boris.id });
    // This message follows the refusal on the same connection, so once the row shows it, the
    // refusal has been handled too. The status is read right after that.
    seed.message(boris, anna, status, { live: true });
    await expect(contact).toContainText(status);
    // Without a wait, since every notice ends after a while.
    expect(await statusLine(page).textContent()).toContain(status);
  }
});

test("a board's menu adds and removes members, and lets one leave", async ({ anna, boris, seed, gateway, openAs }) => {
  const vera = seed.user("Вера");
  // Two boards are needed: Anna manages the members of the first and leaves the second.
  const [own, other] = [seed.board("Новости", [anna, vera]), seed.board("Афиша", [boris, anna])];
  const page = await openAs(anna);
  await sidebarTab(page, "Каналы").click();

  await chooseFromMenu(row(page, own.id), "board_add_members");
  // The known name and the unknown one are entered together, with a space after each, and the
  // unknown one is marked as bad.
  await page.locator("#members-add-entry").fill("@boris @nobody ");
  await expect(page.locator('.chips > [data-status="bad"]')).toContainText("@nobody");
  await dialogButton(page, "Добавить").click();
  await expect(page.locator(".modal-warn")).toContainText("Исправьте участников: @nobody");
  // The key removes the bad chip along with the button that had the focus. The next Enter still
  // submits, so the focus must have moved to a place in the dialog where that key counts.
  await dialogButton(page, "Удалить: @nobody").press("Enter");
  await page.keyboard.press("Enter");
  // Boris is the sole member in the request, so the name that was removed has not been sent along.
  expect(await gateway.waitFor("board_add")).toMatchObject({ board_id: own.id, members: [boris.id] });
  await expect(page.locator(".modal")).toBeHidden();

  await chooseFromMenu(row(page, own.id), "board_remove_members");
  await page.locator("#members-remove-input").fill(vera.id);
  await page.keyboard.press("Enter");
  expect(await gateway.waitFor("board_remove")).toMatchObject({ board_id: own.id, members: [vera.id] });
  await expect(page.locator(".modal")).toBeHidden();

  await chooseFromMenu(row(page, other.id), "board_leave");
  await expect(page.locator(".modal-title")).toHaveText("Покинуть доску?");
  await dialogButton(page, "Выйти").click();
  await expect(row(page, other.id)).toBeHidden();

  await chooseFromMenu(row(page, own.id), "room_clear");
  await dialogButton(page, "Очистить").click();
  await gateway.waitFor("room_clear");

  await chooseFromMenu(row(page, own.id), "board_profile");
  await expect(page.locator(".profile-name")).toHaveText("Новости");
});

test("the tools menu opens every page, makes a folder and signs out", async ({ anna, gateway, openAs }) => {
  const page = await openAs(anna);
  const titles = {
    sidebar_profile: "Профиль",
    sidebar_search: "Поиск",
    sidebar_files: "Файлы",
    sidebar_info: "Info",
    sidebar_create_chat: "Создать чат",
    sidebar_create_board: "Создать доску",
  };
  for (const [itemId, title] of Object.entries(titles)) {
    await chooseTool(page, itemId);
    await expect(pageTitle(page)).toHaveText(title);
    // Each page is left again, so the next title cannot be matched by a page that was already
    // open.
    await sidebarTab(page, "Контакты").click();
  }

  // The folder's name is asked for in a browser prompt. The listener has to be in place before the
  // click, as Playwright dismisses a dialog that has none.
  page.once("dialog", (question) => question.accept("Работа"));
  await chooseTool(page, "folder_create");
  expect(await gateway.waitFor("prefs_set")).toMatchObject({
    values: { chat_folders: { folders: [{ title: "Работа" }] } },
  });

  // Signing out ends the session, so it has to come after the other tools.
  await chooseTool(page, "sidebar_logout");
  await gateway.waitFor("logout");
});
