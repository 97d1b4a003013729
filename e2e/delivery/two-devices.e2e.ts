import { expect, type Page } from "@playwright/test";
import { openChat, say } from "../support/chat";
import { shareFile } from "../support/files";
import { test } from "../support/fixture";
import { chatRow, line } from "../support/locators";

const marks = (page: Page) => page.locator(".msg-out .msg-status");

test("what the user sends from one device has the same marks on the other", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  const group = seed.group("Дача", [anna, boris]);
  for (const chat of [anna, group]) seed.message(boris, chat, "Привет");
  await gateway.connectAs(boris);
  const devices = [await openAs(anna), await openAs(anna)] as const;

  for (const [chat, mark] of [
    [boris, "✓"],
    [group, "✓✓"],
  ] as const) {
    for (const device of devices) await openChat(device, chat);
    await say(devices[0], "Еду");
    await shareFile(devices[0], "Билет.txt", "text/plain", Buffer.from("a"));
    for (const device of devices) await expect(marks(device)).toHaveText([mark, mark]);
  }
});

test("what was read on one device has no unread divider on the other", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  const vera = seed.user("Вера");
  seed.contacts(anna, vera);
  for (const friend of [vera, boris]) seed.message(friend, anna, "Давнее");
  const other = await gateway.connectAs(boris);
  const [phone, desktop] = [await openAs(anna), await openAs(anna)];
  for (const friend of [boris, vera]) await openChat(desktop, friend);
  await other.send({ type: "send", to: anna.id, text: "Ты где?" });
  const badge = chatRow(desktop, boris.id).locator(".row-unread");
  await expect(badge).toHaveText("1");

  await openChat(phone, boris);
  await expect(phone.locator(".msg-unread")).toBeVisible();
  await expect(badge).toBeHidden();
  await openChat(desktop, boris);
  await expect(line(desktop, "Ты где?")).toBeVisible();
  await expect(desktop.locator(".msg-unread")).toHaveCount(0);
});
