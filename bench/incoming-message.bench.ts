/*
 * Compares the main-thread cost of a live message arriving in the open chat under a light and a
 * heavy load. Each load gets its own page and 25 messages, taken one after another, whose median
 * counts. The heavy case has to stay within 16 ms and within 1.5 times the light one.
 */
import { expect } from "@playwright/test";
import { test } from "../e2e/support/fixture";
import { repeat, report } from "./support/figures";
import { medianWork, type Work } from "./support/page-meter";
import { describeLoad, HEAVY_LOAD, LIGHT_LOAD, type Load, openLoadedChat, phrase } from "./support/workload";

const MESSAGES = 25;
/** Long enough for the drawing, the receipts and their answers, and the write to the cache. */
const MESSAGE_GAP_MS = 200;

test("incoming message", async ({ gateway, openAs }) => {
  async function costUnder(load: Load): Promise<Work> {
    const { page, meter, reader, peer } = await openLoadedChat(gateway, openAs, load);
    const costs = await repeat(MESSAGES, (round) =>
      meter.mainThread(() => gateway.seed.message(peer, reader, phrase(round), { live: true }), MESSAGE_GAP_MS),
    );
    // Indexes start at 0, so after 400 loaded messages the last of the 25 new ones would be 424.
    // Seeing it proves that the messages were really drawn.
    await expect(page.locator(`.msg[data-msg-idx="${load.messages + MESSAGES - 1}"]`)).toBeInViewport();
    await page.close();
    return medianWork(costs);
  }

  const light = await costUnder(LIGHT_LOAD);
  const heavy = await costUnder(HEAVY_LOAD);
  const measure = `incoming message, main thread, ${describeLoad(HEAVY_LOAD)}`;
  report(
    { measure, value: heavy.totalMs, unit: "ms", atMost: 16 },
    { measure: "of which script", value: heavy.scriptMs, unit: "ms" },
    {
      measure: `the same against ${describeLoad(LIGHT_LOAD)}`,
      value: heavy.totalMs / light.totalMs,
      unit: "×",
      atMost: 1.5,
    },
  );
});
