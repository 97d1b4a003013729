import { expect, type Page, type Route } from "@playwright/test";
import type { User } from "../../dev/gateway/data/records";
import { composer, openChatToWrite, say } from "../support/chat";
import { standInMeetingService } from "../support/device/meeting";
import { setTabHidden } from "../support/device/visibility";
import { createDice } from "../support/dice";
import { test } from "../support/fixture";
import { CLOCKS } from "../support/liberties";
import { chatRow, updateAnnouncement } from "../support/locators";
import { openTab, reloadAs } from "../support/sign-in";
import { viewer } from "../support/viewer";
import { createInterruptions } from "../support/work-run/interruptions";
import { createWorks } from "../support/work-run/works";

const SEED = process.env.WORK_SEED ?? "1";
const ROUNDS = Number(process.env.WORK_ROUNDS ?? 7);
const INTERRUPTIONS_PER_ROUND = 2;
/** A page has all its code after a while. Only a new one can be interrupted by code that comes late. */
const ROUNDS_PER_PAGE = 7;
const MODULE_DELAY_MS = 1000;
const TIME_PER_ROUND_MS = 30_000;
/** A step that cannot be done would otherwise wait for the end of the whole run. */
const STEP_MS = 15_000;

/** The user puts aside what comes over their work, as soon as they want to go on. */
async function dismissWhatComes(page: Page): Promise<void> {
  page.setDefaultTimeout(STEP_MS);
  const update = updateAnnouncement(page);
  await page.addLocatorHandler(update, () => update.getByRole("button", { name: "Позже" }).click());
  await page.addLocatorHandler(viewer(page), () => viewer(page).press("Escape"));
}

test(`what is begun is sent where the user confirms it, in ${ROUNDS} interrupted rounds (seed ${SEED})`, async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  test.setTimeout((ROUNDS + 3) * TIME_PER_ROUND_MS);
  const [vera, gleb, caller] = [seed.user("Вера"), seed.user("Глеб"), seed.user("Жанна")];
  seed.contacts(anna, vera, gleb, caller);
  const friends = [boris, vera, gleb];
  const group = seed.group("Дача", [anna, boris]);
  const dice = createDice(SEED);
  gateway.takeLiberties([dice.one(CLOCKS)]);
  const page = await openAs(anna, { ...standInMeetingService().device, serviceWorkers: "block" });
  // At the end, the page may close before a module has come.
  const delay = (route: Route) => setTimeout(() => route.continue().catch(() => {}), MODULE_DELAY_MS);
  await page.route("**/assets/*.js", delay);
  const tab = await openTab(page, anna);
  for (const place of [page, tab]) await dismissWhatComes(place);
  await setTabHidden(tab, true);

  const sent: string[] = [];
  let marks = 0;
  const nextMark = () => `№${++marks}.`;
  const noteSent = (receiver: User, content: string) => sent.push(`${receiver.displayName}: ${content}`);

  /** What the user's chats have got from them, as the server has it. */
  function received(): string[] {
    const own = [...gateway.db.messages.values()].filter(({ from }) => from === anna.id);
    return own.map(({ chat, file, text }) => {
      const receiver = friends.find(({ id }) => chat.members.has(id));
      return `${receiver?.displayName}: ${file ? `[${file.name.replace(/^voice_.*/, "voice")}]` : ""}${text}`;
    });
  }

  async function sayIn(where: Page, chat: User): Promise<void> {
    await openChatToWrite(where, chat);
    // The tabs share their drafts: what stands here is the work that the user has begun.
    if (await composer(where).inputValue()) return;
    const text = nextMark();
    await say(where, text);
    noteSent(chat, text);
  }

  const works = createWorks({ gateway, dice, page, user: anna, friends, group });
  const interruptions = await createInterruptions({ gateway, dice, page, tab, user: anna, friends, caller, sayIn });

  /** Every item comes up once before any comes up again. */
  function deal<Item>(items: Item[], count: number): Item[] {
    return Array.from({ length: Math.ceil(count / items.length) }, () => dice.shuffled(items)).flat();
  }

  const events = deal(interruptions, ROUNDS * INTERRUPTIONS_PER_ROUND);
  for (const [index, [name, begin]] of deal(works, ROUNDS).slice(0, ROUNDS).entries()) {
    const due = events.splice(0, INTERRUPTIONS_PER_ROUND);
    const course = [name, ...due.map(([event]) => event)].join(", ");
    await test.step(`round ${index + 1}: ${course}`, async () => {
      if (index > 0 && index % ROUNDS_PER_PAGE === 0) await reloadAs(page, anna);
      const chat = dice.one(friends);
      await openChatToWrite(page, chat);
      const work = await begin(chat, nextMark());
      for (const [, interrupt] of due) await interrupt(chat);
      await chatRow(page, chat.id).click();
      await work.finish();
      for (const [receiver, content] of work.sent) noteSent(receiver, content);
      await expect.poll(() => received().sort(), { timeout: TIME_PER_ROUND_MS }).toEqual(sent.sort());
    });
  }
});
