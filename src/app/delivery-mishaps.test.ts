/*
 * Plays mishaps between simulated tabs and a simulated server under fake timers, and checks that
 * messages are neither lost, repeated nor shown with a wrong id. The tests steer the order by
 * hand: `serve` lets the server handle what was sent, `deliver` hands over its answers and `drop`
 * ends the connection, so `serve` followed at once by `drop` leaves a message stored but
 * unanswered. `run` moves time and server together, while the bare timer calls leave the server's
 * part to the test. Assertions compare `server.texts()`, which is what was stored, with
 * `ownLines`, which is what the user sees.
 */
import { describe, expect, test, vi } from "vitest";
import type { AppState } from "../core/model/app-state";
import type { ChatMessage } from "../core/model/message";
import { HOUR_MS, MINUTE_MS } from "../core/units";
import { withoutLines } from "../persistence/messages/local-removal";
import { withHold } from "../persistence/outbox/outbox-lines";
import { saveOutboxForUser } from "../persistence/outbox/outbox-store";
import { USER_AGENTS } from "../testing/fakes/fake-device";
import { FakeSocket } from "../testing/fakes/fake-socket";
import { setPageHidden } from "../testing/fakes/fake-tabs";
import { limitDeviceStorage } from "../testing/fakes/storage-quota";
import { outboxEntry, PEER_ID, PEER_KEY, SELF_ID } from "../testing/messages";
import { type SimulatedTab, simulateBrowser } from "../testing/simulation/simulated-browser";

/**
 * Reduces the user's own lines to short strings and skips incoming ones. A line with id 1 gives
 * "hi: 1"; one without an id shows its status instead, as in "hi: queued" or "hi: error".
 */
const ownLines = (tab: SimulatedTab) =>
  tab.lines().flatMap(({ kind, id, text, status }) => (kind === "out" ? `${text}: ${id ?? status}` : []));

describe("with no room on the device", () => {
  // The number is how many requests the server handles before the crash. Both cases must end
  // alike, with one copy on the server and the line carrying its id.
  test.each([
    ["was lost on the way", 0],
    ["had arrived", 1],
  ])("an unanswered message that %s is on the server once after a reload", async (_, servedCount) => {
    limitDeviceStorage(0);
    const { server, openTab, run, settle } = simulateBrowser();
    const first = await openTab();
    first.say("hi");
    await settle();
    server.serve(servedCount);
    first.crash();
    const second = await openTab();
    await run(5000);
    expect([server.texts(), ownLines(second)]).toEqual([["hi"], ["hi: 1"]]);
    // Once the message is settled, its text must not linger in the session storage either, or a
    // later reload could pick it up again.
    expect(JSON.stringify({ ...sessionStorage })).not.toContain("hi");
  });

  test("a message that two tabs hold goes once", async () => {
    limitDeviceStorage(0);
    const { server, openTab, run, settle } = simulateBrowser();
    // Due after 60 seconds, and the 65 seconds below run past that moment with both tabs open.
    // Each holds the message, so each could send it.
    (await openTab()).say("later", { mode: "schedule", scheduleAt: Date.now() + 60_000 });
    await settle();
    await openTab();
    await run(65_000);
    expect(server.texts()).toEqual(["later"]);
  });

  // A function, because the time has to be counted from the fake clock at the moment of the call.
  const inAnHour = () => Date.now() + 60 * MINUTE_MS;

  // Each change is applied to "soon" after it was stored. The last column is what the server may
  // hold in the end: "soon" is due after 5 seconds, and the test runs for 20, so the messages that
  // are due in an hour never count.
  test.each<[string, (state: AppState, line: ChatMessage) => AppState, string[]]>([
    ["arrived", (state) => state, ["soon"]],
    ["was called off", (state, line) => withoutLines(state, PEER_KEY, [line]), []],
    [
      "was put off",
      (state, { localId = "" }) => withHold(state, { chatKey: PEER_KEY, localId }, { scheduleAt: inAnHour() }),
      [],
    ],
  ])("a message that %s does not go after a reload, although newer ones still wait", async (_, change, texts) => {
    const roomForOneMessage = 250;
    limitDeviceStorage(roomForOneMessage);
    const { server, openTab, run } = simulateBrowser();
    const tab = await openTab();
    tab.say("soon", { mode: "schedule", scheduleAt: Date.now() + 5000 });
    // Saved while "soon" is the only line. The two newer ones then compete with it for the room,
    // so the stored copy may be out of date when the page crashes.
    tab.savers.flushSaveOutbox();
    const [line] = tab.lines();
    for (const text of ["later", "last"]) tab.say(text, { mode: "schedule", scheduleAt: inAnHour() });
    // The check for `line` only satisfies the type, as the first element of an array may be
    // undefined.
    tab.store.set((state) => (line ? change(state, line) : state));
    await run(10_000);
    tab.crash();
    await openTab();
    await run(10_000);
    expect(server.texts()).toEqual(texts);
  });
});

// After a drop the first tab lives on beside the new one, and either could repeat the message;
// after a crash only the new tab is left.
test.each(["drop", "crash"])("a message that took a minute to arrive is not repeated after a %s", async (end) => {
  const { server, openTab, run } = simulateBrowser();
  const tab = await openTab();
  tab.say("hi");
  // The minute passes before the server handles the message, so its time on the server is a minute
  // later than the time of writing.
  await vi.advanceTimersByTimeAsync(60_000);
  server.serve();
  if (end === "drop") server.drop();
  else tab.crash();
  await openTab();
  await run(10_000);
  expect(server.texts()).toEqual(["hi"]);
});

test("a message that was sent long after its writing does not come back as failed when the page crashes right after", async () => {
  const { server, openTab, run } = simulateBrowser();
  const first = await openTab();
  // Goes out at 40 seconds, and the crash follows at 41. By then the message is 40 seconds old by
  // its writing, although it was sent only a second ago.
  first.say("hi", { mode: "schedule", scheduleAt: Date.now() + 40_000 });
  await run(41_000);
  first.crash();
  const second = await openTab();
  await run(5000);
  // The new tab has not asked for the chat's history, so an empty list is right; a leftover copy
  // would show as "hi: error" or as still waiting.
  expect([server.texts(), ownLines(second)]).toEqual([["hi"], []]);
});

test("a message whose answer was lost is not repeated although the chat has moved on by pages", async () => {
  const { server, openTab, exchange, run } = simulateBrowser();
  const first = await openTab();
  first.say("hello");
  // "hello" completes its round trip first, so the tab knows a point in the chat that lies before
  // "hi".
  await exchange();
  first.say("hi");
  server.serve();
  first.close();
  // Buries "hi" under a thousand newer messages, so a look at the latest page alone would not find
  // it and would wrongly count it as lost.
  for (let count = 0; count < 1000; count++) server.add("from another device");
  await openTab();
  await run(5000);
  expect(server.texts().filter((text) => text === "hi")).toHaveLength(1);
});

// The two tests set limits from both sides. An equal text from nine minutes before the sending
// must not count as the message, while one that is stamped a minute before it must.
describe("a scheduled message whose answer was lost", () => {
  const target = { kind: "group", id: "grp-1" } as const;

  test("is sent again although another device has sent the same text while it waited", async () => {
    const { server, openTab, run } = simulateBrowser();
    const tab = await openTab();
    tab.say("hi", { target, mode: "schedule", scheduleAt: Date.now() + 10 * MINUTE_MS });
    await run(MINUTE_MS);
    server.add("hi", target.id);
    // One minute plus nine reach the due time, so the message is written now, and the drop comes
    // before the server has handled it.
    await vi.advanceTimersByTimeAsync(9 * MINUTE_MS);
    server.drop();
    await run(10_000);
    expect(server.texts()).toEqual(["hi", "hi"]);
  });

  test("is not repeated although the device's clock is a minute fast", async () => {
    const { server, openTab, run } = simulateBrowser();
    const tab = await openTab();
    tab.say("hi", { target, mode: "schedule", scheduleAt: Date.now() + 2 * MINUTE_MS });
    await run(MINUTE_MS);
    await vi.advanceTimersByTimeAsync(MINUTE_MS);
    server.serve();
    // Server times are in seconds, so this puts the stored message a minute before the time that
    // the device has noted for it.
    for (const message of server.messages) message.ts -= 60;
    server.drop();
    await run(10_000);
    expect(server.texts()).toEqual(["hi"]);
  });
});

describe("an answer that is meant for something else", () => {
  // Reports id 1 as delivered. Where "old" is on the server, that is its id, so the report says
  // nothing about the message that is waiting for an answer.
  const lateReport = { type: "message_delivered", to: PEER_ID, id: 1 };

  /** The device knows nothing of this older message. */
  function withUnseenMessage() {
    const browser = simulateBrowser();
    browser.server.add("old");
    // Makes "old" a minute older than anything that the tab writes afterwards.
    vi.advanceTimersByTime(60_000);
    return browser;
  }

  test("cannot take a message that has waited out of the outbox", async () => {
    const { server, startNewTab, run, settle } = withUnseenMessage();
    // Put into storage before the tab starts, so the message comes from the outbox and not from
    // typing.
    saveOutboxForUser(SELF_ID, { [PEER_KEY]: [outboxEntry("a", { text: "new", ts: Date.now() / 1000 })] });
    const tab = startNewTab();
    // Goes on one exchange at a time and stops as soon as the message is written but not yet
    // handled. `every` is also true for an empty list, so the loop keeps going while the line has
    // not been loaded.
    while (tab.lines().every(({ status }) => status !== "sending")) {
      server.serve();
      server.deliver();
      await settle();
    }
    // Arrives while "new" is unanswered. Taking it for the answer would remove "new" from the
    // outbox, and the drop would then lose it for good.
    server.push(lateReport);
    server.drop();
    await run(10_000);
    expect(server.texts()).toEqual(["old", "new"]);
  });

  test.each([
    ["arrives", false, "new: 2"],
    ["is lost", true, "new: error"],
  ])("is taken back from a message that then %s", async (_, isLost, shown) => {
    const { server, openTab, run } = withUnseenMessage();
    const tab = await openTab();
    tab.say("new");
    server.push(lateReport);
    if (isLost) server.drop();
    await run(5000);
    // The lost message gets no answer of its own, so the history has to show that id 1 belongs to
    // "old" and not to "new".
    if (isLost) void tab.history.catchUp(PEER_KEY);
    await run(1000);
    expect(ownLines(tab)).toEqual(["old: 1", shown]);
  });

  test("leaves no message failed that the server has stored", async () => {
    const { server, openTab, run } = simulateBrowser();
    const tab = await openTab();
    tab.say("one");
    tab.say("two");
    // The error names no message, and both are still unanswered. Whichever line it is blamed on
    // must recover when the real answers come.
    server.push({ type: "error", message: "rate_limited" });
    await run(5000);
    expect(ownLines(tab)).toEqual(["one: 1", "two: 2"]);
  });

  test("does not pass off as sent a message that was refused with an unknown code", async () => {
    const { server, openTab, run } = simulateBrowser();
    const tab = await openTab();
    // The server refuses "one" and stores the other two, which therefore get the ids 1 and 2.
    server.faults.refusals = 1;
    tab.say("one");
    server.serve();
    // Takes away the refusal itself, so the error with the unknown code is the only sign that the
    // tab gets.
    server.loseAnswer();
    server.push({ type: "error", message: "internal" });
    await run(5000);
    for (const text of ["two", "three"]) {
      tab.say(text);
      await run(20_000);
    }
    // Sorted, because only the pairing of text and result matters here and not the order on the
    // screen.
    expect(ownLines(tab).sort()).toEqual(["one: error", "three: 2", "two: 1"]);
    expect(server.texts()).toEqual(["two", "three"]);
  });
});

test("an answer that is lost on a living socket leaves no message with the id of the next one", async () => {
  const { server, openTab, run } = simulateBrowser();
  const tab = await openTab();
  tab.say("one");
  server.serve();
  // "one" is stored with id 1, but the next answer that the tab sees is the one for "two" with id
  // 2. Pairing answers by order alone would give "one" the id 2.
  server.loseAnswer();
  tab.say("two");
  await run(15_000);
  expect(ownLines(tab)).toEqual(["one: 1", "two: 2"]);
});

// The number is how far the server is ahead of the device, so -3600 means a device that is an hour
// fast.
describe.each([
  ["an hour fast", -3600],
  ["an hour slow", 3600],
])("on a device whose clock is %s", (_, clockAheadSeconds) => {
  // The fault is set before the tab opens, so that the tab meets the shifted clock from its first
  // exchange on.
  async function openUnknownChat() {
    const browser = simulateBrowser();
    browser.server.faults.clockAheadSeconds = clockAheadSeconds;
    return { ...browser, tab: await browser.openTab() };
  }

  // Loads the history as well, which gives the tab a known state of the chat before the test
  // writes anything.
  async function openChat() {
    const chat = await openUnknownChat();
    void chat.tab.history.catchUp(PEER_KEY);
    await chat.run(1000);
    return chat;
  }

  test.each(["drop", "crash"])("a message whose answer was lost is not repeated after a %s", async (end) => {
    const { server, tab, openTab, run, settle } = await openChat();
    tab.say("hi");
    await settle();
    server.serve();
    if (end === "drop") server.drop();
    else tab.crash();
    await openTab();
    await run(10_000);
    expect(server.texts()).toEqual(["hi"]);
  });

  test("a message written before the chat has loaded is not repeated if the chat has a read mark", async () => {
    const { server, tab, run, settle } = await openUnknownChat();
    server.add("earlier");
    // The mark names "earlier", which has id 1. It is all that the tab knows of the chat, and it
    // tells that a row with a higher id came later, whatever the clocks say.
    tab.store.set({ lastRead: { [PEER_KEY]: { id: 1 } } });
    tab.say("hi");
    await settle();
    server.serve();
    server.drop();
    await run(10_000);
    expect(server.texts()).toEqual(["earlier", "hi"]);
  });

  /** With a live message, which shows the server's clock. */
  async function openLiveChat() {
    const chat = await openChat();
    chat.server.add("live");
    // Sends the stored row as a live frame, so the tab sees a server time next to its own.
    chat.server.push({ ...chat.server.messages[0], type: "message", to: PEER_ID });
    return chat;
  }

  test("an answer that is lost on a living socket leaves no message twice", async () => {
    const { server, tab, run } = await openLiveChat();
    tab.say("one");
    server.serve();
    server.loseAnswer();
    tab.say("two");
    await run(15_000);
    expect(ownLines(tab)).toEqual(["live: 1", "one: 2", "two: 3"]);
  });

  test("the same text, sent hours later from another device, does not stand in for one that was lost", async () => {
    const { server, run, tab } = await openLiveChat();
    tab.say("hi");
    server.drop();
    // Jumps the clock without firing the timers in between. Three hours are more than the one by
    // which the clocks differ, so the other device's "hi" can't be the lost one.
    vi.setSystemTime(Date.now() + 3 * HOUR_MS);
    server.add("hi");
    await run(10_000);
    expect(server.texts()).toEqual(["live", "hi", "hi"]);
  });

  test.each([
    ["a chat", openChat],
    ["a chat that has not loaded yet", openUnknownChat],
  ])("a message that is accepted without an id shows once in %s", async (_, open) => {
    const { server, tab, run } = await open();
    // The message is taken in for an absent peer, and the answer tells no id. The id 1 in the
    // result has to come from elsewhere, without adding a second line.
    Object.assign(server.faults, { peerOnline: false, hidesQueuedIds: true });
    tab.say("hi");
    await run(10_000);
    expect(ownLines(tab)).toEqual(["hi: 1"]);
  });
});

// The second and third columns are the text as written and as stored. The last case joins a letter
// and a combining mark into one character, so a plain comparison of the strings fails.
test.each([
  ["without the blanks", "  two\n\nlines", "two lines"],
  ["with its letters joined", "и\u0306", "й"],
])("a message that the server stores %s is not repeated when its answer was lost", async (_, text, stored) => {
  const { server, openTab, run } = simulateBrowser();
  const tab = await openTab();
  tab.say(text);
  server.serve();
  // Changes the row after it was stored and before the tab can see it, so the history is the only
  // place where the tab meets the new form.
  for (const message of server.messages) message.text = stored;
  server.drop();
  await run(10_000);
  expect([server.texts(), ownLines(tab)]).toEqual([[stored], [`${stored}: 1`]]);
});

describe("messages whose bytes arrive after their socket was closed", () => {
  test.each([
    ["the tab was hidden", 20_000],
    ["the tab was hidden, ten minutes after the writing", 600_000],
  ])("are not repeated when %s", async (_, lateByMs) => {
    const { server, openTab, run } = simulateBrowser();
    const tab = await openTab();
    // "two" is written twice on purpose: each copy has to find its own row, with ids 2 and 3, and
    // neither may be dropped as a repetition.
    for (const text of ["one", "two", "two"]) tab.say(text);
    await vi.advanceTimersByTimeAsync(5000);
    setPageHidden(true);
    await vi.advanceTimersByTimeAsync(lateByMs);
    // The bytes of the closed socket reach the server just before the user returns, so all three
    // are stored although none was answered.
    server.serveLate();
    setPageHidden(false);
    await run(10_000);
    expect(server.texts()).toEqual(["one", "two", "two"]);
    expect(ownLines(tab)).toEqual(["one: 1", "two: 2", "two: 3"]);
  });

  /** "one" was written into a dead path, and its user returns from another tab. */
  async function returnWithLostText() {
    const browser = simulateBrowser();
    // Watches the prototype, so writes on sockets that are opened later are counted too.
    const write = vi.spyOn(FakeSocket.prototype, "send");
    // The quotes are part of the search, so only frames that carry the whole text count, each
    // repetition included.
    const countWrites = () => write.mock.calls.filter(([frame]) => frame.includes(`"one"`)).length;
    browser.server.faults.isPathSlow = true;
    const tab = await browser.openTab();
    tab.say("one");
    await vi.advanceTimersByTimeAsync(4000);
    setPageHidden(true);
    await vi.advanceTimersByTimeAsync(2000);
    setPageHidden(false);
    return { ...browser, tab, countWrites };
  }

  test.each([
    ["still arrive after the return are not repeated, and hold up the next one no longer", true],
    ["were lost are repeated when they can't arrive any more", false],
  ])("that %s", async (_, isArriving) => {
    const { server, tab, run } = await returnWithLostText();
    await run(1000);
    tab.say("two");
    await run(7000);
    // Eight seconds after the return neither is on the server: "one" may still arrive, and "two"
    // must not overtake it.
    expect(server.texts()).toEqual([]);
    if (isArriving) server.serveLate();
    await run(2000);
    // Ten seconds after the return. If "one" has arrived, "two" may follow; if not, the wait still
    // goes on, and it is over by the check twelve seconds later.
    expect(server.texts()).toEqual(isArriving ? ["one", "two"] : []);
    await run(12_000);
    expect(server.texts()).toEqual(["one", "two"]);
  });

  // The last column holds the connection right after hiding and the number of writes ten seconds
  // later. The first case repeats the message while hidden, the second only after the tab is shown
  // again.
  test.each([
    ["in the hidden tab, which then gives its connection up", USER_AGENTS.windows, ["connected", 2]],
    ["at the next look on an iPhone, which may stop a hidden tab", USER_AGENTS.iphone, ["disconnected", 1]],
  ])("that were lost are repeated when the wait is over: %s", async (_, userAgent, hidden) => {
    vi.spyOn(navigator, "userAgent", "get").mockReturnValue(userAgent);
    const { tab, run, countWrites } = await returnWithLostText();
    await run(7000);
    setPageHidden(true);
    // Read at once after hiding, as both cases end up disconnected and would look alike later.
    const { conn } = tab.store.get();
    await run(10_000);
    expect([conn, countWrites()]).toEqual(hidden);
    expect(tab.store.get().conn).toBe("disconnected");
    setPageHidden(false);
    await run(1000);
    // Two writes in both cases: the tab that has already repeated the message must not do so a
    // third time.
    expect(countWrites()).toBe(2);
  });

  test("that were lost are not repeated on a hidden tab's connection that has died as well", async () => {
    const { tab, run, countWrites } = await returnWithLostText();
    await run(7000);
    setPageHidden(true);
    // Nothing is served during this minute, so the connection stays silent and the message must
    // not be written into it.
    await vi.advanceTimersByTimeAsync(MINUTE_MS);
    expect(tab.store.get().conn).toBe("disconnected");
    expect(countWrites()).toBe(1);
  });

  test.each([
    ["another outage", true],
    ["an outage that has cut short the first look at the history", false],
  ])("are waited for anew after %s", async (_, hasHistory) => {
    const { server, settle, run } = await returnWithLostText();
    // The strings only name the two rounds; each round handles one request and hands over its
    // answer.
    for (const _ of ["the socket opens", "the user signs in"]) {
      server.serve(1);
      server.deliver();
      await settle();
    }
    // With these seconds the history is looked at before the outage, and without them the outage
    // comes first.
    if (hasHistory) await run(7000);
    server.faults.down = true;
    server.drop();
    await run(30_000);
    server.faults.down = false;
    await run(15_000);
    // The old bytes arrive only now, after 45 more seconds. If the wait had not started again with
    // the outage, "one" would have been repeated by this time and would be stored twice.
    server.serveLate();
    await run(20_000);
    expect(server.texts()).toEqual(["one"]);
  });

  test("bring no hidden tab back online whose user has left before the history came", async () => {
    const { server, openTab, settle } = simulateBrowser();
    const { store, say } = await openTab();
    say("one");
    for (const hidden of [true, false]) {
      setPageHidden(hidden);
      await vi.advanceTimersByTimeAsync(1000);
    }
    server.serve(1);
    await settle();
    server.serve(1);
    server.deliver();
    await settle();
    // Makes sure that the tab is signed in and still without its history, which is the moment that
    // the test is about.
    expect(store.get().authed).toBe(true);
    setPageHidden(true);
    await vi.advanceTimersByTimeAsync(1000);
    expect(store.get().conn).toBe("disconnected");
  });
});

test("a look at the history that the end of the session cut short does not count after the next sign-in", async () => {
  const { server, openTab, run, settle } = simulateBrowser();
  const tab = await openTab();
  tab.say("hi");
  server.drop();
  // The message reaches the server after its connection has ended, so it is stored while the tab
  // knows of no answer.
  server.serveLate();
  await vi.advanceTimersByTimeAsync(1000);
  for (const _ of ["the socket opens", "the user signs in"]) {
    server.serve(1);
    await settle();
  }
  // Falls between the sign-in and the answer with the history. The look must be made again after
  // the next sign-in, or "hi" would count as missing and be sent twice.
  server.endSession();
  await run(1000);
  tab.signIn();
  await run(45_000);
  expect([server.texts(), ownLines(tab)]).toEqual([["hi"], ["hi: 1"]]);
});

test("a history that was asked for before the session ended does not clear a message to go again", async () => {
  const { server, openTab, run, settle } = simulateBrowser();
  const tab = await openTab();
  tab.signIn();
  // Asked for before "hi" is written, so a history without "hi" does not prove that the message
  // was lost.
  void tab.history.catchUp(PEER_KEY);
  tab.say("hi");
  await settle();
  server.endSession();
  await vi.advanceTimersByTimeAsync(1000);
  await run(10_000);
  expect(server.texts()).toEqual(["hi"]);
});

test("a message of another tab does not take the answer to one from before the session ended", async () => {
  const { server, openTab, run, settle } = simulateBrowser();
  const [first, second] = [await openTab(), await openTab()];
  server.endSession();
  first.signIn();
  server.serve(1);
  first.say("one");
  await vi.advanceTimersByTimeAsync(50);
  server.deliver();
  second.say("two");
  await settle();
  // The server handles one request, and the session ends before an answer is handed over. "two"
  // must not be confused with "one" when the first tab signs in again.
  server.serve(1);
  server.endSession();
  await run(1000);
  first.signIn();
  await run(10_000);
  expect(server.texts()).toEqual(["one", "two"]);
  // Both tabs must show the same ids, whichever of them wrote the message.
  for (const tab of [first, second]) expect(ownLines(tab)).toEqual(["one: 1", "two: 2"]);
});

describe("a message that is accepted without an id", () => {
  test.each(["a later report", "its row in the history"])("gets the id from %s, on the same line", async (source) => {
    const { server, openTab, exchange, run } = simulateBrowser();
    const tab = await openTab();
    Object.assign(server.faults, { peerOnline: false, hidesQueuedIds: true });
    tab.say("hi");
    await exchange();
    // Checks the starting point: the message is accepted, and its line has no id yet.
    expect(ownLines(tab)).toEqual(["hi: queued"]);
    if (source === "a later report") server.push({ type: "message_delivered", to: PEER_ID, id: 1 });
    else server.drop();
    await run(source === "a later report" ? 0 : 10_000);
    // Loads the row with id 1 in both cases. If the line had not taken that id, the message would
    // now stand there twice.
    void tab.history.catchUp(PEER_KEY);
    await run(1000);
    expect([ownLines(tab), server.texts()]).toEqual([["hi: 1"], ["hi"]]);
  });
});

describe("a waiting message that leaves the shared outbox", () => {
  const inAnHour = () => ({ mode: "schedule", scheduleAt: Date.now() + 3_600_000 }) as const;

  test("because it was cancelled in one tab goes in all, also after a reload", async () => {
    const { openTab, run } = simulateBrowser();
    const [first, second] = [await openTab(), await openTab()];
    first.say("later", inAnHour());
    await run(1000);
    expect(ownLines(second)).toEqual(["later: queued"]);
    // Cancelling takes two steps: the line leaves this tab's state, and the flush then writes the
    // change to the outbox that the tabs share.
    first.store.set((state) => withoutLines(state, PEER_KEY, first.lines()));
    first.savers.flushSaveOutbox();
    await run(1000);
    expect(ownLines(second)).toEqual([]);
    first.close();
    second.close();
    // Both tabs are closed, so this one can only know what was left in storage.
    expect(ownLines(await openTab())).toEqual([]);
  });

  test.each([
    ["still waits", inAnHour, 0],
    ["was lost on the way", () => ({}), 5000],
  ])(
    "because it was cancelled right after another tab had written it is not sent when it %s",
    async (_, options, ms) => {
      const { server, openTab, run, settle } = simulateBrowser();
      const [first, second] = [await openTab(), await openTab()];
      first.say("no", options());
      await settle();
      await vi.advanceTimersByTimeAsync(ms);
      server.drop();
      await vi.advanceTimersByTimeAsync(200);
      second.store.set((state) => withoutLines(state, PEER_KEY, second.lines()));
      second.savers.flushSaveOutbox();
      // Runs 100 seconds past the hour, so the scheduled message would have been due, had any tab
      // kept it.
      await run(3_700_000);
      expect([server.texts(), ownLines(first), ownLines(second)]).toEqual([[], [], []]);
    },
  );

  test("because newer ones have pushed it out shows as failed in all", async () => {
    const { openTab, run } = simulateBrowser();
    const [first, second] = [await openTab(), await openTab()];
    // Writes 61 messages, from 0 to 60. Only the first is pushed out, so the check looks at the
    // border: "message 0" has failed and "message 1" still waits.
    for (let count = 0; count <= 60; count++) {
      first.say(`message ${count}`, inAnHour());
      await run(100);
    }
    await run(1000);
    for (const tab of [first, second])
      expect(ownLines(tab).slice(0, 2)).toEqual(["message 0: error", "message 1: queued"]);
  });
});

test.each([
  ["its answer comes", false],
  ["its answer is lost, and the next one's is taken for it", true],
])("a message that was called off too late shows again when %s", async (_, isLost) => {
  const { server, openTab, run, settle } = simulateBrowser();
  const tab = await openTab();
  tab.say("at 7");
  await settle();
  // The message has already been written to the socket, so taking the line away can't stop it. The
  // server stores it below, and the user has to see it again.
  tab.store.set((state) => withoutLines(state, PEER_KEY, tab.lines()));
  tab.savers.flushSaveOutbox();
  server.serve();
  if (isLost) server.loseAnswer();
  tab.say("at 8");
  await run(1000);
  expect([server.texts(), ownLines(tab)]).toEqual([
    ["at 7", "at 8"],
    ["at 7: 1", "at 8: 2"],
  ]);
});

test("a message that was called off too late, and written once more, arrives once if the connection ends", async () => {
  const { server, openTab, run, settle } = simulateBrowser();
  const tab = await openTab();
  tab.say("at 7");
  await settle();
  tab.store.set((state) => withoutLines(state, PEER_KEY, tab.lines()));
  tab.savers.flushSaveOutbox();
  server.serve();
  await vi.advanceTimersByTimeAsync(1000);
  // The same text once more, while the answer to the first copy is still on its way. The drop then
  // ends the connection before the server has handled the second copy.
  tab.say("at 7");
  server.deliver();
  server.drop();
  await run(15_000);
  // One copy on the server and one line: the stored message serves for both writings.
  expect([server.texts(), ownLines(tab)]).toEqual([["at 7"], ["at 7: 1"]]);
});

test("a message whose answer was taken for the one before arrives once, although the user deletes that one", async () => {
  const { server, openTab, run, settle } = simulateBrowser();
  const tab = await openTab();
  tab.say("at 7");
  await settle();
  server.serve();
  server.loseAnswer();
  tab.say("at 8");
  await settle();
  server.serve();
  server.deliver();
  const wrong = tab.lines().filter(({ text }) => text === "at 7");
  // Confirms the mix-up that the test needs: "at 7" now carries the id 2, which belongs to "at 8".
  expect(wrong).toMatchObject([{ id: 2 }]);
  // Deletes the line with the wrong id. That must neither hide "at 8", whose id it carried, nor
  // cause either message to be sent again.
  tab.store.set((state) => withoutLines(state, PEER_KEY, wrong));
  server.drop();
  await run(15_000);
  expect([server.texts(), ownLines(tab)]).toEqual([
    ["at 7", "at 8"],
    ["at 7: 1", "at 8: 2"],
  ]);
});

test("a tab that has joined just before a message was called off does not hide the next one in its place", async () => {
  const { openTab, startNewTab, run } = simulateBrowser();
  const [leader, follower] = [await openTab(), await openTab()];
  follower.say("at 6");
  follower.close();
  // Not waited for, so the following steps, a millisecond apart, fall into the time in which the
  // new tab is still joining.
  const joiner = startNewTab();
  await vi.advanceTimersByTimeAsync(1);
  leader.say("at 7");
  await vi.advanceTimersByTimeAsync(1);
  const called = leader.lines().filter(({ text }) => text === "at 7");
  leader.store.set((state) => withoutLines(state, PEER_KEY, called));
  leader.savers.flushSaveOutbox();
  await run(100);
  joiner.say("at 8");
  await run(100);
  setPageHidden(true);
  setPageHidden(false);
  await run(10_000);
  // "at 7" was called off too late and is on the server, so it shows again with id 2, and "at 8"
  // must keep its own line with id 3.
  expect(ownLines(leader)).toEqual(["at 6: 1", "at 7: 2", "at 8: 3"]);
});

test("a message that is answered while its tab reloads does not wait there again", async () => {
  const { server, openTab, run, settle } = simulateBrowser();
  server.faults.clockAheadSeconds = 3600;
  // The first tab needs no name but has to stay open: it is the one that can see the answer while
  // the other reloads.
  const [, follower] = [await openTab(), await openTab()];
  follower.say("hi");
  await settle();
  follower.close();
  // The tabs of a browser have a session storage each, and these share one.
  const ownStorage = { ...sessionStorage };
  await run(1000);
  // Puts back what the closed tab had stored, so the reloaded one starts from a copy in which "hi"
  // is still unanswered.
  Object.assign(sessionStorage, ownStorage);
  const reloaded = await openTab();
  await run(10_000);
  expect(ownLines(reloaded)).toEqual(["hi: 1"]);
});
