/*
 * Checks that a tapped notification opens its chat at most once on an iPhone, and that a refused
 * worker causes no error. A tap can arrive as a window event and as the copy stored by
 * `keepClick`, and the tests vary which comes first and how late. Fake timers drive the feature's
 * repeated looks for that copy, so they are installed before the feature is created.
 */
import { expect, test, vi } from "vitest";
import { keepClick } from "../../core/platform/service-worker/kept-click";
import { dispatchPwaEvent } from "../../core/platform/service-worker/window-events";
import { signedInStore } from "../../testing/app-store";
import { fakeDevice, USER_AGENTS } from "../../testing/fakes/fake-device";
import { stubResponseCache } from "../../testing/fakes/fake-response-cache";
import { createPwaNotifyFeature } from "./notify-feature";

// An unhandled rejection fails the run.
test("a browser that offers workers and then refuses them causes no error", async () => {
  const refusal = new DOMException("The operation is insecure.", "SecurityError");
  // A null `controller` sends the feature to `ready`, where it meets the refusal.
  fakeDevice({ serviceWorker: { controller: null, ready: Promise.reject(refusal) } });
  const options = { store: signedInStore(), setPage: vi.fn(), selectTarget: vi.fn() };
  createPwaNotifyFeature(options).syncNotifyPrefsToServiceWorker();
});

function openIphoneApp() {
  const selectTarget = vi.fn();
  const notify = createPwaNotifyFeature({ store: signedInStore(), setPage: vi.fn(), selectTarget });
  notify.installEventListeners();
  return { selectTarget, close: notify.dispose };
}

async function comeBack(stayMs: number): Promise<void> {
  await vi.advanceTimersByTimeAsync(60_000);
  document.dispatchEvent(new Event("visibilitychange"));
  await vi.advanceTimersByTimeAsync(stayMs);
}

// The looks come 0, 300, 1000 and 2000 ms after a return, the sums of the feature's pauses. A
// click kept at 1500 ms is found by the last one. A click kept at 5000 ms has missed them all, and
// is a minute old at the next return.
test.each([
  [1500, "opens its chat once", 1],
  [5000, "doesn't open it at a later return", 0],
])("on an iPhone, a click that the worker keeps %i ms after the app's return %s", async (delayMs, _, times) => {
  vi.useFakeTimers();
  stubResponseCache();
  fakeDevice({ userAgent: USER_AGENTS.iphone, standalone: true });
  const app = openIphoneApp();
  await comeBack(delayMs);
  await keepClick({ from: "7" });
  await comeBack(5000);
  app.close();
  expect(app.selectTarget).toHaveBeenCalledTimes(times);
});

test.each([
  ["before the page has found it kept", 0],
  ["after that", 1000],
])("on an iPhone, a click whose message comes %s opens its chat once, also after a reload", async (_, delayMs) => {
  vi.useFakeTimers();
  stubResponseCache();
  fakeDevice({ userAgent: USER_AGENTS.iphone, standalone: true });
  const app = openIphoneApp();
  await comeBack(5000);
  const click = { from: "7", clickedAt: Date.now() };
  await keepClick(click);
  if (delayMs > 0) document.dispatchEvent(new Event("visibilitychange"));
  await vi.advanceTimersByTimeAsync(delayMs);
  dispatchPwaEvent("tolvira:pwa-notification-click", click);
  await vi.advanceTimersByTimeAsync(3000);
  app.close();
  // The new instance doesn't remember the last `clickedAt`, so a kept copy that was still there
  // would open the chat again.
  const reloaded = openIphoneApp();
  await vi.advanceTimersByTimeAsync(3000);
  reloaded.close();
  expect([app, reloaded].map(({ selectTarget }) => selectTarget.mock.calls.length)).toEqual([1, 0]);
});
