/*
 * Offers kinds of unfinished user work, so that a test can interrupt one and check that nothing of
 * it was lost. Calling an entry begins the work in a chat that must already be open, and resolves
 * once it is under way. The returned object then holds the second half: finish() checks that the
 * input survived, where it can be read, and confirms it, and the sent list says which messages
 * must follow. The works share the page's composer and one dialog locator, so they suit one work
 * at a time.
 */
import { expect, type Page } from "@playwright/test";
import type { Room, User } from "../../../dev/gateway/data/records";
import { composer, sendButton, showTabOf } from "../chat";
import type { Dice } from "../dice";
import { RECOVERY_MS } from "../fault-run/seat";
import { confirmFiles } from "../files";
import { chatRow, line, readyChat } from "../locators";
import { chooseFromMenu } from "../menus";
import type { TestGateway } from "../test-gateway";

interface Desk {
  gateway: TestGateway;
  dice: Dice;
  page: Page;
  user: User;
  friends: User[];
  /** The user's own. */
  group: Room;
}

/** Something that the user has begun in a chat. */
interface Work {
  /** Goes on where the user was interrupted, and confirms. */
  finish: () => Promise<void>;
  /** What the server must have then: each message as its receiver and its text. */
  sent: [User, string][];
}

/** The kinds of work that can be interrupted, by name. Each begins one in the open chat, with a text that nothing else has. */
export function createWorks({ gateway, dice, page, user, friends, group }: Desk) {
  // Looked up afresh at each use, so the same locator serves before and after an interruption.
  const dialog = page.locator(".modal");
  const button = (name: string) => dialog.getByRole("button", { name });
  /** Whoever edits a message or a room without a connection is told to wait for it. */
  const whenOnline = () => expect(readyChat(page)).toBeVisible({ timeout: RECOVERY_MS });

  async function chooseFiles(names: string[]): Promise<void> {
    // Starts waiting before the click, or the chooser's event could pass unnoticed. Each file
    // contains its own name as text.
    const chooser = page.waitForEvent("filechooser");
    await page.getByRole("button", { name: "Прикрепить файл" }).click();
    await (await chooser).setFiles(names.map((name) => ({ name, mimeType: "text/plain", buffer: Buffer.from(name) })));
  }

  const works = {
    async "a text"(chat: User, mark: string): Promise<Work> {
      await composer(page).pressSequentially(`${mark} начало`);
      return {
        async finish() {
          // Checks the whole text before Enter, so a lost or doubled draft fails here and not as a
          // wrong message later.
          await expect(composer(page)).toHaveValue(`${mark} начало`);
          await composer(page).press("Enter");
        },
        sent: [[chat, `${mark} начало`]],
      };
    },

    async "files with a caption"(chat: User, mark: string): Promise<Work> {
      await composer(page).fill(mark);
      await chooseFiles([`${mark}1.txt`, `${mark}2.txt`]);
      const caption = dialog.getByLabel("Описание");
      // The text from the composer moves into the caption. Waiting for it keeps a late arrival
      // from overwriting the longer caption filled in next.
      await expect(caption).toHaveValue(mark);
      await caption.fill(`${mark} подпись`);
      return {
        async finish() {
          await expect(caption).toHaveValue(`${mark} подпись`);
          await confirmFiles(page);
        },
        sent: [
          [chat, `[${mark}1.txt]${mark} подпись`],
          [chat, `[${mark}2.txt]`],
        ],
      };
    },

    async "a text for later"(chat: User, mark: string): Promise<Work> {
      await composer(page).fill(mark);
      await chooseFromMenu(sendButton(page), "composer_send_schedule");
      await expect(dialog).toContainText(mark);
      return {
        async finish() {
          await expect(dialog).toContainText(mark);
          await button("Запланировать").click();
          // Sends the scheduled message at once from its menu, so the test need not wait for the
          // planned time.
          await chooseFromMenu(line(page, mark), "msg_send_now");
        },
        sent: [[chat, mark]],
      };
    },

    async "a forward with a comment"(chat: User, mark: string): Promise<Work> {
      // The receiver is drawn from all friends, so it can be the very chat that the forwarded
      // message came from.
      const receiver = dice.one(friends);
      gateway.seed.message(chat, user, `${mark} новость`, { live: true });
      await chooseFromMenu(line(page, `${mark} новость`), "msg_forward");
      const comment = page.getByLabel("Добавить сообщение…");
      await comment.fill(`${mark} смотри`);
      await page.getByRole("option", { name: receiver.displayName ?? "" }).click();
      return {
        async finish() {
          await expect(comment).toHaveValue(`${mark} смотри`);
          await button("Отправить (1)").click();
        },
        sent: [
          [receiver, `${mark} смотри`],
          [receiver, `${mark} новость`],
        ],
      };
    },

    async "an edit"(chat: User, mark: string): Promise<Work> {
      gateway.seed.message(user, chat, mark, { live: true });
      // A draft is in the composer before the edit begins, so this work covers two texts. For the
      // mark "m", the composer goes from "m черновик" to "m", then to "m исправлено".
      await composer(page).fill(`${mark} черновик`);
      await chooseFromMenu(line(page, mark), "msg_edit");
      await composer(page).pressSequentially(" исправлено");
      return {
        async finish() {
          await expect(composer(page)).toHaveValue(`${mark} исправлено`);
          await whenOnline();
          await composer(page).press("Enter");
          // Once the edit is confirmed, the draft must come back. It is then sent as a message of
          // its own, which is why two texts are expected.
          await expect(composer(page)).toHaveValue(`${mark} черновик`);
          await composer(page).press("Enter");
        },
        sent: [
          [chat, `${mark} исправлено`],
          [chat, `${mark} черновик`],
        ],
      };
    },

    async "a form"(chat: User, mark: string): Promise<Work> {
      await showTabOf(page, group);
      await chooseFromMenu(chatRow(page, group.id), "group_rename");
      await page.locator("#rename-name").fill(mark);
      // Goes back to the chat's tab with the rename form still open, so the interruption meets the
      // form over the chat.
      await showTabOf(page, chat);
      return {
        async finish() {
          await expect(page.locator("#rename-name")).toHaveValue(mark);
          await whenOnline();
          await button("Сохранить").click();
          // A rename sends no message, so the gateway's own record is polled until it has the new
          // name.
          await expect.poll(() => group.name).toBe(mark);
        },
        sent: [],
      };
    },

    async "a voice note"(chat: User): Promise<Work> {
      const strip = page.locator(".composer-recorder");
      const time = strip.locator(".composer-recorder-time");
      await page.locator(".composer-voice").press("Enter");
      // Waits until the clock's last digit is no longer 0, so that there is some sound to send.
      await expect(time).toHaveText(/[1-9]$/);
      return {
        async finish() {
          const confirm = strip.getByRole("button", { name: "Отправить запись" });
          // An interruption can leave the recording in its strip or move it to a dialog. One of
          // them must be visible first, because isVisible() answers at once without waiting.
          await expect(confirm.or(dialog)).toBeVisible();
          if (await dialog.isVisible()) await confirmFiles(page);
          else await confirm.click();
        },
        sent: [[chat, "[voice]"]],
      };
    },
  };

  return Object.entries(works);
}
