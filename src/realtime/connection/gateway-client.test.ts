/*
 * Drives `GatewayClient` against fake sockets and a fake clock, to fix when it retries, when it
 * gives a socket up and which frames it passes on. `startClient` connects a client and collects
 * its statuses as text; a test then accepts, feeds or drops the latest socket and moves the clock.
 * The number of sockets ever opened is the usual measure: one more means that the client has
 * replaced its connection or tried again. Times are exact only because the timers and
 * `Math.random` are both under control.
 */
import { beforeEach, describe, expect, onTestFinished, test, vi } from "vitest";
import type { OutgoingFrame } from "../../core/model/frames/gateway-message";
import { dropSessionToken, setSessionToken } from "../../core/platform/identity/session-token";
import { noteServerHeard } from "../../core/platform/network/offline";
import { stubSockets } from "../../testing/fakes/fake-socket";
import { setPageHidden } from "../../testing/fakes/fake-tabs";
import { GatewayClient } from "./gateway-client";

beforeEach(() => {
  vi.useFakeTimers();
  // Fixes the jitter, so that the pauses between attempts come out as the same figures in each
  // run.
  vi.spyOn(Math, "random").mockReturnValue(0.5);
});

function startClient() {
  const sockets = stubSockets();
  const statuses: string[] = [];
  const listener = {
    onMessage: vi.fn(),
    onSendWritten: vi.fn(),
    onStatus: ({ conn, detail }: { conn: string; detail?: string }) =>
      statuses.push(detail ? `${conn}: ${detail}` : conn),
  };
  const client = new GatewayClient("ws://gateway.test/ws", listener);
  onTestFinished(() => client.close());
  client.connect();

  // Drops the latest socket and measures the pause up to the next timer, which has to be the
  // retry. The new attempt has then begun, so calls in a row make a chain of failures.
  function msUntilRetry(): number {
    const droppedAt = Date.now();
    sockets.latest().drop();
    vi.advanceTimersToNextTimer();
    return Date.now() - droppedAt;
  }

  return { client, sockets, statuses, listener, msUntilRetry };
}

test("failed attempts back off up to the ceiling, and only a stable connection starts over", () => {
  const { sockets, msUntilRetry } = startClient();
  // The pause doubles from 400 ms up to 25,600. Another doubling would give 51,200, so the ceiling
  // of 30,000 takes over and stays.
  expect(Array.from({ length: 9 }, msUntilRetry)).toEqual([400, 800, 1600, 3200, 6400, 12800, 25600, 30000, 30000]);

  sockets.latest().accept();
  vi.advanceTimersByTime(9000);
  // Nine seconds open are too few to count as stable, so the long pause remains. The ten seconds
  // below are enough to bring back 400.
  expect(msUntilRetry()).toBe(30000);

  sockets.latest().accept();
  vi.advanceTimersByTime(10_000);
  expect(sockets.latest().pings).toBe(2);
  expect(msUntilRetry()).toBe(400);
});

test("a connection that drops at once is retried no sooner than the jittered floor", () => {
  const { sockets, msUntilRetry } = startClient();
  // The lowest possible draw. Even so the pause is 1700 ms, far longer than the 400 that follow a
  // first failed attempt, so a server that accepts and drops at once is not hammered.
  vi.spyOn(Math, "random").mockReturnValue(0);
  sockets.latest().accept();
  vi.advanceTimersByTime(500);
  expect(msUntilRetry()).toBe(1700);
});

test("attempts are few and untold while offline, none while hidden, and one follows as soon as that ends", () => {
  const online = vi.spyOn(navigator, "onLine", "get").mockReturnValue(false);
  const { sockets, statuses, msUntilRetry } = startClient();
  expect([msUntilRetry(), msUntilRetry()]).toEqual([15_000, 15_000]);
  online.mockReturnValue(true);
  window.dispatchEvent(new Event("online"));
  sockets.latest().accept();

  setPageHidden(true);
  sockets.latest().drop(1001, "bye");
  vi.advanceTimersByTime(60_000);
  // The first attempt, two retries while offline and the one caused by the `online` event make
  // four. A minute in a hidden page adds none.
  expect(sockets.all).toHaveLength(4);
  setPageHidden(false);

  // Three attempts were made while offline, yet the list has a single `offline` entry and no
  // `connecting` for them. `background` is added to the detail because the page was hidden when
  // the socket dropped.
  expect(statuses).toEqual([
    "disconnected: offline",
    "connecting",
    "connected",
    "disconnected: code=1001 reason=bye; background",
    "connecting",
  ]);
});

test.each([
  ["network", () => window.dispatchEvent(new Event("online"))],
  ["user", () => setPageHidden(false)],
])("the return of the %s ends the pause before the next attempt", (_, comeBack) => {
  const { client, sockets, msUntilRetry } = startClient();
  // A hidden page makes no attempts of its own. The call keeps them going, so that there is a
  // pause to be cut short.
  client.keepWhileHidden("call", true);
  setPageHidden(true);
  // Seven losses use up the pauses from 400 to 25,600 ms, so the next drop is followed by the full
  // 30 seconds. The 15 seconds waited below are shorter, and an attempt within them can only come
  // from the return.
  for (let loss = 0; loss < 7; loss++) msUntilRetry();
  sockets.latest().drop();
  const attempts = sockets.all.length;
  comeBack();
  vi.advanceTimersByTime(15_000);
  expect(sockets.all).toHaveLength(attempts + 1);
});

test("a socket that does not open is given up after 20 seconds, and the ones after it after 40", () => {
  const { sockets, statuses } = startClient();
  // Moves on in whole seconds until the socket is no longer opening, so the result is a whole
  // number of seconds too.
  const secondsUntilGivenUp = () => {
    const startedAt = Date.now();
    while (sockets.latest().readyState === WebSocket.CONNECTING) vi.advanceTimersByTime(1000);
    return Math.floor((Date.now() - startedAt) / 1000);
  };
  expect(secondsUntilGivenUp()).toBe(20);
  vi.advanceTimersByTime(400);
  expect(secondsUntilGivenUp()).toBe(40);
  vi.advanceTimersByTime(800);
  sockets.latest().accept();
  vi.advanceTimersByTime(60_000);
  const vain = ["connecting", "disconnected: timeout"];
  expect(statuses).toEqual([...vain, ...vain, "connecting", "connected"]);

  // The connection has been open for a minute, so the client starts over: 400 ms of pause, and 20
  // seconds instead of 40 for the next socket to open.
  sockets.latest().drop();
  vi.advanceTimersByTime(400);
  expect(secondsUntilGivenUp()).toBe(20);
});

test("a browser that is wrong about being offline is believed no more once the server is heard", () => {
  vi.spyOn(navigator, "onLine", "get").mockReturnValue(false);
  const { sockets, statuses, msUntilRetry } = startClient();
  sockets.latest().accept();
  // From here the browser's word no longer counts. Otherwise the pause after the drop would be the
  // 15 seconds of an offline device, and the loss would not be told as `code=1006`.
  noteServerHeard();
  vi.advanceTimersByTime(10_000);
  expect(msUntilRetry()).toBe(400);
  expect(statuses).toEqual(["disconnected: offline", "connected", "disconnected: code=1006", "connecting"]);
});

describe("when the network returns, a socket", () => {
  const message = { type: "send", to: "7", text: "да" } as const;
  const chunk = { type: "file_chunk", file_id: "f", seq: 0, data: "" } as const;
  const complete = { type: "file_upload_complete", file_id: "f" } as const;
  const history = { type: "history", peer: "7", limit: 1 } as const;
  const edit = { type: "message_edit", id: 1, text: "да" } as const;
  const pin = { type: "prefs_set", values: { chat_pins: ["dm:7"] } } as const;
  const typed = { type: "auth", id: "7", password: "1" } as const;

  test.each<[string, boolean, OutgoingFrame[]]>([
    ["that is idle makes way for a new one", false, []],
    ["that only owes what can be asked again does too", false, [history]],
    ["that may still deliver a text is kept, or the text would arrive twice", true, [message]],
    ["that may still deliver an edit is kept, or it would undo the next one", true, [edit]],
    ["that may still deliver a pin is kept too", true, [pin]],
    ["that may still answer a typed password is kept", true, [typed]],
    ["that may still answer a call is kept", true, [{ type: "call_create", local_id: "c", mode: "audio", peer: "7" }]],
    ["that may still deliver a file is kept", true, [chunk, complete]],
  ])("%s", (_, isKept, frames) => {
    const { client, sockets, statuses } = startClient();
    sockets.latest().accept();
    for (const frame of frames) client.send(frame);
    window.dispatchEvent(new Event("online"));
    expect(sockets.all).toHaveLength(isKept ? 1 : 2);
    // The first two statuses are the opening of the first socket. A replacement reports just
    // `connecting`, without a `disconnected` before it.
    expect(statuses.slice(2)).toEqual(isKept ? [] : ["connecting"]);
  });

  test("that still owes an answer is given up once that has taken as long again", () => {
    const { client, sockets } = startClient();
    sockets.latest().accept();
    client.send(message);
    vi.advanceTimersByTime(6000);
    window.dispatchEvent(new Event("online"));
    // This is 18 seconds after the message, and the socket is still kept. By 31 seconds it is
    // gone, well before the 45 that an unanswered message gets when no network has returned.
    vi.advanceTimersByTime(12_000);
    expect(sockets.all).toHaveLength(1);
    vi.advanceTimersByTime(13_000);
    expect(sockets.all).toHaveLength(2);
  });

  test("that has just been heard makes way only if nothing more comes", () => {
    const { sockets } = startClient();
    sockets.latest().accept();
    // Something heard this recently suggests that the socket survived the change of network, so
    // the client waits a few seconds for more before it replaces it.
    sockets.latest().push({ type: "presence_update" });
    window.dispatchEvent(new Event("online"));
    expect(sockets.all).toHaveLength(1);
    vi.advanceTimersByTime(5000);
    expect(sockets.all).toHaveLength(2);
  });

  test("that brings a file is kept, but makes way if nothing more comes", () => {
    const { sockets } = startClient();
    sockets.latest().accept();
    sockets.latest().push({ type: "file_chunk", file_id: "f", data: "" });
    window.dispatchEvent(new Event("online"));
    // An upload or download can pause for long, so a socket in the middle of one gets far more
    // time: it is kept after 50 seconds of silence and replaced by 70.
    vi.advanceTimersByTime(50_000);
    expect(sockets.all).toHaveLength(1);
    vi.advanceTimersByTime(20_000);
    expect(sockets.all).toHaveLength(2);
  });

  // The columns say whether the server is heard after the pin, how long it is then quiet, and how
  // long the socket is still kept. In the second row the pin is 6 seconds old when the network
  // returns, so it may be on its way and gets up to 15 seconds more. In the third it is 62 seconds
  // old and no longer holds the socket.
  test.each([
    ["that has carried a change makes way at once if the server has been heard since", true, 4000, 0],
    ["that may still deliver a change makes way once that counts as lost", false, 4000, 15_000],
    ["that carried a change long ago makes way at once, although the server was silent", false, 60_000, 0],
  ])("%s", (_, isHeard, quietMs, keptMs) => {
    const { client, sockets } = startClient();
    sockets.latest().accept();
    client.send(pin);
    vi.advanceTimersByTime(2000);
    if (isHeard) sockets.latest().push({ type: "presence_update" });
    vi.advanceTimersByTime(quietMs);
    window.dispatchEvent(new Event("online"));
    expect(sockets.all).toHaveLength(keptMs ? 1 : 2);
    vi.advanceTimersByTime(keptMs);
    expect(sockets.all).toHaveLength(2);
  });

  test("that still opens makes way for a new one, and one with a call does when the call is over", () => {
    const { client, sockets } = startClient();
    client.keepWhileHidden("call", true);
    // A call does not protect a socket that is still opening, since nothing can be running over it
    // yet.
    window.dispatchEvent(new Event("online"));
    expect(sockets.all.map(({ readyState }) => readyState)).toEqual([WebSocket.CLOSING, WebSocket.CONNECTING]);
    sockets.latest().accept();
    // The return of the network is remembered, not ignored: the open socket is kept for as long as
    // the call lasts, and is replaced within 5 seconds of its end.
    window.dispatchEvent(new Event("online"));
    vi.advanceTimersByTime(60_000);
    expect(sockets.all).toHaveLength(2);
    client.keepWhileHidden("call", false);
    vi.advanceTimersByTime(5000);
    expect(sockets.all).toHaveLength(3);
  });
});

test("the late close of a superseded socket leaves its successor alone", () => {
  const { client, sockets, statuses } = startClient();
  const old = sockets.latest();
  client.close();
  client.connect();
  sockets.latest().accept();
  // Connecting again while a socket is open must do nothing, which is why the count below stays at
  // two.
  client.connect();

  // The browser may report a close long after `close()` was called. If the client took it for the
  // loss of its present socket, it would report a drop and open a third one.
  old.drop();
  vi.advanceTimersByTime(5000);
  expect(statuses.at(-1)).toBe("connected");
  expect(sockets.all).toHaveLength(2);
  expect(client.send({ type: "group_list" })).toBe(true);
});

test("a closed client reports the close and stays down", () => {
  const { client, sockets, statuses } = startClient();
  client.close();
  sockets.latest().drop(1000);
  vi.advanceTimersByTime(60_000);
  expect(statuses).toEqual(["connecting", "disconnected: code=1000"]);
});

test("a client that is closed before or while it leaves its socket opens no other", () => {
  const { client, sockets, listener } = startClient();
  sockets.latest().accept();
  // The client closes itself from inside the status report that the logout causes. It has to look
  // again after that report, or it would open a socket for a closed client. The second
  // `announceLogout` below covers a client that was closed beforehand.
  Object.assign(listener, { onStatus: () => client.close() });
  client.announceLogout();
  Object.assign(listener, { onStatus() {} });
  client.announceLogout();
  expect(sockets.all).toHaveLength(1);
});

test("a tag is reported only for a written frame and stays off the wire", () => {
  const { client, sockets, listener } = startClient();
  const frame = { type: "send", to: "7", text: "да" } as const;
  const tag = { localId: "a", chatKey: "dm:7" };
  // A frame for a socket that is not open is refused, not queued, so just the second send appears
  // in `written`.
  expect(client.send(frame, tag)).toBe(false);
  sockets.latest().accept();
  expect(client.send(frame, tag)).toBe(true);
  expect(sockets.latest().written).toEqual([frame]);
  expect(listener.onSendWritten.mock.calls).toEqual([[{ ...tag, own: true }]]);
});

test("garbage is dropped, and a fault in handling a frame is logged without the frame", () => {
  const { sockets, listener } = startClient();
  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  // Fails on the first valid frame, `auth_ok`. `welcome` must still get through, and the one log
  // entry shows that the four pieces of garbage are dropped without any.
  listener.onMessage.mockImplementationOnce(() => {
    throw new Error("bug");
  });
  sockets.latest().accept();
  for (const data of ["", "{", "null", "[1]", { type: "auth_ok", session: "secret" }, { type: "welcome" }]) {
    sockets.latest().push(data);
  }
  expect(listener.onMessage.mock.calls.map(([frame]) => frame.type)).toEqual(["auth_ok", "welcome"]);
  expect(log).toHaveBeenCalledOnce();
  expect(JSON.stringify(log.mock.calls)).not.toContain("secret");
});

test("what a server tells of an account before the sign-in comes after it, and not at all after a refusal", () => {
  const { sockets, listener } = startClient();
  sockets.latest().accept();
  const hear = (...types: string[]) => {
    for (const type of types) sockets.latest().push({ type });
    // Emptying the list of calls makes each use of `hear` return just the frames delivered since
    // the last one.
    return listener.onMessage.mock.calls.splice(0).map(([frame]) => frame.type);
  };
  // `roster` comes before the refusal and is thrown away with it. `prefs` and `message` are held
  // until `auth_ok` and follow it in their order, and `message_edited` then passes straight
  // through.
  expect(hear("welcome", "roster", "auth_fail", "prefs", "message", "auth_ok", "message_edited")).toEqual([
    "welcome",
    "auth_fail",
    "auth_ok",
    "prefs",
    "message",
    "message_edited",
  ]);
  // `session_replaced` ends the sign-in, so `roster` is held again until the next `auth_ok`.
  expect(hear("session_replaced", "roster", "auth_ok")).toEqual(["session_replaced", "auth_ok", "roster"]);
});

// The last column counts the sockets. A second sign-in moves to a new one if the server sent
// `roster` ahead of the first, or if the account changes. The new socket has to sign in with the
// stored session, so without a usable one the client stays where it is.
test.each([
  ["on a server that tells the contacts early", "roster", "1", "token-of-sixteen-characters", 2],
  ["on any other server", "welcome", "1", "token-of-sixteen-characters", 1],
  ["to another account", "welcome", "2", "token-of-sixteen-characters", 2],
  ["to another account, without a session", "welcome", "2", "unusable", 1],
])("a second window signs in %s", (_, early, id, session, sockets) => {
  const page = startClient();
  page.listener.onMessage.mockImplementation((frame) => setSessionToken(frame.session));
  // The token is kept outside the client, so closing the client would leave it for later tests.
  onTestFinished(dropSessionToken);
  page.sockets.latest().accept();
  const signIn = (userId: string) => page.sockets.latest().push({ type: "auth_ok", id: userId, session });
  page.sockets.latest().push({ type: early });
  signIn("1");
  page.client.send({ type: "auth", id: "@anna", password: "1" });
  signIn(id);

  // The session comes back by itself, and is answered twice.
  page.sockets.latest().accept();
  page.sockets.latest().push({ type: early });
  // The repeated answer must not count as yet another sign-in to move away from, or the client
  // would go on opening sockets.
  for (const _answer of ["first", "second"]) signIn(id);
  expect(page.sockets.all).toHaveLength(sockets);
});

test("the account after a logout has a socket of its own, and nobody has to wait for it", () => {
  const { client, sockets, statuses, listener, msUntilRetry } = startClient();
  for (let logouts = 0; logouts < 5; logouts++) {
    const old = sockets.latest();
    if (logouts === 0) old.accept();
    statuses.length = 0;
    client.announceLogout();
    // Unlike a send before the first connection opens, this one is accepted at once. It is written
    // when the new socket opens, which the `written` length of 1 confirms.
    expect(client.send({ type: "auth", id: "@vera", password: "1" })).toBe(true);
    // An answer that was on its way to the old account must not sign the new one in. Neither this
    // frame nor the drop after it may reach the listener.
    old.push({ type: "auth_ok" });
    old.drop();
    sockets.latest().accept();
    expect([old.readyState, sockets.latest().written.length, statuses]).toEqual([3, 1, ["connecting", "connected"]]);
  }
  expect([sockets.all.length, listener.onMessage.mock.calls]).toEqual([6, []]);

  // Should the new socket fail, that is an outage like any other, and the first.
  client.announceLogout();
  vi.advanceTimersByTime(2000);
  expect(msUntilRetry()).toBe(400);
  expect(statuses.slice(-2)).toEqual(["disconnected: code=1006", "connecting"]);
});

describe("a socket on which nothing comes in any more", () => {
  const message = { type: "send", to: "7", text: "да" } as const;

  const rename = { type: "group_rename", group_id: "g", name: "Баня" } as const;

  test.each([message, rename])("is given up once a $type has been unanswered for 45 seconds", (frame) => {
    const { client, sockets, statuses } = startClient();
    sockets.latest().accept();
    client.send(frame);
    vi.advanceTimersByTime(30_000);
    // Anything that comes in restarts the count. After 44 more seconds the frame is 74 seconds old
    // and the socket still stands; 7 seconds later the silence has passed 45 and it is given up.
    sockets.latest().push({ type: "presence_update" });
    for (let second = 0; second < 44; second++) {
      // The system takes over what is written.
      sockets.latest().bufferedAmount = second % 10 === 0 ? 15 : 0;
      vi.advanceTimersByTime(1000);
    }
    expect(statuses.at(-1)).toBe("connected");
    vi.advanceTimersByTime(7000);
    expect(statuses.slice(-2)).toEqual(["disconnected: timeout", "connecting"]);
    expect(sockets.all.map(({ readyState }) => readyState)).toEqual([2, 0]);
  });

  // Two minutes of silence follow in each case. With 1000 bytes drained per second the buffer
  // shrinks from 120,000, which shows that the message is still waiting its turn. A few bytes
  // coming and going, as in the test above, are no such sign.
  test.each([
    ["no answer is due", { type: "message_read", peer: "7" }, null, 0],
    ["the answer has come", message, { type: "message_delivered", to: "7", id: 1 }, 0],
    ["the message is still behind an upload that moves on", message, null, 1000],
  ] as const)("is kept when %s", (_, frame, answer, drainedPerSecond) => {
    const { client, sockets } = startClient();
    const socket = sockets.latest();
    socket.accept();
    client.send(frame);
    if (answer) socket.push(answer);
    for (let second = 0; second < 120; second++) {
      socket.bufferedAmount = drainedPerSecond * (120 - second);
      vi.advanceTimersByTime(1000);
    }
    expect(sockets.all).toHaveLength(1);
  });
});

test.each([
  ["nothing comes in is given up within seconds", false, 2],
  ["something comes in is kept", true, 1],
])("after a night's sleep, a socket on which %s", (_, isAlive, count) => {
  const { sockets } = startClient();
  sockets.latest().accept();
  vi.advanceTimersByTime(3000);
  // Moves the clock without running any timers, as sleep does. The next timer finds that far more
  // time has passed than it waited for. Nothing was sent here, so it is not the limit for
  // unanswered frames that ends the socket.
  vi.setSystemTime(Date.now() + 8 * 3_600_000);
  vi.advanceTimersByTime(4000);
  if (isAlive) sockets.latest().push({ type: "presence_update" });
  vi.advanceTimersByTime(6000);
  expect(sockets.all).toHaveLength(count);
});

test("a file's offer is recognised in an answer without its id only while no other is unanswered", () => {
  const { client, sockets, listener } = startClient();
  const offer = (local_id: string) =>
    client.send({ type: "file_offer", local_id, name: "a.bin", size: 3, to: "100-200-302" });
  const answer = (fields = {}) => {
    sockets.latest().push({ type: "file_offer_result", ...fields });
    return listener.onMessage.mock.lastCall?.[0].local_id;
  };
  const signIn = () => {
    sockets.latest().accept();
    sockets.latest().push({ type: "auth_ok" });
  };
  signIn();
  offer("a");
  expect(answer({ file_id: "f" })).toBe("a");
  offer("b");
  // File `f` already belongs to `a`, so a further answer about it is not taken for the one to `b`,
  // which stays open for the next.
  expect([answer({ file_id: "f" }), answer()]).toEqual([undefined, "b"]);
  offer("c");
  offer("d");
  // With `c` and `d` both open, an answer without an id could be for either, and a wrong guess
  // would tie a file to the wrong offer. It gets an empty id instead. An answer that names its
  // offer is matched, also when the field is spelt `localId`.
  expect([answer(), answer({ localId: "d" })]).toEqual(["", "d"]);
  offer("e");
  expect(answer()).toBe("e");

  // This offer goes down with its socket. If it still counted as open on the next one, the answer
  // to `f` would be ambiguous.
  offer("lost");
  sockets.latest().drop();
  vi.advanceTimersByTime(10_000);
  signIn();
  offer("f");
  expect(answer()).toBe("f");
});
