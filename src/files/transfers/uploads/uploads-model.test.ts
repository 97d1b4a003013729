/*
 * Plays random courses of picks, connection drops, retries and waits on several simulated devices
 * against a file server with random habits, and checks what is left at the end. The generators
 * describe a course, play runs it on fake time and lets everything come to rest, and check
 * compares the devices' records and lines with the server's files. The figures add up over all
 * runs and show how often the courses led to failures.
 */
import fc from "fast-check";
import { expect, test, vi } from "vitest";
import { HOUR_MS, MINUTE_MS } from "../../../core/units";
import { type Drop, type FileServerHabits, simulateSenders } from "../../../testing/simulation/simulated-senders";

const RUNS = Number(process.env.MODEL_RUNS ?? 60);
/**
 * Set this to the seed of a failed run to get the same courses again.
 */
const SEED = process.env.MODEL_SEED;
const DEVICES = 3;
/** Few, so that devices often send the same one. */
const FILES = [300_000, 1000].map((size) => new File([new Uint8Array(size)], "photo.jpg"));

const anyServer = fc.record<FileServerHabits>({
  clockAheadSeconds: fc.constantFrom(0, -10_000, 10_000),
  workMs: fc.constantFrom(0, 3000, 90_000),
  pieceMs: fc.constantFrom(20, 1000, 30_000),
  keptShare: fc.constantFrom(0, 0.5, 1),
  takesHttp: fc.constantFrom(true, true, true, false),
  namesOffers: fc.boolean(),
  namesMessages: fc.boolean(),
  namesFiles: fc.boolean(),
  tellsDevices: fc.boolean(),
  placeholder: fc.constantFrom("", "[file] photo.jpg"),
});

/**
 * The upper bound of nat is included, so this gives 0 to 2, the indexes of the senders.
 */
const device = fc.nat(DEVICES - 1);
const caption = fc.constantFrom("", "caption");
const ms = fc.constantFrom(20, 100, 500, 3000, MINUTE_MS);
const anyDrop = fc.record<Drop>({
  arrives: fc.boolean(),
  unnoticedMs: fc.constantFrom(0, 0, 4000, 40_000),
  awayMs: fc.constantFrom(400, 400, 5000, MINUTE_MS, 15 * MINUTE_MS),
});
/**
 * The weights add up to 19, so about 6 steps in 19 let time pass. A value listed twice is drawn
 * twice as often: half of the acts are retries.
 */
const anyStep = fc.oneof(
  { weight: 5, arbitrary: fc.record({ device, file: fc.constantFrom(...FILES), caption }) },
  { weight: 5, arbitrary: fc.record({ device, drop: anyDrop }) },
  { weight: 3, arbitrary: fc.record({ device, act: fc.constantFrom("retry", "retry", "callOff", "reload") }) },
  { weight: 6, arbitrary: fc.record({ ms }) },
);
type Step = typeof anyStep extends fc.Arbitrary<infer Value> ? Value : never;

const figures = { picked: 0, failed: 0, emptyCards: 0 };

async function play(steps: Step[], habits: FileServerHabits) {
  // A fixed value keeps chance out of the code under test, so that a course and its habits alone
  // decide the outcome.
  vi.spyOn(Math, "random").mockReturnValue(0.5);
  const simulation = simulateSenders(DEVICES, habits);
  const { senders } = simulation;
  for (const step of steps) {
    // Nobody picks two files in the same millisecond.
    await vi.advanceTimersByTimeAsync("ms" in step ? step.ms : 1);
    // Looked up at each step and not kept. Steps that only wait have no device.
    const sender = "device" in step ? senders[step.device] : undefined;
    if ("file" in step) sender?.pick(step.file, step.caption);
    else if ("drop" in step) sender?.drop(step.drop);
    else if ("act" in step) void sender?.[step.act]();
  }
  // Longer than the longest single absence, 15 minutes, so that waiting uploads can end before the
  // devices catch up.
  await vi.advanceTimersByTimeAsync(HOUR_MS);
  for (const { catchUp } of senders) void catchUp();
  await vi.advanceTimersByTimeAsync(MINUTE_MS);
  return simulation;
}

function check({ files, senders, wronglyDeleted, isWhole, habits }: Awaited<ReturnType<typeof play>>): void {
  expect(wronglyDeleted, "deleted").toEqual([]);

  const wholeIds = files.filter(isWhole).map(({ id }) => id);
  const shownIds = files.filter(({ stage }) => stage !== "deleted").map(({ msgId }) => msgId);
  for (const { transfers, abandoned, wanted, lines } of senders) {
    // A picked file may arrive, fail or be abandoned, but it must not vanish without a trace or
    // appear twice.
    expect(transfers().length + abandoned().length, "files that have arrived or failed").toBe(wanted());
    for (const { status, id, localId } of transfers()) {
      expect(["uploaded", "error"], `${localId} has not ended`).toContain(status);
      if (status === "uploaded") expect(wholeIds, `${localId} is lost`).toContain(id);
    }
    // Lines without a server id drop out here. The rest must match the server's messages in order
    // too, with no duplicates.
    const ids = lines().flatMap(({ id }) => id ?? []);
    expect(ids, "messages in view").toEqual(shownIds);
  }

  const failed = senders.flatMap(({ transfers }) => transfers().filter(({ status }) => status === "error"));
  // An incomplete file whose message is still in view, though no device holds a failed record from
  // which it could be retried.
  const isCard = ({ stage, id }: (typeof files)[number]) =>
    stage === "incomplete" && !failed.some((transfer) => transfer.id === id);
  const cards = files.filter(isCard);
  // A page that has ended could delete nothing more.
  const knownCards = cards.filter(({ isKnown, sender }) => isKnown && senders.some((each) => each === sender));
  if (habits.namesMessages) expect(knownCards, "left empty, though their sender knew them").toEqual([]);

  figures.picked += senders.reduce((sum, { wanted }) => sum + wanted(), 0);
  figures.failed += failed.length;
  figures.emptyCards += cards.length;
}

test("whatever happens, no file is lost, and none is deleted that is whole or on its way from another device", async () => {
  // Without the size, fast-check would favour arrays far shorter than the 40 steps allowed.
  const anyCourse = fc.array(anyStep, { maxLength: 40, size: "max" });
  const property = fc
    .asyncProperty(anyCourse, anyServer, async (steps, habits) => check(await play(steps, habits)))
    .afterEach(() => void vi.clearAllTimers());
  await fc.assert(property, { numRuns: RUNS, ...(SEED && { seed: Number(SEED) }) });
  // Printed only if the number of runs was chosen by hand.
  if (process.env.MODEL_RUNS) console.info(figures);
}, 600_000);
