import { expect, type Page } from "@playwright/test";
import { openChat, say } from "../support/chat";
import { shareFile } from "../support/files";
import { test } from "../support/fixture";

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
