/*
 * Hides a tab again and again while seeded events change its chats, and after each return compares
 * it with a newly signed-in page. The fresh page serves as the standard, so the test needs no
 * model of what each event should look like. Rows are compared under all the tabs first, then the
 * lines of the chat that stayed open, then those of some others. The last chat opened carries over
 * into the next round.
 */
import { expect, type Page } from "@playwright/test";
import type { Room, User } from "../../dev/gateway/data/records";
import { openChat, say } from "../support/chat";
import { setTabHidden } from "../support/device/visibility";
import { createDice } from "../support/dice";
import { test } from "../support/fixture";
import { CLOCKS } from "../support/liberties";
import { sidebarTab } from "../support/locators";
import { createMeanwhile } from "../support/return-run/meanwhile";
import { readLines, readRows } from "../support/return-run/screen";

const SEED = process.env.RETURN_SEED ?? "1";
const RETURNS = Number(process.env.RETURN_COUNT ?? 4);
const EVENTS_PER_RETURN = 4;
const TIME_PER_RETURN_MS = 30_000;
const TABS = ["Контакты", "Группы", "Каналы"];

/** What the returned tab shows must become what a fresh sign-in shows. */
async function expectSameRows(returned: Page, fresh: Page, chats: (User | Room)[]): Promise<void> {
  const ids = chats.map(({ id }) => id);
  for (const tab of TABS) {
    await Promise.all([returned, fresh].map((page) => sidebarTab(page, tab).click()));
    // Both pages are read again on each try, because either may still be catching up.
    await expect(async () => {
      expect(await readRows(returned, ids), `the rows under "${tab}"`).toEqual(await readRows(fresh, ids));
    }).toPass({ timeout: 10_000 });
  }
}

async function expectSameLines(returned: Page, fresh: Page, { id }: User | Room): Promise<void> {
  await expect(async () => {
    const [here, there] = [await readLines(returned), await readLines(fresh)];
    const contents = (lines: typeof here) => lines.map(({ content }) => content);
    expect(contents(here), `the chat ${id}`).toEqual(contents(there));
    // A larger mark is further on. The returned tab may be ahead but not behind: 1 against 2 is
    // reported, 2 against 1 is not. The contents were found equal just before, so the same index
    // means the same line.
    const setBack = here.filter(({ mark }, index) => mark < (there[index]?.mark ?? 0));
    expect(setBack, "marks that a fresh sign-in shows further on").toEqual([]);
  }).toPass({ timeout: 10_000 });
}

test(`after each of ${RETURNS} returns a tab shows what a fresh sign-in shows (seed ${SEED})`, async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  test.setTimeout((RETURNS + 2) * TIME_PER_RETURN_MS);
  const [vera, gleb, inviter] = [seed.user("Вера"), seed.user("Глеб"), seed.user("Жанна")];
  seed.contacts(anna, vera, gleb, inviter);
  const rooms = [
    seed.group("Дача", [boris, anna, vera]),
    seed.group("Работа", [anna, boris, gleb]),
    seed.board("Новости", [vera, anna]),
  ];
  const dice = createDice(SEED);
  gateway.takeLiberties([dice.one(CLOCKS)]);
  const { chats, write, mayWrite, events } = await createMeanwhile({
    gateway,
    dice,
    user: anna,
    friends: [boris, vera, gleb],
    inviter,
    rooms,
  });
  // Two writes go to each chat before the page signs in, so there is history from the start.
  for (const chat of [...chats, ...chats]) await write(chat);
  const page = await openAs(anna);
  let opened = dice.one(chats);
  await openChat(page, opened);

  // Every kind of event comes up once before any comes up again.
  const laps = Array.from({ length: Math.ceil((RETURNS * EVENTS_PER_RETURN) / events.length) }, () =>
    dice.shuffled(events),
  );
  const course = laps.flat();

  for (let round = 1; round <= RETURNS; round += 1) {
    const due = course.splice(0, EVENTS_PER_RETURN);
    await test.step(`return ${round}: ${due.map(([name]) => name).join(", ")}`, async () => {
      if (mayWrite(opened)) await say(page, `Ухожу ${round}`);
      // The write runs alongside the change of visibility, so a message can fall just before or
      // just after it. The same is done on the way back.
      await Promise.all([setTabHidden(page, true), write()]);
      for (const [, happen] of due) {
        await write();
        await happen();
      }
      await Promise.all([setTabHidden(page, false), write()]);

      const fresh = await openAs(anna);
      await expectSameRows(page, fresh, chats);
      // Only the fresh page opens the chat here. The returned tab still has it open, and reopening
      // it could hide a failure to catch up.
      await openChat(fresh, opened);
      await expectSameLines(page, fresh, opened);
      // The loop assigns the outer variable, so the next round says goodbye in, and first
      // compares, the chat that both pages opened last.
      for (opened of dice.some(chats)) {
        await Promise.all([page, fresh].map((device) => openChat(device, opened)));
        await expectSameLines(page, fresh, opened);
      }
      // The fresh page has a browser context of its own, and closing it leaves the returned tab
      // alone for the next round.
      await fresh.context().close();
    });
  }
});
