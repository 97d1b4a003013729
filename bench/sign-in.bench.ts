/*
 * Measures the main-thread work and the longest task of a first sign-in with 2000 contacts and 50
 * rooms, and then of five returns to a hidden tab. Each measured action includes the wait for
 * quiet, so the background work it sets off is counted too.
 */
import { expect, type Page } from "@playwright/test";
import { openChat } from "../e2e/support/chat";
import { setTabHidden } from "../e2e/support/device/visibility";
import { test } from "../e2e/support/fixture";
import { signIn } from "../e2e/support/sign-in";
import { median, repeat, report } from "./support/figures";
import { attachMeter, watchLongTasks } from "./support/page-meter";
import { seedContacts, seedTalk } from "./support/workload";

const CONTACTS = 2000;
const ROOMS = 50;
const MESSAGES_PER_ROOM = 30;
const RETURNS = 5;
const LOAD = `${CONTACTS} contacts and ${ROOMS} rooms`;
const LONGEST_TASK_MS = 100;

test("sign-in", async ({ anna, seed, gateway, openApp }) => {
  const peers = seedContacts(seed, anna, CONTACTS);
  for (const peer of peers) seedTalk(seed, anna, peer, 1);
  const [friend] = peers;
  if (!friend) throw new Error("Nobody to talk to");
  for (let index = 0; index < ROOMS; index += 1) {
    seed.messages(friend, seed.group(`Группа ${index}`, [friend, anna]), MESSAGES_PER_ROOM);
  }

  const page: Page = await openApp();
  const meter = await attachMeter(page);
  // The first gesture opens the audio output, for which a machine without one keeps the page waiting.
  await page.keyboard.press("Shift");
  await meter.untilQuiet();
  // Watching begins once the page is quiet, so the tasks of its start-up aren't blamed on the
  // sign-in.
  const longestTask = await watchLongTasks(page);

  const first = await meter.mainThread(async () => {
    await signIn(page, anna);
    // One history request is expected for each contact and room, 2050 in all, before the wait for
    // quiet can mean that the work is over.
    await expect.poll(() => gateway.received("history", anna).length).toBeGreaterThanOrEqual(CONTACTS + ROOMS);
    await meter.untilQuiet();
  }, 0);
  const longestAtFirst = await longestTask();

  await openChat(page, friend);
  const returns = await repeat(RETURNS, async () => {
    await setTabHidden(page, true);
    await meter.untilQuiet();
    // The gateway's list keeps growing, so the count is taken while the tab is hidden, and only a
    // request beyond it shows that the return has signed in again.
    const signIns = gateway.received("board_list", anna).length;
    // Each call empties the list of long tasks. This one discards those from opening the chat or
    // hiding the tab.
    await longestTask();
    const { totalMs } = await meter.mainThread(async () => {
      await setTabHidden(page, false);
      await expect.poll(() => gateway.received("board_list", anna).length).toBeGreaterThan(signIns);
      await meter.untilQuiet();
    }, 0);
    return { totalMs, longest: await longestTask() };
  });

  // The work of a return is judged by the median of the five, but the longest task by the worst of
  // them.
  report(
    {
      measure: `a return to the tab, main thread until it rests, ${LOAD}`,
      value: median(returns.map(({ totalMs }) => totalMs)),
      unit: "ms",
      atMost: 400,
    },
    {
      measure: "its longest task",
      value: Math.max(...returns.map(({ longest }) => longest)),
      unit: "ms",
      atMost: LONGEST_TASK_MS,
    },
    {
      measure: `the first sign-in with all previews, main thread until it rests, ${LOAD}`,
      value: first.totalMs,
      unit: "ms",
      atMost: 2000,
    },
    { measure: "its longest task", value: longestAtFirst, unit: "ms", atMost: LONGEST_TASK_MS },
  );
});
