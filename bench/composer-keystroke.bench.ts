import { expect, type Page } from "@playwright/test";
import { test } from "../e2e/support/fixture";
import { repeat, report } from "./support/figures";
import { attachMeter, medianWork, type Work } from "./support/page-meter";
import { describeLoad, HEAVY_LOAD, openLoadedChat } from "./support/workload";

// Latin letters, since only those arrive with their key events.
const TEXT = "see you tomorrow at the main entrance";
/** So slow that every keystroke is committed to the state by itself, which is the dearest case. */
const KEY_GAP_MS = 150;

async function costOfTyping(page: Page): Promise<Work> {
  const meter = await attachMeter(page);
  const field = page.locator("textarea").first();
  await field.fill("");
  await meter.untilQuiet();
  const costs = await repeat(TEXT.length, (at) =>
    meter.mainThread(() => page.keyboard.type(TEXT.charAt(at)), KEY_GAP_MS),
  );
  await expect(field).toHaveValue(TEXT);
  return medianWork(costs);
}

/** What remains is the browser's own work for a key in this page: no counter, no draft, no state. */
function hideInputFromApp(page: Page): Promise<void> {
  return page.evaluate(() => window.addEventListener("input", (event) => event.stopPropagation(), { capture: true }));
}

test("composer keystroke", async ({ gateway, openAs, page: blank }) => {
  await blank.setContent("<textarea></textarea>");
  const bare = await costOfTyping(blank);
  const { page } = await openLoadedChat(gateway, openAs, HEAVY_LOAD);
  const { totalMs, scriptMs } = await costOfTyping(page);
  await hideInputFromApp(page);
  const unheard = await costOfTyping(page);
  const measure = `composer keystroke, main thread, ${describeLoad(HEAVY_LOAD)}`;
  report(
    { measure, value: totalMs, unit: "ms", atMost: 4 },
    { measure: "of which script", value: scriptMs, unit: "ms" },
    { measure: "with the input hidden from the app", value: unheard.totalMs, unit: "ms" },
    { measure: "in a page with nothing but a text field", value: bare.totalMs, unit: "ms" },
  );
});
