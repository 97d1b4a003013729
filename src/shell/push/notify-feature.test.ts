import { expect, test, vi } from "vitest";
import { keepClick } from "../../core/platform/service-worker/kept-click";
import { signedInStore } from "../../testing/app-store";
import { fakeDevice, USER_AGENTS } from "../../testing/fakes/fake-device";
import { stubResponseCache } from "../../testing/fakes/fake-response-cache";
import { createPwaNotifyFeature } from "./notify-feature";

// An unhandled rejection fails the run.
test("a browser that offers workers and then refuses them causes no error", async () => {
  const refusal = new DOMException("The operation is insecure.", "SecurityError");
  fakeDevice({ serviceWorker: { controller: null, ready: Promise.reject(refusal) } });
  const options = { store: signedInStore(), setPage: vi.fn(), selectTarget: vi.fn() };
  createPwaNotifyFeature(options).syncNotifyPrefsToServiceWorker();
});

test.each([
  [1500, "opens its chat once", 1],
  [5000, "doesn't open it at a later return", 0],
])("on an iPhone, a click that the worker keeps %i ms after the app's return %s", async (delayMs, _, times) => {
  vi.useFakeTimers();
  stubResponseCache();
  fakeDevice({ userAgent: USER_AGENTS.iphone, standalone: true });
  const selectTarget = vi.fn();
  const notify = createPwaNotifyFeature({ store: signedInStore(), setPage: vi.fn(), selectTarget });
  notify.installEventListeners();
  async function comeBack(stayMs: number): Promise<void> {
    await vi.advanceTimersByTimeAsync(60_000);
    document.dispatchEvent(new Event("visibilitychange"));
    await vi.advanceTimersByTimeAsync(stayMs);
  }

  await comeBack(delayMs);
  await keepClick({ from: "7" });
  await comeBack(5000);
  notify.dispose();
  expect(selectTarget).toHaveBeenCalledTimes(times);
});
