/*
 * Random sequences of user actions, connection faults and tab changes are played against a
 * simulated browser with two tab slots, and the end state is compared with what the server holds.
 * `play` turns each generated step into calls on the tabs or the server, then brings everything to
 * rest and hands its records to `check`, which makes all the assertions. The text of a message is
 * its key throughout: it links what was said, what the server stored and what a tab shows. Tabs,
 * timers and storage are cleared between sequences, because fast-check runs many in one test.
 */
import fc from "fast-check";
import { expect, test, vi } from "vitest";
import type { ChatTarget } from "../core/model/chat-target";
import { conversationKey, roomKey } from "../core/model/chat-target";
import { DAY_MS } from "../core/units";
import { withoutLines } from "../persistence/messages/local-removal";
import { newestIdIn } from "../persistence/outbox/outbox-lines";
import { listOutbox } from "../persistence/outbox/outbox-records";
import { setPageHidden } from "../testing/fakes/fake-tabs";
import { PEER_ID, PEER_KEY } from "../testing/messages";
import { type SimulatedTab, simulateBrowser } from "../testing/simulation/simulated-browser";

/**
 * The number of random sequences. Setting MODEL_RUNS allows a longer search without a change here.
 */
const RUNS = Number(process.env.MODEL_RUNS ?? 60);
const TARGETS: ChatTarget[] = [
  { kind: "dm", id: PEER_ID },
  { kind: "group", id: "grp-1" },
];
/** A longer silence outlasts the wait for history, after which a message goes again for want of knowing better. */
const MAX_STALL_MS = 20_000;
/**
 * Simulated time for retries and history to finish after the last step. A fifth of it, 9 seconds,
 * follows once the peer is online.
 */
const SETTLE_MS = 45_000;

/**
 * An index into the tab slots of `play`. A closed slot holds null, so most steps aimed at it do
 * nothing.
 */
const tab = fc.constantFrom(0, 1);
/**
 * constantFrom hands out the objects of TARGETS themselves, which lets `check` compare targets
 * with ===.
 */
const target = fc.constantFrom(...TARGETS);
const count = fc.integer({ min: 1, max: 4 });
/**
 * The weights are relative: they add up to 47 in `anyStep`, so a plain message is drawn in about
 * 10 of 47 steps. Kinds that share an entry share its weight.
 */
const step = <Fields>(weight: number, fields: { [Name in keyof Fields]: fc.Arbitrary<Fields[Name]> }) => ({
  weight,
  arbitrary: fc.record(fields, { noNullPrototype: true }),
});
/**
 * The const type parameter keeps the literal names. Widened to string, they could no longer narrow
 * a step in the switch of `take`.
 */
const kind = <const Kinds extends string[]>(...kinds: Kinds) => fc.constantFrom<Kinds[number]>(...kinds);

const anyStep = fc.oneof(
  step(10, { kind: kind("plain"), tab, target, reply: fc.boolean() }),
  step(3, { kind: kind("soon", "next_year", "when_online"), tab, target, reply: fc.boolean() }),
  step(8, { kind: kind("serve", "deliver"), count }),
  step(5, { kind: kind("stall", "run"), ms: fc.constantFrom(100, 500, 1000, 3000) }),
  step(6, { kind: kind("drop", "refuse", "presence") }),
  step(5, { kind: kind("hide", "arrive_late", "show") }),
  step(3, { kind: kind("reload", "crash", "close"), tab }),
  step(2, { kind: kind("history"), tab, target }),
  step(3, { kind: kind("call_off"), tab, pick: fc.nat(9) }),
  step(2, { kind: kind("end_session", "sign_in") }),
);
/** The server's clock can be anywhere. */
const clockAhead = fc.constantFrom(0, -3600, 3600);
type Step = typeof anyStep extends fc.Arbitrary<infer Value> ? Value : never;
/**
 * The steps that send are told apart by their `reply` field. They are what is left for the default
 * case of `take`.
 */
type SendStep = Extract<Step, { reply: boolean }>;

async function play(steps: Step[], clockAheadSeconds: number) {
  const browser = simulateBrowser();
  const { server } = browser;
  server.faults.clockAheadSeconds = clockAheadSeconds;
  const sent: (SendStep & { text: string; author: SimulatedTab })[] = [];
  // Gathered on every store change, because an error status may be gone again by the time of the
  // checks.
  const shownAsFailed = new Set<string>();
  /** What the user has deleted before the server had it, with whether it was on its way there. */
  const calledOff = new Map<string, boolean>();
  const tabs: (SimulatedTab | null)[] = [start(), start()];
  const openTabs = () => tabs.filter((open) => open !== null);
  // Silence since the browser last ran, summed over stalls even when other steps lie between them.
  let stalledMs = 0;

  function start(): SimulatedTab {
    const started = browser.startNewTab();
    started.store.subscribe(() => {
      for (const { status, text } of started.lines()) if (status === "error") shownAsFailed.add(text);
    });
    return started;
  }

  function setPeerOnline(online: boolean): void {
    server.faults.peerOnline = online;
    for (const { store, outboxFeature } of openTabs()) {
      store.set({ friends: [{ id: PEER_ID, online, unread: 0, last_seen_at: null }] });
      outboxFeature.drainOutbox();
    }
    // The server reports once more what it has kept for the peer. Only its id tells such a report from an answer.
    const id = server.messages.findLast(({ chat }) => chat === PEER_ID)?.id;
    // A tab that does not know the id could take the report for the answer to a message of its
    // own, so it is pushed only when every open tab shows that line.
    const isKnown = openTabs().every(({ lines }) => lines().some((line) => line.id === id));
    if (online && isKnown) server.push({ type: "message_delivered", to: PEER_ID, id });
  }

  function say(step: SendStep): void {
    const author = tabs[step.tab];
    const chatKey = conversationKey(step.target);
    // With clocks apart, a row can only be told by its id, if the chat's history was seen before.
    if (clockAheadSeconds && author && newestIdIn(author.store.get(), chatKey) === undefined)
      return void author.history.catchUp(chatKey);
    // The number moves on only when a message is recorded, so no two recorded messages share a
    // text.
    const text = `message ${sent.length}`;
    const mode = step.kind === "plain" ? "now" : step.kind === "when_online" ? "when_online" : "schedule";
    // Four seconds can pass within a sequence, a year cannot: a "next_year" message must still be
    // waiting at the end.
    const scheduleAt = Date.now() + (step.kind === "soon" ? 4000 : 365 * DAY_MS);
    const replyDraft = step.reply ? { key: conversationKey(step.target), preview: "", text: "question" } : null;
    if (author?.say(text, { target: step.target, mode, scheduleAt, replyDraft })) sent.push({ ...step, text, author });
  }

  function callOff(author: SimulatedTab | null | undefined, pick: number): void {
    const waiting = author?.lines().filter(({ id, localId }) => !id && localId) ?? [];
    // With three waiting lines a pick of 7 gives index 1. With none the remainder is NaN, the line
    // is undefined and the step does nothing.
    const line = waiting[pick % waiting.length];
    if (!author || !line) return;
    // Asked before the removal, since the answer decides what `check` allows: one copy if the
    // message may have got through, none otherwise.
    calledOff.set(line.text, server.hasReceivedOrMay(line.text));
    author.store.set((state) => withoutLines(state, line.room ? roomKey(line.room) : PEER_KEY, [line]));
    author.savers.flushSaveOutbox();
  }

  function take(step: Step): unknown {
    switch (step.kind) {
      case "serve":
      case "deliver":
        return server[step.kind](step.count);
      case "stall":
      case "run":
        // A stall moves only the clock. Six stalls of 3000 ms add up to 18,000; a seventh would
        // exceed the limit, so it becomes a normal run and the sum returns to 0.
        stalledMs = step.kind === "stall" && stalledMs + step.ms <= MAX_STALL_MS ? stalledMs + step.ms : 0;
        return stalledMs > 0 ? vi.advanceTimersByTimeAsync(step.ms) : browser.run(step.ms);
      case "drop":
        return server.drop();
      case "refuse":
        return server.faults.refusals++;
      case "hide":
      case "show":
        return setPageHidden(step.kind === "hide");
      case "arrive_late":
        return server.serveLate();
      case "presence":
        return setPeerOnline(!server.faults.peerOnline);
      case "call_off":
        return callOff(tabs[step.tab], step.pick);
      case "end_session":
        return server.endSession();
      case "sign_in":
        // The app offers this only to a signed-out user.
        return openTabs()
          .find(({ store }) => !store.get().authed)
          ?.signIn();
      case "history":
        return tabs[step.tab]?.history.requestHistory(step.target, { force: true });
      case "reload":
      case "crash":
      case "close":
        tabs[step.tab]?.[step.kind === "crash" ? "crash" : "close"]();
        // Replacing in place keeps the other tab's index. A reload or crash aimed at a closed slot
        // opens a new tab there.
        return tabs.splice(step.tab, 1, step.kind === "close" ? null : start());
      default:
        return say(step);
    }
  }

  await browser.exchange();
  for (const next of steps) {
    await take(next);
    // Nobody writes two messages in the same millisecond, and their times tell which is older.
    await vi.advanceTimersByTimeAsync(1);
  }
  setPageHidden(false);
  // Somebody must be there to send what waits, so one open and signed-in tab is ensured before the
  // long run.
  tabs[0] ??= start();
  await browser.run(1000);
  if (!tabs[0].store.get().authed) tabs[0].signIn();
  await browser.run(SETTLE_MS);
  // Messages held for an online contact become due only here, and have to be delivered before the
  // checks.
  setPeerOnline(true);
  await browser.run(SETTLE_MS / 5);
  // Each open tab selects each chat in turn and fetches its history, as `check` expects every
  // server message to show in every tab.
  for (const selected of TARGETS) {
    for (const { store, history } of openTabs()) {
      store.set({ selected });
      void history.catchUp(conversationKey(selected));
    }
    await browser.run(1000);
  }
  const isSteady = steps.every((next) => !["reload", "crash", "close", "end_session"].includes(next.kind));
  return { server, sent, shownAsFailed, calledOff, isSteady, tabs: openTabs() };
}

/**
 * Each message must meet one of four ends: still waiting without a copy, called off with at most
 * the copies allowed then, visibly failed without a copy, or on the server exactly once.
 */
function check({ server, sent, shownAsFailed, calledOff, isSteady, tabs }: Awaited<ReturnType<typeof play>>): void {
  const copiesOf = (text: string) => server.messages.filter((message) => message.text === text);
  const stillWaiting = sent
    .filter(({ kind, text }) => kind === "next_year" && !calledOff.has(text))
    .map(({ text }) => text);

  /** A refusal names no message. One that is heard after the session's end can hit another, which shows as failed. */
  const mayBeRefused = (text: string) => server.refusedTexts.has(text) || (!isSteady && server.refusedTexts.size > 0);

  for (const { text, reply } of sent) {
    // An error status alone excuses nothing. A message that shows as failed but has a copy must
    // still pass the check for exactly one.
    const failed = mayBeRefused(text) && shownAsFailed.has(text) && copiesOf(text).length === 0;
    if (stillWaiting.includes(text)) expect(copiesOf(text), `${text} went early`).toEqual([]);
    else if (calledOff.has(text))
      expect(copiesOf(text).length, `copies of ${text}, called off`).toBeLessThanOrEqual(calledOff.get(text) ? 1 : 0);
    else if (!failed) expect(copiesOf(text).length, `copies of ${text}`).toBe(1);
    for (const { frame } of copiesOf(text)) expect(Boolean(frame.reply), `reply of ${text}`).toBe(reply);
  }

  // Scheduled messages and those for an online contact leave at their own time, so only plain ones
  // are held to the order in which they were written.
  const isOrderly = ({ kind, text }: (typeof sent)[number]) =>
    kind === "plain" && !server.refusedTexts.has(text) && !server.unheardTexts.has(text);
  const inOrder = sent.filter(isOrderly);
  for (const { author, target } of inOrder) {
    // Order is promised per tab and chat, not between tabs. Messages without a copy contribute no
    // id.
    const ids = inOrder
      .filter((other) => other.author === author && other.target === target)
      .flatMap(({ text }) => copiesOf(text).map(({ id }) => id));
    expect(ids, "order").toEqual(ids.toSorted((a, b) => a - b));
  }

  for (const { store, lines } of tabs) {
    const waiting = listOutbox(store.get().outbox).map(({ text }) => text);
    // Every tab must hold all waiting messages, including those written in the other one. Both
    // sides are sorted as text, so the order of the queue plays no part.
    expect(waiting.sort(), "outbox").toEqual(stillWaiting.toSorted());
    const shown = lines().filter((line) => line.kind === "out" && line.status !== "error");
    expect(new Set(shown.map(({ text }) => text)).size, "a line is shown twice").toBe(shown.length);
    // Also what was called off too late, or its sender could not delete it.
    for (const text of server.texts())
      expect(shown, `${text} is hidden`).toContainEqual(expect.objectContaining({ text }));
    for (const { id, text } of shown) {
      // A waiting message has no id yet. Any other line must carry the id of the server's copy, so
      // a line with an id the server never gave fails too.
      if (!stillWaiting.includes(text)) expect(id, `id of ${text}`).toBe(copiesOf(text)[0]?.id);
    }
  }
}

test("whatever happens, a message reaches the server once, still waits, or shows as failed", async () => {
  // Without the "max" size, fast-check would favour arrays much shorter than 60 steps.
  const property = fc
    .asyncProperty(fc.array(anyStep, { maxLength: 60, size: "max" }), clockAhead, async (steps, seconds) => {
      const outcome = await play(steps, seconds);
      try {
        check(outcome);
      } finally {
        // Also done when a check fails, because fast-check then replays shorter sequences, which
        // tabs left alive would disturb.
        for (const open of outcome.tabs) open.crash();
      }
    })
    .afterEach(() => {
      vi.clearAllTimers();
      localStorage.clear();
    });
  await fc.assert(property, { numRuns: RUNS });
}, 600_000);
