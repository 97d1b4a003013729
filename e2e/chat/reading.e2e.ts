/*
 * Checks when an incoming message counts as read, seen from three sides: the badge on a chat's
 * row, the divider in front of the first unread line, and the message_read frames that reach the
 * test gateway. The tests seed messages from Boris, open one or two pages for Anna, and then let
 * more messages come in while a page is hidden, on another list, cut off or scrolled away. A
 * frame's up_to_id is compared with the id that the seed returned, which shows how far the reading
 * went and not just that some frame was sent.
 */
import { expect, type Page } from "@playwright/test";
import { composer, openChat, scrollChatTo, sendButton } from "../support/chat";
import { setTabHidden } from "../support/device/visibility";
import { test } from "../support/fixture";
import { chatRow, line, sidebarTab } from "../support/locators";
import { chooseFromMenu } from "../support/menus";
import { openTab } from "../support/sign-in";

/**
 * Playwright refuses toHaveText on a locator with several matches, so first() settles on one row
 * where a chat has more.
 */
const rowBadge = (page: Page, id: string) => chatRow(page, id).first().locator(".row-unread");

test("only a page that is looked at reads its open chat, and keeps the divider when it takes the connection over", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  seed.message(boris, anna, "Первое");
  const first = await openAs(anna);
  await openChat(first, boris);
  const second = await openTab(first, anna);
  await sidebarTab(second, "Контакты").click();
  await setTabHidden(first, true);

  const { id } = seed.message(boris, anna, "Второе", { live: true });
  await expect(rowBadge(second, boris.id)).toHaveText("1");
  // The check that follows takes a single look, without retries. It means something only once the
  // message has reached the hidden page.
  await expect(line(first, "Второе")).toBeAttached();
  expect(gateway.received("message_read", anna).filter(({ up_to_id }) => up_to_id === id)).toEqual([]);

  await setTabHidden(first, false);
  await expect(rowBadge(second, boris.id)).toHaveCount(0);
  // A browser hides the one tab only after it has shown the other.
  await setTabHidden(second, true);
  seed.message(boris, anna, "Третье", { live: true });
  await expect(line(first, "Третье")).toBeVisible();
  // The sibling selector takes the message right after the divider. That must still be the one
  // that came while the page was hidden, not the later one that came in full view.
  await expect(first.locator(".msg-unread + .msg")).toContainText("Второе");
});

test("a group that is read in one window is read in the other, though the server tells neither", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  const group = seed.group("Клуб", [boris, anna]);
  seed.message(boris, group, "Первое");
  const first = await openAs(anna);
  const second = await openTab(first, anna);
  for (const page of [first, second]) await sidebarTab(page, "Группы").click();
  // These replies are held to the end of the test, so no answer to room_reads can clear the second
  // window's badge.
  gateway.holdReplies("room_reads");
  seed.message(boris, group, "Второе", { live: true });
  await expect(rowBadge(second, group.id)).toHaveText("1");
  await openChat(first, group);
  await expect(rowBadge(second, group.id)).toHaveCount(0);
});

test("a burst that the reader watches is read, though the chat is left at once", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  const group = seed.group("Клуб", [boris, anna]);
  for (const chat of [group, anna]) seed.message(boris, chat, "Первое");
  const page = await openAs(anna);
  const elsewhere = await openAs(anna);
  for (const device of [page, elsewhere]) await sidebarTab(device, "Группы").click();
  await openChat(page, group);
  for (const text of ["Второе", "Третье", "Четвёртое"]) {
    seed.message(boris, group, text, { live: true });
    await expect(line(page, text)).toBeInViewport();
  }
  await expect(rowBadge(page, group.id)).toHaveCount(0);
  // The chat is left as soon as this page's own badge is gone, without waiting for the other page.
  // A read report that is still due must not be dropped along with the chat.
  await sidebarTab(page, "Контакты").click();
  await openChat(page, boris);
  await expect(rowBadge(elsewhere, group.id)).toHaveCount(0);
});

test("missed messages are read also above a line that still waits to be sent", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  const group = seed.group("Клуб", [boris, anna]);
  seed.message(boris, group, "Первое");
  const page = await openAs(anna);
  await openChat(page, group);
  await composer(page).fill("Через час");
  await chooseFromMenu(sendButton(page), "composer_send_schedule");
  await page.getByRole("button", { name: "Запланировать" }).click();
  await expect(line(page, "Через час")).toBeInViewport();

  const comeBack = gateway.goDown();
  // ts is in seconds, hence the division. A minute back is earlier than the line that was
  // scheduled just now, so the missed message belongs above it.
  const { id } = seed.message(boris, group, "Второе", { unread: true, ts: Date.now() / 1000 - 60 });
  comeBack();
  await expect(line(page, "Второе")).toBeInViewport({ timeout: 15_000 });
  await expect.poll(() => gateway.received("message_read", anna).at(-1)?.up_to_id).toBe(id);
});

for (const kind of ["group", "contact"] as const) {
  test(`new messages of a ${kind} are read when the reader gets to them, also under an open menu`, async ({
    anna,
    boris,
    seed,
    gateway,
    openAs,
  }) => {
    const group = seed.group("Клуб", [boris, anna]);
    // Anna opens chat, and Boris writes to the second value. For a group the two are the same; for
    // a contact she opens Boris while he addresses her.
    const [chat, to] = kind === "group" ? [group, group] : [boris, anna];
    seed.messages(boris, to, 80);
    const page = await openAs(anna);
    const lastReadId = () => gateway.received("message_read", anna).at(-1)?.up_to_id;
    await openChat(page, chat);
    await expect(line(page, "Сообщение 1")).toBeAttached();

    await scrollChatTo(page, -600);
    seed.messages(boris, to, 30, { live: true });
    const { id: fileId } = await seed.file(boris, to, { name: "План.txt", bytes: "1", live: true });
    // Thirty messages and one file make 31.
    await expect(page.locator(".chat-jump-badge")).toHaveText("31");
    // The first click leads to the unread divider.
    for (const text of ["Сообщение 1", "Сообщение 30"]) {
      // Both batches contain these texts, so last() picks the new lines. The second click goes on
      // from the first new message to the thirtieth.
      await page.locator(".chat-jump").click();
      await expect(line(page, text).last()).toBeInViewport();
    }
    await expect(rowBadge(page, chat.id)).toHaveCount(0);
    // The file came last, so its id as up_to_id covers everything before it.
    await expect.poll(lastReadId).toBe(fileId);
    await expect(page.locator(".chat-jump")).toBeHidden();

    await line(page, "Сообщение 30").last().click({ button: "right" });
    await expect(page.getByRole("menu")).toBeVisible();
    const { id } = seed.message(boris, to, "Новое", { live: true });
    await expect.poll(lastReadId).toBe(id);
  });
}
