/*
 * Drives the user's page through whole everyday tasks, while a friend answers over a connection
 * without a browser. Old messages are seeded before the deeds are handed out, and a counter
 * numbers the texts, so that a deed can tell its own from earlier ones. Deeds check the gateway's
 * records for what was really stored, and the page for what the user sees. They share one page and
 * leave pins, contacts and messages behind, so they must run one after another.
 */
import { randomBytes } from "node:crypto";
import { expect, type Page } from "@playwright/test";
import type { Room, User } from "../../../dev/gateway/data/records";
import type { MessageOptions } from "../../../dev/gateway/demo/seeder";
import { openChatToWrite, say } from "../chat";
import { setTabHidden } from "../device/visibility";
import type { Dice } from "../dice";
import { RECOVERY_MS } from "../fault-run/seat";
import { fileRow, heldDigest, sha256, shareFile } from "../files";
import { chatRow, line, readyChat, sidebarTab } from "../locators";
import { chooseFromMenu } from "../menus";
import { reloadAs } from "../sign-in";
import type { TestGateway } from "../test-gateway";

interface Day {
  gateway: TestGateway;
  dice: Dice;
  page: Page;
  user: User;
  /** Answers without a browser. */
  friend: User;
  /** Has an old chat with the user. */
  acquaintance: User;
  /** The friend's, with the user in it. */
  group: Room;
}

const FILE_BYTES = 100 * 1024;
const OLD_MESSAGES = 50;
const OLD_SECONDS = 7 * 24 * 3600;
/** More than one page of any server. */
const MISSED_MESSAGES = 70;

/** What a user does on most days, by name. Each deed ends when the user can see that it is done. */
export async function createDeeds({ gateway, dice, page, user, friend, acquaintance, group }: Day) {
  const { db, seed } = gateway;
  // One connection serves all deeds, so its inbox also holds frames from earlier ones.
  const phone = await gateway.connectAs(friend);
  const callWindow = page.locator(".modal-call");
  const press = (name: string) => callWindow.getByRole("button", { name }).click();
  let marks = 0;
  // The dot ends the number, so that "№1." is no part of "№12.". It also lets a file name grow by
  // its extension alone: "№7." and "bin" give "№7.bin".
  const nextMark = () => `№${++marks}.`;
  const stored = (text: string) => [...db.messages.values()].filter((message) => message.text === text);
  // Waits for exactly one copy: a lost message (0) and a doubled one (2) both keep the poll from
  // passing.
  const expectStored = (text: string) =>
    expect.poll(() => stored(text).length, { message: text, timeout: RECOVERY_MS }).toBe(1);
  const whenOnline = () => expect(readyChat(page)).toBeVisible({ timeout: RECOVERY_MS });

  async function dropSocket(): Promise<void> {
    gateway.dropSockets(user);
    // The page must first be seen to lose its session. Otherwise the next check could pass at once
    // on the chat as it was before the break.
    await expect(readyChat(page)).toHaveCount(0);
    await whenOnline();
  }

  function writeMany(chat: User | Room, count: number, options?: MessageOptions): void {
    for (let written = 0; written < count; written += 1) seed.message(friend, chat, nextMark(), options);
  }

  // Record times are in seconds, while `Date.now()` gives milliseconds.
  const longAgo = { ts: Date.now() / 1000 - OLD_SECONDS };
  // Uses up №1 to №50 for the direct chat and №51 to №100 for the group, so the two messages below
  // become №101 and №102.
  for (const chat of [user, group]) writeMany(chat, OLD_MESSAGES, longAgo);
  const { text: wrong } = seed.message(user, acquaintance, nextMark(), longAgo);
  const { text: regretted } = seed.message(user, acquaintance, nextMark(), longAgo);

  const deeds = {
    async "talks with a friend"() {
      await openChatToWrite(page, friend);
      for (const text of [nextMark(), nextMark()]) {
        await say(page, text);
        await expectStored(text);
        const answer = `${text} Ответ`;
        await phone.send({ type: "send", to: user.id, text: answer });
        await expect(line(page, answer)).toBeVisible();
      }
    },

    async "talks in a group"() {
      await openChatToWrite(page, group);
      const text = nextMark();
      await phone.send({ type: "send", room: group.id, text });
      await expect(line(page, text)).toBeVisible();
      await say(page, `${text} Да`);
      await expectStored(`${text} Да`);
    },

    async "loses the connection before an answer"() {
      await openChatToWrite(page, dice.one<User | Room>([friend, group]));
      // History must be on the page before the jam, because a jammed connection would not deliver
      // it any more.
      await expect(page.locator(".chat-lines > [data-msg-idx]").last()).toBeAttached();
      const text = nextMark();
      // The jam holds only for the connections present now, so it need not be lifted: the one
      // opened after the drop is not affected.
      gateway.jam(user, "replies");
      await say(page, text);
      // Proves that the request got through and only its answer was lost, before the connection
      // breaks.
      await expectStored(text);
      await dropSocket();
    },

    async "returns to many messages"() {
      await openChatToWrite(page, dice.one<User | Room>([friend, group]));
      await setTabHidden(page, true);
      // The new messages should come only after the gateway has told the friend that the user is
      // away.
      await expect.poll(() => phone.received("presence_update").at(-1)?.online).toBe(false);
      for (const chat of [user, group]) writeMany(chat, MISSED_MESSAGES, { unread: true });
      await setTabHidden(page, false);
      await whenOnline();
    },

    async "edits and deletes"() {
      await openChatToWrite(page, acquaintance);
      // This deed uses up both seeded messages: afterwards neither old text is found by an exact
      // match, so it can be done once per call of `createDeeds`.
      await chooseFromMenu(line(page, wrong), "msg_edit");
      await say(page, `${wrong} Исправлено`);
      await expect(line(page, `${wrong} Исправлено`)).toBeVisible();
      await chooseFromMenu(line(page, regretted), "msg_delete");
      await expect(line(page, regretted)).toBeHidden();
    },

    async "sends a file"() {
      await openChatToWrite(page, friend);
      const [name, bytes] = [`${nextMark()}bin`, randomBytes(FILE_BYTES)];
      await shareFile(page, name, "application/octet-stream", bytes);
      // Undefined until the gateway has a file of this name with its digest, so the poll below
      // simply goes on.
      const digest = () => [...db.files.values()].find((file) => file.name === name)?.sha256;
      await expect.poll(digest, { timeout: RECOVERY_MS }).toBe(sha256(bytes));
      await expect(fileRow(page, name)).toContainText("Готово");
    },

    async "gets a file"() {
      await openChatToWrite(page, friend);
      const [name, bytes] = [`${nextMark()}pdf`, randomBytes(FILE_BYTES)];
      await seed.file(friend, user, { name, bytes, mime: "application/pdf", live: true });
      expect(await heldDigest(fileRow(page, name))).toBe(sha256(bytes));
    },

    async "joins a group twice"() {
      const { id } = seed.group(`Клуб ${nextMark()}`, [friend]);
      // The values only label the rounds. Each round ends with the user removed, so that the
      // second invitation starts from the same state as the first.
      for (const _ of ["invited", "invited again"]) {
        await phone.send({ type: "group_add", group_id: id, members: [user.id] });
        await openChatToWrite(page, friend);
        // A click needs exactly one match, so in the second round the answered invitation must no
        // longer offer its button.
        await page.locator(".invite-actions").getByRole("button", { name: "Вступить" }).click();
        await expect.poll(() => db.rooms.get(id)?.members.has(user.id)).toBe(true);
        await sidebarTab(page, "Группы").click();
        await expect(chatRow(page, id)).toBeVisible();
        await phone.send({ type: "group_remove", group_id: id, members: [user.id] });
        await expect(chatRow(page, id)).toBeHidden();
      }
    },

    async "meets a stranger"() {
      const stranger = seed.user(`Гость ${nextMark()}`);
      const device = await gateway.connectAs(stranger);
      await device.send({ type: "authz_request", to: user.id });
      await sidebarTab(page, "Контакты").click();
      await expect(chatRow(page, stranger.id)).toBeVisible();
      // The request is still open here, so it has to outlast a reconnection before the user can
      // accept it.
      await dropSocket();
      await chatRow(page, stranger.id).first().click();
      await page.locator(".chat-host").getByRole("button", { name: "Принять" }).click();
      await expect.poll(() => user.contacts.has(stranger.id)).toBe(true);
      await openChatToWrite(page, stranger);
      const text = nextMark();
      await say(page, text);
      await expectStored(text);
    },

    async "takes a call"() {
      await phone.send({ type: "call_create", mode: "audio", local_id: nextMark(), peer: user.id });
      await press("Принять");
      await press("Завершить");
      // A window that never opened would count as hidden too; the two presses before this prove
      // that it was there.
      await expect(callWindow).toBeHidden();
    },

    async "calls a friend, who hangs up at once"() {
      await openChatToWrite(page, friend);
      // Earlier calls stay in the friend's inbox, so the new one shows as a growth by one, such as
      // from 1 to 2, and is then the last entry.
      const invited = phone.received("call_invite").length;
      await page.getByRole("button", { name: "Аудиозвонок" }).click();
      await expect.poll(() => phone.received("call_invite").length).toBe(invited + 1);
      await phone.send({ type: "call_reject", call_id: String(phone.received("call_invite").at(-1)?.call_id) });
      await expect(callWindow).toBeHidden();
    },

    async "pins a chat"() {
      await sidebarTab(page, "Контакты").click();
      await chooseFromMenu(chatRow(page, acquaintance.id), "pin_toggle");
      // The menu item toggles, and the list must hold this chat alone. So the deed needs a user
      // without pins, and a second run would unpin the chat.
      await expect.poll(() => user.prefs.chat_pins).toEqual([`dm:${acquaintance.id}`]);
    },

    "starts anew": () => reloadAs(page, user),
  };

  return Object.entries(deeds);
}
