/*
 * Follows a tab that is hidden and shown again while the chat changes elsewhere or the user acts
 * before the session is resumed. Changes come from seeds or from further connections, which stand
 * for the peer or the user's other device. Holding back "auth_ok" stretches the moment before the
 * session is resumed; what the user does then must wait and be carried out once when the reply is
 * let through. Results are read from the page and from the requests the gateway received.
 */
import { expect } from "@playwright/test";
import { composer, openChat, openChatToWrite, say, scrollChatTo } from "../support/chat";
import { lookAwayAndBack, setTabHidden } from "../support/device/visibility";
import { test } from "../support/fixture";
import { chatRow, line, sidebarTab, signInPage } from "../support/locators";
import { chooseFromMenu, menu, openMenuOn } from "../support/menus";
import { reloadAs, signIn } from "../support/sign-in";

test("what changed in the open chat while the tab was hidden shows on return, and the reader's place stays", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  seed.messages(boris, anna, 40);
  const meeting = seed.message(boris, anna, "встреча в 7");
  const other = await gateway.connectAs(boris);
  const page = await openAs(anna);
  await openChat(page, boris);
  await say(page, "буду");
  const own = page.locator(".msg", { hasText: "буду" });
  await expect(own).toContainText("✓");
  // The tick above shows that the gateway has accepted the message, and the peer's last received
  // message carries the id that the receipt and the reaction below need.
  const id = Number(other.received("message").at(-1)?.id);
  await other.send({ type: "message_delivered_to_device", peer: anna.id, id });
  await expect(own).toContainText("✓✓");
  // The reader is moved to the top, away from the lines that are about to change, so a jump to the
  // end on return would push "Сообщение 1" out of view.
  await scrollChatTo(page, 0);

  await setTabHidden(page, true);
  await other.send({ type: "message_edit", id: meeting.id, text: "встреча в 9" });
  await other.send({ type: "reaction_set", id, emoji: "👍" });
  await setTabHidden(page, false);

  await expect(line(page, "встреча в 9")).toBeAttached();
  await expect(own).toContainText("👍");
  // The second tick was there before the tab was hidden, and catching up must not set it back.
  await expect(own).toContainText("✓✓");
  await expect(line(page, "Сообщение 1")).toBeInViewport();
});

test("a chat that was cleared on another device meanwhile is empty, also after a reload", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  seed.messages(boris, anna, 3);
  const page = await openAs(anna);
  await openChat(page, boris);
  await setTabHidden(page, true);
  const phone = await gateway.connectAs(anna);
  await phone.send({ type: "chat_clear", peer: boris.id });
  await setTabHidden(page, false);
  await expect(line(page, "Сообщение 3")).toHaveCount(0);

  await reloadAs(page, anna);
  // The chat area has to be there first, since a count of zero would also hold on a page that has
  // not drawn anything yet.
  await expect(page.locator(".chat-host")).toBeVisible();
  await expect(line(page, "Сообщение 3")).toHaveCount(0);
});

test("after every return, rows show what was written meanwhile and how many messages are unread", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  const group = seed.group("Дача", [boris, anna]);
  seed.message(boris, group, "Кто едет?");
  const page = await openAs(anna);
  await openChat(page, group);
  // Leaving the group for another chat keeps its coming messages unread, and from here on the test
  // looks at its row without opening it.
  await sidebarTab(page, "Контакты").click();
  await chatRow(page, boris.id).click();
  const phone = await gateway.connectAs(anna);

  for (const round of [1, 2]) {
    await setTabHidden(page, true);
    for (const part of ["а", "б", "в"]) seed.message(boris, group, `Новость ${round}${part}`, { unread: true });
    await phone.send({ type: "send", to: boris.id, text: `С телефона ${round}` });
    await setTabHidden(page, false);

    await expect(chatRow(page, boris.id)).toContainText(`С телефона ${round}`);
    await sidebarTab(page, "Группы").click();
    await expect(chatRow(page, group.id)).toContainText(`Новость ${round}в`);
    // Nothing reads the group between the rounds, so the number adds up: 3 after the first return
    // and 6 after the second. A return that counted afresh or counted twice would show another
    // number.
    await expect(chatRow(page, group.id).getByLabel(`Непрочитано: ${3 * round}`)).toBeVisible();
    // The next round first looks for the private chat's row, which is under this tab.
    await sidebarTab(page, "Контакты").click();
  }
});

test("a message and a file that are sent before the session is resumed go out once it is", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  seed.message(boris, anna, "Ты где?");
  const page = await openAs(anna);
  await openChat(page, boris);
  // The wait starts before the click, or the event could pass unnoticed. It is awaited further
  // down, so the file is picked while the tab is hidden, as when a system dialog covers the page.
  const chooser = page.waitForEvent("filechooser");
  await page.locator(".composer-attach").click();
  const admit = gateway.holdReplies("auth_ok");
  await setTabHidden(page, true);
  await (await chooser).setFiles({ name: "Билет.txt", mimeType: "text/plain", buffer: Buffer.from("a") });
  await setTabHidden(page, false);
  await page.getByRole("dialog").getByRole("button", { name: "Отправить" }).click();
  await say(page, "Иду");
  // The emptied field and the visible line show that the page has taken the text although the
  // session is not resumed yet.
  await expect(composer(page)).toHaveValue("");
  await expect(page.locator(".msg", { hasText: "Иду" })).toBeVisible();

  admit();
  await expect(page.locator(".msg", { hasText: "Иду" })).toContainText("✓");
  await gateway.waitFor("file_offer");
  // For an array toMatchObject also compares the length, so a second send of the same text would
  // fail.
  expect(gateway.received("send")).toMatchObject([{ to: boris.id, text: "Иду" }]);
});

/** The last Chromium for Windows 7 and 8 lacks these. */
function behaveLikeChromium109(): void {
  // This function is run inside the page, so it can use nothing from the surrounding module.
  for (const name of ["with", "toSpliced", "toSorted"]) Reflect.deleteProperty(Array.prototype, name);
}

test("a text goes out once over several returns, also on Windows 7", async ({ anna, boris, gateway, openAs }) => {
  // An init script runs before the page's own scripts, so the app never sees the deleted methods,
  // also after a reload.
  const page = await openAs(anna, { prepare: (page) => page.addInitScript(behaveLikeChromium109) });
  await openChatToWrite(page, boris);
  const texts = ["Еду", "Жди", "Я тут"];
  for (const text of texts) {
    await say(page, text);
    // The tick means the text was answered before the tab looks away. If a return sends it again,
    // the gateway's list of requests grows and the final comparison fails.
    await expect(page.locator(".msg", { hasText: text })).toContainText("✓");
    await lookAwayAndBack(page);
  }
  expect(gateway.received("send").map(({ text }) => text)).toEqual(texts);
});

test("an edit, a reaction and a deletion made before the session is resumed are made once it is", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  const meeting = seed.message(anna, boris, "встреча в 7");
  const slip = seed.message(anna, boris, "ой");
  const answer = seed.message(boris, anna, "ок");
  const page = await openAs(anna);
  await openChat(page, boris);
  // Editing begins while the session is still live, and the new text is sent after the first
  // return, when the reply that would resume the session is held.
  await chooseFromMenu(line(page, "встреча в 7"), "msg_edit");
  const admit = gateway.holdReplies("auth_ok");

  // Each of the three actions follows a return of its own, so what is already waiting has to
  // survive the later returns as well.
  await lookAwayAndBack(page);
  await say(page, "встреча в 9");
  await expect(composer(page)).toHaveValue("");
  await lookAwayAndBack(page);
  await openMenuOn(line(page, "ок"));
  await menu(page).getByRole("button", { name: "👍" }).click();
  await lookAwayAndBack(page);
  await chooseFromMenu(line(page, "ой"), "msg_delete");

  admit();
  await expect(line(page, "встреча в 9")).toBeVisible();
  await expect(line(page, "ой")).toHaveCount(0);
  await expect(page.locator(".msg", { hasText: "ок" })).toContainText("👍");
  // The arrays have one entry each, so an action that was carried out again after one of the
  // returns would be noticed.
  expect(gateway.received("message_edit")).toMatchObject([{ id: meeting.id }]);
  expect(gateway.received("reaction_set")).toMatchObject([{ id: answer.id }]);
  expect(gateway.received("message_delete")).toMatchObject([{ id: slip.id }]);
});

test("a message that waits for its author's return goes out in no other name", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  const vera = seed.user("Вера");
  seed.contacts(vera, boris);
  seed.message(boris, anna, "Ты где?");
  const page = await openAs(anna);
  await openChat(page, boris);
  const admit = gateway.holdReplies("auth_ok");
  await setTabHidden(page, true);
  await setTabHidden(page, false);
  await say(page, "Иду");
  await expect(line(page, "Иду")).toBeVisible();
  // With the reply held, the page comes to offer signing in while the text still waits. That is
  // the point where another person can take over the same browser.
  await expect(signInPage(page)).toBeVisible();
  await page.getByRole("button", { name: "Другой аккаунт" }).click();
  // The held replies are released before the other user signs in, since her own sign-in needs an
  // "auth_ok" too.
  admit();
  await signIn(page, vera);
  await openChatToWrite(page, boris);
  await say(page, "Это Вера");
  await expect(page.locator(".msg", { hasText: "Это Вера" })).toContainText("✓");
  // Her one request is the text she has just written. A second one would mean that the waiting
  // text had gone out under her account.
  expect(gateway.received("send", vera)).toHaveLength(1);

  await reloadAs(page, anna);
  // The text has outlived the other user's session and goes out, once, when its author is back.
  await expect.poll(() => gateway.received("send", anna)).toMatchObject([{ text: "Иду" }]);
});
