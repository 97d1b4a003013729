import { expect } from "@playwright/test";
import { openChat, say, scrollChatTo } from "../support/chat";
import { setTabHidden } from "../support/device/visibility";
import { test } from "../support/fixture";
import { line } from "../support/locators";
import { reloadAs } from "../support/sign-in";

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
  const id = Number(other.received("message").at(-1)?.id);
  await other.send({ type: "message_delivered_to_device", peer: anna.id, id });
  await expect(own).toContainText("✓✓");
  await scrollChatTo(page, 0);

  await setTabHidden(page, true);
  await other.send({ type: "message_edit", id: meeting.id, text: "встреча в 9" });
  await other.send({ type: "reaction_set", id, emoji: "👍" });
  await setTabHidden(page, false);

  await expect(line(page, "встреча в 9")).toBeAttached();
  await expect(own).toContainText("👍");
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
  await expect(page.locator(".chat-host")).toBeVisible();
  await expect(line(page, "Сообщение 3")).toHaveCount(0);
});
