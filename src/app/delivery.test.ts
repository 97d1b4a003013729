/*
 * Fixed scenarios follow messages and drafts from a tab through storage and the connection to the
 * server, and back into the lines a tab shows. Tabs of one simulated browser share localStorage,
 * while each keeps its own store, so many tests set the two against each other. Time is simulated:
 * `run` lets the browser work while it passes, advancing the timers alone leaves the server
 * silent, and setting the system time moves the clock without firing timers. Where the exact
 * moment of a fault matters, `serve`, `deliver` and `settle` are called one by one, and their
 * order is the point of the test.
 */
import { describe, expect, test, vi } from "vitest";
import { DAY_MS, HOUR_MS, MINUTE_MS } from "../core/units";
import { loadOutboxForUser, outboxKey, saveOutboxForUser } from "../persistence/outbox/outbox-store";
import { mergeWorkerOutbox } from "../persistence/outbox/worker-merge";
import { loadDraftsForUser } from "../persistence/stores/drafts";
import { signedInState } from "../testing/app-store";
import { limitDeviceStorage } from "../testing/fakes/storage-quota";
import { BASE_TS, outboxEntry, outgoing, PEER_ID, PEER_KEY, SELF_ID } from "../testing/messages";
import { simulateBrowser } from "../testing/simulation/simulated-browser";

/**
 * A function, so that the minute counts from the call. The tests then run for at least 61 seconds
 * to get past it.
 */
const inAMinute = () => ({ mode: "schedule", scheduleAt: Date.now() + 60_000 }) as const;
const numbered = (count: number) => Array.from({ length: count }, (_, index) => `message ${index}`);

test("a long queue goes out twelve at a time, whole and in order, and the status tells of it until then", async () => {
  // Rising times, one second apart, give the entries a definite order.
  const entries = numbered(30).map((text, index) => outboxEntry(text, { text, ts: BASE_TS + index }));
  // Stored before any tab exists, so the queue has to be picked up from storage at sign-in.
  saveOutboxForUser(SELF_ID, { [PEER_KEY]: entries });
  const { server, openTab, run } = simulateBrowser();
  const { store } = await openTab();
  // Thirty messages at twelve a time need three rounds, of 12, 12 and 6, so opening the tab must
  // not send them all.
  expect(server.texts().length).toBeLessThan(30);
  expect(store.get().status).toBe("Отправляем сообщения из очереди…");
  await run(3000);
  expect(server.texts()).toEqual(numbered(30));
  expect(store.get().status).toBe("");
});

test("a burst beyond the outbox's limit is answered line by line", async () => {
  const { openTab, exchange } = simulateBrowser();
  const tab = await openTab();
  // No await between the calls: all seventy are written before the server can answer one.
  for (const text of numbered(70)) tab.say(text);
  await exchange();
  // The first message must get id 1 and the last id 70, which rules out failures, gaps and changes
  // of order at once.
  expect(tab.lines().map(({ id, status }) => [id, status])).toEqual(
    numbered(70).map((_, index) => [index + 1, "sent"]),
  );
});

test("a message scheduled beyond the range of a timer waits, and goes on request", async () => {
  const { server, openTab, run } = simulateBrowser();
  const [, follower] = [await openTab(), await openTab()];
  // 300 days are about 25.9 billion ms, while a timer takes at most 2,147,483,647, roughly 24.8
  // days. A longer delay handed to setTimeout would fire almost at once.
  follower.say("later", { mode: "schedule", scheduleAt: Date.now() + 300 * DAY_MS });
  await run(5000);
  expect(server.texts()).toEqual([]);

  follower.outboxFeature.sendNow(PEER_KEY, [follower.lines()[0]?.localId ?? ""]);
  await run(500);
  expect(follower.lines()).toMatchObject([{ id: 1, status: "sent" }]);
});

test("what fell due while the laptop slept, and its timers with it, goes out once in the minute after", async () => {
  const { server, openTab, run } = simulateBrowser();
  const [leader, follower] = [await openTab(), await openTab()];
  leader.say("two", { mode: "schedule", scheduleAt: Date.now() + 2 * HOUR_MS });
  follower.say("nine", { mode: "schedule", scheduleAt: Date.now() + 9 * HOUR_MS });
  await run(1000);
  // The clock jumps three hours while the timers stand still, as in sleep. "two" is now an hour
  // overdue and "nine" still six hours away.
  vi.setSystemTime(Date.now() + 3 * HOUR_MS);
  await run(MINUTE_MS);
  expect(server.texts()).toEqual(["two"]);
  // Back by a day, the time of "two" lies ahead once more. Having gone out, it must not go a
  // second time.
  vi.setSystemTime(Date.now() - DAY_MS);
  await run(2 * MINUTE_MS);
  expect(server.texts()).toEqual(["two"]);
});

test("messages that were due while no page was open go out in the order of their times", async () => {
  const { server, openTab, run } = simulateBrowser();
  const tab = await openTab();
  // Written first but due last, so sending in the order of writing would fail the test.
  tab.say("good night", { mode: "schedule", scheduleAt: Date.now() + 22 * HOUR_MS });
  tab.say("good morning", { mode: "schedule", scheduleAt: Date.now() + 9 * HOUR_MS });
  tab.close();
  vi.setSystemTime(Date.now() + DAY_MS);
  (await openTab()).say("hello");
  await run(3000);
  expect(server.texts()).toEqual(["good morning", "good night", "hello"]);
});

test("a message for when its contact is online waits for that contact, and holds up no other", async () => {
  const { server, openTab, run } = simulateBrowser();
  const tab = await openTab();
  // Changes the contact's state in this tab, then drains the outbox by hand, as a change of the
  // store alone is not relied on to do so.
  const peerIs = (online: boolean) => {
    tab.store.set({ friends: [{ id: PEER_ID, online, unread: 0, last_seen_at: null }] });
    tab.outboxFeature.drainOutbox();
    return run(1000);
  };
  tab.say("when online", { mode: "when_online" });
  await peerIs(false);
  tab.say("now");
  await run(1000);
  expect(server.texts()).toEqual(["now"]);
  await peerIs(true);
  expect(server.texts()).toEqual(["now", "when online"]);
});

describe("an unanswered message", () => {
  /** After the next sign-in, the client waits for the chat's history. */
  async function withHistoryAwaited(hasArrived: boolean) {
    const browser = simulateBrowser();
    const { server, openTab, settle } = browser;
    (await openTab()).say("hi");
    await settle();
    // Decides whether the server takes "hi" before the connection drops. Either way the client
    // gets no answer and cannot tell the two cases apart.
    server.serve(hasArrived ? 1 : 0);
    server.drop();
    await vi.advanceTimersByTimeAsync(5000);
    // From here the exchange goes by hand and stops before the server has answered the request for
    // history.
    server.serve();
    server.deliver();
    await settle();
    server.serve();
    return browser;
  }

  test("that has arrived is not sent again because the history takes half a minute", async () => {
    const { server, run } = await withHistoryAwaited(true);
    // Half a minute in which the server answers nothing. Sending again during this wait would
    // leave a second "hi" in the list.
    await vi.advanceTimersByTimeAsync(30_000);
    await run(60_000);
    expect(server.texts()).toEqual(["hi"]);
  });

  test("is sent again rather than never when the history stays silent", async () => {
    const { server, run } = await withHistoryAwaited(false);
    for (let seconds = 0; seconds < 60; seconds += 10) {
      await vi.advanceTimersByTimeAsync(10_000);
      // The pongs show that the connection is alive, so that only the history is silent.
      server.push({ type: "pong" });
    }
    server.serve();
    expect(server.texts()).toEqual(["hi"]);
    await run(1000);
    // Once answered, the message must also leave the stored outbox, or a later page would find it
    // there.
    expect(loadOutboxForUser(SELF_ID)).toEqual({});
  });
});

test("of two equal texts around a lost connection, each arrives once", async () => {
  const { server, openTab, run } = simulateBrowser();
  const tab = await openTab();
  tab.say("да");
  // The server has the first text, but its answer is not delivered before the drop. The second is
  // not even served, so the client must find out that just one of two equal texts arrived.
  server.serve();
  tab.say("да");
  server.drop();
  await run(10_000);
  expect(server.texts()).toEqual(["да", "да"]);
  expect(tab.lines().map(({ id }) => id)).toEqual([1, 2]);
});

test("a tab that hears the answer before it sees another tab's entry still shows the message, once", async () => {
  const { server, openTab, exchange, run } = simulateBrowser();
  const [leader, follower] = [await openTab(), await openTab()];
  follower.say("hi");
  // Forces the entry into storage so that it can be taken away before the other tab reads it.
  follower.savers.flushSaveOutbox();
  const entry = localStorage.getItem(outboxKey(SELF_ID)) ?? "";
  localStorage.removeItem(outboxKey(SELF_ID));
  await exchange();
  // The entry returns after the answer was heard. The leader must join it to the message it knows,
  // and the match below allows one line only.
  localStorage.setItem(outboxKey(SELF_ID), entry);
  await run(5000);
  expect(leader.lines()).toMatchObject([{ id: 1, text: "hi", status: "sent" }]);
  expect(server.texts()).toEqual(["hi"]);
});

test("a scheduled message shows the time at which it went out, not when it was written", async () => {
  const { openTab, run } = simulateBrowser();
  const tab = await openTab();
  tab.say("later", inAMinute());
  const dueAt = Date.now() / 1000 + 60;
  await run(62_000);
  const [line] = tab.lines();
  // Both times are in seconds. The time of writing would give about -60 here; rounding forgives
  // less than half a second.
  expect([line?.id, Math.round((line?.ts ?? 0) - dueAt)]).toEqual([1, 0]);
});

test("drafts typed in two tabs are both kept, also when the connection has just dropped", async () => {
  const { server, openTab, settle } = simulateBrowser();
  const [first, second] = [await openTab(), await openTab()];
  // Each store knows only its own draft. If a tab wrote its drafts over the stored ones, the tab
  // closing last would erase the other's.
  first.store.set({ drafts: { "dm:a": "one" } });
  second.store.set({ drafts: { "dm:b": "two" } });
  server.drop();
  await settle();
  first.close();
  second.close();
  expect(loadDraftsForUser(SELF_ID)).toEqual({ "dm:a": "one", "dm:b": "two" });
});

test("the worker's copy adds only what the page has never known", () => {
  const state = signedInState({
    outbox: { [PEER_KEY]: [outboxEntry("held", { status: "sending" })] },
    conversations: { [PEER_KEY]: [outgoing(1, { localId: "accepted" })] },
  });
  // One entry for each way of being known: in the outbox, in the conversation, or settled
  // according to the callback. Only "lost" is known in none of them.
  const copy = { [PEER_KEY]: ["held", "accepted", "settled", "lost"].map((id) => outboxEntry(id)) };
  const merged = mergeWorkerOutbox(state, copy, (localId) => localId === "settled");
  // "held" keeps the status "sending" of the page, which the copy must not replace.
  expect(merged.outbox[PEER_KEY]).toMatchObject([outboxEntry("held", { status: "sending" }), outboxEntry("lost")]);
  expect(merged.conversations[PEER_KEY]?.at(-1)).toMatchObject({ localId: "lost", status: "queued" });
});

test("a message from the worker's copy goes out only if the server lacks it", async () => {
  const { server, openTab, run } = simulateBrowser();
  const tab = await openTab();
  tab.say("sent since");
  await run(1000);
  tab.close();
  // The new tab can no longer learn from storage that "sent since" went out; only the server's
  // history tells.
  localStorage.clear();
  const { store } = await openTab();
  const copy = ["sent since", "still waiting"].map((text) => outboxEntry(text, { text, ts: Date.now() / 1000 - 60 }));
  // The callback reports nothing as settled, so both entries enter the outbox and the decision
  // falls to the look at history.
  store.set((state) => mergeWorkerOutbox(state, { [PEER_KEY]: copy }, () => false));
  await run(10_000);
  expect(server.texts()).toEqual(["sent since", "still waiting"]);
});

test("with no room on the device, messages still wait and go for as long as the page lives", async () => {
  // Nothing can be stored, so the outbox lives in the page's memory alone. No tab is closed here,
  // as that would lose it.
  limitDeviceStorage(0);
  const { server, openTab, run } = simulateBrowser();
  const tab = await openTab();
  tab.say("later", inAMinute());
  tab.say("now");
  await run(61_000);
  expect(server.texts()).toEqual(["now", "later"]);
});

test("with little room, the outbox survives a reload at the expense of history", async () => {
  limitDeviceStorage(3000);
  const { server, openTab, run } = simulateBrowser();
  const tab = await openTab();
  tab.say("x".repeat(1500));
  await run(1000);
  // The two texts alone make 3000 characters, so the history with the first and the outbox with
  // the second do not fit together.
  tab.say("y".repeat(1500), inAMinute());
  tab.close();
  await openTab();
  await run(61_000);
  expect(server.texts().map((text) => text[0])).toEqual(["x", "y"]);
});

// The values go from text that is no JSON, through JSON of the wrong type, to objects whose fields
// have the wrong types, for either version.
test.each(["{broken", "null", "[1]", '{"v":1,"drafts":7,"dm:1":[null,{}]}', '{"v":2,"conversations":{"dm:1":[1]}}'])(
  "a device whose stores all hold %s starts empty and works",
  async (value) => {
    const names = "outbox chat_drafts pins archived chat_folders pinned_messages pinned_bar_hidden";
    for (const name of `${names} file_transfers board_schedule chat_history last_read`.split(" ")) {
      // Eleven names in two versions give 22 damaged keys, all in place before the first tab
      // opens.
      for (const version of [1, 2]) localStorage.setItem(`tolvira_${name}_v${version}:${SELF_ID}`, value);
    }
    const { server, openTab, exchange } = simulateBrowser();
    (await openTab()).say("hi");
    await exchange();
    expect(server.texts()).toEqual(["hi"]);
  },
);

test("a stored outbox that is damaged later takes nothing from the page", async () => {
  const { server, openTab, run } = simulateBrowser();
  (await openTab()).say("later", inAMinute());
  // Written past the page, which holds the message in memory and must not take the unreadable
  // entry for an empty outbox.
  localStorage.setItem(outboxKey(SELF_ID), "{broken");
  await run(61_000);
  expect(server.texts()).toEqual(["later"]);
});

test("a second account sees and sends nothing of the first, which finds its own again", async () => {
  const { server, account, openTab, run } = simulateBrowser();
  const tabs = [await openTab(), await openTab()];
  const signInAs = (id: string) => {
    account.id = id;
    tabs[0]?.signIn();
    // Longer than the scheduled minute, so "secret waiting" falls due while the other account is
    // signed in.
    return run(61_000);
  };
  tabs[0]?.say("secret sent");
  tabs[1]?.say("secret waiting", inAMinute());
  tabs[1]?.store.set({ drafts: { [PEER_KEY]: "secret draft" } });

  await signInAs("other");
  const stored = Object.keys(localStorage).filter((key) => key.endsWith(":other"));
  // Covers the stores of both tabs, though only the first signs in, and all that is stored under
  // the other account. The shared word "secret" lets one search find a message or a draft.
  const seen = [...tabs.map(({ store }) => store.get()), ...stored.map((key) => localStorage.getItem(key))];
  expect(stored).toContain(outboxKey("other"));
  expect(JSON.stringify(seen)).not.toContain("secret");

  await signInAs(SELF_ID);
  // Both messages bear the first account's id, so the overdue one waited for its owner to come
  // back.
  expect(server.messages.map(({ from, text }) => [from, text])).toEqual([
    [SELF_ID, "secret sent"],
    [SELF_ID, "secret waiting"],
  ]);
  expect(tabs[0]?.store.get().drafts).toEqual({ [PEER_KEY]: "secret draft" });
});

test("a message whose entry another tab overwrites in the same moment is stored again and sent", async () => {
  const { server, openTab, run, settle } = simulateBrowser();
  const [, follower] = [await openTab(), await openTab()];
  follower.say("later", inAMinute());
  await settle();
  // Stands for another tab's write that knows nothing of the message. The follower still has it in
  // memory and must store it again.
  saveOutboxForUser(SELF_ID, {});
  await run(61_000);
  expect(server.texts()).toEqual(["later"]);
});

test("a message on a slow network is not given up because a late write of another tab lacks it", async () => {
  const { server, openTab, run } = simulateBrowser();
  const [, follower] = [await openTab(), await openTab()];
  follower.say("hi");
  // Five seconds without an answer: the message is under way when the connection drops and the
  // empty outbox appears.
  await vi.advanceTimersByTimeAsync(5000);
  server.drop();
  saveOutboxForUser(SELF_ID, {});
  await run(15_000);
  expect(server.texts()).toEqual(["hi"]);
});

test.each([
  ["before", 0],
  ["after", 10_000],
])("another tab's outdated write %s the look at history sends nothing twice", async (_, delayMs) => {
  // The entry as it was before any attempt. Written back later, it claims that "hi" was never
  // sent.
  const untried = { [PEER_KEY]: [outboxEntry("a", { text: "hi", ts: Date.now() / 1000 })] };
  saveOutboxForUser(SELF_ID, untried);
  const { server, startNewTab, run, settle } = simulateBrowser();
  const tab = startNewTab();
  // The loop ends right after a `serve`, so the server has the message while its answer is still
  // undelivered when the connection drops.
  while (server.messages.length === 0) {
    server.deliver();
    await settle();
    server.serve();
  }
  server.drop();
  // Ten seconds let the client reconnect and look at history first. With 0, the outdated entry is
  // there before that.
  if (delayMs) await run(delayMs);
  saveOutboxForUser(SELF_ID, untried);
  // Called by hand, because a browser raises no storage event in the window that made the write.
  tab.onStorageChange(outboxKey(SELF_ID));
  await run(10_000);
  expect(server.texts()).toEqual(["hi"]);
});

test("with no room on the device, a follower's messages still go, and show in the other tab", async () => {
  limitDeviceStorage(0);
  const { server, openTab, run, settle } = simulateBrowser();
  const [leader, follower] = [await openTab(), await openTab()];
  // Without storage the other tab cannot find this message in the shared outbox, yet it has to
  // show it in the end.
  follower.say("lost with the socket");
  await settle();
  server.drop();
  await run(15_000);
  expect(server.texts()).toEqual(["lost with the socket"]);
  expect(leader.lines()).toMatchObject([{ id: 1, text: "lost with the socket" }]);
});

test("an answer that goes to the wrong message is put right by history, and nothing is repeated", async () => {
  const { server, openTab, exchange, run } = simulateBrowser();
  const tab = await openTab();
  tab.say("one");
  tab.say("two");
  server.serve();
  // Two messages wait for answers and one answer is lost, so the other can be credited to the
  // wrong message.
  server.loseAnswer();
  await exchange();
  // The new connection makes the client compare its lines with history, which settles which
  // message is which.
  server.drop();
  await run(10_000);
  expect(server.texts()).toEqual(["one", "two"]);
  expect(tab.lines().map(({ text }) => text)).toEqual(["one", "two"]);
});

test("a line that the snapshot shows as unanswered does not stay failed beside its delivered copy", async () => {
  const { openTab, exchange, run } = simulateBrowser();
  const first = await openTab();
  first.say("hi");
  // Saves everything while "hi" is unanswered. After the answer only the outbox is saved again, so
  // the next tab finds a line without an answer and no entry for it.
  first.savers.flushAll();
  await exchange();
  first.savers.flushSaveOutbox();
  first.crash();
  const second = await openTab();
  void second.history.catchUp(PEER_KEY);
  await run(1000);
  expect(second.lines()).toMatchObject([{ id: 1, text: "hi", status: "sent" }]);
});

test("a message that was on its way when the session ended does not take the answer to a later one", async () => {
  const { server, openTab, run } = simulateBrowser();
  const tab = await openTab();
  tab.say("one");
  // The session ends before "one" is answered. After the new sign-in it must go again, and "two"
  // must get its own answer.
  server.endSession();
  await run(1000);
  tab.signIn();
  await run(1000);
  tab.say("two");
  await run(1000);
  expect(server.texts()).toEqual(["one", "two"]);
});

test("a tab that joins just as the leader signs in stays signed in", async () => {
  const { server, startNewTab, settle } = simulateBrowser();
  startNewTab();
  await settle();
  server.serve();
  await settle();
  server.serve();
  // The joiner starts after the server has handled the leader's sign-in but before the answer is
  // delivered, so it comes in the middle of the change.
  const joiner = startNewTab();
  server.deliver();
  await settle();
  expect(joiner.store.get()).toMatchObject({ conn: "connected", authed: true });
});

test("an entry that turns up after history has shown its message is not sent again", async () => {
  const { server, openTab, run, settle } = simulateBrowser();
  const first = await openTab();
  first.say("hi");
  await settle();
  // A copy of the entry from before the answer, to be put back once the message is long known.
  const outdated = localStorage.getItem(outboxKey(SELF_ID)) ?? "";
  server.serve();
  first.crash();
  localStorage.clear();
  const second = await openTab();
  void second.history.catchUp(PEER_KEY);
  await run(1000);
  // The second tab knows "hi" from history alone. It must recognise the entry as that message,
  // neither sending it nor adding a line.
  localStorage.setItem(outboxKey(SELF_ID), outdated);
  await run(5000);
  expect(server.texts()).toEqual(["hi"]);
  expect(second.lines()).toMatchObject([{ id: 1, text: "hi" }]);
});
