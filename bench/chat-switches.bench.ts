/*
 * Clicks through the same visited chats over and over in one page, then compares what is still
 * held after garbage collection at 50 and at 500 switches. Heap and DOM nodes may each grow by at
 * most a fifth between the two readings.
 */
import { test } from "../e2e/support/fixture";
import { report } from "./support/figures";
import { visitChats } from "./support/visited-chats";

const MESSAGES_PER_CHAT = 60;

test("chat switches", async ({ seed, openAs }) => {
  const { page, meter, peerIds } = await visitChats(seed, openAs, MESSAGES_PER_CHAT);

  async function retainedAfter(switches: number) {
    await page.evaluate(
      async ({ ids, rounds }) => {
        // With 10 ids, 50 switches become 5 passes over the list. A count that isn't a multiple of
        // the ids would lose its remainder.
        for (const id of Array.from({ length: rounds }, () => ids).flat()) {
          document.querySelector<HTMLElement>(`.row[data-ctx-id="${id}"]`)?.click();
          await new Promise(requestAnimationFrame);
          if (!document.querySelector(`.chat-host[data-chat-key$="${id}"] .msg`)) throw new Error(`${id} did not open`);
        }
      },
      { ids: peerIds, rounds: switches / peerIds.length },
    );
    await meter.untilQuiet();
    return meter.retained();
  }

  const early = await retainedAfter(50);
  // The page carries on from the first call, so 50 + 450 makes 500.
  const late = await retainedAfter(450);
  const limit = { unit: "×", atMost: 1.2 };
  report(
    { measure: "heap after 500 chat switches against 50", value: late.heapBytes / early.heapBytes, ...limit },
    { measure: "after 500", value: late.heapBytes / 1e6, unit: "MB" },
    { measure: "DOM nodes after 500 chat switches against 50", value: late.nodes / early.nodes, ...limit },
    { measure: "after 500", value: late.nodes, unit: "nodes" },
  );
});
