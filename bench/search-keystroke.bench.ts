/*
 * Types three queries letter by letter into the search over 200 chats of 400 messages, and records
 * for each key both the time to the drawn frame and the main-thread work. The history is pushed
 * and the page has come to rest before the first key, so that filling the client isn't measured.
 */
import { expect } from "@playwright/test";
import { test } from "../e2e/support/fixture";
import { median, report } from "./support/figures";
import { attachMeter, timeToFrame } from "./support/page-meter";
import { pushTalk, seedContacts, seedTalk } from "./support/workload";

const CHATS = 200;
const MESSAGES_PER_CHAT = 400;
/** Words that many messages hold, that only the oldest of each chat holds, and that none does. */
const QUERIES = ["отчёт за", "черновик", "шифрограмма"];
const KEY_GAP_MS = 100;

test("search keystroke", async ({ anna, seed, gateway, openAs }) => {
  const peers = seedContacts(seed, anna, CHATS);
  const page = await openAs(anna);
  const meter = await attachMeter(page);
  await expect.poll(() => gateway.received("history").length).toBeGreaterThanOrEqual(CHATS);
  for (const peer of peers) {
    // The draft gets the earliest timestamp and stands first, and 399 further messages bring the
    // chat to 400.
    const oldest = seed.message(peer, anna, "Черновик готов", { ts: 1 });
    pushTalk(gateway, anna, peer, [oldest, ...seedTalk(seed, anna, peer, MESSAGES_PER_CHAT - 1)]);
  }
  await page.keyboard.press("F3");
  const field = page.locator(".page-search .page-form input");
  await expect(field).toBeFocused();
  await meter.untilQuiet();

  const elapsed: number[] = [];
  const work: number[] = [];
  for (const query of QUERIES) {
    await field.clear();
    for (const letter of query) {
      // The timer listens for the next input event only, so it is armed anew for each letter,
      // after the field has been cleared.
      const type = async () => elapsed.push(await timeToFrame(page, "input", () => page.keyboard.type(letter)));
      work.push((await meter.mainThread(type, KEY_GAP_MS)).totalMs);
    }
    // The first two queries must show history rows and the last must show none, which confirms
    // that the search really answered.
    await expect(page.locator(".row-history").first()).toBeVisible({ visible: query !== QUERIES.at(-1) });
  }

  const measure = `search keystroke to the drawn frame, ${CHATS} chats of ${MESSAGES_PER_CHAT} messages`;
  report(
    { measure, value: median(elapsed), unit: "ms", atMost: 50 },
    { measure: "main thread, with all that follows", value: median(work), unit: "ms" },
    { measure: "main thread, the slowest keystroke", value: Math.max(...work), unit: "ms" },
  );
});
