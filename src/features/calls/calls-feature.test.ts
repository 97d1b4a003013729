/*
 * Drives the calls feature as a user and a server would, with a real store, a recorded connection
 * and a fake clock. The tests place or receive a call, feed in the server's frames, then compare
 * the dialog's phase, the status line and the signals sent. Much of it concerns bad timing: late
 * answers, ends that overtake announcements, outages, reused ids and permission prompts that are
 * still open.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import type { AppState } from "../../core/model/app-state";
import type { OutgoingFrame } from "../../core/model/frames/gateway-message";
import { HOUR_MS } from "../../core/units";
import { ONLINE, OUTAGE, signedInStore } from "../../testing/app-store";
import { fakeDevice } from "../../testing/fakes/fake-device";
import { stubTabSharing } from "../../testing/fakes/fake-tabs";
import { PEER_ID, SELF_ID } from "../../testing/messages";
import { createAbandonedCreations } from "./abandoned-creations";
import { createCallsFeature } from "./calls-feature";
import { buildMeetRoomUrl, buildMeetUrl } from "./meet-url";

const NOT_CONFIGURED = "Звонки не настроены (нет meet URL)";
const ROOM = { call_id: "c1", room_name: "room", mode: "audio" };

function setUp(overrides: Partial<AppState> = {}, shouldShowToast = () => true) {
  const store = signedInStore(overrides);
  const sent: OutgoingFrame[] = [];
  // Pushing answers the new length, which is above zero, so each frame counts as sent until a test
  // makes the mock return false.
  const send = vi.fn((frame: OutgoingFrame) => sent.push(frame) > 0);
  const keepWhileHidden = vi.fn();
  const calls = createCallsFeature({
    keepWhileHidden,
    store,
    send,
    // Toasts land in the status line, so one reader sees both kinds of message, and the later one
    // replaces the earlier.
    showToast: (status) => store.set({ status }),
    tabNotifier: { shouldShowToast, shouldShowSystemNotification: () => true },
  });

  /** Places a call, and answers the function that gives the server's reply to it. */
  async function place() {
    await calls.startCall("audio");
    // The server's reply must carry the local id of the request it answers. Taking the id here
    // ties each returned function to its own call, even if another is placed before it is used.
    const local_id = sent.filter((frame) => frame.type === "call_create").at(-1)?.local_id;
    return (fields = {}) =>
      calls.handleMessage({ type: "call_create_result", ok: true, local_id, ...ROOM, to: PEER_ID, ...fields });
  }

  function phase() {
    const { modal } = store.get();
    return modal?.kind === "call" ? modal.phase : null;
  }

  return {
    ...calls,
    store,
    send,
    /** Whether the tab now holds the connection while hidden, and every change of that so far. */
    holds: () => keepWhileHidden.mock.calls.flat(),
    place,
    phase,
    status: () => store.get().status,
    // A request to create a call has no call id yet, so it does not appear in this list.
    signals: () => sent.flatMap((frame) => ("call_id" in frame ? `${frame.type} ${frame.call_id}` : [])),
    invite: (fields = {}) => calls.handleMessage({ type: "call_invite", ...ROOM, from: PEER_ID, ...fields }),
    report: (state: string, fields = {}) =>
      calls.handleMessage({ type: "call_state", call_id: "c1", state, ...fields }),
  };
}

// The fake clock also moves Date.now, so ages and timeouts advance together.
beforeEach(() => {
  vi.useFakeTimers();
  vi.stubEnv("MEET_URL", "https://meet.test");
  fakeDevice({});
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
});

test("a meeting address escapes the room and never has another scheme than the web's", () => {
  // The doubled slash and the outer blanks go, while the inner blank, slash and hash are encoded.
  // Left raw, the slash would start another path segment and the hash would cut the address short.
  expect(buildMeetRoomUrl("https://meet.test//", " a b/# ", "audio")).toBe(
    "https://meet.test/a%20b%2F%23#config.prejoinPageEnabled=false&config.startWithVideoMuted=true&config.startWithAudioMuted=false",
  );
  expect(buildMeetUrl("a", "video")).toBe("https://meet.test/a#config.prejoinPageEnabled=false");
  vi.stubEnv("MEET_URL", "javascript:alert(1)");
  expect(buildMeetUrl("a", "video")).toBeNull();
});

describe("placing a call", () => {
  test.each<[Partial<AppState>, string]>([
    [{ modal: { kind: "update" } }, ""],
    [{ conn: "disconnected" }, "Нет соединения"],
    [{ page: "files" }, "Выберите контакт или чат"],
    [{ selected: { kind: "board", id: "b" } }, "Звонки на досках пока недоступны"],
  ])("%j starts nothing", async (state, status) => {
    const calls = setUp(state);
    await calls.place();
    expect(calls.status()).toBe(status);
    expect(calls.send).not.toHaveBeenCalled();
  });

  test.each([
    [{ reason: "too_many_participants", limit: 8.5 }, "Слишком много участников (лимит 8)"],
    [{ reason: "too_many_participants", limit: 0 }, "Слишком много участников"],
    [{ reason: "constructor" }, "constructor"],
    [{}, "ошибка"],
  ])("the refusal %j closes the window and is told", async (fields, status) => {
    const calls = setUp();
    (await calls.place())({ ok: false, ...fields });
    // Lets any remaining timer fire. A wait for the answer that outlived the refusal would replace
    // its text here.
    vi.runAllTimers();
    expect([calls.phase(), calls.status()]).toEqual([null, status]);
  });

  test("a late yes to a call given up is ended, and leaves the next call's wait alone", async () => {
    const calls = setUp();
    const answerCancelled = await calls.place();
    calls.closeCallModal();
    expect(calls.status()).toBe("Звонок отменен");

    const answerTimedOut = await calls.place();
    // The late yes belongs to the first call, already cancelled, so it is answered with call_end
    // for c1. The second call must still get its full wait: it is creating at 8999 ms and given up
    // at 9000.
    answerCancelled();
    vi.advanceTimersByTime(8999);
    expect(calls.phase()).toBe("creating");
    vi.advanceTimersByTime(1);
    expect(calls.status()).toContain("нет ответа");

    answerTimedOut({ call_id: "c2" });
    expect([calls.phase(), calls.signals()]).toEqual([null, ["call_end c1", "call_end c2"]]);
  });

  test("a request that the connection does not take fails at once", async () => {
    const calls = setUp();
    calls.send.mockReturnValue(false);
    await calls.place();
    vi.runAllTimers();
    expect([calls.phase(), calls.status()]).toEqual([null, "Не удалось начать звонок (ошибка соединения)"]);
  });

  test("only the latest twelve calls given up are remembered, and none that is stale by then", () => {
    const abandoned = createAbandonedCreations();
    // The thirteenth id exceeds the limit of twelve, so id0, the oldest, is dropped and id1 stays.
    for (let index = 0; index < 13; index++) abandoned.remember(`id${index}`);
    expect([abandoned.take("id0"), abandoned.take("id1")]).toEqual([false, true]);
    vi.advanceTimersByTime(120_001);
    // Eleven ids are left by now. The first new one makes twelve, which triggers no clearing; the
    // second makes thirteen, and then all that are older than two minutes go, id12 among them,
    // while new1 stays.
    for (const id of ["new1", "new2"]) abandoned.remember(id);
    expect([abandoned.take("id12"), abandoned.take("new1")]).toEqual([false, true]);
  });
});

describe("being called", () => {
  test("a repeated invitation rings on, another one finds the user busy, and closing declines", () => {
    const calls = setUp({ modal: { kind: "update" } });
    calls.invite();
    calls.invite();
    // The user is already being called by c1, so c2 is acknowledged and rejected at once. The c1
    // invitation that came twice is only acknowledged again.
    calls.invite({ call_id: "c2" });
    calls.closeCallModal();
    expect(calls.signals()).toEqual([
      "call_invite_ack c1",
      "call_invite_ack c1",
      "call_invite_ack c2",
      "call_reject c2",
      "call_reject c1",
    ]);
  });

  test("an accepted call that the server announces again is accepted again, and does not go back to ringing", async () => {
    const calls = setUp();
    calls.invite();
    await calls.acceptCall("c1");
    // The server announces the same call once more, as if it had missed the answer. The tab
    // repeats its call_accept, which makes two, and the ringing report that follows must not undo
    // the active phase.
    calls.invite();
    calls.report("ringing");
    expect(calls.phase()).toBe("active");
    expect(calls.signals().filter((signal) => signal === "call_accept c1")).toHaveLength(2);
  });

  test.each([
    ["a phone's call, which its user may have left with the other tab", ["(hover: none)"], {}],
    ["another call with the same id", [], { room_name: "other" }],
  ])("%s is not accepted without the user", async (_, media, fields) => {
    fakeDevice({}, media);
    vi.stubGlobal("open", () => ({ document: document.implementation.createHTMLDocument(), closed: true }));
    const calls = setUp();
    calls.invite();
    await calls.acceptCall("c1");
    // For the phone this is the same call again, but its meeting lives in a tab that counts as
    // closed. In the other case the room name differs, so c1 now means a new call. Either way the
    // number of accepts stays at one.
    calls.invite(fields);
    expect(calls.signals().filter((signal) => signal === "call_accept c1")).toHaveLength(1);
  });

  test("a call that is accepted again stops ringing in the user's other tabs, where a refusal would end it", async () => {
    const { settle } = stubTabSharing();
    const tabs = [setUp(), setUp()] as const;
    for (const tab of tabs) tab.invite({ room: "g" });
    await tabs[0].acceptCall("c1");
    await settle();
    for (const tab of tabs) {
      // Both tabs lose the connection and get it back, after which the server announces the group
      // call to each. The first accepts again and stays active; the second has to end up without a
      // dialog.
      for (const change of [OUTAGE, ONLINE]) tab.store.set(change);
      tab.invite({ room: "g" });
    }
    await settle();
    expect(tabs.map((tab) => tab.phase())).toEqual(["active", null]);
  });

  test.each([
    ["a direct call closes", {}, null, ""],
    ["a group call rings on", { room: "g" }, "ringing", "Вызов в чате: #g (аудио)"],
  ])("answered by somebody else, %s without a word", (_, fields, phase, status) => {
    const calls = setUp();
    calls.invite(fields);
    // The user has not answered here, so "active" means that somebody else did. That settles a
    // direct call, whereas a group call can still be joined.
    calls.report("active");
    expect([calls.phase(), calls.status(), calls.signals()]).toEqual([phase, status, ["call_invite_ack c1"]]);
  });

  test.each(["declineCall", "closeCallModal"] as const)(
    "a group call that is under way is silenced by %s without a word, since the user may be in it elsewhere",
    (silence) => {
      const calls = setUp();
      calls.invite({ room: "g" });
      calls.report("active");
      calls.invite({ room: "g" });
      calls[silence]("c1");
      calls.invite({ room: "g" });
      expect([calls.phase(), calls.status()]).toEqual([null, "Звонок отклонен"]);
      // Sets leave out how often the invitation was acknowledged. What counts is that neither a
      // rejection nor an end was sent.
      expect(new Set(calls.signals())).toEqual(new Set(["call_invite_ack c1"]));
    },
  );

  test("an answer that cannot leave keeps the call ringing", async () => {
    const calls = setUp();
    calls.invite();
    // Set after the invitation, so only the answer fails to leave.
    calls.send.mockReturnValue(false);
    await calls.acceptCall("c1");
    expect([calls.phase(), calls.status()]).toEqual(["ringing", "Нет соединения"]);
  });

  test.each([
    ["a phone that may not open a tab", "(hover: none)", null],
    ["a laptop with a touch screen", "(any-pointer: coarse)", { document }],
  ])("%s takes the call in the window", async (_, media, tab) => {
    // The first device would use a separate tab, but opening one gives null, so the call falls
    // back to the window. The second has a touch screen without matching "(hover: none)", so it
    // stays in the window although a tab could be opened.
    fakeDevice({}, [media]);
    vi.stubGlobal("open", () => tab);
    const calls = setUp();
    calls.invite();
    await calls.acceptCall("c1");
    expect(calls.phase()).toBe("active");
  });

  test("the system notification names the caller, even with message alerts off", () => {
    // One object serves as the constructor and carries the static permission field, as the
    // browser's Notification does.
    const shown = Object.assign(vi.fn(), { permission: "granted" });
    vi.stubGlobal("Notification", shown);
    setUp({ notifyInAppEnabled: false }).invite();
    expect(shown).toHaveBeenCalledWith("Толвира: звонок", {
      body: `От: ${PEER_ID}`,
      tag: `tolvira:dm:${PEER_ID}`,
      renotify: true,
      silent: true,
    });
  });
});

describe("the connection of a hidden tab", () => {
  test("is held for a placed call, through a reconnect, and for one that rings, until an outage or for 45 seconds", async () => {
    const calls = setUp();
    const answer = await calls.place();
    answer();
    calls.store.set({ conn: "disconnected", authed: false });
    // A placed call outlives the outage, since only an unanswered offer is closed when the
    // connection goes. Its end then closes the dialog and releases the hold.
    calls.report("ended");
    expect([calls.phase(), calls.holds()]).toEqual([null, [true, false]]);

    calls.store.set({ conn: "connected", authed: true });
    calls.invite({ call_id: "c2" });
    calls.store.set({ conn: "disconnected", authed: false });
    expect([calls.phase(), calls.holds()]).toEqual([null, [true, false, true, false]]);
    // The offer closed by the outage was taken off the screen without a signal, so the
    // acknowledgement is all that left.
    expect(calls.signals()).toEqual(["call_invite_ack c2"]);

    calls.store.set({ conn: "connected", authed: true });
    calls.invite({ call_id: "c3" });
    expect(calls.holds().at(-1)).toBe(true);
    // After 45 seconds of mere ringing the hold is dropped, but the dialog stays and can still be
    // answered.
    vi.advanceTimersByTime(45_000);
    expect([calls.phase(), calls.holds().at(-1)]).toEqual(["ringing", false]);
  });

  test.each<[string, (calls: ReturnType<typeof setUp>, tab: { closed: boolean }) => unknown]>([
    ["its end", (calls) => calls.report("ended")],
    ["the end of the session", (calls) => calls.store.set({ authed: false, authMode: "login" })],
    [
      "hours after that tab was closed",
      (_, tab) => {
        // The limit is checked every two hours and starts anew while the tab is open, so after
        // five hours the next check is due at six. Two more hours pass that check, which now finds
        // the tab closed.
        tab.closed = true;
        vi.advanceTimersByTime(2 * HOUR_MS);
      },
    ],
  ])("is held for a meeting in a phone's other tab, through an outage, until %s", async (_, end) => {
    fakeDevice({}, ["(hover: none)"]);
    const tab = { document: document.implementation.createHTMLDocument(), closed: false };
    vi.stubGlobal("open", () => tab);
    const calls = setUp();
    calls.invite();
    await calls.acceptCall("c1");
    vi.advanceTimersByTime(5 * HOUR_MS);
    for (const change of [OUTAGE, ONLINE]) calls.store.set(change);
    // The call has left this window for the other tab, so no phase is shown. The single true
    // proves that the hold was not dropped in between, neither at the move nor during the outage.
    expect([calls.phase(), calls.holds()]).toEqual([null, [true]]);
    end(calls, tab);
    expect(calls.holds()).toEqual([true, false]);
  });
});

test("a call that ended before it was announced does not ring, neither at its caller nor at the other side", async () => {
  const calls = setUp();
  const answer = await calls.place();
  // The end arrives before the reply that names the call. The id is remembered briefly, so the
  // reply opens nothing, and the same holds below for c2. A different id, c3, rings as usual.
  calls.report("ended");
  answer();
  expect([calls.phase(), calls.status()]).toEqual([null, "Звонок завершен"]);

  calls.report("ended", { call_id: "c2" });
  calls.invite({ call_id: "c2" });
  expect([calls.phase(), calls.signals()]).toEqual([null, ["call_invite_ack c2"]]);
  calls.invite({ call_id: "c3" });
  expect(calls.phase()).toBe("ringing");
});

test("a call rings although its id is that of the last one, whether that was placed, accepted or missed", async () => {
  const calls = setUp();
  const end = () => {
    calls.report("ended");
    expect(calls.phase()).toBeNull();
    // An ended id is remembered for 1000 ms. Without this step the next call with the same id
    // would be taken for the one that has just ended.
    vi.advanceTimersByTime(1000);
  };
  for (const _ of [1, 2]) {
    (await calls.place())();
    expect(calls.phase()).toBe("ringing");
    end();
  }
  for (const isAccepted of [true, false, false]) {
    calls.invite();
    expect(calls.phase()).toBe("ringing");
    if (isAccepted) await calls.acceptCall("c1");
    end();
  }
});

test.each([false, true])(
  "the next call rings with the id of one whose end was lost (on a phone: %s)",
  async (isPhone) => {
    fakeDevice({}, isPhone ? ["(hover: none)"] : []);
    vi.stubGlobal("open", () => ({ document: document.implementation.createHTMLDocument() }));
    const calls = setUp();
    calls.invite();
    await calls.acceptCall("c1");
    calls.store.set({ conn: "disconnected", authed: false });
    calls.store.set({ conn: "connected", authed: true });
    // On the phone the meeting went to its own tab, so closing the dialog below finds no call. On
    // the desktop the accepted call is still shown after the reconnect.
    expect(calls.phase()).toBe(isPhone ? null : "active");
    calls.closeCallModal();
    // No end was ever reported for c1, so its id is not among those just ended, and the invitation
    // rings without any wait.
    calls.invite();
    expect(calls.phase()).toBe("ringing");
  },
);

test("a call that was left just before the connection broke is left again after it", async () => {
  const calls = setUp();
  for (const call_id of ["c1", "c2"]) {
    (await calls.place())({ call_id });
    calls.closeCallModal();
    // The server confirms the end of c1 only. After the reconnect c2 is therefore still
    // unconfirmed, and its call_end is the one sent a second time.
    if (call_id === "c1") calls.report("ended");
  }
  calls.store.set({ conn: "disconnected", authed: false });
  calls.store.set({ conn: "connected", authed: true });
  expect(calls.signals()).toEqual(["call_end c1", "call_end c2", "call_end c2"]);
});

test("a call that a logout has ended is not reported by the next user", async () => {
  const calls = setUp();
  (await calls.place())();
  // Without a user id the list of calls left but not confirmed is emptied. Otherwise the sign-in
  // below would send the previous user's call_end under the new account.
  calls.store.set({ authed: false, selfId: null, modal: { kind: "logout" } });
  calls.store.set({ modal: { kind: "auth" } });
  calls.store.set({ authed: true, selfId: PEER_ID, modal: null });
  expect(calls.signals()).toEqual([]);
});

test("the status line stops telling of a call whose end is announced in another tab", async () => {
  // With toasts turned off for this tab, the end brings no text of its own. The status line is
  // empty at the end because closing the call clears its "in call" status.
  const calls = setUp({}, () => false);
  (await calls.place())();
  calls.report("active");
  expect(calls.status()).toBe("В звонке");
  calls.report("ended");
  expect(calls.status()).toBe("");
});

test("without a meeting service a created call is ended and an incoming one rejected", async () => {
  const calls = setUp();
  const answer = await calls.place();
  // The address changes while the call is being created, and the reply already meets the new one.
  // Its scheme is not a web one, so it counts as no meeting service at all.
  vi.stubEnv("MEET_URL", "ftp://meet.test");
  answer();
  calls.invite({ call_id: "c2" });
  expect([calls.phase(), calls.status()]).toEqual([null, NOT_CONFIGURED]);
  expect(calls.signals()).toEqual(["call_end c1", "call_invite_ack c2", "call_reject c2"]);
});

test.each([
  [{ reason: "rejected", from: PEER_ID }, "Звонок отклонен"],
  [{ reason: "ended", ended_by: SELF_ID }, "Звонок завершен"],
  [{ reason: "gc" }, "Звонок завершен по таймауту активности"],
  [{ reason: "other" }, "Звонок завершен"],
])("the end %j is told also when no window shows the call", (fields, status) => {
  // No call was placed or received, so the texts come from the frame alone. The unlisted reason
  // "other" reads like an ordinary end.
  const calls = setUp();
  calls.report("ended", fields);
  expect(calls.status()).toBe(status);
});

describe("the devices", () => {
  test("a refused camera stops a video call, with the microphone let go", async () => {
    const stop = vi.fn();
    // The microphone is granted and the camera is not found. The one stop counted below is the
    // microphone's track, which must not stay in use after the call has failed.
    const getUserMedia = async ({ video }: MediaStreamConstraints) =>
      video ? Promise.reject({ name: "NotFoundError" }) : { getTracks: () => [{ stop }] };
    fakeDevice({ mediaDevices: { getUserMedia } });
    const calls = setUp();
    await calls.startCall("video");
    expect([calls.phase(), calls.status(), stop.mock.calls.length]).toEqual([null, "Камера не найдена", 1]);
  });

  test("a chat that is opened during the prompt is not called in place of the chosen one", async () => {
    const prompts: ((stream: object) => void)[] = [];
    fakeDevice({ mediaDevices: { getUserMedia: () => new Promise((allow) => prompts.push(allow)) } });
    const calls = setUp({ selected: { kind: "dm", id: PEER_ID } });
    const started = calls.startCall("audio");
    // Lets the pending promises run until the prompt is open, so that the switch to another chat
    // happens while it waits.
    await vi.advanceTimersByTimeAsync(0);
    calls.store.set({ selected: { kind: "dm", id: "300" } });
    prompts[0]?.({ getTracks: () => [] });
    await started;
    expect(calls.send.mock.calls).toMatchObject([[{ type: "call_create", peer: PEER_ID }]]);
  });

  test("a double click prompts once, and a call that ends during the prompt is not answered", async () => {
    const prompts: ((stream: object) => void)[] = [];
    fakeDevice({ mediaDevices: { getUserMedia: () => new Promise((allow) => prompts.push(allow)) } });
    const calls = setUp();
    calls.invite();
    const first = calls.acceptCall("c1");
    // Returns without a second prompt, because the first is still unanswered; the user is told to
    // confirm that one.
    await calls.acceptCall("c1");
    expect([prompts.length, calls.status()]).toEqual([1, "Подтвердите запрос камеры/микрофона в приложении"]);

    // The call is over before the permission comes. Allowing it afterwards must not send
    // call_accept, so the acknowledgement stays the only signal.
    calls.report("ended");
    prompts[0]?.({ getTracks: () => [] });
    await first;
    expect([calls.phase(), calls.signals()]).toEqual([null, ["call_invite_ack c1"]]);
  });
});
