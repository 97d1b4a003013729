/*
 * Follows one conversation between two users through a direct chat, a group and a board, with a
 * page reload on each side. The steps build on each other: Boris reads everything, Anna writes and
 * leaves drafts, Boris finds and answers what is unread, and Anna reloads last. The table of chats
 * drives each step, so the three kinds must behave alike except where the board is singled out.
 */
import { expect, type Page } from "@playwright/test";
import type { Room, User } from "../../dev/gateway/data/records";
import { composer, openChat, say, showTabOf } from "../support/chat";
import { test } from "../support/fixture";
import { reloadAs } from "../support/sign-in";

const line = (page: Page, text: string) => page.locator(".chat-lines .msg", { hasText: text });
const row = (page: Page, { id }: User | Room) => page.locator(`.sidebar .row[data-ctx-id="${id}"]`);

test("two users talk directly, in a group and on a board, and a reload loses none of it", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  test.slow();
  const vera = seed.user("Вера");
  seed.contacts(boris, vera);
  const group = seed.group("Дача", [anna, boris]);
  const board = seed.board("Новости", [anna, boris]);
  // A direct chat is named by the other person, so it differs for each side; a group or board is
  // the same object for both.
  const chats = [
    { forAnna: boris, forBoris: anna, text: "Привет, Борис", draft: "А ещё" },
    { forAnna: group, forBoris: group, text: "Едем в субботу", draft: "Возьмите" },
    { forAnna: board, forBoris: board, text: "Вышел выпуск", draft: "Скоро" },
  ];
  seed.message(vera, boris, "Давнее");
  for (const { forAnna } of chats) seed.message(anna, forAnna, "Давнее");
  const [writer, reader] = [await openAs(anna), await openAs(boris)];

  async function expectOneUnreadInEach(): Promise<void> {
    for (const { forBoris, text } of chats) {
      await showTabOf(reader, forBoris);
      await expect(row(reader, forBoris).locator(".row-sub")).toContainText(text);
      await expect(row(reader, forBoris).locator(".row-unread")).toHaveText("1");
    }
  }

  await test.step("Boris has read everything and turns to another chat", async () => {
    for (const { forBoris } of chats) await openChat(reader, forBoris);
    // Ending in a fourth chat leaves none of the three open, so Anna's messages there stay unread
    // and each badge can show 1.
    await openChat(reader, vera);
  });

  await test.step("Anna writes in each chat and leaves a draft there", async () => {
    for (const { forAnna, text, draft } of chats) {
      await openChat(writer, forAnna);
      await say(writer, text);
      await expect(line(writer, text).locator(".msg-status-delivered")).toBeVisible();
      await composer(writer).fill(draft);
    }
  });

  await test.step("Boris sees what is unread, also after a reload", async () => {
    await expectOneUnreadInEach();
    await reloadAs(reader, boris);
    await expectOneUnreadInEach();
  });

  await test.step("he reads from the divider on, and answers where he may", async () => {
    for (const { forBoris, text } of chats) {
      await openChat(reader, forBoris);
      // The message right after the divider must be the new one, not the older seeded one.
      await expect(reader.locator(".msg-unread + .msg")).toContainText(text);
      await expect(row(reader, forBoris).locator(".row-unread")).toBeHidden();
      if (forBoris === board) await expect(composer(reader)).toBeDisabled();
      else await say(reader, "Договорились");
    }
    await openChat(writer, boris);
    await expect(line(writer, "Привет, Борис").locator(".msg-status-read")).toBeVisible();
  });

  await test.step("Anna's reload keeps the messages, the read mark and the drafts", async () => {
    await reloadAs(writer, anna);
    for (const { forAnna, text, draft } of chats) {
      await openChat(writer, forAnna);
      // Boris could not write on the board, so two lines are expected there and three in the other
      // chats. Given a list, toContainText also checks the number and order of lines.
      const answers = forAnna === board ? [] : ["Договорились"];
      await expect(writer.locator(".chat-lines [data-msg-idx]")).toContainText(["Давнее", text, ...answers]);
      await expect(line(writer, text)).toHaveCount(1);
      await expect(composer(writer)).toHaveValue(draft);
      await expect(row(writer, forAnna).locator(".row-sub")).toHaveText(`Черновик: ${draft}`);
      if (forAnna === boris) await expect(line(writer, text).locator(".msg-status-read")).toBeVisible();
    }
  });
});
