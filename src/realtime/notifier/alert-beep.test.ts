/*
 * Plays beeps against one fake audio context and reads from the `start` calls when each tone was
 * due. The beep's module keeps its output between the tests, and the fake's clock is never set
 * back, so the tests build on each other in their order.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { USER_AGENTS } from "../../testing/fakes/fake-device";
import { playAlertBeep } from "./alert-beep";
import { installAudioUnlock } from "./audio-output";

const start = vi.fn();
const gain = { setValueAtTime: vi.fn(), exponentialRampToValueAtTime: vi.fn() };
const context = {
  state: "running",
  currentTime: 0,
  createGain: () => ({ gain, connect: vi.fn() }),
  createOscillator: () => ({ frequency: {}, connect: vi.fn(), start, stop: vi.fn() }),
  suspend: () => changeState("suspended"),
  resume: () => changeState("running"),
  close: async () => {},
};

/** Like Firefox, it calls itself running until it has come to rest. */
async function changeState(state: string): Promise<void> {
  await Promise.resolve();
  context.state = state;
}

beforeEach(() => {
  vi.useFakeTimers();
  // A constructor that returns an object yields that object, so each `new AudioContext()` gives
  // the shared fake. An arrow function could not be called with `new`.
  vi.stubGlobal("AudioContext", function AudioContext() {
    return context;
  });
});

test("alerts that come all at once sound one tone, and a later one sounds again", async () => {
  // The first tone is due at 0.05 and keeps the output quiet until 1.05, so the other two, due at
  // 0.05 as well, are dropped.
  await Promise.all([playAlertBeep("message"), playAlertBeep("message"), playAlertBeep("auth")]);
  expect(start).toHaveBeenCalledOnce();
  context.currentTime = 5;
  await playAlertBeep("message");
  expect(start.mock.calls).toEqual([[0.05], [5.05]]);
});

// The wait is 0.3 s where the context had to be resumed from rest, and the usual lead of 0.05 s
// where it kept running.
test.each([
  ["Chrome/140.0 Safari/537.36", "suspended", 0.3],
  ["Gecko/20100101 Firefox/140.0", "suspended", 0.3],
  ["AppleWebKit/605.1.15 Version/18.0 Safari/605.1.15", "running", 0.05],
])("after a tone, the output of %s is %s, and the next tone sounds %s s later", async (userAgent, state, wait) => {
  vi.spyOn(navigator, "userAgent", "get").mockReturnValue(userAgent);
  await playAlertBeep();
  // Run synchronously, the timer begins the suspension, but the fake's state changes only in a
  // later microtask. The next beep thus meets a context that still calls itself running.
  vi.runAllTimers();
  // One that comes in the very moment in which the output goes to rest is heard, too.
  context.currentTime += 5;
  await playAlertBeep();
  expect([start.mock.lastCall, context.state]).toEqual([[context.currentTime + wait], "running"]);

  await vi.runAllTimersAsync();
  expect(context.state).toBe(state);
});

test("an alert that an iPhone gets after a look at another app does not sound at the next touch", async () => {
  vi.spyOn(navigator, "userAgent", "get").mockReturnValue(USER_AGENTS.iphone);
  start.mockClear();
  // Must follow the user agent's mock, since the listeners are chosen for the device on
  // installation.
  installAudioUnlock();
  document.dispatchEvent(new Event("visibilitychange"));
  const alert = playAlertBeep();
  window.dispatchEvent(new Event("touchend"));
  await alert;
  expect(start).not.toHaveBeenCalled();

  await playAlertBeep();
  expect(start).toHaveBeenCalledOnce();
});
