import { expect } from "@playwright/test";
import { test } from "../e2e/support/fixture";
import { median, repeat, report } from "./support/figures";
import { describeLoad, HEAVY_LOAD, LIGHT_LOAD, type Load, openLoadedChat, phrase } from "./support/workload";

const MESSAGES = 25;
/** Long enough for the drawing, the receipts and their answers, and the write to the cache. */
const MESSAGE_GAP_MS = 200;

test("incoming message", async ({ gateway, openAs }) => {
  async function costUnder(load: Load): Promise<number> {
    const { page, meter, reader, peer } = await openLoadedChat(gateway, openAs, load);
    const costs = await repeat(MESSAGES, (round) =>
      meter.mainThreadMs(() => gateway.seed.message(peer, reader, phrase(round), { live: true }), MESSAGE_GAP_MS),
    );
    await expect(page.locator(`.msg[data-msg-idx="${load.messages + MESSAGES - 1}"]`)).toBeInViewport();
    await page.close();
    return median(costs);
  }

  const light = await costUnder(LIGHT_LOAD);
  const heavy = await costUnder(HEAVY_LOAD);
  report(
    { measure: `incoming message, main thread, ${describeLoad(HEAVY_LOAD)}`, value: heavy, unit: "ms", atMost: 16 },
    { measure: `at ${describeLoad(LIGHT_LOAD)}`, value: light, unit: "ms" },
    { measure: "incoming message, the first against the second", value: heavy / light, unit: "×", atMost: 1.5 },
  );
});
