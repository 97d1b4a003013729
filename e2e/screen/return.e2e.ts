/*
 * Checks what a user keeps, and can already do, when they look away, come back and the session has
 * to be resumed. The tests share one order of steps: gateway.holdReplies("auth_ok") withholds the
 * reply and hands back a release function, lookAwayAndBack starts the return, the user acts in the
 * meantime, and calling the function lets the session resume. The hold has to come before the look
 * away, or the reply could arrive before the state in between is seen. In the slow cases the
 * sign-in page covers the app until the release.
 */
import { expect, type Page } from "@playwright/test";
import { composer, openChat, openChatToWrite } from "../support/chat";
import { lookAwayAndBack } from "../support/device/visibility";
import { test } from "../support/fixture";
import { chatRow, sidebarTab, signInPage } from "../support/locators";
import { chooseFromMenu } from "../support/menus";
import { openPage } from "../support/pages";
import { openFilesPage } from "../support/viewer";

const sidebarFilter = (page: Page) => page.locator(".sidebar-search-input");
const scrollTop = (element: Element) => element.scrollTop;

/** Where every column and the composer stand. */
const columns = (page: Page) =>
  page
    .locator(".grid > *, .input-wrap")
    .evaluateAll((all) => all.map((element) => JSON.stringify(element.getBoundingClientRect())));

// Both speeds run the same body. Only the typing delay, the blur and the wait for the sign-in page
// differ.
for (const isSlow of [false, true]) {
  test(`a ${isSlow ? "slow" : "quick"} return leaves focus, caret and scroll as they were`, async ({
    anna,
    boris,
    seed,
    gateway,
    openAs,
  }) => {
    const group = seed.group("Дача", [anna, boris]);
    seed.message(boris, group, "Калитку не закрывайте");
    const page = await openAs(anna, { viewport: { width: 1440, height: 700 } });
    await openChat(page, group);
    // Client_info messages received so far are the baseline. Each return must add exactly one, so
    // the count also tells when the new session has been set up.
    let returns = gateway.received("client_info").length;

    /**
     * The user looks away and back, and types on. The sign-in page of a slow return waits until they leave the field, and
     * when it has gone, they type the rest.
     */
    async function returnAndType(text: string, rest = ""): Promise<void> {
      // Measured before the look away and compared while the reply is still held, so a shift or
      // resize of even part of a pixel fails the test.
      const before = await columns(page);
      const admit = gateway.holdReplies("auth_ok");
      await lookAwayAndBack(page);
      // At 700 ms a key, the three letters of "пол" take about two seconds, so the slow return
      // happens in the middle of typing.
      await page.keyboard.type(text, { delay: isSlow ? 700 : 0 });
      // Skipped for an empty text: with nothing focused, ":focus" matches no element and the blur
      // would wait until the test times out.
      if (isSlow && text) await page.locator(":focus").blur();
      if (isSlow) await expect(signInPage(page)).toBeVisible();
      expect(await columns(page)).toEqual(before);
      admit();
      returns += 1;
      await expect.poll(() => gateway.received("client_info").length).toBe(returns);
      await expect(signInPage(page)).toBeHidden();
      // Typed without clicking a field first, so the letters arrive in the right place only if
      // focus and caret have been restored.
      await page.keyboard.type(rest);
    }

    await page.locator("[data-action=chat-profile-open]").click();
    const panel = page.locator(".right-col-body");
    const description = panel.getByLabel("Описание");
    await description.fill("Ключ под ком");
    // Three steps left put the caret before "ком". Typing "пол" and then "ови" there gives "Ключ
    // под половиком", while a caret moved to the end would give another text.
    for (const key of ["ArrowLeft", "ArrowLeft", "ArrowLeft"]) await page.keyboard.press(key);
    const offset = await panel.evaluate(scrollTop);
    // The panel must really be scrolled, because a position of 0 would also match after a reset.
    expect(offset).toBeGreaterThan(0);
    await returnAndType("пол", "ови");
    await expect(description).toHaveValue("Ключ под половиком");
    expect(await panel.evaluate(scrollTop)).toBe(offset);

    const close = page.getByRole("button", { name: "Закрыть панель" });
    await close.focus();
    await returnAndType("");
    await expect(close).toBeFocused();

    await sidebarFilter(page).fill("Да");
    await returnAndType("ч", "а");
    await expect(sidebarFilter(page)).toHaveValue("Дача");

    // With the focus nowhere, the composer gets it.
    await sidebarFilter(page).fill("");
    await composer(page).focus();
    await composer(page).blur();
    await returnAndType("");
    await expect(composer(page)).toBeFocused();
    await returnAndType("Зак", "рою");
    await page.keyboard.press("Enter");
    // The array has to match in length too, so the text typed on both sides of the return is sent
    // once and as one message.
    await expect.poll(() => gateway.received("send")).toMatchObject([{ text: "Закрою" }]);
  });
}

test("keys, menus and dialogs work before the session is resumed, and what they ask is done once it is", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  const group = seed.group("Дача", [anna, boris]);
  const page = await openAs(anna);
  // This one hold spans all three returns below, so everything up to admit() happens without a
  // resumed session.
  const admit = gateway.holdReplies("auth_ok");

  await lookAwayAndBack(page);
  await openFilesPage(page);
  await sidebarTab(page, "Группы").click();
  await lookAwayAndBack(page);
  await chooseFromMenu(chatRow(page, group.id), "group_rename");
  await page.locator("#rename-name").fill("Баня");
  await lookAwayAndBack(page);
  await page.keyboard.press("Enter");
  await expect(page.getByRole("dialog")).toContainText("Сохраняем…");
  // The seeded group still has its old name, which shows that the dialog is waiting and the rename
  // has not been carried out yet.
  expect(group.name).toBe("Дача");

  admit();
  await expect(page.getByRole("dialog")).toBeHidden();
  expect(group.name).toBe("Баня");
  // The further returns and the wait must not make the client send the request twice.
  expect(gateway.received("group_rename")).toHaveLength(1);
});

test("while a slow return hides the app, neither «×», nor Escape, nor Back closes anything beneath", async ({
  anna,
  boris,
  gateway,
  openAs,
}) => {
  const page = await openChatToWrite(await openAs(anna), boris);
  const signIn = signInPage(page);

  // Tries the three ways out in turn: the button on the sign-in page, the Escape key and the
  // browser's history.
  async function tryToCloseAll(): Promise<void> {
    await signIn.getByRole("button", { name: "Закрыть" }).click();
    await page.keyboard.press("Escape");
    await page.goBack();
  }

  async function returnSlowly(): Promise<void> {
    const admit = gateway.holdReplies("auth_ok");
    await lookAwayAndBack(page);
    await expect(signIn).toBeVisible();
    await tryToCloseAll();
    await signIn.getByRole("button", { name: "Войти вручную" }).click();
    // Two rounds are needed: the first may be used up by the manual sign-in dialog, so the second
    // is the one that would reach the app beneath. The strings only name the rounds.
    for (const _ of ["the sign-in dialog", "what lies beneath"]) await tryToCloseAll();
    admit();
    await expect(signIn).toBeHidden();
  }

  // The wait is registered before the click, since a file chooser event that fires earlier would
  // be missed.
  const choosing = page.waitForEvent("filechooser");
  await page.getByRole("button", { name: "Прикрепить файл" }).click();
  await (await choosing).setFiles({ name: "план.txt", mimeType: "text/plain", buffer: Buffer.from("план") });
  const caption = page.locator(".modal-file-send").getByLabel("Описание");
  await caption.fill("вот план");
  // The sign-in page waits while a field is in use, so the caption has to lose focus before the
  // slow return.
  await caption.blur();
  await returnSlowly();
  await expect(caption).toHaveValue("вот план");

  // The app is visible again, so Escape is meant for the file dialog here, and the second round
  // runs over the files page instead.
  await page.keyboard.press("Escape");
  await openFilesPage(page);
  await returnSlowly();
  await expect(page.locator(".page-files")).toBeVisible();
});

for (const [when, begun] of [
  ["is about to be typed", ""],
  ["is being typed", "pass"],
] as const) {
  test(`a password that ${when} when a slow return succeeds does not go to the open chat`, async ({
    anna,
    boris,
    gateway,
    openAs,
  }) => {
    const page = await openChatToWrite(await openAs(anna), boris);
    const admit = gateway.holdReplies("auth_ok");
    await lookAwayAndBack(page);
    await signInPage(page).getByRole("button", { name: "Войти вручную" }).click();
    await page.locator("#auth-pw").click();
    await page.keyboard.type(begun);
    // Home and a held Shift are key presses that enter no text. Shift stays down across the
    // release, so the sign-in page goes away in the middle of a key press.
    await page.keyboard.press("Home");
    await page.keyboard.down("Shift");

    admit();
    await expect(signInPage(page)).toBeHidden();
    await page.keyboard.up("Shift");
    await page.keyboard.type("word");
    // Neither "pass" nor "word" may turn up here, although ordinary typing with the focus nowhere
    // does go to the composer after a return.
    await expect(composer(page)).toHaveValue("");
  });
}

test("people who are entered before the session is resumed are looked up once it is", async ({
  anna,
  boris,
  gateway,
  openAs,
}) => {
  const page = await openAs(anna);
  await openPage(page, "F5", "Создать чат");
  const admit = gateway.holdReplies("auth_ok");
  await lookAwayAndBack(page);
  // The trailing space ends the entry, which turns the id into a chip without leaving the field.
  await page.locator("#group-members-entry").fill(`${boris.id} `);
  // The pending state has to be seen before admit(), as the lookup can finish right after it.
  await expect(page.locator('.chips > [data-status="pending"]')).toBeVisible();
  admit();
  await expect(page.locator('.chips > [data-status="ok"]')).toBeVisible();
});
