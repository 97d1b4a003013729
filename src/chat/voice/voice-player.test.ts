/*
 * Clicks through voice players in a simulated page and reads the result from their state
 * attribute, labels and clock. The sound that played last and the click waiting for its file are
 * module variables of `voice-playback`, and the speed lies in device storage. Players therefore
 * influence one another even though each is rendered on its own.
 */
import { expect, test, vi } from "vitest";
import type { AppState } from "../../core/model/app-state";
import { OUTAGE, signedInStore } from "../../testing/app-store";
import { fileTransfer } from "../../testing/file-transfers";
import { incoming, PEER_KEY } from "../../testing/messages";
import { installVoiceEnd, pauseActiveVoicePlayback, recordVoiceAutoplayIntent } from "./voice-playback";
import { renderVoicePlayer } from "./voice-player";

/**
 * The default name begins with `voice_`, which is what gives a player its speed button.
 */
function player(name = "voice_1.ogg") {
  const root = renderVoicePlayer({ url: "blob:a", fileId: "f1", name, size: 1, mime: null, msgIdx: 0 });
  const part = (suffix: string) => root.querySelector<HTMLElement>(`.chat-voice-${suffix}`);
  return { part, state: () => root.dataset.voiceState };
}

// The second start pauses the first sound, and it is the "pause" event of that sound that sets the
// first player's state back.
test("starting a second player pauses the first", () => {
  const players = [player(), player()];
  for (const { part } of players) part("play")?.click();
  expect(players.map(({ state }) => state())).toEqual(["paused", "playing"]);
});

// The stored 1.3 lies above 1 + 0.25 but not above 1.5 + 0.25, so it snaps to 1.5. The next click
// gives 2, and the one after finds no higher rate and returns to 1.
test("the speed of voice notes goes round and is remembered; other audio has none", () => {
  localStorage.setItem("tolvira.voice.playback_rate.v1", "1.3");
  const note = player();
  expect(note.part("speed")?.textContent).toBe("1.5x");
  note.part("play")?.click();
  note.part("speed")?.click();
  expect(player().part("speed")?.textContent).toBe("2x");
  note.part("speed")?.click();
  expect(note.part("speed")?.textContent).toBe("1x");
  expect(player("my_voice_note.ogg").part("speed")).toBeNull();
});

// The intent lasts 30,000 ms. The first player uses it up, in time or not, so the second stays
// paused in both rows.
test.each([
  [5000, "playing"],
  [31_000, "paused"],
])("a file that arrives %i ms after the click is %s, and never starts twice", (waitMs, state) => {
  vi.useFakeTimers();
  recordVoiceAutoplayIntent("f1");
  vi.advanceTimersByTime(waitMs);
  expect([player().state(), player().state()]).toEqual([state, "paused"]);
});

test("a file that arrives during a recording does not start", () => {
  recordVoiceAutoplayIntent("f1");
  pauseActiveVoicePlayback();
  expect(player().state()).toBe("paused");
});

test("a duration that is known only later still reaches the clock", () => {
  const { part } = player();
  for (const [value, type, text] of [
    [Number.POSITIVE_INFINITY, "loadedmetadata", "0:00"],
    [59.5, "durationchange", "1:00"],
  ] as const) {
    // The property must be configurable, or the second round could not define it again. An endless
    // duration counts as 0, while 59.5 rounds to 60 seconds and shows as 1:00.
    Object.defineProperty(part("audio"), "duration", { value, configurable: true });
    part("audio")?.dispatchEvent(new Event(type));
    expect(part("time")?.textContent).toBe(text);
  }
});

// The first and the last two rows all empty the conversations. This counts as a deletion unless
// the same change selects another chat, since opening one may drop older lines of the others.
test.each<[string, Partial<AppState>, string]>([
  ["its message is deleted", { conversations: {} }, "paused"],
  ["the user logs out", { authed: false, selfId: null, authMode: "login" }, "paused"],
  ["another device ends the session", { authed: false, authMode: "login" }, "paused"],
  ["the connection is lost", OUTAGE, "playing"],
  ["its room is lost", { selected: null, conversations: {} }, "paused"],
  ["another chat is opened and older lines go", { selected: { kind: "dm", id: "9" }, conversations: {} }, "playing"],
])("when %s, a voice note goes on or ends", (_, change, expected) => {
  const attachment = { kind: "file", fileId: "f1", name: "voice_1.ogg", size: 1 } as const;
  const store = signedInStore({
    conversations: { [PEER_KEY]: [incoming(1, { attachment })] },
    fileTransfers: [fileTransfer({ id: "f1", url: "blob:a" })],
  });
  // This has to come before the change, because the store's state at this moment is what the first
  // change is compared with. The playing sound is traced to its message through the transfer whose
  // url is `blob:a`.
  installVoiceEnd(store);
  const { part, state } = player();
  part("play")?.click();
  store.set(change);
  expect(state()).toBe(expected);
});
