/*
 * Follows the keyboard focus as dialogs, menus, pages and pickers open and close, mostly by typing
 * blindly and reading where the letters land. The composer's value grows from step to step within
 * a test, so a letter that went astray earlier still fails a later expectation. Further tests
 * cover what Escape closes and in which order, middle and double clicks, the scroll position
 * behind a dialog, and the Tab key's round. Messages and files are seeded before the page opens,
 * and steps wait for a layer to appear or go before the next key.
 */
import { expect, type Locator, type Page } from "@playwright/test";
import { composer, openChat, openChatToWrite, scrollChatTo } from "../support/chat";
import { setTabHidden } from "../support/device/visibility";
import { test } from "../support/fixture";
import { chatRow, line, sidebarTab } from "../support/locators";
import { chooseFromMenu, menu, menuItem, openMenuOn } from "../support/menus";
import { openFilesPage, silentWav, viewer } from "../support/viewer";

/**
 * The name is matched whole, and callers take the first hit because a file may have more than one
 * such button.
 */
const fileButton = (page: Page, name: string) =>
  page.locator(`button[data-action="open-file-viewer"][data-name="${name}"]`);
const reaction = (page: Page, emoji: string) => page.locator(`.msg-react[data-emoji="${emoji}"]`);

test("after a dialog, a page or the emoji picker the user types on in the field that they came from", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  await seed.picture(boris, anna, { name: "Берег.jpg" });
  seed.message(boris, anna, "Привет", { reactions: [[boris, "🔥"]] });
  const page = await openAs(anna);
  await openChatToWrite(page, boris);
  // From here on each round types one letter without clicking the field first. The expected value
  // is the whole text so far, from "а" up to "абвгдежзк".
  const written = composer(page);

  await fileButton(page, "Берег.jpg").first().click();
  await expect(viewer(page)).toBeVisible();
  await viewer(page).getByRole("button", { name: "Закрыть" }).click();
  // A letter typed while the viewer is still closing could go to the viewer, so its end is awaited
  // first.
  await expect(viewer(page)).toBeHidden();
  await page.keyboard.type("а");
  await expect(written).toHaveValue("а");

  await openMenuOn(line(page, "Привет"));
  await menu(page).getByRole("button", { name: "👍" }).click();
  await expect(reaction(page, "👍")).toBeVisible();
  await page.keyboard.type("б");
  await expect(written).toHaveValue("аб");

  await reaction(page, "🔥").click();
  // Boris's seeded reaction and Anna's new one make two, which shows that the click has taken
  // effect before the typing goes on.
  await expect(reaction(page, "🔥")).toContainText("2");
  await page.keyboard.type("в");
  await expect(written).toHaveValue("абв");

  await chooseFromMenu(line(page, "Привет"), "msg_forward");
  await page.keyboard.press("Escape");
  await page.keyboard.type("г");
  await expect(written).toHaveValue("абвг");

  // The wait starts before the click, since an event that fires earlier would be missed. The
  // promise is awaited on the next step.
  const chooser = page.waitForEvent("filechooser");
  await page.locator(".composer-attach").click();
  await (await chooser).setFiles({ name: "a.txt", mimeType: "text/plain", buffer: Buffer.from("a") });
  await page.getByRole("button", { name: "Отмена" }).click();
  await page.keyboard.type("д");
  await expect(written).toHaveValue("абвгд");

  await page.keyboard.press("F1");
  await expect(page.locator(".page")).toContainText("отправить сообщение");
  await page.keyboard.press("Escape");
  await page.keyboard.type("е");
  await expect(written).toHaveValue("абвгде");

  const emoji = page.getByRole("dialog", { name: "Эмодзи" });
  await page.getByRole("button", { name: "Открыть эмодзи" }).click();
  await expect(emoji).toBeVisible();
  // The picker is open but its search box has not been clicked, so this letter still belongs to
  // the draft. It is checked together with "з" in "абвгдежз".
  await page.keyboard.type("ж");
  // Now the focus really moves into the picker, so Escape has something to give back.
  await emoji.getByRole("searchbox").click();
  await page.keyboard.press("Escape");
  await expect(emoji).toBeHidden();
  await page.keyboard.type("з");
  await expect(written).toHaveValue("абвгдежз");

  await page.keyboard.press("F3");
  await expect(page.getByRole("textbox", { name: "Поиск", exact: true })).toBeFocused();
  // The search page was opened by a key and is left through the browser's history, a way out that
  // involves no button of the page.
  await page.goBack();
  await page.keyboard.type("к");
  await expect(written).toHaveValue("абвгдежзк");

  const filter = page.locator(".sidebar-search-input");
  // The field to return to need not be the composer: here the letter has to join "Бор" in the
  // sidebar's filter and make "Бори".
  await filter.fill("Бор");
  await openMenuOn(chatRow(page, boris.id));
  await page.keyboard.press("Escape");
  await page.keyboard.type("и");
  await expect(filter).toHaveValue("Бори");
});

test("a click on a button or a link leaves the caret with who is writing, and no space presses it again", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  // Forty messages make the chat long enough to scroll, and the three oldest serve as pins.
  const pins = seed.messages(boris, anna, 40).slice(0, 3);
  seed.message(boris, anna, "https://example.org/", { reactions: [[boris, "🔥"]] });
  await seed.file(boris, anna, { name: "voice_1.wav", mime: "audio/wav", bytes: silentWav() });
  const stored = JSON.stringify({ v: 2, pinned: { [`dm:${boris.id}`]: pins.map(({ id }) => id) } });
  const entry = { key: `tolvira_pinned_messages_v2:${anna.id}`, stored };
  const page = await openAs(anna, {
    permissions: ["camera", "microphone"],
    // The pins must be in storage before the page's own scripts read it, so an init script writes
    // them on the fresh page.
    prepare: (fresh) => fresh.addInitScript(({ key, stored }) => localStorage.setItem(key, stored), entry),
  });
  await openChat(page, boris);
  // The link in the list below opens a new tab, which is closed at once so that it does not keep
  // the focus.
  page.on("popup", (tab) => tab.close());
  let choosers = 0;
  page.on("filechooser", () => choosers++);
  let written = "";
  // Space presses a button that has the focus, so typing "q" and a space shows both that the
  // letter reaches the draft and that the control is not pressed again. Each call adds "q " to the
  // expected text: after three controls it is "q q q ".
  async function expectToWriteOn(): Promise<void> {
    for (const key of ["q", "Space"]) await page.keyboard.press(key);
    written += "q ";
    await expect(composer(page)).toHaveValue(written);
  }

  // The reply bar has to be there for the first control in the list, which cancels it.
  await chooseFromMenu(page.locator(".chat-voice"), "msg_reply");
  // The order matters, as some controls exist only after an earlier click: the recorder has to be
  // started before it can be cancelled, and the info button opens the column that the next one
  // closes.
  for (const control of [
    ".composer-helper-cancel",
    ".chat-voice-play",
    ".msg-link",
    ".msg-react",
    ".composer-attach",
    ".composer-video-note",
    ".composer-recorder-cancel",
    ".sidebar-tab-active",
    ".chat-info-btn",
    ".right-col-close",
    ".chat-pinned-close",
    ".chat-pinned-body",
    ".chat-jump",
  ]) {
    await page.locator(control).first().click();
    await expectToWriteOn();
  }
  // Three messages were pinned and one was closed, which leaves two. A second press by the space
  // would have left fewer.
  await expect(page.locator(".chat-pinned-count")).toHaveText(/\/2$/);
  // The attach button was clicked once, so a second chooser would mean that the space had pressed
  // it again.
  expect(choosers).toBe(1);

  await page.getByRole("button", { name: "Открыть эмодзи" }).click();
  await page.getByRole("dialog", { name: "Эмодзи" }).getByRole("searchbox").click();
  // The click goes near the corner of the chat area, since the default would be its centre, where
  // a message may lie.
  await page.locator(".chat-host").click({ position: { x: 5, y: 5 } });
  await expectToWriteOn();

  await openFilesPage(page);
  await page.locator(".nav-toggle").click();
  await expectToWriteOn();
});

test("Escape closes what a click has opened, and only then ends what the user writes", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  const group = seed.group("Клуб", [anna, boris]);
  seed.messages(boris, group, 40);
  // The message to be edited is Anna's own, and it is seeded last so that it stands at the end of
  // the chat.
  seed.message(anna, group, "Привет");
  const page = await openAs(anna, { permissions: ["camera", "microphone"] });
  await openChat(page, group);
  const panel = page.locator(".right-col-shell");
  const camera = page.locator(".composer-video-note");
  // Editing puts "Привет" into the composer, and this text shows from now on whether the edit is
  // still going.
  await chooseFromMenu(line(page, "Привет"), "msg_edit");

  await page.locator(".chat-info-btn").click();
  await expect(panel).toBeVisible();
  await page.keyboard.type("!");
  await panel.getByRole("button", { name: "Блокировать" }).click();
  await expect(panel.getByRole("button", { name: "Разблокировать" })).toBeVisible();
  // Two presses without a release between them make the second one a repeat. The first closes the
  // panel, and the repeat must not go on to end the edit.
  await page.keyboard.down("Escape");
  await expect(panel).toBeHidden();
  // The key repeats while it is held.
  await page.keyboard.down("Escape");
  await page.keyboard.up("Escape");

  await camera.click();
  await expect(camera).toHaveAttribute("aria-pressed", "true");
  await page.keyboard.press("Escape");
  // The recorder's cancel button is still there after Escape, so that press has not ended the
  // recording. The text "Привет!" then shows that the edit has outlived it too.
  await page.locator(".composer-recorder-cancel").click();
  await expect(composer(page)).toHaveValue("Привет!");

  await page.locator(".chat-info-btn").click();
  // The chat has to be away from its end for the jump button to be offered.
  await scrollChatTo(page, 0);
  await page.locator(".chat-jump").click();
  await page.keyboard.press("Escape");
  // The last click was on the jump button and not on the one that opened the panel. Escape now
  // ends the edit and empties the field, while the panel stays.
  await expect(composer(page)).toHaveValue("");
  await expect(panel).toBeVisible();
});

test("a middle click on a button pastes no marked text into the draft", async ({ anna, boris, seed, openAs }) => {
  seed.message(boris, anna, "Пароль");
  const page = await openAs(anna);
  await openChat(page, boris);
  // The double click marks the word. On systems with a primary selection, as on Linux, a middle
  // click would paste it into the field that has the focus.
  await line(page, "Пароль").dblclick();
  await composer(page).click();
  await page.locator(".chat-info-btn").click({ button: "middle" });
  await expect(composer(page)).toBeFocused();
  await page.keyboard.type("а");
  await page.getByRole("button", { name: "Открыть эмодзи" }).click();
  await page.getByRole("option").first().click({ button: "middle" });
  await page.locator(".chat-host").click({ button: "middle", position: { x: 5, y: 5 } });
  await expect(composer(page)).toBeFocused();
  await page.keyboard.type("б");
  // Were the marked word pasted by one of the three middle clicks, it would stand beside the two
  // typed letters.
  await expect(composer(page)).toHaveValue("аб");
});

test("after a double click on the button that opens a page the user types into the page", async ({ anna, openAs }) => {
  const page = await openAs(anna);
  await sidebarTab(page, "Группы").click();
  // The page may open on the first click, and the second must not take the focus away from its
  // name field.
  await page.getByRole("button", { name: "Создать группу" }).dblclick();
  await expect(page.locator("#group-name")).toBeFocused();
});

test("a control that was used by keyboard gets the focus back, and on a phone no keyboard rises", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  await seed.picture(boris, anna, { name: "Берег.jpg" });
  const page = await openAs(anna);
  await openChatToWrite(page, boris);
  const menuButton = page.locator("[data-action=chat-topbar-menu]");
  // press focuses the button before it sends the key, so the button, and not the composer, is
  // where the focus came from.
  await menuButton.press("Enter");
  await expect(menu(page)).toBeVisible();
  await page.keyboard.press("Escape");
  await expect(menuButton).toBeFocused();

  const phone = await openAs(anna, { phone: true });
  await chatRow(phone, boris.id).tap();
  // The tap puts the focus into the field first, so the viewer has something that it could give
  // back. On a phone that would raise the on-screen keyboard over the chat.
  await composer(phone).tap();
  await fileButton(phone, "Берег.jpg").first().tap();
  await viewer(phone).getByRole("button", { name: "Закрыть" }).tap();
  await expect(viewer(phone)).toBeHidden();
  await expect(composer(phone)).not.toBeFocused();
});

test("a dialog starts at its top, and the page behind it is where it was afterwards", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  const group = seed.group("Дача", [anna, boris]);
  seed.messages(boris, group, 40);
  // The low window makes the profile page taller than the screen, so that there is something to
  // scroll.
  const page = await openAs(anna, { viewport: { width: 1366, height: 620 } });
  const column = page.locator(".chat-host");
  await openChat(page, group);
  await page.locator("[data-action=chat-topbar-menu]").click();
  await menuItem(page, "group_add_members").click();
  await expect(page.locator(".modal-title")).toBeInViewport();
  expect(await column.evaluate((host) => host.scrollTop)).toBe(0);
  await page.keyboard.press("Escape");

  await chooseFromMenu(chatRow(page, group.id), "group_profile");
  const disband = page.getByRole("button", { name: "Удалить чат" });
  await disband.scrollIntoViewIfNeeded();
  const offset = await column.evaluate((host) => host.scrollTop);
  // At an offset of 0 the comparison at the end would hold even if the position had been lost.
  expect(offset).toBeGreaterThan(0);
  await disband.click();
  await expect(page.locator(".modal-title")).toBeInViewport();
  await page.getByRole("button", { name: "Отмена" }).click();
  await expect(disband).toBeInViewport();
  expect(await column.evaluate((host) => host.scrollTop)).toBe(offset);
});

test("the Tab key goes round in a menu and in the viewer, and a glance away leaves the picture alone", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  await seed.picture(boris, anna, { name: "Берег.jpg" });
  const page = await openAs(anna);
  await openChat(page, boris);

  // Tabs 25 times and looks after each press, so a single step outside is caught. The body is
  // allowed, because document.activeElement falls back to it when no element has the focus.
  async function expectTabToStayIn(dialog: Locator): Promise<void> {
    for (let press = 0; press < 25; press++) {
      await page.keyboard.press("Tab");
      const isOutside = await dialog.evaluate((root) => {
        const focused = document.activeElement;
        return focused !== document.body && !root.contains(focused);
      });
      expect(isOutside).toBe(false);
    }
  }

  await openMenuOn(chatRow(page, boris.id));
  await expectTabToStayIn(menu(page));
  await page.keyboard.press("Escape");
  await fileButton(page, "Берег.jpg").first().click();
  await expectTabToStayIn(viewer(page));

  const notice = viewer(page).locator(".viewer-notice");
  await expect(notice).toBeEmpty();
  // The count is taken before the tab is hidden, because the app has already sent this message an
  // unknown number of times.
  const returns = gateway.received("client_info").length;
  await setTabHidden(page, true);
  await setTabHidden(page, false);
  // One more message shows that the app has noticed the return, so the notice is read after it had
  // its chance to speak.
  await expect.poll(() => gateway.received("client_info").length).toBe(returns + 1);
  // The text is read once, without retrying: an expectation that waits would also pass after a
  // short notice had come and gone.
  expect(await notice.textContent()).toBe("");
});
