/*
 * Runs several gateways side by side in one page, over fake sockets and a fake link between tabs,
 * and checks what each tab hears, which one leads and how many sockets are opened. Posts and
 * handovers of the lock need `settle` before their effects show in other tabs. The gateways share
 * one document, so hiding the page hides all of them at once, and only their needs tell them
 * apart. `sockets.all` keeps the old sockets too, so a longer list means a new connection.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { stubSockets } from "../../testing/fakes/fake-socket";
import { setPageHidden, stubTabSharing } from "../../testing/fakes/fake-tabs";
import { MultiTabGateway } from "./multi-tab-gateway";

/** `heard` is everything that the tab was told, in order. */
function openTab(pageId: string) {
  const heard: string[] = [];
  const onMessage = vi.fn((frame: { type: string }) => void heard.push(frame.type));
  const gateway = new MultiTabGateway("ws://gateway.test/ws", pageId, {
    onMessage,
    onStatus: ({ conn, detail }) => heard.push(detail ? `${conn}: ${detail}` : conn),
    onSendWritten: ({ localId, own }) => heard.push(`${own ? "own" : "other"} ${localId}`),
    onSendFailed: ({ localId }) => heard.push(`failed ${localId}`),
    // With nothing listed as unanswered, the leader never drops a relayed message as a copy of one
    // that it has already sent.
    listUnansweredSends: () => [],
    onUnansweredSends: () => {},
    onLogoutElsewhere: (userId) => heard.push(`logout ${userId}`),
    onRole: () => {},
  });
  // Closing removes the listeners on the document. Otherwise the tabs of a finished test would
  // still react when a later one hides the page.
  onTestFinished(() => gateway.close());
  gateway.connect();
  // The text doubles as the local id, so an entry such as "own a1" in `heard` names the message
  // that was written.
  const say = (text: string) => gateway.send({ type: "send", to: "7", text }, { localId: text, chatKey: "dm:7" });
  return { gateway, heard, onMessage, say };
}

/**
 * Tabs line up for the lock in the order in which they are opened, so the first one leads and the
 * second is next. With `connected` false, the leader's socket exists but has not opened yet.
 */
async function threeTabs({ connected = true } = {}) {
  vi.useFakeTimers();
  const sockets = stubSockets();
  const { settle, faults } = stubTabSharing();
  const [leader, follower, third] = [openTab("a"), openTab("b"), openTab("c")];
  await settle();
  if (connected) sockets.latest().accept();
  await settle();
  // Forgets the statuses of the start, so that the tests compare only what comes after it.
  for (const tab of [leader, follower, third]) tab.heard.length = 0;
  return { sockets, settle, faults, leader, follower, third };
}

test("every tab hears writes and frames in the order of the one socket", async () => {
  const { sockets, settle, leader, follower, third } = await threeTabs();
  follower.say("b1");
  leader.say("a1");
  await settle();
  // The leader sends from within its own handler. The followers must still hear the frame before
  // they hear of that write.
  leader.onMessage.mockImplementationOnce((frame) => {
    leader.heard.push(frame.type);
    leader.say("a2");
  });
  sockets.latest().push({ type: "message_delivered" });
  await settle();

  expect(sockets.all).toHaveLength(1);
  // "b1" was said first but has to cross the bus, while the leader writes "a1" to its socket
  // directly.
  expect(sockets.latest().written).toEqual(["a1", "b1", "a2"].map((text) => ({ type: "send", to: "7", text })));
  expect(leader.heard).toEqual(["own a1", "other b1", "message_delivered", "own a2"]);
  expect(follower.heard).toEqual(["other a1", "own b1", "message_delivered", "other a2"]);
  expect(third.heard).toEqual(["other a1", "other b1", "message_delivered", "other a2"]);
});

test("a follower counts its chunks as buffered until the leader's socket has sent them", async () => {
  const { sockets, settle, follower } = await threeTabs();
  async function bufferedAfterAsking(bufferedAmount: number): Promise<number> {
    Object.assign(sockets.latest(), { bufferedAmount });
    await settle();
    // This call makes the follower ask the leader for its amount. The answer arrives during
    // `settle`, so only the second call can return it.
    follower.gateway.getBufferedAmount();
    await settle();
    return follower.gateway.getBufferedAmount();
  }
  const sendChunk = () => follower.gateway.send({ type: "file_chunk", file_id: "f", seq: 0, data: "AAAA" });

  sendChunk();
  // The chunk's data is 4 characters long, so two chunks count as 8 until the leader's own figure
  // replaces the estimate.
  expect(follower.gateway.getBufferedAmount()).toBe(4);
  sendChunk();
  expect(follower.gateway.getBufferedAmount()).toBe(8);
  expect([await bufferedAfterAsking(900), await bufferedAfterAsking(0)]).toEqual([900, 0]);
});

test("requests wait for the socket, but chat messages are left to their senders", async () => {
  const { sockets, settle, leader, follower, third } = await threeTabs({ connected: false });
  expect([leader.say("a1"), leader.gateway.send({ type: "group_list" })]).toEqual([false, false]);
  // For a follower, true means only that the bus took the post. The leader may still be unable to
  // write it, which is why "b1" is reported as failed afterwards.
  expect([follower.say("b1"), follower.gateway.send({ type: "board_list" })]).toEqual([true, true]);
  await settle();
  expect([leader.heard, follower.heard, third.heard]).toEqual([[], ["failed b1"], []]);

  sockets.latest().accept();
  // Neither "a1" nor "b1" is written here. Their senders know that they have failed, and a queued
  // copy would go out in addition to a new attempt.
  expect(sockets.latest().written).toEqual([{ type: "group_list" }, { type: "board_list" }]);
});

test("an answer that was reported as not sent never leaves, and one that was reported as taken does", async () => {
  const { sockets, settle, faults, leader, follower } = await threeTabs({ connected: false });
  const answer = (tab: typeof leader, peer: string) => tab.gateway.send({ type: "authz_response", peer, accept: true });
  expect([answer(leader, "1"), answer(follower, "2")]).toEqual([false, true]);
  await settle();
  faults.postsFail = true;
  expect(answer(follower, "3")).toBe(false);
  faults.postsFail = false;

  sockets.latest().accept();
  // A follower flushes its own queue when it hears a status from the leader. The wait gives an
  // answer to peer 3 the chance to slip out, if it had been kept.
  await vi.advanceTimersByTimeAsync(2000);
  expect(sockets.latest().written.map((frame) => frame.peer)).toEqual(["2"]);
});

test("the leader keeps its newest 128 requests, and a follower its newest 64 that it could not post", async () => {
  const { sockets, faults, leader, follower } = await threeTabs({ connected: false });
  const ask = (tab: typeof leader, count: number, prefix: string) => {
    for (let n = 1; n <= count; n++) tab.gateway.send({ type: "avatar_get", id: `${prefix}${n}` });
  };
  // While posts fail, the follower's requests stay in its own queue instead of joining the
  // leader's.
  faults.postsFail = true;
  ask(leader, 129, "a");
  ask(follower, 65, "b");
  faults.postsFail = false;
  sockets.latest().accept();
  await vi.advanceTimersByTimeAsync(2000);

  const ids = sockets.latest().written.map((frame) => frame.id);
  // Each queue drops its oldest entry: "a1" of 129 and "b1" of 65. That leaves 128 + 64 = 192
  // frames, with the leader's first, so index 128 is the follower's "b2".
  expect([ids.length, ids[0], ids[128], ids.at(-1)]).toEqual([192, "a2", "b2", "b65"]);
});

test("a logout reaches the other tabs and empties the queue", async () => {
  const { sockets, settle, leader, follower } = await threeTabs({ connected: false });
  leader.gateway.send({ type: "group_list" });
  follower.gateway.announceLogout("42");
  await settle();
  // The tab that announces the logout is not told of it again, as it already knows.
  expect([leader.heard, follower.heard]).toEqual([["logout 42"], []]);
  sockets.latest().accept();
  expect(sockets.latest().written).toEqual([]);
});

test("a follower's logout is written before the socket goes, and its next sign-in to the next socket", async () => {
  const { sockets, settle, leader, follower, third } = await threeTabs();
  follower.gateway.send({ type: "logout" });
  follower.gateway.announceLogout("42");
  follower.gateway.send({ type: "register", password: "1" });
  await settle();
  sockets.latest().accept();
  // The three posts reach the leader in order. The end of the account separates the sockets, so
  // the registration must wait for the second one and not follow the logout on the first.
  expect(sockets.all.map(({ written }) => written.map(({ type }) => type))).toEqual([["logout"], ["register"]]);
  for (const tab of [leader, third]) expect(tab.heard).toEqual(["logout 42", "connecting", "connected"]);
});

test("heartbeats tell a follower nothing new, and a new tab learns the state and the server's greeting at once", async () => {
  const { sockets, settle, follower } = await threeTabs();
  sockets.latest().push({ type: "welcome" });
  // Heartbeats in this time only repeat "connected", and a follower reports a status only if it
  // differs from the last one.
  await vi.advanceTimersByTimeAsync(10_000);
  const late = openTab("d");
  await settle();
  expect(follower.heard).toEqual(["welcome"]);
  // The late tab reports "connecting" by itself when it connects. The leader then answers with its
  // status and the stored greeting, which is addressed to this tab alone, so the follower hears no
  // second "welcome".
  expect(late.heard).toEqual(["connecting", "connected", "welcome"]);
});

test("the next tab takes over from a leader that leaves", async () => {
  const { sockets, settle, leader, follower, third } = await threeTabs();
  leader.gateway.close();
  await settle();
  sockets.latest().accept();
  await settle();
  expect([follower.gateway.getRole(), sockets.all.length]).toEqual(["leader", 2]);
  // The old leader's farewell must come before the new leader's "connecting", or the tab would end
  // up showing a lost connection.
  expect(third.heard).toEqual(["disconnected: handoff", "connecting", "connected"]);
});

test("hidden tabs hold no socket, and the old socket's late close cannot undo the new connection", async () => {
  const { sockets, settle, leader, follower } = await threeTabs();
  const old = sockets.latest();
  setPageHidden(true);
  await vi.advanceTimersByTimeAsync(5000);
  expect([old.readyState, sockets.all.length]).toEqual([WebSocket.CLOSING, 1]);

  setPageHidden(false);
  await settle();
  sockets.latest().accept();
  // The old socket closes only after the new one has opened. Its close must not be reported, so
  // each tab hears of just one disconnection.
  old.drop();
  await settle();
  for (const tab of [leader, follower]) expect(tab.heard).toEqual(["disconnected: handoff", "connecting", "connected"]);
});

test("a hidden tab with a call takes the lead and reconnects, until the call ends", async () => {
  const { sockets, settle, follower } = await threeTabs();
  // This need keeps the follower in line for the lock while the other two tabs leave it, so the
  // lead passes to it.
  follower.gateway.keepWhileHidden("call", true);
  setPageHidden(true);
  await settle();
  expect([follower.gateway.getRole(), sockets.all.length]).toEqual(["leader", 2]);
  sockets.latest().accept();
  sockets.latest().drop();
  // Leaves time for the leader to reconnect after the drop, although the page is still hidden.
  await vi.advanceTimersByTimeAsync(5000);
  expect(sockets.all).toHaveLength(3);

  // Who returns does not wait for a socket that may never open.
  setPageHidden(false);
  await settle();
  // The third socket has not opened, so the returning tab does not trust it and gives up the lead.
  // A fourth is opened at once.
  expect(sockets.all).toHaveLength(4);
  setPageHidden(true);
  await settle();
  sockets.latest().accept();
  follower.gateway.keepWhileHidden("call", false);
  // No `settle` is needed, because the end of the last need makes a hidden leader resign within
  // the same call.
  expect([follower.gateway.getRole(), sockets.latest().readyState]).toEqual(["follower", WebSocket.CLOSING]);
});

test("a hidden tab that sends files keeps its connection, and returns to a new one after 5 s if the files don't need the old", async () => {
  const { sockets, settle, leader } = await threeTabs();
  // The limit is 5000 ms without a step of the files. After 3000 ms the connection is still
  // trusted. After 20,000 ms it is kept only because a chunk has gone through it. After 6000 ms
  // without a chunk it is replaced, which makes two sockets.
  for (const [absenceMs, isOverSocket, count] of [
    [3000, false, 1],
    [20_000, true, 1],
    [6000, false, 2],
  ] as const) {
    leader.gateway.keepWhileHidden("files", true);
    if (isOverSocket) leader.gateway.send({ type: "file_chunk", file_id: "f", seq: 0, data: "" });
    setPageHidden(true);
    await vi.advanceTimersByTimeAsync(absenceMs);
    expect(sockets.all).toHaveLength(1);
    setPageHidden(false);
    await settle();
    expect(sockets.all).toHaveLength(count);
    // Also forgets that a chunk went through the socket. Otherwise the last row would keep its
    // connection like the one before it.
    leader.gateway.keepWhileHidden("files", false);
  }
});

test("a hidden tab keeps its connection for a text that waits, but its user returns to a new one", async () => {
  const { sockets, settle, leader } = await threeTabs();
  // Unlike files, a waiting text does not count as a sign of life. It holds the connection while
  // the page is hidden but gives no reason to trust it on return.
  leader.gateway.keepWhileHidden("texts", true);
  setPageHidden(true);
  await settle();
  expect(sockets.latest().readyState).toBe(WebSocket.OPEN);
  setPageHidden(false);
  await settle();
  expect(sockets.all).toHaveLength(2);
});

test("a hidden tab that the browser freezes has given its connection up, and takes it again when it wakes", async () => {
  const { sockets, settle, leader } = await threeTabs();
  leader.gateway.keepWhileHidden("files", true);
  setPageHidden(true);
  // Freezing outweighs the need for files, so the tab gives up the lead although the need is still
  // set.
  document.dispatchEvent(new Event("freeze"));
  await settle();
  expect([leader.gateway.getRole(), sockets.latest().readyState]).toEqual(["follower", WebSocket.CLOSING]);
  // The page is still hidden here. The need for files alone lets the tab line up again and open a
  // second socket.
  document.dispatchEvent(new Event("resume"));
  await settle();
  expect([leader.gateway.getRole(), sockets.all.length]).toEqual(["leader", 2]);
});

test("a frame that trips up the leader still reaches the followers", async () => {
  const { sockets, settle, leader, follower } = await threeTabs();
  // Keeps the expected report of the exception out of the test output.
  vi.spyOn(console, "error").mockImplementation(() => {});
  leader.onMessage.mockImplementation(() => {
    throw new Error("bug");
  });
  sockets.latest().push({ type: "auth_ok" });
  await settle();
  expect(follower.heard).toEqual(["auth_ok"]);
});
