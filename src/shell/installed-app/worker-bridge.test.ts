/*
 * Tests the page's side of the service worker with a fake container and fake timers. `startBridge`
 * loads the module afresh and registers, and `collect` gathers the details of one kind of window
 * event. Listeners have to be collected before the bridge starts, because some events are sent
 * during the start itself.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { onPwaEvent, type PwaEventName } from "../../core/platform/service-worker/window-events";
import { fakeServiceWorker, fakeWorker } from "../../testing/fakes/fake-service-worker";

/** The bridge lives as long as its page, so every test takes a new copy. */
async function startBridge() {
  // The module keeps the registration, the last build and the announced update in variables of its
  // own, which would carry over into the next test.
  vi.resetModules();
  const bridge = await import("./worker-bridge");
  // Must come before the registration, so that the timers of the update polling are fake ones too.
  vi.useFakeTimers();
  bridge.registerServiceWorker();
  await vi.advanceTimersByTimeAsync(0);
  return bridge;
}

function collect(name: PwaEventName): unknown[] {
  const details: unknown[] = [];
  onTestFinished(onPwaEvent(name, (detail) => details.push(detail)));
  return details;
}

test("a build is announced when it changes, not each time the worker answers", async () => {
  const { tellPage } = fakeServiceWorker({});
  const builds = collect("tolvira:pwa-build");
  await startBridge();
  // Four answers make two announcements: the padded "a" equals the first, and the empty one is
  // ignored.
  for (const buildId of ["a", " a ", "", "b"]) tellPage({ type: "BUILD_ID", buildId });
  // Every plain object has a `constructor`, so a lookup by type in a plain object would find a
  // function here. No event may come of it.
  tellPage({ type: "constructor" });
  expect(builds).toEqual([{ buildId: "a" }, { buildId: "b" }]);
});

test("the script is checked for updates regularly, and a waiting worker is announced once", async () => {
  const { registration } = fakeServiceWorker({ waiting: fakeWorker() });
  const updates = collect("tolvira:pwa-update");
  const { hasPwaUpdate } = await startBridge();
  await vi.advanceTimersByTimeAsync(300_000);
  window.dispatchEvent(new Event("online"));
  // The first check comes after three seconds, the second at 300,000 ms from the interval and the
  // third from going online.
  expect(registration.update).toHaveBeenCalledTimes(3);
  expect(updates).toHaveLength(1);
  expect(hasPwaUpdate()).toBe(true);
});

test.each([
  ["refused", () => Promise.reject(new TypeError("no script")), "TypeError: no script"],
  ["answered with nothing", async () => undefined, "Error: registration_blocked"],
])("a registration that is %s is reported", async (_, register, error) => {
  const { container } = fakeServiceWorker({});
  // No earlier registration is found, so the replaced `register` has to answer.
  container.getRegistration.mockResolvedValue(undefined);
  Object.assign(container, { register });
  const errors = collect("tolvira:pwa-sw-error");
  await startBridge();
  expect(errors).toEqual([{ error }]);
});

test("activation fails after eight seconds, and succeeds when the waiting worker takes over", async () => {
  const waiting = fakeWorker();
  const { container } = fakeServiceWorker({ waiting });
  const { activatePwaUpdate } = await startBridge();
  // The fake worker does nothing on being asked to take over, so only the time limit can end this
  // call.
  const stuck = activatePwaUpdate();
  await vi.advanceTimersByTimeAsync(8000);
  expect(await stuck).toBe(false);

  // The change of controller comes while the message is still being posted, so this succeeds only
  // if the bridge listens before it posts.
  waiting.postMessage.mockImplementation(() => container.dispatchEvent(new Event("controllerchange")));
  expect(await activatePwaUpdate()).toBe(true);
  expect(waiting.postMessage).toHaveBeenLastCalledWith({ type: "SKIP_WAITING" }, []);
});
