/*
 * These tests check that controls, fields and messages stay visible and usable where space is
 * short: small or zoomed viewports, a phone's keyboard, long names and enlarged text. Browser zoom
 * is imitated by a smaller viewport, and the keyboard by a replaced visual viewport height. The
 * helpers at the top measure inside the page, by client and scroll heights or by asking which
 * element lies at a point. Tests act first, wait for a visible sign that the page has reacted, and
 * then compare sizes or positions.
 */
import { chromium, expect, type Locator, type Page } from "@playwright/test";
import { drawLandscape } from "../../dev/gateway/demo/pictures";
import { afterPaint, composer, openChat, openChatToWrite, sendButton } from "../support/chat";
import { standInMeetingService } from "../support/device/meeting";
import { fileRow, shareFile } from "../support/files";
import { test } from "../support/fixture";
import { chatRow, sidebarTab, statusLine } from "../support/locators";
import { chooseFromMenu, menu, openMenuOn } from "../support/menus";
import { openPage } from "../support/pages";
import { signIn } from "../support/sign-in";
import { openInViewer, viewer } from "../support/viewer";

/**
 * The file dialog and the forward dialog both have a button of this name, so one of them has to be
 * closed before the other is used.
 */
const confirmButton = (page: Page) => page.getByRole("button", { name: "Отправить", exact: true });
/**
 * clientHeight counts padding but neither borders nor a horizontal scrollbar, and it is a whole
 * number.
 */
const heightOf = (page: Page, selector: string) => page.locator(selector).evaluate((element) => element.clientHeight);

/** The status line shows all of its words. */
async function expectWholeStatus(page: Page): Promise<void> {
  const { clientHeight, scrollHeight } = await statusLine(page).evaluate((line) => ({
    clientHeight: line.clientHeight,
    scrollHeight: line.scrollHeight,
  }));
  expect(clientHeight).toBe(scrollHeight);
}

/** The keyboard lies over the page, which keeps its size. */
async function openKeyboard(page: Page, heightAbove: number): Promise<void> {
  // The getter is replaced on the prototype, and the event makes the app's listeners read it
  // again. It stays replaced until the page is loaded anew, even when a field loses focus.
  await page.evaluate((height) => {
    Object.defineProperty(VisualViewport.prototype, "height", { get: () => height });
    visualViewport?.dispatchEvent(new Event("resize"));
  }, heightAbove);
  // The class shows that the app has noticed the keyboard; positions measured earlier could belong
  // to the old layout.
  await expect(page.locator("html")).toHaveClass(/kbd-open/);
}

async function choosePhoto(page: Page, name = "Озеро.jpg"): Promise<void> {
  // The wait starts before the click, since an event that fires before anybody listens is lost.
  const chooser = page.waitForEvent("filechooser");
  await page.getByRole("button", { name: "Прикрепить файл" }).click();
  const buffer = await drawLandscape(1, 640, 480);
  await (await chooser).setFiles({ name, mimeType: "image/jpeg", buffer });
  // Focus in the caption is the sign that the dialog has opened and taken the file.
  await expect(page.getByLabel("Описание")).toBeFocused();
}

/** The whole field in use can be seen: no button, warning or edge lies over it. */
async function expectFieldInSight(page: Page, id: string): Promise<void> {
  // With :focus in the selector the check also fails when the field has lost the focus.
  const field = page.locator(`#${id}:focus`);
  await expect(field).toBeInViewport({ ratio: 1 });
  const uncovered = field.evaluate((element) => {
    const { left, top, bottom } = element.getBoundingClientRect();
    // Without a visual viewport this is 0, and the check fails instead of passing by accident.
    const bottomInSight = visualViewport?.height ?? 0;
    // Two points are tried, 2 px inside the upper and the lower edge. For a field from 270 to 310
    // with 290 px above the keyboard, 272 is in sight but 308 is not, so the field fails.
    // contains() also accepts the element itself.
    return [top + 2, bottom - 2].every(
      (y) => y < bottomInSight && element.contains(document.elementFromPoint(left + 20, y)),
    );
  });
  expect(await uncovered, `#${id} is not covered`).toBe(true);
}

test("at twice the size the messages keep their room between a pinned bar and a long draft", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  seed.messages(boris, anna, 30);
  // This is a window of 1366 by 650 px at a zoom of 200%: half of each side.
  const page = await openAs(anna, { viewport: { width: 683, height: 325 } });
  await openChat(page, boris);
  await openMenuOn(page.locator(".msg-text").last());
  await menu(page).getByText("Закрепить", { exact: true }).click();
  await expect(page.locator(".chat-pinned")).toBeVisible();
  // The pinned bar takes room from the messages, which must keep at least 85 px. A long draft or a
  // reply may later shrink that to 30.
  expect(await heightOf(page, ".chat-host")).toBeGreaterThanOrEqual(85);

  await composer(page).fill("раз\nдва\nтри\nчетыре");
  // The field grows with its four lines, so the test waits for this before it measures what is
  // left for the messages.
  await expect.poll(() => heightOf(page, ".input-wrap textarea")).toBeGreaterThan(90);
  expect(await heightOf(page, ".chat-host")).toBeGreaterThanOrEqual(30);

  await openMenuOn(page.locator(".msg-text").last());
  await menu(page).getByText("Ответить", { exact: true }).click();
  await expect(page.locator(".composer-helper")).toBeVisible();
  expect(await heightOf(page, ".chat-host")).toBeGreaterThanOrEqual(30);
});

test("a long post leaves its preview in sight on a low screen", async ({ anna, boris, seed, openAs }) => {
  const board = seed.board("Новости", [anna, boris]);
  const page = await openAs(anna, { viewport: { width: 1366, height: 650 } });
  await openChatToWrite(page, board);
  await page.locator('[data-action="board-editor-toggle"]').click();
  // The lines are numbered 0 to 13. Once the preview shows 13, it has rendered the whole draft and
  // its position can be measured.
  await composer(page).fill(Array.from({ length: 14 }, (_, line) => `- Строка ${line}`).join("\n"));
  await expect(page.locator(".board-editor-preview-body")).toContainText("Строка 13");
  const actions = await page.locator(".board-editor-actions").boundingBox();
  const preview = await page.locator(".board-editor-preview").boundingBox();
  // The distance runs from the preview's top to the top of the buttons: with the preview at 300,
  // buttons at 350 would leave 50 px and fail.
  expect((actions?.y ?? 0) - (preview?.y ?? 0)).toBeGreaterThanOrEqual(60);
});

test("the field for a board's post shows its whole placeholder on a phone", async ({ anna, boris, seed, openAs }) => {
  const board = seed.board("Новости", [anna, boris]);
  const page = await openAs(anna, { phone: true, viewport: { width: 360, height: 640 } });
  await openChatToWrite(page, board);
  const [room, needed] = await composer(page).evaluate((field: HTMLTextAreaElement) => {
    const { font, paddingLeft, paddingRight } = getComputedStyle(field);
    // A canvas measures the placeholder in the field's own font, because the DOM offers no width
    // for placeholder text.
    const pen = new OffscreenCanvas(1, 1).getContext("2d");
    if (pen) pen.font = font;
    // clientWidth includes the padding, which text can't use: 240 px with 12 px on both sides
    // leaves room for 216.
    const room = field.clientWidth - Number.parseFloat(paddingLeft) - Number.parseFloat(paddingRight);
    // If no canvas context can be had, the needed width is infinite and the comparison below
    // fails.
    return [room, pen?.measureText(field.placeholder).width ?? Number.POSITIVE_INFINITY];
  });
  expect(room).toBeGreaterThanOrEqual(needed);

  await composer(page).fill("Завтра");
  await expect(sendButton(page)).toBeVisible();
});

test("a board's post can be scheduled once the keyboard that wrote it has gone", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  const board = seed.board("Новости", [anna, boris]);
  // The browser's time zone has to be UTC, because the time filled in below is cut from a UTC
  // string and the field reads it as local time.
  const page = await openChatToWrite(await openAs(anna, { phone: true, timezoneId: "UTC" }), board);
  await page.locator('[data-action="board-editor-toggle"]').tap();
  await composer(page).tap();
  await openKeyboard(page, 450);
  await page.keyboard.type("Субботник");
  const time = page.getByLabel("Публикация");
  // The time can't be set while the keyboard is open.
  await expect(time).toBeDisabled();

  // The reported height stays at 450, so it is the loss of focus that has to bring the field back.
  await composer(page).blur();
  await expect(time).toBeEnabled();
  // One hour ahead in milliseconds. The first 16 characters are YYYY-MM-DDTHH:mm, the form such a
  // field takes, without seconds and the trailing Z.
  await time.fill(new Date(Date.now() + 3_600_000).toISOString().slice(0, 16));
  await page.getByRole("button", { name: "Запланировать" }).tap();
  await expect(page.locator(".board-sched-text")).toHaveText("Субботник");
});

test("a phone's header grows for a failure only", async ({ anna, boris, gateway, openAs }) => {
  const refusal = "Вы не участник этого чата (примите приглашение или попросите добавить вас)";
  const { device } = standInMeetingService();
  const page = await openChatToWrite(await openAs(anna, { ...device, phone: true }), boris);
  const height = await heightOf(page, ".hdr");
  gateway.push(anna, { type: "message_edited", id: 999, text: "" });
  await expect(statusLine(page)).toHaveText("Сообщение изменено (обновится после синхронизации)");
  // A harmless notice may be cut short, but it must not change the header's height and so push the
  // chat down.
  expect(await heightOf(page, ".hdr")).toBe(height);

  gateway.push(anna, { type: "message_edited", ok: false, reason: refusal });
  await expect(statusLine(page)).toContainText(refusal);
  // A failure is the opposite case: here the header may grow, as long as the reason can be read to
  // its end.
  await expectWholeStatus(page);
});

test("a phone says in full why the microphone doesn't work", async ({ anna, boris, openAs }) => {
  const page = await openChatToWrite(await openAs(anna, { phone: true }), boris);
  await page.locator(".composer-voice").tap();
  // The button arrives with the explanation, so waiting for it keeps the status from being
  // measured too early.
  await expect(page.getByRole("button", { name: "Освободить и повторить" })).toBeVisible();
  await expectWholeStatus(page);
});

test("the news of a file with a long name leaves a desktop's chat where it is", async ({ anna, boris, openAs }) => {
  const page = await openChatToWrite(await openAs(anna, { viewport: { width: 1000, height: 800 } }), boris);
  const height = await heightOf(page, ".hdr");
  // Six repeats make a name of more than 160 characters, too long for one line of the header.
  await choosePhoto(page, `${"Озеро в горах на рассвете, ".repeat(6)}.jpg`);
  await confirmButton(page).click();
  // The height is compared after the upload's own news has arrived, since that is the text that
  // could stretch the header.
  await expect(statusLine(page)).toContainText("Файл загружен");
  expect(await heightOf(page, ".hdr")).toBe(height);
});

test("a tap on the name in a phone's header opens the profile, and the buttons beside it still work", async ({
  anna,
  boris,
  openAs,
}) => {
  const page = await openChatToWrite(await openAs(anna, { phone: true }), boris);
  await page.getByRole("button", { name: "Меню чата" }).tap();
  await expect(menu(page)).toBeVisible();
  await page.keyboard.press("Escape");
  await expect(menu(page)).toBeHidden();

  const name = await page.getByRole("heading", { name: "Борис" }).boundingBox();
  // The tap goes to a point and not to an element, so it reaches whatever lies over the name
  // there, as a finger would.
  await page.touchscreen.tap((name?.x ?? 0) + 20, (name?.y ?? 0) + 10);
  await expect(page.getByText("О пользователе")).toBeVisible();
});

test("the list of chats offers no button that would open it", async ({ anna, boris, openAs }) => {
  const page = await openAs(anna, { phone: true });
  const button = page.locator(".nav-toggle");
  // The button is hidden while the list fills the screen, appears with an open chat, and goes
  // again once it has brought the list back.
  await expect(button).toBeHidden();
  await openChatToWrite(page, boris);
  await expect(button).toBeVisible();
  await button.tap();
  await expect(button).toBeHidden();
});

test("a wide photo grows when the phone is turned", async ({ anna, boris, seed, openAs }) => {
  // Awaiting within the loop keeps the order in which the pictures are sent.
  for (const name of ["Озеро.jpg", "Берег.jpg"]) await seed.picture(boris, anna, { name });
  const page = await openAs(anna, { phone: true });
  await openChat(page, boris);
  await openInViewer(page, "Озеро.jpg");
  const photo = page.locator(".viewer-img-loaded");
  await expect(photo).toHaveJSProperty("clientWidth", 390);
  await page.setViewportSize({ width: 844, height: 390 });
  // Upright, the photo is as wide as the screen, 390 px. A size kept from before the turn would
  // stay there, so a width above 480 proves that it was worked out anew.
  await expect.poll(() => photo.evaluate(({ clientWidth }) => clientWidth)).toBeGreaterThan(480);
});

test("the card of a document with a long name stays within the screen", async ({ anna, boris, seed, openAs }) => {
  const name = "Договор аренды нежилого помещения от двадцать пятого февраля.docx";
  await seed.file(boris, anna, { name, bytes: "docx" });
  const page = await openAs(anna, { phone: true });
  await openChat(page, boris);
  await openInViewer(page, name);
  await expect(viewer(page)).toBeInViewport({ ratio: 1 });
});

test("the emoji picker's search field stays on a small screen above the keyboard", async ({ anna, boris, openAs }) => {
  const page = await openAs(anna, { phone: true, viewport: { width: 360, height: 640 } });
  await openChatToWrite(page, boris);
  await page.getByRole("button", { name: "Открыть эмодзи" }).tap();
  const search = page.getByRole("dialog", { name: "Эмодзи" }).getByRole("searchbox");
  // The field is tapped before the keyboard opens, the same order as on a device.
  await search.tap();
  await openKeyboard(page, 340);
  await expect(search).toBeInViewport({ ratio: 1 });
});

test("a photo can be sent above the keyboard", async ({ anna, boris, openAs }) => {
  const page = await openAs(anna, { phone: true, viewport: { width: 375, height: 667 } });
  await openChatToWrite(page, boris);
  await choosePhoto(page);
  await openKeyboard(page, 400);
  const send = await confirmButton(page).boundingBox();
  // The lower edge is y plus height: a button at 350 that is 44 px high ends at 394 and passes,
  // while one at 360 ends at 404, under the keyboard.
  expect((send?.y ?? 0) + (send?.height ?? 0)).toBeLessThanOrEqual(400);
});

test("at one and a half times the size files and forwarded messages can be sent without scrolling", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  seed.message(boris, anna, "Электричка в 9:40");
  // A window of 1280 by 720 px at a zoom of 150% has about this many CSS pixels.
  const page = await openAs(anna, { viewport: { width: 853, height: 480 } });
  await openChat(page, boris);
  await choosePhoto(page);
  await expect(confirmButton(page)).toBeInViewport({ ratio: 1 });
  // The file dialog has to go first; otherwise its button would answer to the same name as the one
  // in the forward dialog.
  await page.getByRole("button", { name: "Отмена" }).click();

  await chooseFromMenu(page.locator(".msg-text"), "msg_forward");
  await expect(confirmButton(page)).toBeInViewport({ ratio: 1 });
});

test("above the keyboard a message can be forwarded, with a comment", async ({ anna, boris, seed, openAs }) => {
  seed.message(boris, anna, "Электричка в 9:40");
  const page = await openAs(anna, { phone: true, viewport: { width: 375, height: 667 } });
  await openChat(page, boris);
  await chooseFromMenu(page.locator(".msg-text"), "msg_forward");
  const comment = page.getByLabel("Добавить сообщение…");
  await comment.tap();
  await openKeyboard(page, 400);
  // The buttons are measured once, with the keyboard open, and both the comment and the list of
  // chats are held against this edge.
  const buttons = await confirmButton(page).boundingBox();
  const bottomOf = async (element: Locator) => {
    // A box is given even for an element scrolled out of sight, so visibility is checked before
    // the position is used.
    await expect(element).toBeInViewport({ ratio: 1 });
    const box = await element.boundingBox();
    return (box?.y ?? 0) + (box?.height ?? 0);
  };
  expect(await bottomOf(comment)).toBeLessThanOrEqual(buttons?.y ?? 0);

  // The focus passes from the comment to the search while the keyboard stays open, and a chat must
  // still be visible above the buttons.
  await page.getByRole("searchbox", { name: "Поиск контакта, чата или доски" }).tap();
  expect(await bottomOf(page.locator(".forward-row", { hasText: "Борис" }).first())).toBeLessThanOrEqual(
    buttons?.y ?? 0,
  );
});

test("a chat that is chosen to forward to stays under the finger", async ({ anna, boris, seed, openAs }) => {
  seed.message(boris, anna, "Электричка в 9:40");
  // Twelve groups make the list long enough for a change in its order or layout to move the row.
  for (let room = 1; room <= 12; room++) seed.group(`Поход ${room}`, [anna, boris]);
  const page = await openAs(anna, { phone: true, viewport: { width: 375, height: 667 } });
  await openChat(page, boris);
  await chooseFromMenu(page.locator(".msg-text"), "msg_forward");
  const row = page.locator(".forward-row", { hasText: "Борис" }).first();
  const expectToStayAtTap = async () => {
    const before = await row.boundingBox();
    await row.tap();
    // The comparison waits for a paint, so that a shift caused by the tap would already be in the
    // row's position.
    await afterPaint(page);
    expect((await row.boundingBox())?.y).toBe(before?.y);
  };
  // Two taps cover the row before it has been chosen and after.
  await expectToStayAtTap();
  await expectToStayAtTap();

  await page.getByRole("searchbox", { name: "Поиск контакта, чата или доски" }).tap();
  await openKeyboard(page, 400);
  // The row must hold still in the filter's layout too, with the search focused and the keyboard
  // open.
  await expectToStayAtTap();
});

test("a phone's keyboard leaves it in sight why one of several files was refused", async ({ anna, boris, openAs }) => {
  const page = await openChatToWrite(await openAs(anna, { phone: true }), boris);
  const chooser = page.waitForEvent("filechooser");
  await page.getByRole("button", { name: "Прикрепить файл" }).click();
  const file = { mimeType: "text/plain", buffer: Buffer.from("Рассада") };
  // The later properties override the spread ones, which gives a file of 0 bytes beside a valid
  // one in the same selection.
  const empty = { ...file, name: "Пустой.txt", buffer: Buffer.alloc(0) };
  await (await chooser).setFiles([{ ...file, name: "План.txt" }, empty]);
  await openKeyboard(page, 480);
  await confirmButton(page).tap();
  const reason = page.locator(".modal-warn");
  await expect(reason).toHaveText("Нельзя отправить пустой файл");
  const isUncovered = () =>
    reason.evaluate((element) => {
      const { left, top, height } = element.getBoundingClientRect();
      // One point at half the height of the warning is enough to tell whether something lies over
      // it.
      return element.contains(document.elementFromPoint(left + 20, top + height / 2));
    });
  await expect.poll(isUncovered).toBe(true);
});

test("on a low screen the field in use is covered neither by a warning nor by a page's buttons", async ({
  anna,
  openAs,
}) => {
  const page = await openAs(anna, { viewport: { width: 1366, height: 768 } });
  await openPage(page, "F5", "Создать чат");
  await page.locator("#group-members-entry").click();
  // Playwright's own click would first scroll the page to its end.
  const { x = 0, y = 0 } = (await page.getByRole("button", { name: "Создать", exact: true }).boundingBox()) ?? {};
  await page.mouse.click(x + 16, y + 16);
  await expect(page.locator(".page-warn")).toHaveText("Введите название чата");
  // The click on the button would normally take the focus. The members field must have it all the
  // same, and the new warning must not push the field under the buttons.
  await expectFieldInSight(page, "group-members-entry");

  await openPage(page, "F2", "Профиль");
  // The page opens with the focus on the display name, so three presses of Tab lead to the last of
  // these fields.
  for (const _ of ["handle", "status", "bio"]) await page.keyboard.press("Tab");
  await expectFieldInSight(page, "profile-bio");
  await page.keyboard.press("Escape");
  // Three quarters of the former size, as at a zoom of about 133%. The page is closed first and
  // opened again in the smaller window.
  await page.setViewportSize({ width: 1024, height: 576 });
  await afterPaint(page);
  await openPage(page, "F2", "Профиль");
  await expectFieldInSight(page, "profile-display-name");
});

// One test for each pair. The second word decides how the field is reached, and also stands in the
// test's title.
for (const [id, place] of [
  ["profile-bio", "page"],
  ["rename-name", "dialog"],
] as const) {
  test(`a phone's keyboard leaves the field in use on a ${place} in sight`, async ({ anna, boris, seed, openAs }) => {
    const group = seed.group("Дача", [anna, boris]);
    const page = await openAs(anna, { phone: true, viewport: { width: 360, height: 640 } });
    if (place === "page") await openPage(page, "F2", "Профиль");
    else {
      await sidebarTab(page, "Группы").tap();
      await chooseFromMenu(chatRow(page, group.id), "group_rename");
    }
    await page.locator(`#${id}`).tap();
    await openKeyboard(page, 290);
    await expectFieldInSight(page, id);
  });
}

test("a file's state is shown whole where the browser enlarges small text", async ({
  anna,
  boris,
  gateway,
  baseURL,
  launchOptions,
}) => {
  // The smallest font size is set at launch, so this test can't use the shared browser and has to
  // sign in by itself.
  const args = [...(launchOptions.args ?? []), "--blink-settings=minimumFontSize=20"];
  await using browser = await chromium.launch({ ...launchOptions, args });
  const page = await browser.newPage({ baseURL });
  await page.goto("/");
  await signIn(page, anna);
  await openChatToWrite(page, boris);
  for (const name of ["План.zip", "Вид.jpg"]) {
    // The real answer has to be held off before the file is shared, or it could arrive ahead of
    // the refusal pushed below.
    gateway.loseRequest("file_offer");
    await shareFile(page, name, "", Buffer.from("a"));
    const offers = () => gateway.received("file_offer");
    // Offers add up over the loop. Waiting for the name keeps the second round from answering the
    // first file's offer.
    await expect.poll(() => offers().at(-1)?.name).toBe(name);
    // The refusal repeats the offer's fields so that the app can match the two. The spread comes
    // first, because the offer's own type would otherwise win.
    gateway.push(anna, { ...offers().at(-1), type: "file_offer_result", ok: false, reason: "too_many_offers" });
    const state = fileRow(page, name).locator(".file-chip-state");
    await expect(state).toContainText("Ошибка");
    const hiddenPx = await state.evaluate((chip) => {
      // A range measures the words themselves, even where the element around them cuts them off.
      const words = document.createRange();
      words.selectNodeContents(chip);
      const text = words.getBoundingClientRect();
      const line = (chip.parentElement ?? chip).getBoundingClientRect();
      // The larger overflow of the two edges. Text from 98 to 123 in a line from 100 to 120 sticks
      // out by 2 and 3 px, so the result is 3; 0 or less means that all of it fits.
      return Math.max(line.top - text.top, text.bottom - line.bottom);
    });
    expect(hiddenPx, name).toBeLessThanOrEqual(0);
  }
});
