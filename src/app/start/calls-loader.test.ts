/*
 * Checks that call frames survive a failed load of the calls feature. The real feature sits behind
 * a fetch that fails once, and its toasts tell which frames it has handled and in what order.
 */
import { afterEach, expect, test, vi } from "vitest";
import { lazyModule } from "../../core/async/lazy-module";
import { createCallsFeature } from "../../features/calls/calls-feature";
import { signedInStore } from "../../testing/app-store";
import { createCallsLoader } from "./calls-loader";

// Runs after a failed test as well, so fake timers don't leak into the next one.
afterEach(() => vi.useRealTimers());

test("call frames outlast a failed load, and arrive once and in order", async () => {
  vi.useFakeTimers();
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const store = signedInStore();
  const toasts: string[] = [];
  const showToast = (text: string) => void toasts.push(text);
  const tabNotifier = { shouldShowToast: () => true, shouldShowSystemNotification: () => false };
  const options = { store, send: () => true, showToast, tabNotifier, keepWhileHidden: () => {} };
  const fetchFeature = vi.fn(async () => createCallsFeature(options));
  // Only the first fetch fails; later ones fall back to the working implementation.
  fetchFeature.mockRejectedValueOnce(new Error("offline"));
  const { handleMessage } = createCallsLoader({ store, showToast, feature: lazyModule(fetchFeature) });
  const ended = (reason: string) => handleMessage({ type: "call_state", call_id: "c", state: "ended", reason });

  expect([handleMessage({ type: "message" }), ended("timeout"), ended("not_found")]).toEqual([false, true, true]);
  // Lets the pending promises settle without moving the clock, so the load has failed but the
  // retry is not due yet.
  await vi.advanceTimersByTimeAsync(0);
  expect(toasts).toEqual([]);

  await vi.runAllTimersAsync();
  // The feature is loaded by now, so this frame is handled at once and needs no timer.
  ended("not_allowed");
  expect(toasts).toEqual(["Нет ответа", "Звонок уже недоступен", "Нет доступа к звонку"]);
});
