/*
 * Tests the pages beside the chat: profile, sessions, info, the forms for groups and boards, and
 * the panel of a group. Most open a page by its function key or by a button, fill it in, and
 * compare what the page shows with what the gateway received. Several let something happen in the
 * middle of an action, such as an incoming message, a lost connection or a member leaving, and
 * check that the user's input survives. The gateway's holds, losses and outages are therefore set
 * up just before the step they are meant to hit.
 */
import { expect, type Page } from "@playwright/test";
import { drawLandscape } from "../../dev/gateway/demo/pictures";
import { findAccessibilityFaults } from "../support/accessibility";
import { composer, openChat, openChatToWrite } from "../support/chat";
import { standInMeetingService } from "../support/device/meeting";
import { setTabHidden } from "../support/device/visibility";
import { test } from "../support/fixture";
import { chatRow, line, sidebarTab, statusLine } from "../support/locators";
import { chooseFromMenu } from "../support/menus";
import { openPage } from "../support/pages";
import { openTab } from "../support/sign-in";

/**
 * Looks only inside the open page and for the exact name, so that buttons of the chat or with
 * longer names don't match.
 */
const button = (page: Page, name: string) => page.locator(".page").getByRole("button", { name, exact: true });

/**
 * Returns a locator, which is resolved anew at each use, so it stays usable when the panel is
 * redrawn.
 */
async function openPanel(page: Page, chat: Parameters<typeof openChat>[1]) {
  await openChat(page, chat);
  await page.locator(".chat-info-btn").click();
  return page.locator(".right-col .page");
}

test("an edited profile and a new avatar reach a contact, who can write from the contact page", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  seed.message(anna, boris, "Привет");
  const [own, other] = await Promise.all([openAs(anna), openAs(boris, { phone: true })]);
  // Boris has the contact page open before anything changes, so the checks below show live updates
  // and not a fresh load.
  await openChat(other, anna);
  await other.locator(".chat-info-btn").click();

  await openPage(own, "F2", "Профиль");
  // Waits until the form has been filled with the stored name. Otherwise loading could overwrite
  // what is typed next.
  await expect(own.getByLabel("Имя")).toHaveValue("Анна");
  await own.getByLabel("О себе").fill("Рисую карты");
  await own.getByLabel("Имя").fill("Анна Петрова");
  await own.keyboard.press("Enter");
  await expect(statusLine(own)).toContainText("Профиль сохранён");
  // The promise is taken before the click and awaited after it. Waiting only afterwards could miss
  // the event.
  const chooser = own.waitForEvent("filechooser");
  await button(own, "Загрузить…").click();
  const photo = { name: "me.jpg", mimeType: "image/jpeg", buffer: await drawLandscape(1, 200, 200) };
  // As on a phone, where the file chooser covers the page.
  await setTabHidden(own, true);
  await (await chooser).setFiles(photo);
  // Read while the tab still counts as hidden: choosing the file must start the upload even then.
  await expect(statusLine(own)).toHaveText("Аватар загружается…");
  await setTabHidden(own, false);
  await expect(own.locator(".profile-avatar-btn")).toHaveClass(/avatar-img/);

  await expect(other.locator(".profile-name")).toHaveText("Анна Петрова");
  await expect(other.locator(".profile-bio-text")).toHaveText("Рисую карты");
  await expect(other.locator(".profile-avatar-btn")).toHaveClass(/avatar-img/);
  // Removing the avatar has to reach the contact as well, whose page has not been reloaded.
  await button(own, "Удалить").click();
  await expect(other.locator(".profile-avatar-btn")).not.toHaveClass(/avatar-img/);

  await button(other, "Сообщение").click();
  await expect(other.locator(".chat-lines").getByText("Привет")).toBeVisible();
});

test("a new avatar that was lost with the connection is sent again after the return", async ({
  anna,
  gateway,
  openAs,
}) => {
  const page = await openAs(anna);
  await openPage(page, "F2", "Профиль");
  const chooser = page.waitForEvent("filechooser");
  await button(page, "Загрузить…").click();
  // Set before the file is chosen, because the request leaves soon after.
  gateway.loseRequest("avatar_set");
  const photo = { name: "me.jpg", mimeType: "image/jpeg", buffer: await drawLandscape(1, 200, 200) };
  await (await chooser).setFiles(photo);
  // By now the request has left the page, so the connection breaks with the upload unanswered.
  // Dropping the sockets earlier would test a request that was never made.
  await gateway.waitFor("avatar_set", anna);
  gateway.dropSockets();
  // This status can come only from a second attempt on the new connection.
  await expect(statusLine(page)).toHaveText("Аватар обновлён");
  await expect(page.locator(".profile-avatar-btn")).toHaveClass(/avatar-img/);
});

test("a browser that gives out noise for pictures sends no avatar, and the user is told", async ({
  anna,
  gateway,
  openAs,
}) => {
  // An init script runs before the app's own code, so the app never gets the real method.
  const prepare = (page: Page) =>
    page.addInitScript(() => {
      // Random bytes, four for each pixel, replace what was drawn. One call of getRandomValues
      // fills at most 65,536 bytes, so a single read may cover up to 16,384 pixels, such as 128 by
      // 128.
      CanvasRenderingContext2D.prototype.getImageData = (_left, _top, width, height) =>
        new ImageData(crypto.getRandomValues(new Uint8ClampedArray(4 * width * height)), width, height);
    });
  const page = await openAs(anna, { prepare });
  await openPage(page, "F2", "Профиль");
  const chooser = page.waitForEvent("filechooser");
  await button(page, "Загрузить…").click();
  const photo = { name: "me.jpg", mimeType: "image/jpeg", buffer: await drawLandscape(1, 200, 200) };
  await (await chooser).setFiles(photo);
  await expect(statusLine(page)).toHaveText("Не удалось загрузить аватар: Не удалось прочитать изображение");
  expect(gateway.received("avatar_set")).toEqual([]);
});

test("the theme and the skin apply at once", async ({ anna, openAs }) => {
  const page = await openAs(anna);
  // Reads the computed custom property from a button, so it changes only when the styles really
  // apply and not when just a setting is stored.
  const accent = () =>
    button(page, "Сохранить").evaluate((save) => getComputedStyle(save).getPropertyValue("--accent"));
  await openPage(page, "F2", "Профиль");
  await button(page, "Светлый").click();
  expect(await findAccessibilityFaults(page, ".page")).toEqual([]);
  const light = await accent();

  await button(page, "Тёмный").click();
  await expect(page.locator("html")).toHaveAttribute("data-theme", "dark");
  const dark = await accent();
  expect(dark).not.toBe(light);

  await page.getByLabel("Скин интерфейса").selectOption("velmora-exact");
  // Polled because choosing an option does not wait for the skin's styles to take effect.
  await expect.poll(accent).not.toBe(dark);
});

test("the other sessions are ended from the sessions page", async ({ anna, gateway, openAs }) => {
  // Connecting and leaving at once makes a session that is known but not active, which the list
  // shows as "Недавно".
  const other = await gateway.connectAs(anna);
  other.disconnect();
  const page = await openAs(anna);
  await openPage(page, "F2", "Профиль");
  await button(page, "Открыть сессии").click();
  await expect(page.locator(".profile-session-chip")).toHaveText(["Текущее", "Недавно"]);

  // The second click must not ask again: one request is expected at the end, and the page reports
  // one device.
  await button(page, "Выйти на других устройствах").dblclick();
  await expect(page.getByText("Других активных устройств сейчас нет.")).toBeVisible();
  await expect(page.locator(".page")).toContainText("Другие устройства отключены: 1.");
  await expect(button(page, "Выйти на других устройствах")).toBeDisabled();
  expect(gateway.received("sessions_logout_others")).toHaveLength(1);
});

test("in an outage Info says so, and what needs the server cannot be pressed", async ({
  anna,
  boris,
  gateway,
  openAs,
}) => {
  const page = await openAs(anna, standInMeetingService().device);
  const call = page.getByRole("button", { name: "Аудиозвонок" });
  await openChatToWrite(page, boris);
  // Seen enabled while the server is up, so that the disabled state later is due to the outage.
  // The same goes for the list's button below.
  await expect(call).toBeEnabled();
  await openPage(page, "F2", "Профиль");
  await button(page, "Открыть сессии").click();
  await expect(button(page, "Обновить список")).toBeEnabled();

  gateway.goDown();
  await expect(button(page, "Обновить список")).toBeDisabled();
  await button(page, "К профилю").click();
  await expect(button(page, "Открыть сессии")).toBeDisabled();
  await openPage(page, "F5", "Создать чат");
  await expect(button(page, "Создать")).toBeDisabled();
  await openPage(page, "F1", "Info");
  await expect(page.locator(".info-meta")).toContainText("нет связи");
  // Closes the page and brings back the chat with its call button.
  await page.keyboard.press("Escape");
  await expect(call).toBeDisabled();
});

test("a group is created from its form, which incoming frames leave alone", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  const page = await openAs(anna);
  await openPage(page, "F5", "Создать чат");
  // Enter on the empty form gives a warning and keeps the page open. The typing that follows needs
  // the focus to be in the name field still.
  await page.keyboard.press("Enter");
  await expect(page.locator(".page-warn")).toHaveText("Введите название чата");

  await page.keyboard.type("По");
  // Arrives in the middle of the word. The second half is typed without a click, so "Поход" comes
  // out whole only if the frame moved neither focus nor text.
  seed.message(boris, anna, "Ты где?", { live: true });
  await expect(page.locator(".sidebar")).toContainText("Ты где?");
  await page.keyboard.type("ход");
  await page.getByLabel("Правила (опционально)").fill("Без опозданий");
  await page.locator("#group-members-entry").fill(boris.id);
  // With something in the members field, Enter turns it into a chip and does not submit. The same
  // key submits below, when the field is empty again.
  await page.keyboard.press("Enter");
  await expect(page.locator("#group-members-chips > *")).toHaveCount(1);
  expect(gateway.received("group_create")).toEqual([]);

  await page.keyboard.press("Enter");
  await expect(page.locator(".page-create")).toBeHidden();
  expect(gateway.received("group_create")).toMatchObject([{ name: "Поход", rules: "Без опозданий" }]);
});

test("a half-filled form stays when another tab creates a group", async ({ anna, openAs }) => {
  const first = await openAs(anna);
  const second = await openTab(first, anna);
  for (const page of [first, second]) await openPage(page, "F5", "Создать чат");
  await first.locator("#group-name").fill("Дача");
  await second.locator("#group-name").fill("Поход");
  await second.keyboard.press("Enter");
  await expect(second.locator(".page-create")).toBeHidden();
  // The first tab has heard of the new group, so its form was not left alone merely because the
  // news had yet to arrive.
  await expect(statusLine(first)).toHaveText("Чат создан: Поход");
  await expect(first.locator("#group-name")).toHaveValue("Дача");
  await expect(first.locator(".page-create")).toBeVisible();
});

for (const width of [1440, 820]) {
  test(`at ${width} px a new board is listed, and nothing typed next goes to the chat that was open before`, async ({
    anna,
    boris,
    seed,
    openAs,
  }) => {
    // Fifteen boards fill the list, so the new one has to be brought into view and not only added.
    for (let board = 1; board <= 15; board++)
      seed.message(anna, seed.board(`Клуб ${board}`, [anna]), "Собрание в среду");
    const page = await openAs(anna, { viewport: { width, height: 900 } });
    await page.locator(".sidebar-search-input").fill(boris.id);
    await openChatToWrite(page, boris);
    await openPage(page, "F6", "Создать доску");
    await page.keyboard.type("Новости");
    await page.keyboard.press("Enter");
    await expect(page.locator(".sidebar .row", { hasText: "Новости" })).toBeInViewport();
    // Typed right after the form has closed, wherever the focus went. The draft of the earlier
    // chat must stay empty.
    await page.keyboard.type("Всем привет");
    await expect(composer(page)).toBeEmpty();
  });
}

test("who submits too early is asked to wait only until the members are checked", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  const group = seed.group("Дача", [anna]);
  const page = await openAs(anna);
  const request = page.getByText("Проверяем участников… подождите");
  // Holds back the answers to lookups and returns the function that lets them through, which keeps
  // the check of the members open for as long as the test needs.
  const answerLookups = gateway.holdReplies("search_result");
  await openPage(page, "F5", "Создать чат");
  await page.keyboard.type("Поход");
  await page.locator("#group-members-entry").fill(boris.id);
  // The button stays under the pointer.
  const { x = 0, y = 0 } = (await button(page, "Создать").boundingBox()) ?? {};
  // Clicks by coordinates, here and again after the answer. If the notice moved the button away
  // when it came or went, the second click would miss it.
  await page.mouse.click(x + 16, y + 16);
  await expect(request).toBeVisible();
  answerLookups();
  await expect(request).toBeHidden();
  await page.mouse.click(x + 16, y + 16);
  await expect(page.locator(".page-create")).toBeHidden();

  // These answers are not released, so the notice can go away only because the unchecked member is
  // taken out of the list.
  gateway.holdReplies("search_result");
  await sidebarTab(page, "Группы").click();
  await chooseFromMenu(chatRow(page, group.id), "group_add_members");
  await page.locator("#members-add-entry").fill(boris.id);
  await page.getByRole("button", { name: "Добавить", exact: true }).click();
  await expect(request).toBeVisible();
  await page.getByRole("button", { name: `Удалить: ${boris.id}`, exact: true }).click();
  await expect(request).toBeHidden();
});

test("on a phone with no chat open, the sidebar gives way to a creation form", async ({ anna, gateway, openAs }) => {
  const page = await openAs(anna, { phone: true });
  await sidebarTab(page, "Меню").tap();
  await page.locator(".sidebar .row", { hasText: "Создать группу" }).tap();
  await expect(page.locator(".sidebar")).toBeHidden();
  await page.getByLabel("Название").fill("Дача");
  await button(page, "Создать").tap();
  expect(await gateway.waitFor("group_create")).toMatchObject({ name: "Дача" });
  // Once the group exists, the sidebar is back and shows it without scrolling.
  await expect(page.locator(".sidebar .row", { hasText: "Дача" })).toBeInViewport();
});

test("Enter on the cancel button creates no board, and the form is empty the next time", async ({
  anna,
  gateway,
  openAs,
}) => {
  const page = await openAs(anna);
  await openPage(page, "F6", "Создать доску");
  await page.keyboard.type("Черновик");
  // press puts the focus on the button first. Enter must then count for the button and not submit
  // the form that surrounds it.
  await button(page, "Отмена").press("Enter");
  await expect(page.locator(".page-create")).toBeHidden();

  await openPage(page, "F6", "Создать доску");
  await expect(page.getByLabel("Название")).toBeEmpty();
  await page.keyboard.type("Новости");
  await page.getByLabel("Хэндл (опционально)").fill("@anna");
  // The handle belongs to Anna, so the server refuses. Two clicks may still make only one request.
  await button(page, "Создать").dblclick();
  await expect(page.locator(".page-warn")).toHaveText("Хэндл уже занят");
  await page.getByLabel("Хэндл (опционально)").fill("@news");
  await page.keyboard.press("Enter");
  await expect(page.locator(".page-create")).toBeHidden();
  // One refused attempt and one that succeeded. A third entry would mean that the double click was
  // sent twice.
  expect(gateway.received("board_create").map(({ name }) => name)).toEqual(["Новости", "Новости"]);
});

test("the owner manages a group in the right panel", async ({ anna, boris, seed, gateway, openAs }) => {
  const group = seed.group("Дача", [anna, boris]);
  const vera = seed.user("Вера");
  seed.message(boris, group, "Привет");
  const page = await openAs(anna, { permissions: ["clipboard-read", "clipboard-write"] });
  const panel = await openPanel(page, group);
  const member = (id: string) => panel.locator(`[data-member-id="${id}"]`);

  // Typed key by key, so that the request to join arrives between two parts of one description.
  await panel.getByLabel("Описание").pressSequentially("Шашлык");
  await (await gateway.connectAs(vera)).send({ type: "group_join_request", group_id: group.id });
  await expect(member(vera.id)).toBeVisible();
  // Goes on without a click: the redrawn member list must have left focus, caret and text in
  // place.
  await page.keyboard.type(" в субботу");
  await button(page, "Сохранить").click();
  // Polls the seeded record itself, which the gateway updates when the change arrives.
  await expect.poll(() => group.description).toBe("Шашлык в субботу");
  await expect(button(page, "Сохранить")).toBeDisabled();

  await member(vera.id).getByText("Принять").click();
  await expect(panel.getByText("Нет заявок")).toBeVisible();
  await member(boris.id).getByText("Запретить писать").click();
  await expect(member(boris.id)).toContainText("Запрет писать");

  await button(page, "Копировать").click();
  await expect(button(page, "Скопировано")).toBeVisible();
  expect(await page.evaluate(() => navigator.clipboard.readText())).toBe(group.id);
  // The confirmation on the button is temporary and its usual label returns.
  await expect(button(page, "Копировать")).toBeVisible();

  await member(boris.id).getByText("Удалить").click();
  await page.locator(".modal .btn-danger").click();
  await expect(member(boris.id)).toBeHidden();

  await member(anna.id).getByText("Профиль").click();
  // The profile opens in place of the chat, and the panel closes with it.
  await expect(page.locator(".chat-host .profile-name")).toHaveText("Анна");
  await expect(panel).toBeHidden();
});

test("Back on a phone closes the dialog, the emojis, the chat and the page on show, and only then leaves the app", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  await seed.picture(boris, anna, { name: "Лес.jpg" });
  const page = await openAs(anna, { phone: true });
  const viewer = page.locator(".modal-viewer");

  await openChat(page, boris);
  await page.locator(".chat-lines img").first().tap();
  await expect(viewer).toBeVisible();
  // Each Back may undo one layer only, so the next layer is checked after every step.
  await page.goBack();
  await expect(viewer).toBeHidden();
  await page.getByRole("button", { name: "Открыть эмодзи" }).tap();
  await expect(page.locator(".emoji-popover")).toBeVisible();
  await page.goBack();
  await expect(page.locator(".emoji-popover")).toBeHidden();
  await expect(page.locator(".chat-lines")).toBeVisible();
  await page.goBack();
  await expect(sidebarTab(page, "Меню")).toBeVisible();

  // A page that was closed by its own arrow must not make Back do nothing at home.
  await sidebarTab(page, "Меню").tap();
  await page.getByText("Профиль", { exact: true }).tap();
  await page.locator('[data-action="nav-back"]').tap();
  await page.goBack();
  // The blank page is where the tab stood before the app was loaded. One Back must get there, so
  // closing the page by its arrow may leave no entry of its own in the history.
  await expect(page).toHaveURL("about:blank");
});

test("Back ends a selection before the chat, ends no call, and closes nothing when the address gets a fragment", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  seed.message(boris, anna, "Позвони");
  await gateway.connectAs(boris);
  const page = await openAs(anna, { phone: true, ...standInMeetingService().device });
  const call = page.locator(".modal-call");
  await openChat(page, boris);
  // Changing the fragment adds a history entry without loading the page. The next steps work in
  // the chat, so they fail if this has closed it.
  await page.evaluate(() => {
    location.hash = "top";
  });

  await chooseFromMenu(line(page, "Позвони"), "msg_select_toggle");
  await expect(page.locator(".chat-selection-count")).toBeVisible();
  await page.goBack();
  await expect(page.locator(".chat-selection-count")).toBeHidden();

  await page.getByRole("button", { name: "Аудиозвонок" }).click();
  await expect(call).toBeVisible();
  // Twice, so that a first Back that is merely absorbed does not let the second one through to the
  // call.
  for (const _ of ["once", "again"]) await page.goBack();
  await expect(call).toBeVisible();

  await call.getByRole("button", { name: "Отменить" }).click();
  await expect(line(page, "Позвони")).toBeVisible();
  // After the call, a single Back has to lead from the chat to the list: the earlier ones must not
  // have been used up or left over.
  await page.goBack();
  await expect(sidebarTab(page, "Меню")).toBeVisible();
});

test("a press on a group's member reaches them although somebody above leaves", async ({
  anna,
  seed,
  gateway,
  openAs,
}) => {
  const [leaver, aimedAt] = [seed.user("Вера"), seed.user("Глеб")];
  // Ten more members make the list long enough for rows to follow below the one that is aimed at.
  const others = Array.from({ length: 10 }, (_, index) => seed.user(`Участник ${index}`));
  const group = seed.group("Дача", [anna, leaver, aimedAt, ...others]);
  const page = await openChatToWrite(await openAs(anna, { viewport: { width: 1440, height: 900 } }), group);
  await page.locator('[data-action="chat-profile-open"]').click();
  const row = ({ id }: typeof leaver) => page.locator(`.right-col [data-member-id="${id}"]`);
  // Puts the pointer in place without pressing, so that the press and the release can be sent
  // apart.
  await row(aimedAt).getByRole("button", { name: "Удалить" }).hover();
  const other = await gateway.connectAs(leaver);
  await page.mouse.down();
  await other.send({ type: "group_leave", group_id: group.id });
  // The row above is gone while the button is held down, and the rows below would now move up
  // under the pointer. The release must still count for the member on whom the press began.
  await expect(row(leaver)).toHaveCount(0);
  await page.mouse.up();
  // The question names the member by id, so a neighbour who slipped under the pointer would be
  // noticed.
  await expect(page.getByText(`Удалить ${aimedAt.id} из чата?`)).toBeVisible();
});
