import { expect, test, vi } from "vitest";
import { playAlertBeep } from "./alert-beep";

test("alerts that come all at once sound one tone, and a later one sounds again", async () => {
  const start = vi.fn();
  const gain = { setValueAtTime: vi.fn(), exponentialRampToValueAtTime: vi.fn() };
  const context = {
    state: "running",
    currentTime: 0,
    createGain: () => ({ gain, connect: vi.fn() }),
    createOscillator: () => ({ frequency: {}, connect: vi.fn(), start, stop: vi.fn() }),
  };
  vi.stubGlobal("AudioContext", function AudioContext() {
    return context;
  });

  await Promise.all([playAlertBeep("message"), playAlertBeep("message"), playAlertBeep("auth")]);
  expect(start).toHaveBeenCalledOnce();
  context.currentTime = 5;
  await playAlertBeep("message");
  expect(start.mock.calls).toEqual([[0], [5]]);
});
