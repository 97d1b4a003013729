/*
 * Runs a seeded conversation between two users, one of them with two tabs, and strikes it with a
 * series of faults. The dice choose the clock, who talks and the order of the quick faults, so the
 * seed in the title is needed to repeat a run. Talk is spread evenly between the faults, with
 * files and interim checks at fixed steps. After the last messages the conversation must settle,
 * and then each seat must show it whole.
 */
import { createDice } from "../support/dice";
import { createConversation } from "../support/fault-run/conversation";
import { createFaults } from "../support/fault-run/faults";
import { type Seat, takeSeat } from "../support/fault-run/seat";
import { test } from "../support/fixture";
import { CLOCKS } from "../support/liberties";
import { openTab } from "../support/sign-in";

const SEED = process.env.FAULT_SEED ?? "1";
const MESSAGES = Number(process.env.FAULT_MESSAGES ?? 85);
const FAULTS = Number(process.env.FAULT_COUNT ?? 12);
const FAULTS_PER_FILE = 4;
/** A reload hides what a tab showed before it, so the tabs are also compared on the way. */
const FAULTS_PER_CHECK = 3;
const TIME_PER_FAULT_MS = 30_000;

test(`two users end with the same conversation after ${FAULTS} faults (seed ${SEED})`, async ({
  anna,
  boris,
  gateway,
  openAs,
}) => {
  // The three additional shares cover signing in and the closing checks: 12 faults give 15 times
  // 30 seconds, or 450 seconds.
  test.setTimeout((FAULTS + 3) * TIME_PER_FAULT_MS);
  const dice = createDice(SEED);
  gateway.takeLiberties([dice.one(CLOCKS)]);
  const first = await openAs(anna);
  const twins: [Seat, Seat] = [
    { user: anna, peer: boris, page: first },
    { user: anna, peer: boris, page: await openTab(first, anna) },
  ];
  const single: Seat = { user: boris, peer: anna, page: await openAs(boris) };
  const seats = [...twins, single];
  await Promise.all(seats.map(takeSeat));

  const conversation = createConversation(gateway, seats);
  const { quick, slow } = createFaults({ gateway, dice, conversation, twins, single });
  // Every kind comes up once before any comes up again. The short run ends before those that take a minute.
  const laps = Array.from({ length: FAULTS }, () => [...dice.shuffled(Object.entries(quick)), ...Object.entries(slow)]);

  async function talkUpTo(count: number): Promise<void> {
    // Talk happens at least once, even when the count is already reached. By default the second
    // fault has the target 85 * 1 / 12, about 7.1, so talk stops at 8 messages or more.
    do await conversation.talk(dice.some(seats));
    while (conversation.count() < count);
  }

  for (const [index, [name, strike]] of laps.flat().slice(0, FAULTS).entries()) {
    await test.step(`fault ${index + 1}: ${name}`, async () => {
      await talkUpTo((MESSAGES * index) / FAULTS);
      // The inner draw picks one of the twin tabs and the outer one sets it against the other
      // user, so the twins together take one side.
      if (index % FAULTS_PER_FILE === 0) await conversation.sendFile(dice.either(dice.either(...twins), single));
      await strike();
      if (index % FAULTS_PER_CHECK === 0) await conversation.expectSettled();
    });
  }
  await talkUpTo(MESSAGES);

  await conversation.expectSettled();
  await Promise.all(seats.map(conversation.expectShownWhole));
});
