/*
 * Checks how reading on one device affects the unread divider and badge on another, with the same
 * user signed in on two pages. Hiding and showing a page decides which device can read a message
 * at a given moment. Each test therefore orders its writes and visibility changes strictly, and
 * the looped ones show both pages again before the next chat.
 */
import { expect } from "@playwright/test";
import { composer, openChat, say } from "../support/chat";
import { setTabHidden } from "../support/device/visibility";
import { test } from "../support/fixture";
import { chatRow, line } from "../support/locators";
import type { TestGateway } from "../support/test-gateway";

/** Nothing of a chat has been read yet when it has just been opened. */
async function waitForReading(gateway: TestGateway, { id }: { id: string }): Promise<void> {
  // A read receipt names a peer for a direct chat and a room for a group, so one check serves
  // both.
  const readChats = () => gateway.received("message_read").map(({ peer, room }) => peer ?? room);
  await expect.poll(readChats).toContain(id);
}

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
  // The desktop ends in the other friend's chat, so the message to come counts as unread there.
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

test("a talk held on one device is not called unread on the other, where its chat was open", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  const group = seed.group("Дача", [boris, anna]);
  const [phone, desktop] = [await openAs(anna), await openAs(anna)];
  for (const chat of [boris, group]) {
    const write = (text: string) => seed.message(boris, chat === boris ? anna : chat, text, { live: true });
    write("Давнее");
    await openChat(phone, chat);
    await waitForReading(gateway, chat);
    // Hidden before the next message, so the phone has the chat open but does not read what
    // arrives.
    await setTabHidden(phone, true);

    write("Приедешь?");
    await openChat(desktop, chat);
    await say(desktop, "Да");
    await expect(composer(desktop)).toHaveValue("");
    await expect(desktop.locator(".msg").last()).toContainText("Да");
    await setTabHidden(desktop, true);
    // Both pages are hidden now, so this message stays unread. The divider must stand before it
    // and not before "Приедешь?", which was answered on the desktop.
    write("Ура");
    await setTabHidden(phone, false);
    await expect(phone.locator(".msg-unread + .msg")).toContainText("Ура");
    await setTabHidden(desktop, false);
  }
});

test("what was read on one device is not called unread on the other, where its chat was open", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  const group = seed.group("Дача", [boris, anna]);
  const [phone, desktop] = [await openAs(anna), await openAs(anna)];
  for (const chat of [boris, group]) {
    const write = (text: string) => seed.message(boris, chat === boris ? anna : chat, text, { live: true });
    write("Давнее");
    await openChat(phone, chat);
    await waitForReading(gateway, chat);
    await setTabHidden(phone, true);
    write("Приедешь?");
    await openChat(desktop, chat);
    // The phone may return only after the desktop has read the message; otherwise a divider there
    // would be right.
    await expect(chatRow(desktop, chat.id).locator(".row-unread")).toBeHidden();
    await setTabHidden(desktop, true);
    await setTabHidden(phone, false);
    await expect(line(phone, "Приедешь?")).toBeVisible();
    await expect(phone.locator(".msg-unread")).toHaveCount(0);

    await setTabHidden(phone, true);
    // Shows that the divider still works: this one was read on neither device.
    write("Ау");
    await setTabHidden(phone, false);
    await expect(phone.locator(".msg-unread + .msg")).toContainText("Ау");
    await setTabHidden(desktop, false);
  }
});
