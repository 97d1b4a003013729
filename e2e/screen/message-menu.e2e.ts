/*
 * Drives a real browser through what users do with messages and what their menus offer: replying,
 * pinning, forwarding, scheduling, deleting. A test seeds users and messages, signs in through
 * openAs, acts on one page and then looks for the outcome on the same page, on the other user's
 * page or among the requests that the gateway has received. Many tests aim a second click, tap or
 * key at the spot where the first has just removed something, so coordinates and the moment of
 * each press matter. The waits between steps are part of the scenario: without them a key or click
 * could reach the previous state of the screen.
 */
import { expect, type Locator, type Page } from "@playwright/test";
import type { User } from "../../dev/gateway/data/records";
import { composer, openChat, openChatToWrite, say, sendButton } from "../support/chat";
import { putFinger } from "../support/device/touch";
import { test } from "../support/fixture";
import { chatRow, line } from "../support/locators";
import { chooseFromMenu, expectInViewport, menu, menuItem, openMenuOn } from "../support/menus";
import { reloadAs } from "../support/sign-in";
import { openInViewer, viewer } from "../support/viewer";

/**
 * Matches a part of the text and takes the newest hit. A reply holds the quoted text inside its
 * own body, so once a message has been answered, its text finds the reply and no longer the
 * original.
 */
const bubble = (page: Page, text: string) => page.locator(".chat-lines .msg-body", { hasText: text }).last();

test("the other side sees a reply, a reaction, an edit and a deletion", async ({ anna, boris, seed, openAs }) => {
  seed.message(boris, anna, "Когда встречаемся?");
  const page = await openChatToWrite(await openAs(anna), boris);
  const other = await openChatToWrite(await openAs(boris), anna);

  await openMenuOn(bubble(page, "Когда встречаемся?"));
  // The emoji is looked up inside the menu, because the reaction will also show it on the message
  // itself.
  await menu(page).getByText("🔥").click();
  await expect(other.locator(".msg-react-emoji")).toHaveText("🔥");

  await chooseFromMenu(bubble(page, "Когда встречаемся?"), "msg_reply");
  // Keys go to whatever has the focus, so typing may start only after the reply has moved it to
  // the composer.
  await expect(composer(page)).toBeFocused();
  await page.keyboard.type("В шесть");
  await page.keyboard.press("Enter");
  await expect(bubble(other, "В шесть").locator(".msg-ref-text")).toHaveText("Когда встречаемся?");

  await chooseFromMenu(bubble(page, "В шесть"), "msg_edit");
  // Editing loads the former text into the composer. Waiting for it here keeps the new text from
  // being typed before the old one arrives.
  await expect(composer(page)).toHaveValue("В шесть");
  await say(page, "В семь");
  await expect(bubble(other, "В семь")).toBeVisible();
  // An edit must replace the message and not add a second one. The check also passes when nothing
  // matches, so it comes after the new text has been seen.
  await expect(bubble(other, "В шесть")).toBeHidden();

  await chooseFromMenu(bubble(page, "В семь"), "msg_delete");
  await expect(bubble(other, "В семь")).toBeHidden();
  await expect(bubble(page, "В семь")).toBeHidden();
});

/** Runs in the page. Before they tell of a right click, browsers on Macs mark the word under the pointer. */
function markWordsAsMacsDo(): void {
  // Does in three steps what the system would do: find the caret under the pointer, leave an
  // existing mark alone if the press lies within it, and otherwise mark the word around the caret.
  const markWord = ({ clientX, clientY }: MouseEvent) => {
    const selection = getSelection();
    const caret = document.caretPositionFromPoint(clientX, clientY);
    // There is no caret position when the point lies outside the viewport, for example, and then
    // nothing gets marked.
    if (!selection || !caret) return;
    const { offsetNode, offset } = caret;
    // A press inside text that is already marked keeps the whole mark. Without this the user's own
    // selection would shrink to one word before the menu could offer it.
    if (!selection.isCollapsed && selection.getRangeAt(0).isPointInRange(offsetNode, offset)) return;
    selection.collapse(offsetNode, offset);
    // Goes back to the start of a word first and then stretches to its end. With the caret inside
    // "Лесная", this marks that word whichever letter was hit.
    selection.modify("move", "backward", "word");
    selection.modify("extend", "forward", "word");
  };
  // Listening in the capture phase on window puts this ahead of handlers on the elements below, so
  // the app finds the word already marked when it hears of the right click.
  window.addEventListener("contextmenu", markWord, true);
}

test("on a Mac, the menu offers the text that its user has marked, and not the word under the pointer", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  seed.message(boris, anna, "Улица Лесная, дом 5");
  seed.message(boris, anna, "Код 4711");
  const page = await openChatToWrite(await openAs(anna), boris);
  // Playwright sends the function to the page as source text, so it can use browser globals but
  // nothing from this module. The listener lasts until the page is loaded anew.
  await page.evaluate(markWordsAsMacsDo);
  const [address, code] = [line(page, "Улица Лесная, дом 5"), line(page, "Код 4711")];

  // Compares both the wording of the copy item and what is really selected while the menu is open.
  // It closes the menu again so that the next call starts without one, but it does not clear the
  // selection itself.
  async function expectToCopy(pressed: Locator, offer: string, marked: string): Promise<void> {
    await openMenuOn(pressed);
    await expect(menuItem(page, "msg_copy")).toContainText(offer);
    expect(await page.evaluate(() => String(getSelection()))).toBe(marked);
    await page.keyboard.press("Escape");
    await expect(menu(page)).toBeHidden();
  }

  // The listener has marked a word by now, so an empty selection shows that the app has dropped
  // that mark again.
  await expectToCopy(address, "Скопировать текст", "");
  await expect(composer(page)).toBeFocused();
  // No click into the composer comes first: after Escape the focus must have returned by itself.
  await page.keyboard.type("Спасибо");
  await expect(composer(page)).toHaveValue("Спасибо");

  // Offsets count characters of the text node. In "Улица Лесная, дом 5" the first letter of
  // "Лесная" is at 6 and the space after "дом" at 17, where the mark ends without including it,
  // which gives "Лесная, дом".
  await address.evaluate(
    ({ firstChild }) => firstChild && getSelection()?.setBaseAndExtent(firstChild, 6, firstChild, 17),
  );
  await expectToCopy(address, "Скопировать выделенное", "Лесная, дом");
  // The mark from the step before lies in the other message. It must neither be offered for this
  // one nor survive the press.
  await expectToCopy(code, "Скопировать текст", "");

  await openMenuOn(address);
  // The first menu is still open and may lie over the target. With force, Playwright skips its
  // check that the element itself would get the click and presses at that point regardless.
  await code.click({ button: "right", position: { x: 8, y: 8 }, force: true });
  // The menu is named after its message, which tells a new menu from the old one that merely
  // stayed open.
  await expect(menu(page)).toHaveAccessibleName("Код 4711");
  await expect(menuItem(page, "msg_copy")).toContainText("Скопировать текст");
});

test("a double click steps on in the viewer, saves one copy, and never reaches what its first click has uncovered", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  // Each picture is awaited before the next, so the viewer's order is a, b, c.
  for (const name of ["a.jpg", "b.jpg", "c.jpg"]) await seed.picture(boris, anna, { name });
  // The filler adds 1,200 characters to each message, so these tall bubbles take up much of the
  // chat beneath whatever the clicks close.
  for (const name of ["Первое", "Второе", "Третье", "Четвёртое"])
    seed.message(boris, anna, `${name} ${"и ещё ".repeat(200)}`);
  const page = await openChatToWrite(await openAs(anna), boris);
  await openInViewer(page, "a.jpg");
  // Both clicks count here: from a.jpg over b.jpg to c.jpg. Ignoring every second click of a pair
  // would stop at b.jpg.
  await viewer(page).getByText("→").first().dblclick();
  await expect(viewer(page)).toHaveAttribute("aria-label", "c.jpg");

  const saved: string[] = [];
  // Registered before the first click on the link, since a download that starts earlier would go
  // unrecorded.
  page.on("download", (download) => saved.push(download.suggestedFilename()));
  const saveLink = viewer(page).locator("a.viewer-download-btn");
  await saveLink.dblclick();
  await viewer(page).getByText("←").first().click();
  await expect(viewer(page)).toHaveAttribute("aria-label", "b.jpg");
  // The download of b.jpg serves as a fence. Once it is recorded, a second copy of c.jpg from the
  // double click would stand in the list too, and the exact comparison below would fail.
  await saveLink.click();
  await expect.poll(() => saved).toContain("b.jpg");
  expect(saved).toEqual(["c.jpg", "b.jpg"]);
  await page.keyboard.press("Escape");

  await page.getByRole("button", { name: "Меню чата" }).dblclick();
  // A second click that worked as a toggle would have closed the menu again.
  await expect(menu(page)).toBeVisible();
  await page.keyboard.press("Escape");

  await openMenuOn(bubble(page, "Третье"));
  // The first click closes the menu, so the second falls on the chat beneath. The reply must still
  // be to the message whose menu it was.
  await menuItem(page, "msg_reply").dblclick();
  await expect(page.locator("#composer-helper-text")).toContainText("Третье");
  await expect(composer(page)).toBeFocused();
});

test("a double tap that forwards a message does not send the draft beneath the dialog", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  seed.message(boris, anna, "Электричка в 9:40");
  const page = await openChatToWrite(await openAs(anna, { phone: true }), boris);
  await composer(page).fill("Может, лучше в");
  // Measured before the dialog covers the button. The two clicks below use this spot, the first
  // for the dialog's own button and the second for what appears once the dialog is gone.
  const send = await sendButton(page).boundingBox();
  await chooseFromMenu(bubble(page, "Электричка"), "msg_forward");
  await page.locator(".forward-row", { hasText: "Борис" }).first().tap();
  // The clicks below go by coordinates and wait for nothing, so the dialog's button has to be
  // ready before them.
  await expect(page.getByRole("button", { name: "Отправить (1)" })).toBeEnabled();
  // Phones count every tap as a first one, as this mouse does.
  for (const _ of ["first", "second"]) await page.mouse.click((send?.x ?? 0) + 16, (send?.y ?? 0) + 6);
  // The forward went to the chat that is open, so its arrival there proves that the first click
  // worked. Only then does the untouched draft say something about the second.
  await expect(page.locator(".chat-lines .msg-forward, .chat-lines .msg-ref").last()).toBeVisible();
  await expect(composer(page)).toHaveValue("Может, лучше в");
});

test("two quick taps choose two neighbours to forward to", async ({ anna, boris, seed, openAs }) => {
  seed.message(boris, anna, "Электричка в 9:40");
  for (const name of ["Вера", "Глеб", "Дина"]) seed.contacts(anna, seed.user(name));
  const page = await openChatToWrite(await openAs(anna, { phone: true }), boris);
  await chooseFromMenu(bubble(page, "Электричка"), "msg_forward");
  const chips = page.locator(".forward-chip-label");
  const row = (name: string) => page.locator(".forward-row", { hasText: name }).last();
  // Away from the menu's item, or this would be its second tap.
  await row("Вера").tap({ position: { x: 24, y: 24 } });
  await expect(chips).toHaveText(["Вера"]);
  // The upper edge of the last row is the border between two neighbours. If it lies at 300, the
  // taps below fall at 286, in the row of "Глеб", and at 314, in that of "Дина": 28 pixels apart,
  // yet two separate choices.
  const { x, y } = await row("Дина").evaluate((element) => element.getBoundingClientRect());
  for (const dy of [-14, 14]) await page.touchscreen.tap(x + 100, y + dy);
  // An array demands exactly these chips in this order, so a tap that was swallowed or counted
  // twice would show.
  await expect(chips).toHaveText(["Вера", "Глеб", "Дина"]);
});

test("a reaction to one photo of an album shows on it to both sides, and a click on it joins in", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  // Kept because the requests at the end must carry the id of this very photo.
  const first = await seed.picture(boris, anna);
  await seed.picture(boris, anna);
  await seed.picture(boris, anna);
  const page = await openChatToWrite(await openAs(anna), boris);
  const other = await openChatToWrite(await openAs(boris), anna);
  const photo = (of: Page) => of.locator(".chat-album-item").first();

  await openMenuOn(photo(page));
  await menu(page).getByText("🔥").click();
  await expect(photo(page).locator(".msg-react-count")).toHaveText("1");
  // Boris presses the reaction that Anna has left, not the menu, so the count can rise to 2 only
  // if the press adds his own to hers.
  await photo(other).locator(".msg-react").first().click();
  await expect(photo(page).locator(".msg-react-count")).toHaveText("2");
  await expect(photo(other).locator(".msg-react.is-active")).toBeVisible();
  // Two requests with the same id show that both sides addressed the single photo and not another
  // part of the album.
  expect(gateway.received("reaction_set").map(({ id }) => id)).toEqual([first.id, first.id]);
});

test("a tap on the lower edge of a reaction is not for the one in the row below", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  // Each emoji also names the user who gives it. Seven different reactions on one message take
  // more than one row at a phone's width, which puts another reaction below the thumb.
  const reactions = ["👍", "❤️", "😂", "😮", "😢", "🔥", "🎉"].map((emoji): [User, string] => [seed.user(emoji), emoji]);
  const group = seed.group("Друзья", [anna, boris, ...reactions.map(([user]) => user)]);
  seed.message(boris, group, "Ура", { reactions });
  const page = await openAs(anna, { phone: true });
  await openChat(page, group);
  const thumb = page.locator(".msg-react", { hasText: "👍" });
  // The position counts from the upper left corner of the reaction, so 26 pixels down is near its
  // lower edge. Had the tap gone to the row below, the request would carry a different emoji.
  await thumb.tap({ position: { x: 20, y: 26 } });
  expect(await gateway.waitFor("reaction_set")).toMatchObject({ emoji: "👍" });
});

test("an album's one caption is changed from any of its photos, and from the caption", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  // Some servers give a file without a caption such a text.
  for (const _ of [1, 2, 3]) await seed.picture(anna, boris, { text: "[file] Фото.jpg" });
  const page = await openChatToWrite(await openAs(anna), boris);
  const other = await openChatToWrite(await openAs(boris), anna);
  const photo = (at: number) => page.locator(".chat-album-item").nth(at);
  // The text check below takes a single element, so it fails as well if an album shows a second
  // caption.
  const caption = (of: Page) => of.locator(".chat-album-surface .msg-caption");

  for (const [pressed, former, text] of [
    [photo(1), "", "Закат"],
    [photo(0), "Закат", "Рассвет"],
    [photo(2), "Рассвет", "Полдень"],
    [caption(page), "Полдень", "Полночь"],
  ] as const) {
    await chooseFromMenu(pressed, "msg_edit");
    await expect(composer(page)).toHaveValue(former);
    await say(page, text);
    for (const side of [page, other]) {
      await expect(caption(side)).toHaveText(text);
      // Changing the caption must leave one album of three and not split off the photo that was
      // pressed.
      await expect(side.locator(".msg-album .chat-album-item")).toHaveCount(3);
    }
  }
});

test("pins outlive a reload, and their list jumps to one and unpins all", async ({ anna, boris, seed, openAs }) => {
  seed.message(boris, anna, "Адрес");
  // Thirty messages push the first one far up, so that seeing it later takes a real jump.
  seed.messages(boris, anna, 30);
  seed.message(boris, anna, "Код от двери");
  const page = await openChatToWrite(await openAs(anna), boris);
  for (const text of ["Адрес", "Сообщение 30", "Код от двери"])
    await chooseFromMenu(bubble(page, text), "msg_pin_toggle");

  await reloadAs(page, anna);
  await openChatToWrite(page, boris);
  const list = page.locator('[data-action="chat-pinned-list"]');
  await list.click();
  await menu(page).getByText("Адрес").click();
  // Checks the viewport and not mere visibility, as a message scrolled out of sight would still
  // count as visible.
  await expect(bubble(page, "Адрес")).toBeInViewport();

  await list.click();
  await menuItem(page, "pinned_unpin_all").click();
  // Without exact, the name would also match longer ones that contain this word.
  await page.getByRole("button", { name: "Открепить", exact: true }).click();
  await expect(list).toBeHidden();
});

test("a forward with a comment reaches several chats and spares the draft", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  const vera = seed.user("Вера");
  seed.contacts(anna, vera);
  // Vera belongs to the group and also gets the forward directly, so her page can be watched for
  // the private copy while the gateway is asked about the group's.
  const group = seed.group("Дача", [anna, vera]);
  seed.message(boris, anna, "Электричка в 9:40");
  const page = await openChatToWrite(await openAs(anna), boris);
  const other = await openChatToWrite(await openAs(vera), anna);
  await composer(page).fill("черновик");

  await chooseFromMenu(bubble(page, "Электричка"), "msg_forward");
  await page.getByLabel("Добавить сообщение…").fill("Не опаздывайте");
  for (const name of ["Вера", "Дача"]) await page.locator(".forward-row-target", { hasText: name }).click();
  await page.getByRole("button", { name: "Отправить (2)" }).click();

  // The array is matched in order, with other messages allowed between: the comment has to come
  // before the message it introduces.
  await expect(other.locator(".chat-lines .msg-body")).toContainText(["Не опаздывайте", "Электричка в 9:40"]);
  await expect(bubble(other, "Электричка")).toContainText("Переслано");
  // Two requests for the group alone, the comment and the forwarded message.
  await expect.poll(() => gateway.received("send").filter(({ room }) => room === group.id)).toHaveLength(2);
  await expect(composer(page)).toHaveValue("черновик");
});

test("a double click on a chat to forward to chooses it alone, and one on a chip takes no other back", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  seed.message(boris, anna, "Электричка в 9:40");
  for (const name of ["Дача", "Река"]) seed.group(name, [anna]);
  const page = await openChatToWrite(await openAs(anna, { viewport: { width: 1440, height: 900 } }), boris);
  await chooseFromMenu(bubble(page, "Электричка"), "msg_forward");
  const chips = page.locator(".forward-chip-label");
  const row = (name: string) => page.locator(".forward-row", { hasText: name }).first();

  // The delay is the time each press is held. If both clicks toggled the row, the chat would end
  // up not chosen.
  await row("Река").dblclick({ delay: 40 });
  await expect(chips).toHaveText(["Река"]);
  await row("Дача").click();
  // The first click removes a chip and the next one moves into its place, right under the pointer.
  // Of two chips one must remain.
  await chips.first().dblclick({ delay: 40 });
  await expect(chips).toHaveCount(1);

  await page.keyboard.press("Escape");
  await page.keyboard.press("F5");
  // The space at the end closes the second name, so that both become chips.
  await page.locator("#group-members-entry").fill("@vera @gleb ");
  const members = page.locator("#group-members-chips > *");
  await members.getByRole("button").first().dblclick({ delay: 40 });
  await expect(members).toHaveCount(1);
});

test("a double click takes back one reaction, pin or scheduled post, and sends no draft from beneath it", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  const board = seed.board("Новости", [anna, boris]);
  for (const text of ["Первая", "Вторая", "Третья"])
    seed.message(anna, board, text, {
      reactions: [
        [anna, "👍"],
        [boris, "🔥"],
      ],
    });
  // The form's time is read in the page's time zone, while the test writes it from an ISO string
  // in UTC. Setting the page to UTC makes the two agree.
  const page = await openChatToWrite(await openAs(anna, { timezoneId: "UTC" }), board);
  // Splits a double click in two so that the screen changes in between. The pointer does not move,
  // so the second press hits whatever has taken the control's place, and clickCount 2 makes the
  // browser report it as the second of a pair.
  const doubleClick = async (control: Locator, firstIsDone: () => Promise<void>) => {
    await control.click();
    await firstIsDone();
    await page.mouse.down({ clickCount: 2 });
    await page.mouse.up({ clickCount: 2 });
  };

  const thumbs = page.locator(".msg-react", { hasText: "👍" });
  // Three posts carry Anna's thumb and one is taken back, leaving two. The heart of the check is
  // the last line of the test, where a second request would show.
  await doubleClick(thumbs.last(), () => expect(thumbs).toHaveCount(2));

  const pins = page.locator(".chat-pinned-count");
  for (const text of ["Первая", "Вторая"]) await chooseFromMenu(bubble(page, text), "msg_pin_toggle");
  await composer(page).fill("Черновик");
  await chooseFromMenu(bubble(page, "Третья"), "msg_select_toggle");
  // Once the selection ends, the composer with its draft is back beneath the pointer. The count
  // must reach 3 and the second press must not send the draft.
  await doubleClick(page.getByRole("button", { name: "Закрепить" }), () => expect(pins).toHaveText(/3$/));
  await expect(composer(page)).toHaveValue("Черновик");
  await doubleClick(page.locator(".chat-pinned-close"), () => expect(pins).toHaveText(/2$/));

  await page.locator('[data-action="board-editor-toggle"]').click();
  const posts = page.locator(".board-sched-text");
  for (const [index, text] of ["Утро", "День", "Вечер"].entries()) {
    await composer(page).fill(text);
    // One hour ahead, cut to 16 characters: year to minutes, without seconds or zone, the form
    // that a field for local date and time takes.
    await page.getByLabel("Публикация").fill(new Date(Date.now() + 3_600_000).toISOString().slice(0, 16));
    await page.locator('[data-action="board-schedule-add"]').click();
    await expect(posts).toHaveCount(index + 1);
  }
  const cancel = page.locator(".board-sched-cancel");
  // Three posts become two when the last is cancelled. The single click after it removes the
  // first, so "День" can be left only if the double click took no more than one.
  await doubleClick(cancel.last(), () => expect(posts).toHaveCount(2));
  await cancel.first().click();
  await expect(posts).toHaveText(["День"]);
  await expect(pins).toHaveText(/2$/);
  // The array's length counts too: exactly one request, whose null takes the reaction back. Seeded
  // reactions do not pass through here.
  expect(gateway.received("reaction_set")).toMatchObject([{ emoji: null }]);
});

test("a message goes silently at once, or waits until the contact is online", async ({
  anna,
  boris,
  gateway,
  openAs,
}) => {
  const page = await openChatToWrite(await openAs(anna), boris);
  await composer(page).fill("Тихое");
  await chooseFromMenu(sendButton(page), "composer_send_silent");
  await expect(composer(page)).toHaveValue("");
  await composer(page).fill("Когда вернёшься");
  await chooseFromMenu(sendButton(page), "composer_send_when_online");
  await expect(bubble(page, "Когда вернёшься")).toBeVisible();
  // The second message already shows in the sender's chat, yet the gateway has received only the
  // first.
  await expect.poll(() => gateway.received("send")).toMatchObject([{ text: "Тихое", silent: true }]);

  // Signing in brings Boris online, which releases the waiting message.
  const other = await openChatToWrite(await openAs(boris), anna);
  await expect(other.locator(".chat-lines .msg-body")).toContainText(["Тихое", "Когда вернёшься"]);
});

test("scheduled messages go at their time, or now, or not at all", async ({ anna, boris, gateway, openAs }) => {
  // The clock is installed by prepare, before the app starts, so that the timers of the app run on
  // it and can be moved forward later.
  const page = await openChatToWrite(await openAs(anna, { prepare: (page) => page.clock.install() }), boris);
  const sentTexts = () => gateway.received("send").map(({ text }) => text);
  for (const text of ["Через час", "Не жду", "Передумала"]) {
    await composer(page).fill(text);
    await chooseFromMenu(sendButton(page), "composer_send_schedule");
    await page.getByRole("button", { name: "Запланировать" }).click();
    await expect(bubble(page, text)).toBeVisible();
  }

  await chooseFromMenu(bubble(page, "Передумала"), "msg_delete_local");
  await chooseFromMenu(bubble(page, "Не жду"), "msg_send_now");
  await expect.poll(sentTexts).toEqual(["Не жду"]);

  // The form was submitted as it stood, so its suggested time must lie within these 61 minutes.
  // The message deleted before must still be missing after the jump.
  await page.clock.fastForward("01:01:00");
  await expect.poll(sentTexts).toEqual(["Не жду", "Через час"]);
  const other = await openChatToWrite(await openAs(boris), anna);
  await expect(other.locator(".chat-lines .msg-body")).toContainText(["Не жду", "Через час"]);
});

test("the menu of the last message stays inside a low window and works by keyboard", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  seed.message(anna, boris, "Последнее");
  const page = await openChatToWrite(await openAs(anna), boris);
  await page.setViewportSize({ width: 1000, height: 420 });
  await openMenuOn(bubble(page, "Последнее"));
  await expectInViewport(menu(page));

  await page.keyboard.press("End");
  await expect(menuItem(page, "msg_delete")).toBeFocused();
  // Focus alone would not do in a window 420 pixels high: the menu has to scroll so that at least
  // nine tenths of the item can be seen.
  await expect(menuItem(page, "msg_delete")).toBeInViewport({ ratio: 0.9 });
  // Down from the last item wraps around to the first. Enter then carries that one out, and the
  // helper above the composer appears.
  await page.keyboard.press("ArrowDown");
  await page.keyboard.press("Enter");
  await expect(page.locator('[data-action="composer-helper-menu"]')).toBeVisible();

  await page.locator('[data-action="composer-helper-menu"]').click();
  await menuItem(page, "composer_helper_quote").click();
  // The quote becomes part of the text itself, with a line break after it, so the helper is no
  // longer needed.
  await expect(composer(page)).toHaveValue("> Последнее\n");
  await expect(page.locator('[data-action="composer-helper-menu"]')).toBeHidden();
});

test("a click too many on the newest own message deletes nothing", async ({ anna, boris, seed, openAs }) => {
  seed.messages(boris, anna, 30);
  seed.message(anna, boris, "Последнее");
  const page = await openChatToWrite(await openAs(anna), boris);
  await openMenuOn(bubble(page, "Последнее"));
  // The mouse is still where the menu was opened. The extra press there must close the menu
  // without choosing the item that may lie under the pointer.
  await page.mouse.down();
  await page.mouse.up();
  await expect(menu(page)).toBeHidden();
  // A new message, once shown, gives a wrongly sent deletion time to take effect before the last
  // check.
  await say(page, "Дальше");
  await expect(page.locator(".chat-lines .msg-body").last()).toContainText("Дальше");
  await expect(bubble(page, "Последнее")).toBeVisible();
});

test("a right click beside an open menu opens that of what lies there, and the browser's never covers ours", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  for (const text of ["Первое", "Второе", "Третье, и самое длинное"]) seed.message(boris, anna, text);
  const page = await openChatToWrite(await openAs(anna), boris);
  // The constant type keeps "right" a literal, which the click options require.
  const besideMenu = { button: "right", position: { x: 8, y: 8 }, force: true } as const;
  await openMenuOn(bubble(page, "Третье"));
  await bubble(page, "Второе").click(besideMenu);
  await expect(menu(page)).toHaveAccessibleName("Второе");
  await chatRow(page, boris.id).click(besideMenu);
  await expect(menu(page)).toHaveAttribute("data-target-kind", "dm");
  // dispatchEvent returns false when a handler has cancelled the event. That is the sign that the
  // browser's own menu is held back over ours.
  const isLeftToBrowser = menu(page).evaluate((element) =>
    element.dispatchEvent(new MouseEvent("contextmenu", { button: 2, bubbles: true, cancelable: true })),
  );
  expect(await isLeftToBrowser).toBe(false);

  // A Mac opens menus with Ctrl and a press, and a click may follow.
  const { x, y } = await bubble(page, "Первое").evaluate((element) => element.getBoundingClientRect());
  await page.keyboard.down("Control");
  await page.mouse.move(x + 8, y + 8);
  await page.mouse.down();
  // Only on a Mac does pressing with Ctrl raise this event by itself, so it is dispatched by hand
  // while the button is down. The release afterwards makes the click that must not close the menu.
  await bubble(page, "Первое").dispatchEvent("contextmenu", { ctrlKey: true, clientX: x + 8, clientY: y + 8 });
  await page.mouse.up();
  await expect(menu(page)).toHaveAccessibleName("Первое");
});

test("a finger held on the send button opens its menu and sends nothing", async ({ anna, boris, gateway, openAs }) => {
  const page = await openAs(anna, { phone: true });
  await chatRow(page, boris.id).tap();
  await composer(page).fill("Тихое");
  const { x, y } = await sendButton(page).evaluate((button) => button.getBoundingClientRect());
  const finger = await putFinger(page, x + 10, y + 10);
  // Awaited while the finger is still down, so the holding itself has opened the menu and not the
  // release.
  await expect(menu(page)).toBeVisible();
  await finger.lift();
  await menuItem(page, "composer_send_silent").tap();
  // One request in all, the silent one: had lifting the finger counted as a tap on the button,
  // another would precede it.
  await expect.poll(() => gateway.received("send")).toMatchObject([{ text: "Тихое", silent: true }]);
});
