/*
 * Checks that two tabs of one user agree on pins, drafts, local deletions, file transfers and the
 * unread divider. The first tab usually comes from openAs and the second from openTab on the
 * first; something is done in one, and its effect is awaited in the other. Several tests then
 * reload the first tab, which tells state that is kept from state that was merely passed along.
 * The file tests hold back a gateway reply or leave upload requests unanswered, so that a transfer
 * stays in the wanted stage for as long as the test needs.
 */
import { expect, type Page } from "@playwright/test";
import { composer, openChat, openChatToWrite, sendButton } from "../support/chat";
import { setTabHidden } from "../support/device/visibility";
import { fileRow, shareFile } from "../support/files";
import { test } from "../support/fixture";
import { chatRow } from "../support/locators";
import { chooseFromMenu } from "../support/menus";
import { openTab, reloadAs } from "../support/sign-in";

/**
 * hasText matches any part of the text, so several lines can qualify; last() takes the lowest one
 * in the chat.
 */
const bubble = (page: Page, text: string) => page.locator(".chat-lines .msg-body", { hasText: text }).last();
const pinnedPreview = (page: Page) => page.locator(".chat-pinned-preview");

test("messages pinned in two tabs are all pinned, in both tabs and after a reload", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  for (const text of ["Адрес", "Код от двери"]) seed.message(boris, anna, text);
  const first = await openChatToWrite(await openAs(anna), boris);
  const second = await openChatToWrite(await openTab(first, anna), boris);

  await chooseFromMenu(bubble(first, "Адрес"), "msg_pin_toggle");
  // The second tab must know of the first pin before it adds its own. If its pin then replaced the
  // other instead of joining it, the step to the next pin below would not find it.
  await expect(pinnedPreview(second)).toHaveText("Адрес");
  await chooseFromMenu(bubble(second, "Код от двери"), "msg_pin_toggle");
  await expect(pinnedPreview(second)).toHaveText("Код от двери");

  await reloadAs(first, anna);
  await openChatToWrite(first, boris);
  await expect(pinnedPreview(first)).toHaveText("Код от двери");
  // The preview shows one pin at a time, beginning with the later one. Stepping on to the earlier
  // one proves that both outlasted the reload.
  await first.locator('[data-action="chat-pinned-next"]').click();
  await expect(pinnedPreview(first)).toHaveText("Адрес");
});

test("a draft written in one tab shows in the other, which leaves the chat without deleting it, and goes when sent", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  const vera = seed.user("Вера");
  seed.contacts(anna, vera);
  const first = await openChatToWrite(await openAs(anna), boris);
  const second = await openChatToWrite(await openTab(first, anna), boris);

  await composer(first).fill("Буду в шесть");
  await expect(composer(second)).toHaveValue("Буду в шесть");
  // The second tab leaves a chat whose draft it did not write. The draft has to be there on
  // return, and also in the first tab after its reload.
  await chatRow(second, vera.id).click();
  await chatRow(second, boris.id).click();
  await expect(composer(second)).toHaveValue("Буду в шесть");

  await reloadAs(first, anna);
  await openChatToWrite(first, boris);
  await expect(composer(first)).toHaveValue("Буду в шесть");
  await composer(first).press("Enter");
  await expect(composer(second)).toHaveValue("");
});

test("what is written in one tab outlasts a file dialog and a scheduled message in the other", async ({
  anna,
  boris,
  openAs,
}) => {
  const first = await openChatToWrite(await openAs(anna), boris);
  const second = await openChatToWrite(await openTab(first, anna), boris);

  await composer(first).fill("Вот план");
  await expect(composer(second)).toHaveValue("Вот план");
  // The wait begins before the click, since an event that fires earlier than its listener is lost.
  // The promise is awaited only after the click.
  const picker = first.waitForEvent("filechooser");
  await first.getByRole("button", { name: "Прикрепить файл" }).click();
  await (await picker).setFiles({ name: "план.txt", mimeType: "text/plain", buffer: Buffer.from("план") });
  // Choosing a file takes the text out of the shared draft, so the other tab's composer becomes
  // empty and free for new text.
  await expect(composer(second)).toHaveValue("");
  await composer(second).fill("Буду в шесть");
  await expect(composer(first)).toHaveValue("Буду в шесть");
  await first.getByRole("button", { name: "Отмена" }).click();
  // Cancelling gives the withheld text back without overwriting what was typed meanwhile: the old
  // text comes first, then a line break, then the new one.
  for (const tab of [first, second]) await expect(composer(tab)).toHaveValue("Вот план\nБуду в шесть");

  await chooseFromMenu(sendButton(first), "composer_send_schedule");
  // The schedule dialog is already open with the two-line text. What is typed from here on is a
  // new draft, so scheduling must send the old lines and leave this one in both composers.
  await composer(second).fill("И захвати ключи");
  await expect(composer(first)).toHaveValue("И захвати ключи");
  await first.getByRole("button", { name: "Запланировать" }).click();
  await expect(bubble(first, "Буду в шесть")).toBeVisible();
  for (const tab of [first, second]) await expect(composer(tab)).toHaveValue("И захвати ключи");
});

test("a message deleted only here is gone in every tab, also after a reload", async ({ anna, boris, seed, openAs }) => {
  for (const text of ["Адрес", "Код от двери"]) seed.message(boris, anna, text);
  const first = await openChatToWrite(await openAs(anna), boris);
  const second = await openChatToWrite(await openTab(first, anna), boris);

  await chooseFromMenu(bubble(first, "Код от двери"), "msg_delete_local");
  await expect(bubble(second, "Код от двери")).toBeHidden();

  await reloadAs(first, anna);
  await openChatToWrite(first, boris);
  // The line that stays is awaited first, because toBeHidden also holds for a chat whose lines
  // have not been drawn yet.
  await expect(bubble(first, "Адрес")).toBeVisible();
  await expect(bubble(first, "Код от двери")).toBeHidden();
  // The row's preview has to fall back to the message before the deleted one.
  await expect(chatRow(first, boris.id)).toContainText("Адрес");
});

test("a file sent from one tab shows in the other, though another chat is open there", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  const vera = seed.user("Вера");
  seed.contacts(anna, vera);
  for (const friend of [boris, vera]) seed.message(friend, anna, "Привет");
  const first = await openChatToWrite(await openAs(anna), boris);
  const second = await openChatToWrite(await openTab(first, anna), boris);
  // With Vera's chat open here, the row of Boris's chat is where the file has to show first.
  await openChatToWrite(second, vera);

  await shareFile(first, "Билет.txt", "text/plain", Buffer.from("a"));
  await expect(chatRow(second, boris.id)).toContainText("Билет.txt");
  await openChatToWrite(second, boris);
  await expect(fileRow(second, "Билет.txt")).toBeVisible();
});

test("a file that waits in one tab is there once in both when a second one was opened meanwhile", async ({
  anna,
  boris,
  openAs,
  gateway,
}) => {
  const first = await openChatToWrite(await openAs(anna), boris);
  // Keeps the transfer waiting for the answer to its offer until answer() is called.
  const answer = gateway.holdReplies("file_offer_result", anna);
  await shareFile(first, "Билет.txt", "text/plain", Buffer.from("a"));
  // localStorage is shared by the tabs of an origin. The second tab is opened only once the
  // waiting file is written there, so that it starts with the file already on record.
  await expect.poll(() => first.evaluate(() => JSON.stringify({ ...localStorage }))).toContain("Билет.txt");
  const second = await openChatToWrite(await openTab(first, anna), boris);
  // first() lets this step pass however many rows there are; the number is settled at the end.
  await expect(fileRow(second, "Билет.txt").first()).toBeVisible();
  answer();
  // An array with one pattern makes toHaveText demand exactly one row, so a file that is listed
  // twice fails here too.
  for (const tab of [first, second]) await expect(fileRow(tab, "Билет.txt")).toHaveText([/Открыть/]);
});

test("files that one tab is busy with show as being sent in a new tab, and as failed once the first is closed", async ({
  anna,
  boris,
  openAs,
}) => {
  const first = await openChatToWrite(await openAs(anna), boris);
  // The handler neither answers nor aborts, so every upload request stays pending and the tab
  // stays busy until it is closed.
  await first.route("**/uploads/*", () => {});
  // At most two are uploaded at a time.
  for (const name of ["1.txt", "2.txt", "3.txt"]) await shareFile(first, name, "text/plain", Buffer.from("a"));
  await expect.poll(() => first.evaluate(() => JSON.stringify({ ...localStorage }))).toContain("3.txt");

  const second = await openChatToWrite(await openTab(first, anna), boris);
  // 1.txt is already uploading while 3.txt waits for its turn, so the two show different states.
  // For the waiting one, the whole message around the file's row is searched.
  const waiting = second.locator(".msg", { has: fileRow(second, "3.txt") });
  await expect(fileRow(second, "1.txt")).toContainText("Загрузка");
  await expect(waiting.getByTitle("Отправляется…")).toBeVisible();

  // Nobody is left to finish the work, so both the upload under way and the file that had not
  // begun must turn into failures.
  await first.close();
  await expect(fileRow(second, "1.txt")).toContainText("Ошибка");
  await expect(waiting.getByTitle("Ошибка отправки")).toBeVisible();
});

test("a file that is chosen while another tab is hidden does not pass for sent there", async ({
  anna,
  boris,
  openAs,
}) => {
  const first = await openChatToWrite(await openAs(anna), boris);
  const second = await openChatToWrite(await openTab(first, anna), boris);
  await setTabHidden(first, true);
  // Only the second tab's requests are caught. Its upload hangs, which leaves time to bring the
  // first tab back into view while the file is still on its way.
  await second.route("**/uploads/*", () => {});
  await shareFile(second, "Билет.txt", "text/plain", Buffer.from("a"));
  await expect(fileRow(second, "Билет.txt")).toContainText("Загрузка");

  // Both windows are in view now, and the second one keeps the connection.
  await setTabHidden(first, false);
  await expect(fileRow(first, "Билет.txt")).toContainText("Загрузка");
  // The first tab learned of the transfer only after it began, and must still notice that the
  // sender is gone.
  await second.close();
  await expect(fileRow(first, "Билет.txt")).toContainText("Ошибка");
});

test("what was read in one tab is not called unread in the other", async ({ anna, boris, seed, openAs }) => {
  const group = seed.group("Клуб", [boris, anna]);
  seed.message(boris, group, "Первое");
  const first = await openAs(anna);
  await openChat(first, group);
  const second = await openTab(first, anna);
  await setTabHidden(first, true);
  const divider = first.locator(".msg-unread");
  seed.message(boris, group, "Второе", { live: true });
  await expect(divider).toBeAttached();
  await openChat(second, group);
  await expect(divider).not.toBeAttached();

  // The second tab leaves the group, so that the next message is unread in both. The divider must
  // then stand right before that message and not return to the one that was read.
  await openChatToWrite(second, boris);
  seed.message(boris, group, "Третье", { live: true });
  await expect(first.locator(".msg-unread + .msg")).toContainText("Третье");
});
