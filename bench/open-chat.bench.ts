import { expect } from "@playwright/test";
import { test } from "../e2e/support/fixture";
import { median, repeat, report } from "./support/figures";
import { timeToFrame } from "./support/page-meter";
import { visitChats } from "./support/visited-chats";

const OPENINGS = 15;
/** More than the client keeps of a closed chat, which is the most that an opening ever draws. */
const MESSAGES_PER_CHAT = 400;
/** Covers what follows the first frame: the older lines, the request for news and its answer. */
const AFTERMATH_MS = 200;

test("open chat", async ({ seed, openAs }) => {
  const { page, meter, peerIds } = await visitChats(seed, openAs, MESSAGES_PER_CHAT);

  const openings = await repeat(OPENINGS, async (round) => {
    const id = peerIds[round % peerIds.length];
    await page.locator(`.row[data-ctx-id="${id}"]`).first().hover();
    await page.mouse.down();
    let elapsed = 0;
    const { totalMs } = await meter.mainThread(async () => {
      elapsed = await timeToFrame(page, "click", () => page.mouse.up());
    }, AFTERMATH_MS);
    await expect(page.locator(`.chat-host[data-chat-key$="${id}"] .msg[data-msg-idx]`).last()).toBeInViewport();
    return { elapsed, work: totalMs };
  });

  const value = median(openings.map(({ elapsed }) => elapsed));
  report(
    { measure: "opening a cached chat, from the click to the drawn frame", value, unit: "ms", atMost: 50 },
    { measure: "main thread, with all that follows", value: median(openings.map(({ work }) => work)), unit: "ms" },
  );
});
