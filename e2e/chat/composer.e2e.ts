/*
 * Drives the message field of the chat in a real browser and checks both sides of it: what the
 * page shows, and which requests reached the gateway. Tests seed chats and messages, open a page
 * as a user, and type straight after `openChatToWrite`, so they rely on it to leave the focus in
 * the composer. Checks in the page retry until they hold, while a plain look at `gateway.received`
 * sees one moment. That is why checks that nothing was sent come after something visible has
 * settled.
 */
import { devices, expect, type Locator, type Page } from "@playwright/test";
import { afterPaint, composer, distanceFromBottom, openChatToWrite } from "../support/chat";
import { test } from "../support/fixture";
import { line, statusLine } from "../support/locators";
import { chooseFromMenu } from "../support/menus";
import { openTab, reloadAs, signIn } from "../support/sign-in";

const control = (page: Page, action: string) => page.locator(`[data-action="${action}"]`);

test("each chat keeps its draft across switches, pages and a reload", async ({ anna, boris, seed, openAs }) => {
  const group = seed.group("Команда", [anna, boris]);
  const page = await openAs(anna);
  await openChatToWrite(page, boris);
  await page.keyboard.type("для Бориса");
  await openChatToWrite(page, group);
  // An empty field shows that Boris's draft has not followed into the group. This wait also keeps
  // the next typing out of the old chat's text.
  await expect(composer(page)).toHaveValue("");
  await page.keyboard.type("для всех");
  // F1 hides the composer without opening another chat, so the draft has to survive this way out
  // as well.
  await page.keyboard.press("F1");
  await expect(composer(page)).toBeHidden();
  await page.keyboard.press("Escape");
  await expect(composer(page)).toHaveValue("для всех");

  // After a reload nothing is left in the page's memory, so both drafts must come from somewhere
  // that outlives it.
  await reloadAs(page, anna);
  await openChatToWrite(page, boris);
  await expect(composer(page)).toHaveValue("для Бориса");
  await openChatToWrite(page, group);
  await expect(composer(page)).toHaveValue("для всех");
});

test("a text that is too long is kept whole, and holds back the file or message that it goes with", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  const group = seed.group("Команда", [anna, boris]);
  seed.message(boris, anna, "Адрес");
  const page = await openAs(anna);
  const dialog = page.locator(".modal");
  const warning = dialog.getByText("Слишком длинное сообщение (4005/4000)");
  // 4000 letters and the five of "конец" make the 4005 in the warning. A cut at the limit would
  // lose exactly that last word, and each comparison with `long` would notice.
  const long = `${"я".repeat(4000)}конец`;
  await openChatToWrite(page, boris);
  await composer(page).fill(long);
  // Leaving and coming back fills the field from the kept draft, so this also shows that keeping a
  // draft doesn't shorten it.
  await openChatToWrite(page, group);
  await openChatToWrite(page, boris);
  await expect(composer(page)).toHaveValue(long);

  // The wait has to begin before the click, or the event could pass unheard. It is awaited only
  // afterwards, as awaiting it here would keep the click from happening.
  const chooser = page.waitForEvent("filechooser");
  await page.getByRole("button", { name: "Прикрепить файл" }).click();
  await (await chooser).setFiles({ name: "план.txt", mimeType: "text/plain", buffer: Buffer.from("план") });
  await dialog.getByRole("button", { name: "Отправить", exact: true }).click();
  await expect(warning).toBeVisible();
  await expect(dialog.getByLabel("Описание")).toHaveValue(long);
  await dialog.getByRole("button", { name: "Отмена" }).click();
  // The dialog had taken the text over as the file's description, so cancelling has to hand it
  // back in full.
  await expect(composer(page)).toHaveValue(long);

  await chooseFromMenu(line(page, "Адрес"), "msg_forward");
  await dialog.getByLabel("Добавить сообщение…").fill(long);
  await dialog.getByText("Команда").click();
  await dialog.getByRole("button", { name: "Отправить (1)" }).click();
  await expect(warning).toBeVisible();
  await expect(dialog.getByLabel("Добавить сообщение…")).toHaveValue(long);
  // One check covers both ways out: neither the file's offer nor any message may have left while
  // the text was too long.
  expect([...gateway.received("file_offer"), ...gateway.received("send")]).toEqual([]);
});

test("a sent text leaves no draft, and the same text can be sent again", async ({ anna, boris, gateway, openAs }) => {
  const page = await openAs(anna);
  await openChatToWrite(page, boris);
  // The height of the empty field serves as the measure, so the check for growth needs no fixed
  // number of pixels.
  const oneLine = await composer(page).evaluate((field) => field.clientHeight);
  await page.keyboard.type("раз");
  await page.keyboard.press("Shift+Enter");
  await page.keyboard.type("два");
  await expect.poll(() => composer(page).evaluate((field) => field.clientHeight)).toBeGreaterThan(oneLine);
  await page.keyboard.press("Enter");
  await expect(control(page, "composer-send")).toBeDisabled();

  // `insertText` puts the text in with one input event and no key presses, so its line break isn't
  // taken for the Enter that sends.
  await page.keyboard.insertText("раз\nдва");
  await control(page, "composer-send").click();
  // Both copies must be there: whatever guards against sending twice may not judge by equal text.
  await expect.poll(() => gateway.received("send").map(({ text }) => text)).toEqual(["раз\nдва", "раз\nдва"]);
  await expect(composer(page)).toHaveValue("");
  await expect(page.locator(".input-wrap")).not.toHaveClass(/composer-has-text/);
});

test("the newest messages stay above a draft that a phone's keyboard writes, and what arrives is read", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  seed.messages(boris, anna, 40);
  const page = await openChatToWrite(await openAs(anna, { phone: true }), boris);
  // Playwright's own keyboard can't compose a word as a phone does, so the DevTools protocol has
  // to, which ties the test to Chromium.
  const keyboard = await page.context().newCDPSession(page);
  // True when the icons begin at or under the lower edge of the field, false when they stand
  // beside it. If the icons are missing the result is `undefined`, which matches neither
  // `toBe(true)` nor `toBe(false)`, so a renamed class can't pass unnoticed.
  const areIconsBelow = () =>
    composer(page).evaluate((field) => {
      const icons = field.parentElement?.querySelector(".composer-actions")?.getBoundingClientRect();
      return icons && icons.top >= field.getBoundingClientRect().bottom;
    });
  for (const word of "Сегодня задержусь на работе, ужинайте без меня".split(" ")) {
    // With every letter, such a keyboard replaces the whole word.
    for (let end = 1; end <= word.length; end++) {
      // For "на" this composes "н" and then "на", each time replacing what was composed before and
      // leaving the caret at the end.
      const composed = { text: word.slice(0, end), selectionStart: end, selectionEnd: end };
      await keyboard.send("Input.imeSetComposition", composed);
      // Waiting for a paint makes the layout answer to each letter on its own. Without it several
      // letters could share one frame and hide a jump of the list.
      await afterPaint(page);
    }
    // This ends the composition: the finished word and its space become ordinary text, and the
    // next word starts afresh.
    await keyboard.send("Input.insertText", { text: `${word} ` });
  }
  expect(await areIconsBelow()).toBe(true);
  expect(await distanceFromBottom(page)).toBeLessThanOrEqual(1);

  // The message arrives while the page is open. Until the first receipt is there, `at(-1)?.` gives
  // `undefined` and the poll goes on.
  const { id } = seed.message(boris, anna, "Хорошо", { live: true });
  await expect.poll(() => gateway.received("message_read").at(-1)?.up_to_id).toBe(id);
  // A short text shrinks the field again and brings the icons back beside it. The list has to stay
  // at its end in this direction too.
  await composer(page).fill("Сегодня");
  await expect.poll(areIconsBelow).toBe(false);
  expect(await distanceFromBottom(page)).toBeLessThanOrEqual(1);
});

test("a phone's keyboard sends the word that is still being composed, and outlasts a tap on the resting button", async ({
  anna,
  boris,
  gateway,
  openAs,
}) => {
  const page = await openChatToWrite(await openAs(anna, { phone: true }), boris);
  const keyboard = await page.context().newCDPSession(page);
  const compose = (text: string) =>
    keyboard.send("Input.imeSetComposition", { text, selectionStart: text.length, selectionEnd: text.length });
  // Unlike in the test above, no `insertText` ends the composition, so Enter meets a word that the
  // keyboard still holds as unfinished.
  for (const word of ["Привет", "Ты где"]) {
    await compose(word);
    await expect(composer(page)).toHaveValue(word);
    await page.keyboard.press("Enter");
    // The field must be empty before the next word, since a composition that lived on would bring
    // "Привет" back into it.
    await expect(composer(page)).toHaveValue("");
  }
  await expect.poll(() => gateway.received("send").map(({ text }) => text)).toEqual(["Привет", "Ты где"]);
  // With an empty field the button is disabled, and Playwright would wait for it to become
  // enabled. `force` skips that wait, and the focus that stays is what keeps a phone's keyboard
  // open.
  await control(page, "composer-send").tap({ force: true });
  await expect(composer(page)).toBeFocused();
});

test("an iPhone's «Отправить» sends also where the keyboard has switched Shift on by itself", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  seed.message(boris, anna, "Привет");
  const app = await openAs(anna, {
    ...devices["iPhone 14"],
    // An init script runs before the page's own scripts, so the app finds `standalone` set from
    // the start, as in a web app opened from an iPhone's home screen. The engine is still
    // Chromium, which the DevTools session below needs.
    prepare: (opened) => opened.addInitScript(() => Object.assign(navigator, { standalone: true })),
  });
  const page = await openChatToWrite(app, boris);
  // `page.keyboard.press("Shift+Enter")` would press Shift as a key of its own first. A raw key
  // event can carry the modifier alone, and that is the case to be told apart here.
  const keyboard = await page.context().newCDPSession(page);
  const sent = () => gateway.received("send").map(({ text }) => text);
  /** The page hears of no Shift key, whoever has switched it on. */
  const pressEnterWithShift = () =>
    keyboard.send("Input.dispatchKeyEvent", {
      type: "keyDown",
      key: "Enter",
      text: "\r",
      windowsVirtualKeyCode: 13,
      modifiers: 8,
    });

  // Each pair holds the text and what Enter leaves of it. Nothing left means that it was sent, as
  // after "Уже еду. ", where a new sentence could begin. After "Хлеб 50 ₽" the same key only adds
  // a line break.
  for (const [text, left] of [
    ["Уже еду. ", ""],
    ["Ура! 🎉", ""],
    // Here no sentence can begin, so it was the user.
    ["Хлеб 50 ₽", "Хлеб 50 ₽\n"],
    ["ок) ", "ок) \n"],
  ] as const) {
    await composer(page).fill(text);
    await pressEnterWithShift();
    await expect(composer(page)).toHaveValue(left);
  }
  // The space after "Уже еду." is gone from what was sent, and the two texts that only got a line
  // break are absent.
  await expect.poll(sent).toEqual(["Уже еду.", "Ура! 🎉"]);

  // Who has gone back into a text is not through with it.
  await composer(page).fill("Да. Еду. ");
  // The text ends like one that was sent above, and only the caret differs. From the start of the
  // field, Enter puts its line break before "Да."
  await composer(page).press("Home");
  await pressEnterWithShift();
  await expect(composer(page)).toHaveValue("\nДа. Еду. ");

  // A real keyboard tells of the key, even if it was pressed before the field had the focus.
  await composer(page).blur();
  // The field isn't focused yet, so it never gets this key press itself; `fill` focuses it while
  // Shift is still down.
  await page.keyboard.down("Shift");
  await composer(page).fill("Уже еду. ");
  await page.keyboard.press("Enter");
  await expect(composer(page)).toHaveValue("Уже еду. \n");
  await page.keyboard.up("Shift");
  await page.keyboard.press("Enter");
  // Two texts went out above and the plain Enter adds the third, so neither Enter with the real
  // Shift nor the one at the start of the text has sent anything.
  await expect.poll(sent).toHaveLength(3);
});

test("a double click or a held Enter saves an edit, and leaves the draft that waited for it", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  seed.message(anna, boris, "Жду");
  const page = await openChatToWrite(await openAs(anna), boris);
  // This draft has to step aside for each edit and come back after it. It is also what a surplus
  // click or key press would send by mistake.
  await page.keyboard.type("черновик");

  await chooseFromMenu(line(page, "Жду"), "msg_edit");
  await page.keyboard.type(" у входа");
  // The first click saves the edit and brings the draft back, so the second one lands on a button
  // that could now send "черновик".
  await control(page, "composer-send").dblclick();
  await expect(composer(page)).toHaveValue("черновик");

  await chooseFromMenu(line(page, "Жду у входа"), "msg_edit");
  await page.keyboard.type(" в парк");
  // Each further "down" is a repetition of the held key.
  for (let times = 0; times < 3; times++) await page.keyboard.down("Enter");
  await page.keyboard.up("Enter");
  await expect(line(page, "Жду у входа в парк")).toBeVisible();
  // The first "down" saves and the two repetitions meet the draft. They may neither send it nor
  // add line breaks to it.
  await expect(composer(page)).toHaveValue("черновик");
  // One request for the double click and one for the held key.
  expect(gateway.received("message_edit")).toHaveLength(2);
  expect(gateway.received("send")).toEqual([]);
});

test("an edit that is refused while its user writes on takes no part in that, and waits to be taken up again", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  seed.message(anna, boris, "Жду");
  const page = await openChatToWrite(await openAs(anna), boris);
  await chooseFromMenu(line(page, "Жду"), "msg_edit");
  await page.keyboard.type(" у входа");
  // The gateway leaves this request unanswered, so the test can choose the moment of the refusal.
  // The request still counts as received, as the last check shows.
  gateway.loseRequest("message_edit", anna);
  await page.keyboard.press("Enter");
  await page.keyboard.type("Позво");
  // The refusal falls between "Позво" and "ни". If it put the refused text back into the field,
  // the rest of the word would end up there.
  gateway.push(anna, { type: "message_edited", ok: false, reason: "too_late" });
  await expect(statusLine(page)).toContainText("too_late");
  await page.keyboard.type("ни");
  await chooseFromMenu(control(page, "composer-send"), "composer_send_schedule");
  await page.getByRole("button", { name: "Запланировать" }).click();
  // The whole word in one message shows that the refusal changed neither the text nor the place of
  // the caret.
  await expect(line(page, "Позвони")).toBeVisible();

  // The message itself still says "Жду", so the longer text can only be the refused edit that was
  // kept for it.
  await chooseFromMenu(line(page, "Жду"), "msg_edit");
  await expect(composer(page)).toHaveValue("Жду у входа");
  expect(gateway.received("message_edit")).toHaveLength(1);
});

test("the text of an edit outlives its message and a refusal, and is never sent as a new message", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  const meeting = seed.message(anna, boris, "Встреча");
  seed.message(anna, boris, "Жду");
  const page = await openChatToWrite(await openAs(anna), boris);
  await page.keyboard.type("черновик");

  await chooseFromMenu(line(page, "Жду"), "msg_edit");
  await page.keyboard.type(" у входа");
  gateway.loseRequest("message_edit", anna);
  await page.keyboard.press("Enter");
  // The draft is back before any answer has come, so the field doesn't wait for the gateway.
  await expect(composer(page)).toHaveValue("черновик");
  gateway.push(anna, { type: "message_edited", ok: false, reason: "too_late" });
  // Nothing was typed since Enter this time, so the refused text may return to the field at once,
  // in front of the draft.
  await expect(composer(page)).toHaveValue("Жду у входа");

  await chooseFromMenu(line(page, "Встреча"), "msg_edit");
  await page.keyboard.type(" в семь");
  // The deletion comes over a second connection of the same user, as from another device, while
  // the edit is open in this page.
  await (await gateway.connectAs(anna)).send({ type: "message_delete", id: meeting.id });
  // The page has to know of the deletion before the typing goes on, or the test wouldn't show that
  // the edit outlives its message.
  await expect(line(page, "Встреча")).toBeHidden();
  await page.keyboard.type(" у метро");
  await page.keyboard.press("Enter");
  await expect(statusLine(page)).toContainText("Нельзя изменить это сообщение");
  await expect(composer(page)).toHaveValue("Встреча в семь у метро");

  // Escape gives up the edit, and under it lies the draft that was written before both edits.
  await page.keyboard.press("Escape");
  await expect(composer(page)).toHaveValue("черновик");
  expect(gateway.received("send")).toEqual([]);
});

test("a long press on the send button opens its menu and sends nothing", async ({ anna, boris, gateway, openAs }) => {
  const page = await openAs(anna);
  await openChatToWrite(page, boris);
  await page.keyboard.type("позже");
  await control(page, "composer-send").hover();
  await page.mouse.down();
  // The menu has to open while the button is still held, so the release comes only after this
  // check.
  await expect(page.getByText("Когда будет онлайн")).toBeVisible();
  // Releasing over the same button could complete a click, which must not count as sending.
  await page.mouse.up();
  await page.keyboard.press("Escape");
  await expect(page.getByText("Когда будет онлайн")).toBeHidden();
  await expect(composer(page)).toHaveValue("позже");
  expect(gateway.received("send")).toEqual([]);
});

test("Ctrl+Z takes back an emoji, a quote and the markup of a post, one by one", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  const board = seed.board("Новости", [anna]);
  seed.message(boris, anna, "Когда?");
  const page = await openChatToWrite(await openAs(anna), boris);
  // `texts` lists the value after each single press. Checking every one of them catches a step
  // that takes back too much or too little, which the final value alone could hide.
  const expectSteps = async (key: string, texts: string[]) => {
    for (const text of texts) {
      await page.keyboard.press(key);
      await expect(composer(page)).toHaveValue(text);
    }
  };
  const pickEmoji = (emoji: string) => page.locator(`.emoji-popover [data-emoji="${emoji}"]`).first().click();

  await page.keyboard.insertText("🇺🇦 в пять ");
  // The caret goes right before a flag. 🇺🇸 and 🇺🇦 begin with the same code point, so an undo that
  // found the change by comparing texts could cut a flag in half.
  await composer(page).evaluate((field: HTMLTextAreaElement) => field.setSelectionRange(0, 0));
  await page.getByRole("button", { name: "Открыть эмодзи" }).click();
  await pickEmoji("🇺🇸");
  // With everything selected, the next emoji replaces the whole text, and a single undo has to
  // bring all of it back.
  await page.keyboard.press("ControlOrMeta+a");
  await pickEmoji("😀");
  await expectSteps("ControlOrMeta+z", ["🇺🇸🇺🇦 в пять ", "🇺🇦 в пять "]);
  await expectSteps("ControlOrMeta+Shift+z", ["🇺🇸🇺🇦 в пять ", "😀"]);
  await expectSteps("ControlOrMeta+z", ["🇺🇸🇺🇦 в пять "]);
  await page.keyboard.press("Escape");

  await line(page, "Когда?").selectText();
  await chooseFromMenu(line(page, "Когда?"), "msg_quote");
  await page.keyboard.insertText("Да");
  // The first press removes "Да" and the second the whole quote. The space after "пять", which the
  // quote had replaced with line breaks, returns too.
  await expectSteps("ControlOrMeta+z", ["🇺🇸🇺🇦 в пять\n\n> Когда?\n", "🇺🇸🇺🇦 в пять "]);

  await openChatToWrite(page, board);
  await control(page, "board-editor-toggle").click();
  await page.keyboard.insertText("Выпуск");
  await control(page, "board-tool-heading").click();
  await control(page, "board-tool-divider").click();
  // The first press takes the divider away and the second the heading's "# ", so each tool makes
  // one step of its own.
  await expectSteps("ControlOrMeta+z", ["# Выпуск", "Выпуск"]);
  // Undoing on the board must not have reached into Boris's draft.
  await openChatToWrite(page, boris);
  await expect(composer(page)).toHaveValue("🇺🇸🇺🇦 в пять ");
});

test("a held Ctrl+Z and Ctrl+Shift+Z reach no further than the text that is being written", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  const group = seed.group("Команда", [anna, boris]);
  seed.message(anna, group, "Жду");
  const page = await openAs(anna);
  // Chromium keeps one undo history for the whole document. Typing here first puts foreign steps
  // into it, which the held keys below could reach.
  await page.locator(".sidebar-search-input").click();
  await page.keyboard.type("@boris");
  await page.keyboard.press("Escape");
  await openChatToWrite(page, boris);
  // Twelve presses are more than the nine characters of "for Boris", so some are left over to
  // reach too far even if each letter were a step of its own.
  const hold = async (key: string) => {
    for (let times = 0; times < 12; times++) await page.keyboard.press(key);
  };
  // `before` is as far back as undo may go, and `before + typed` as far forward as redo may. With
  // "for all" and "!" the field goes back to "for all", not to an empty one, and forward to "for
  // all!".
  const expectOwnSteps = async (before: string, typed: string) => {
    await expect(composer(page)).toHaveValue(before);
    await page.keyboard.type(typed);
    await hold("ControlOrMeta+z");
    await expect(composer(page)).toBeFocused();
    await expect(composer(page)).toHaveValue(before);
    await hold("ControlOrMeta+Shift+z");
    await expect(composer(page)).toHaveValue(before + typed);
    await expect(composer(page)).toBeFocused();
  };

  await page.keyboard.type("sent");
  await page.keyboard.press("Enter");
  await expectOwnSteps("", "for Boris");
  // This leaves Boris's text undone, with steps that could be redone. The redo held in the group
  // next would bring them up there if the chats shared their steps.
  await hold("ControlOrMeta+z");

  await openChatToWrite(page, group);
  await hold("ControlOrMeta+Shift+z");
  await expectOwnSteps("", "for all");
  // Going away and back turns "for all" from typed text into a restored draft, so undo now has to
  // stop at it.
  await openChatToWrite(page, boris);
  await openChatToWrite(page, group);
  await expectOwnSteps("for all", "!");

  await chooseFromMenu(line(page, "Жду"), "msg_edit");
  await expectOwnSteps("Жду", "...");
  // The draft returns as "for all!", with the "!" from the round before the edit, and becomes the
  // new limit for undo.
  await page.keyboard.press("Escape");
  await expectOwnSteps("for all!", "!");
});

test("undoing stays in the field that is in use, and leaves the others as they are", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  const group = seed.group("Команда", [anna, boris]);
  const page = await openChatToWrite(await openAs(anna), group);
  await page.locator(".chat-info-btn").click();
  const text = composer(page);
  const description = page.getByLabel("Описание");
  const filter = page.locator(".sidebar-search-input");
  const writeIn = async (field: Locator) => {
    await field.click();
    await page.keyboard.type("abc");
  };
  const holdUndo = async () => {
    for (let times = 0; times < 6; times++) await page.keyboard.press("ControlOrMeta+z");
  };
  // The order matters: the filter is written last, so the newest steps of the document are not
  // those of the field where undo is pressed next.
  for (const field of [text, description, filter]) await writeIn(field);

  await text.click();
  await holdUndo();
  await expect(text).toHaveValue("");
  await expect(description).toHaveValue("abc");
  await expect(filter).toHaveValue("abc");

  await writeIn(text);
  await writeIn(filter);
  await holdUndo();
  // The filter held "abc" and got the same three letters again. Undo takes those back and then
  // stops, because the next older steps belong to the composer.
  await expect(filter).toHaveValue("abc");
  await expect(filter).toBeFocused();
  await expect(text).toHaveValue("abc");
});

/** Chromium 111 can't move an element without loss, and does not tell in which field it is about to undo. */
function behaveLikeOldChromium(): void {
  // With the method gone, code that looks for it has to take its other way of moving elements.
  // Playwright passes this function to the page as source text, so it can use nothing from this
  // module.
  Reflect.deleteProperty(Element.prototype, "moveBefore");
  const retarget = (event: InputEvent) => {
    const { activeElement } = document;
    // Only undo and redo aimed at a field without the focus are changed. The copy sent below has
    // the focused element as its target, so it returns here and doesn't go round forever.
    if (!event.inputType.startsWith("history") || event.target === activeElement) return;
    event.stopImmediatePropagation();
    const { inputType, bubbles, cancelable } = event;
    // `dispatchEvent` gives false when a listener cancels the copy, and without an active element
    // the result is `undefined`. Either way the real undo is cancelled below.
    const goesOn = activeElement?.dispatchEvent(new InputEvent("beforeinput", { inputType, bubbles, cancelable }));
    if (!goesOn) event.preventDefault();
  };
  // A capturing listener on the window, added before the page's scripts run, hears the event ahead
  // of theirs, so they never see its true target.
  addEventListener("beforeinput", retarget, { capture: true });
}

test("undoing keeps to the chat and the field also in an old browser", async ({ anna, boris, seed, openAs }) => {
  const group = seed.group("Команда", [anna, boris]);
  const prepare = (page: Page) => page.addInitScript(behaveLikeOldChromium);
  const userAgent =
    "Mozilla/5.0 (X11; Linux x86_64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/111.0.0.0 Safari/537.36";
  const page = await openChatToWrite(await openAs(anna, { prepare, userAgent }), boris);
  await page.keyboard.type("for Boris");
  // Clearing by hand leaves this field as empty as the group's. Their values don't differ, but the
  // history still holds steps that would bring "for Boris" back.
  await page.keyboard.press("ControlOrMeta+a");
  await page.keyboard.press("Backspace");
  await openChatToWrite(page, group);
  await page.keyboard.press("ControlOrMeta+z");
  await expect(composer(page)).toHaveValue("");
  await page.keyboard.type("sent");
  await page.keyboard.press("Enter");
  await page.keyboard.press("ControlOrMeta+z");
  await expect(composer(page)).toHaveValue("");
  await expect(composer(page)).toBeFocused();

  await page.keyboard.type("draft");
  const filter = page.locator(".sidebar-search-input");
  await filter.click();
  await page.keyboard.type("abc");
  // The filter was typed into last, so undo in the composer first comes upon steps that aren't its
  // own.
  await composer(page).click();
  for (let times = 0; times < 3; times++) await page.keyboard.press("ControlOrMeta+z");
  await expect(composer(page)).toHaveValue("");
  await expect(filter).toHaveValue("abc");
});

test("the board editor writes markup, previews it and publishes on Ctrl+Enter", async ({
  anna,
  seed,
  gateway,
  openAs,
}) => {
  const board = seed.board("Новости", [anna]);
  const page = await openAs(anna);
  await openChatToWrite(page, board);
  await control(page, "board-editor-toggle").click();
  const preview = page.locator(".board-editor-preview-body");
  await expect(preview).toHaveText("Пусто — напишите новость выше");
  await composer(page).fill("Программа\n    с отступом");
  // `innerText` follows the styles, so the four spaces appear in it only if the preview really
  // shows them.
  await expect.poll(() => preview.innerText()).toContain("    с отступом");
  await composer(page).clear();

  await page.keyboard.type("Выпуск");
  await control(page, "board-tool-heading").click();
  await page.keyboard.press("Enter");
  await control(page, "board-tool-kind-added").click();
  await page.keyboard.type("Новое");
  await expect(preview.locator(".board-post")).toContainText("Новое");
  // The markup has to be rendered: its "#" signs belong to the text but not to the preview.
  await expect(preview).not.toContainText("#");

  await page.keyboard.press("Control+Enter");
  expect(await gateway.waitFor("send")).toMatchObject({ room: board.id, text: "# Выпуск\n\n##+ Новое\n-" });
});

test("with two tabs open a scheduled post goes out once, and a cancelled one never", async ({
  anna,
  seed,
  gateway,
  openAs,
}) => {
  const board = seed.board("Новости", [anna]);
  const time = new Date("2030-05-13T09:30:00Z");
  // With the clock at 09:30 and the time zone set to UTC, the 09:32 entered below lies exactly two
  // minutes ahead, whatever machine runs the test.
  const first = await openAs(anna, { timezoneId: "UTC", prepare: (page) => page.clock.install({ time }) });
  const second = await openTab(first);
  await signIn(second, anna);
  for (const tab of [first, second]) {
    await openChatToWrite(tab, board);
    await control(tab, "board-editor-toggle").click();
  }

  for (const text of ["отменённый", "по расписанию"]) {
    await composer(first).fill(text);
    await first.getByLabel("Публикация").fill("2030-05-13T09:32");
    await control(first, "board-schedule-add").click();
    await expect(composer(first)).toHaveValue("");
  }
  // The post was scheduled in the first tab and is cancelled in the second, so each tab has to
  // learn of what the other did.
  await second.locator(".board-sched-item", { hasText: "отменённый" }).getByRole("button").click();
  for (const tab of [first, second]) await expect(tab.locator(".board-sched-text")).toHaveText(["по расписанию"]);

  // The clock belongs to the browser profile, so both tabs' timers fire together.
  await first.clock.fastForward("02:00");
  // This returns at the first post. A second one from the other tab could still be on its way, so
  // the test goes on to wait for the lock.
  await gateway.waitFor("send");
  // Runs inside the page and can use nothing from outside itself. The query covers the whole
  // origin, so it also sees a lock that the other tab holds or waits for.
  const lockIsBusy = async () => {
    const { held = [], pending = [] } = await navigator.locks.query();
    return [...held, ...pending].some(({ name }) => name?.includes("board_schedule"));
  };
  await expect.poll(() => first.evaluate(lockIsBusy)).toBe(false);
  for (const tab of [first, second]) await expect(tab.locator(".board-sched-item")).toHaveCount(0);
  // `toMatchObject` compares the length of arrays too, so a second copy or the cancelled post
  // would fail here.
  expect(gateway.received("send")).toMatchObject([{ room: board.id, text: "по расписанию" }]);
});
