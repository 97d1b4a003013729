/*
 * Measures the main-thread time that one live incoming message costs a reader, first with 10 chats
 * of 400 messages and then with 200, and limits the second median to 1.5 times the first. Each run
 * opens its own page and samples only after history loading has stopped and the pushed talks have
 * been digested, so neither counts towards a message.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { expect } from "@playwright/test";
import { test } from "../e2e/support/fixture";
import { median, repeat, report } from "./support/figures";
import { attachMeter } from "./support/page-meter";
import { phrase, pushTalk, seedContacts, seedTalk } from "./support/workload";

const FEW = 10;
const MANY = 200;
const MESSAGES_PER_CHAT = 400;
const MESSAGES = 9;
/** Long enough for everything that is saved after a message. */
const MESSAGE_GAP_MS = 1500;
/** The client completes the history of closed chats one by one, with shorter pauses than this. */
const REQUEST_GAP_MS = 3000;

test("busy chats", async ({ gateway, openAs }) => {
  const { seed } = gateway;

  async function costWith(chats: number): Promise<number> {
    const reader = seed.user("Анна");
    const peers = seedContacts(seed, reader, chats);
    const page = await openAs(reader);
    const meter = await attachMeter(page);
    const countRequests = () => gateway.received("history", reader).length;
    await expect.poll(countRequests).toBeGreaterThanOrEqual(chats);
    // Reaching the expected count doesn't prove that requests have ended, so this passes only
    // after a full 3000 ms window without a new one. The probe does its own sleeping, hence the
    // zero interval.
    await expect
      .poll(
        async () => {
          const before = countRequests();
          await sleep(REQUEST_GAP_MS);
          return countRequests() - before;
        },
        { intervals: [0], timeout: 0, message: "the client has completed its history" },
      )
      .toBe(0);
    for (const peer of peers) pushTalk(gateway, reader, peer, seedTalk(seed, reader, peer, MESSAGES_PER_CHAT));
    await meter.untilQuiet(MESSAGE_GAP_MS);
    const costs = await repeat(MESSAGES, (round) => {
      // Both runs write from the same positions in the list, peers 0 to 8 for the nine rounds, so
      // only the number of chats differs.
      const peer = peers[round % FEW] ?? reader;
      return meter.mainThread(() => seed.message(peer, reader, phrase(round), { live: true }), MESSAGE_GAP_MS);
    });
    await page.close();
    return median(costs.map(({ totalMs }) => totalMs));
  }

  const few = await costWith(FEW);
  const many = await costWith(MANY);
  const measure = `main thread after a message, ${MANY} chats of ${MESSAGES_PER_CHAT} messages`;
  report(
    { measure, value: many, unit: "ms" },
    { measure: `the same against ${FEW} such chats`, value: many / few, unit: "×", atMost: 1.5 },
  );
});
