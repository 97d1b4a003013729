/*
 * Plays a day of shuffled deeds against a gateway that takes a random set of liberties, and
 * compares three chats with the gateway's store. Each round has its own dice, which first choose
 * the liberties and then serve the deeds, so the order of draws is part of what the seed fixes.
 * The chats are read twice, loosely as the day left them and strictly after a reload.
 */
import { expect } from "@playwright/test";
import type { Chat } from "../../dev/gateway/data/records";
import { openChatToWrite } from "../support/chat";
import { standInMeetingService } from "../support/device/meeting";
import { createDice } from "../support/dice";
import { readAllLines } from "../support/fault-run/seat";
import { test } from "../support/fixture";
import { LIBERTIES } from "../support/liberties";
import { createDeeds } from "../support/server-run/deeds";
import { reloadAs, signIn } from "../support/sign-in";

const SEED = process.env.SERVER_SEED ?? "1";
const ROUNDS = Number(process.env.SERVER_ROUNDS ?? 2);
const TIME_PER_ROUND_MS = 180_000;
const STEP_MS = 15_000;
const SETTLE_MS = 30_000;

for (let round = 1; round <= ROUNDS; round += 1) {
  const dice = createDice(`${SEED}/${round}`);
  // Drawn while the tests are being declared, because the names go into the title. Playwright
  // loads the file again in its workers and needs the same titles there, which the seed provides.
  const taken = dice.some(Object.entries(LIBERTIES));
  const names = taken.map(([name]) => name).join(", ");

  test(`a day with another server (seed ${SEED}, round ${round}): ${names}`, async ({
    anna,
    boris,
    seed,
    gateway,
    openApp,
  }) => {
    test.setTimeout(TIME_PER_ROUND_MS);
    const vera = seed.user("Вера");
    seed.contacts(anna, vera);
    const group = seed.group("Дача", [boris, anna]);
    gateway.takeLiberties(taken.map(([, liberty]) => liberty));
    const page = await openApp(standInMeetingService().device);
    page.setDefaultTimeout(STEP_MS);
    const deeds = await createDeeds({ gateway, dice, page, user: anna, friend: boris, acquaintance: vera, group });
    await signIn(page, anna);

    /** The user sees each message of the server once. A page can lack some ids, and then the exact order, until it reloads. */
    async function expectWhole(isReloaded: boolean): Promise<void> {
      // Before a reload the id is cut off and the order ignored: "12 №3." becomes "№3.", and the
      // result is sorted. After it, ids and order must match too.
      const known = (lines: string[]) => (isReloaded ? lines : lines.map((line) => line.replace(/^.* /, "")).sort());
      for (const chat of [boris, vera, group]) {
        // A room is matched by identity. A private chat belongs to anyone among its members, which
        // is precise as long as the user is the other member.
        const isHere = ({ room, members }: Chat) => (room ? room === chat : members.has(chat.id));
        const messages = [...gateway.db.messages.values()].filter((message) => isHere(message.chat));
        // A match turns into its text and a miss into "null", so message 12 reading "№3. ..."
        // gives "12 №3.". Shown lines ending in "null" carry no number and are dropped below.
        const lines = messages.map(({ id, text, file }) => `${id} ${/№\d+\./.exec(file?.name ?? text)}`);
        await openChatToWrite(page, chat);
        // Pages of history may still come in while the chat is read.
        await expect(async () => {
          const shown = await readAllLines({ user: anna, peer: boris, page }, lines[0] ?? "");
          const messagesShown = shown.filter((line) => !line.endsWith("null"));
          expect(known(messagesShown), `the chat ${chat.id}`).toEqual(known(lines));
        }).toPass({ timeout: SETTLE_MS });
      }
    }

    for (const [name, act] of dice.shuffled(deeds)) await test.step(name, act);
    // Empty texts become empty arrays, which flatMap drops. The check below relies on deeds that
    // do not write the same text twice: a repetition makes the Set shorter than the list.
    const texts = [...gateway.db.messages.values()].flatMap(({ text }) => text || []);
    expect(texts, "no text has been sent twice").toEqual([...new Set(texts)]);
    await test.step("the chats are whole", () => expectWhole(false));
    await reloadAs(page, anna);
    await test.step("the chats are whole after a reload", () => expectWhole(true));
    expect(gateway.floods()).toEqual([]);
  });
}
