/*
 * Runs the whole update feature on fake timers against a faked location, service worker and
 * server, and judges it by reloads, log entries and sent messages. `openPage` starts a page, and
 * `openBeforeRelease` adds a release that arrives while the page is open. The fakes read the
 * `builds` object anew for each answer, so a test releases a build by changing that object and
 * then dispatching the event. Browser storage carries over from one page to the next within a
 * test, which is how tries and resets are counted across restarts.
 */
import { afterEach, describe, expect, test, vi } from "vitest";
import { buildElement } from "../../core/dom/build-element";
import type { AppState } from "../../core/model/app-state";
import { dispatchPwaEvent } from "../../core/platform/service-worker/window-events";
import { setStabilityHold } from "../../core/platform/updates/stability-hold";
import { signedInStore } from "../../testing/app-store";
import { fakeLocation } from "../../testing/fakes/fake-device";
import { emptyResponse, stubFetch } from "../../testing/fakes/fake-fetch";
import { fakeServiceWorker, fakeWorker } from "../../testing/fakes/fake-service-worker";
import { fileTransfer } from "../../testing/file-transfers";
import { UPDATE_TEXTS } from "./update-texts";

/**
 * All three share the version 1.0, so only the part after the dash tells them apart.
 */
const RUNNING = "1.0-aaaaaaaaaaaa";
const NEXT = "1.0-bbbbbbbbbbbb";
const LATER = "1.0-cccccccccccc";

const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
const log = () => localStorage.getItem("tolvira_pwa_update_log_v1") ?? "";
let closePage = () => {};
afterEach(() => closePage());
// Compiled ahead, so that no test pays for it.
await import("./pwa-update");

/** A page that runs `RUNNING`. An empty worker id plays a worker that never answers. */
async function openPage(builds: { worker: string; script: string }, state: Partial<AppState> = {}) {
  // A test may open several pages in a row; the earlier one is disposed of first, so that it does
  // not react to events meant for the next.
  closePage();
  // The bridge remembers its registration for the life of a page.
  vi.resetModules();
  // Imported after the reset, so that each page gets its own fresh copies of the modules.
  const { createPwaUpdateFeature } = await import("./pwa-update");
  // A second page goes on with the first one's clock, as the guard's ten minutes are measured
  // across pages.
  if (!vi.isFakeTimers()) vi.useFakeTimers();
  const location = fakeLocation("https://app.test/");
  const { controller, registration, tellPage } = fakeServiceWorker({});
  controller.postMessage.mockImplementation(() => tellPage({ type: "BUILD_ID", buildId: builds.worker }));
  // The same text serves as worker script and as index page, so the two agree on the build and it
  // counts as released. A new `Response` is made each time because a body can be read only once.
  stubFetch(() => new Response(`const BUILD_ID="${builds.script}";`));
  const store = signedInStore({ clientVersion: RUNNING, ...state });
  const send = vi.fn(() => true);
  const feature = createPwaUpdateFeature({
    store,
    send,
    getLastUserInputAt: () => 0,
    hasWaitingShare: () => false,
    hasPendingHistoryActivityForUpdate: () => false,
    hasPendingPreviewActivityForUpdate: () => false,
  });
  feature.installEventListeners();
  closePage = feature.dispose;
  return { store, send, feature, location, registration, tellPage };
}

/** The next build is released while somebody uses the page. */
async function openBeforeRelease(state?: Partial<AppState>) {
  const builds = { worker: RUNNING, script: RUNNING };
  const page = await openPage(builds, state);
  // Lets the page note `RUNNING` as the release that was there at the start. Otherwise `NEXT`
  // would be taken for that release and left for the next start.
  await pass(0);
  Object.assign(builds, { worker: NEXT, script: NEXT });
  dispatchPwaEvent("tolvira:pwa-build", { buildId: NEXT });
  return page;
}

describe("the automatic update", () => {
  test.each<[string, Partial<AppState>]>([
    ["a download", { fileTransfers: [fileTransfer({ status: "downloading" })] }],
    ["an offered upload", { fileTransfers: [fileTransfer({ status: "offering" })] }],
    ["loading history", { historyLoading: { "dm:1": true } }],
    ["a dialog", { modal: { kind: "update" } }],
    ["the sign-in with a held session", { authed: false, authMode: "auto" }],
  ])("waits for %s to end", async (_, busy) => {
    const { store, location } = await openBeforeRelease(busy);
    await pass(30_000);
    expect(location.reload).not.toHaveBeenCalled();

    // In the row with the held session the watched value stays true, as `auto` already counted as
    // signed in. So `NEXT` is not noted as the release at sign-in and is still moved to.
    store.set({ fileTransfers: [], historyLoading: {}, modal: null, authed: true });
    // One poll interval: the end of the activity must be noticed at the very next check.
    await pass(800);
    expect(location.reload).toHaveBeenCalledOnce();
    expect({ ...sessionStorage }).toMatchObject({ tolvira_updating: "1" });
    // This flag belongs to the forced reload, which the last test of the file expects to set it.
    expect(sessionStorage.getItem("tolvira_force_recover")).toBeNull();
  });

  // Recording only delays the restart, so one reload follows once it ends. Signing in makes `NEXT`
  // the release at sign-in, which is left for the next start, so there is none.
  test.each([
    ["recording", true, 1],
    ["signing in", false, 0],
  ])("does not interrupt somebody who began %s while the new worker was taking over", async (_, authed, reloads) => {
    const { store, location, registration, tellPage } = await openBeforeRelease({ authed });
    const { beginCaptureSession, releaseAllCaptures } = await import("../../core/platform/capture/capture-arbiter");
    const waiting = fakeWorker();
    waiting.postMessage.mockImplementation(() => tellPage({ type: "BUILD_ID", buildId: NEXT }));
    // A waiting worker is asked ahead of the active one, so the page finds `NEXT` and tries to
    // move to it.
    Object.assign(registration, { waiting });
    await pass(5000);
    // Proves that the restart is already under way and waits for the worker when the user comes
    // back.
    expect(waiting.postMessage).toHaveBeenLastCalledWith({ type: "SKIP_WAITING" }, []);

    if (authed) beginCaptureSession("voice");
    else store.set({ authed: true });
    Object.assign(registration, { waiting: null });
    Object.assign(waiting, { state: "activated" }).dispatchEvent(new Event("statechange"));
    await pass(60_000);
    expect(location.reload).not.toHaveBeenCalled();
    releaseAllCaptures();
    await pass(800);
    expect(location.reload).toHaveBeenCalledTimes(reloads);
  });

  test("waits out a stability hold", async () => {
    const { location } = await openBeforeRelease();
    setStabilityHold("media_preview_failed");
    // The hold has 20,000 ms left and 1200 ms are added as a margin, so the next check comes at
    // 21,200 ms: not yet at 21,000, but 200 ms later.
    await pass(21_000);
    expect(log()).toContain("auto_hold media_preview_failed:20000");
    expect(location.reload).not.toHaveBeenCalled();
    await pass(200);
    expect(location.reload).toHaveBeenCalledOnce();
  });

  // The second column is the build that the server's script names at first, empty when there is no
  // network. The last one tells whether the sign-in comes before `NEXT` is announced.
  test.each([
    ["the page started", NEXT, true],
    ["somebody signed in long after the page had started without a network", "", true],
    ["somebody signed in after a long time without a network", RUNNING, true],
    ["somebody took long to fill in the sign-in form", RUNNING, false],
  ])("costs no second password if it was there when %s, but a later one is moved to", async (_, script, isFast) => {
    // Plays a half-filled sign-in form: the page must not restart in the second between the
    // announcement and the sign-in.
    const password = buildElement("input", { id: "auth-pw", value: "typed" });
    document.body.append(password);
    const builds = { worker: RUNNING, script };
    const { store, location, registration } = await openPage(builds, { authed: false });
    Object.assign(registration, { installing: fakeWorker() });
    const signIn = () => {
      store.set({ status: "" });
      store.set({ authed: true });
    };
    for (const conn of ["disconnected", "connected"] as const) {
      // Twice 350,000 ms make 700,000, past the 600,000 after which the release seen at the start
      // no longer counts. The first row waits only 4000 ms, so what it noted then still holds.
      await pass(script === NEXT ? 2000 : 350_000);
      store.set({ conn });
    }
    if (isFast) signIn();
    builds.worker = NEXT;
    dispatchPwaEvent("tolvira:pwa-build", { buildId: NEXT });
    await pass(1000);
    // In the fast rows the user is signed in already, so this changes nothing that the sign-in
    // watch looks at.
    signIn();
    await pass(60_000);
    // The server announces it before the worker has it.
    dispatchPwaEvent("tolvira:pwa-build", { buildId: LATER });
    await pass(60_000);
    // The worker still has `NEXT`, the build that was left alone at sign-in, so a reload now would
    // not bring `LATER`.
    expect(location.reload).not.toHaveBeenCalled();
    builds.worker = LATER;
    dispatchPwaEvent("tolvira:pwa-build", { buildId: LATER });
    // No time passes, so the new announcement must cut short the wait of up to 20 seconds for the
    // next try.
    await pass(0);
    expect(location.reload).toHaveBeenCalledOnce();
  });

  test.each<[string, (page: Awaited<ReturnType<typeof openPage>>) => void]>([
    ["the server turns it away", ({ store }) => store.set({ authed: false })],
    ["a part of it is gone from the server", () => window.dispatchEvent(new Event("vite:preloadError"))],
  ])("comes to a page that was left as it was, once %s", async (_, happen) => {
    const page = await openPage({ worker: NEXT, script: NEXT });
    // Plays an app that asks for the update at every change of the state, so even constant asking
    // must not lead to a restart.
    page.store.subscribe(() => page.feature.scheduleAutoApplyPwaUpdate());
    await pass(60_000);
    expect(page.location.reload).not.toHaveBeenCalled();
    happen(page);
    // A signed-out page has no password to lose, and a missing part clears the noted release;
    // either way the next poll may restart.
    await pass(800);
    expect(page.location.reload).toHaveBeenCalledOnce();
  });

  test("lets a waiting worker in where the page is left as it is, or the next start would bring the old build", async () => {
    const builds = { worker: RUNNING, script: NEXT };
    const { location, registration, tellPage } = await openPage(builds);
    const waiting = fakeWorker();
    // Acts out the takeover: from `SKIP_WAITING` on, the controller answers with `NEXT`. The build
    // and the registration change before the event is sent, so that its listeners find the new
    // state.
    waiting.postMessage.mockImplementation(({ type }) => {
      if (type !== "SKIP_WAITING") return tellPage({ type: "BUILD_ID", buildId: NEXT });
      builds.worker = NEXT;
      Object.assign(registration, { waiting: null });
      Object.assign(waiting, { state: "activated" }).dispatchEvent(new Event("statechange"));
    });
    Object.assign(registration, { waiting });
    dispatchPwaEvent("tolvira:pwa-update");
    await pass(600_000);
    expect(location.reload).not.toHaveBeenCalled();
    // The page itself stays as it was, but a next start would now bring the new build.
    expect(builds.worker).toBe(NEXT);
  });

  test("comes to a page that started without a network and heard of no release until its device had slept", async () => {
    const builds = { worker: RUNNING, script: "" };
    const { location } = await openPage(builds);
    await pass(5000);
    // Moves the clock without running any timers, as a sleeping device does. With the 5000 ms
    // before, 605,000 have passed since the start, so the release counts as a later one.
    vi.setSystemTime(Date.now() + 600_000);
    builds.worker = NEXT;
    dispatchPwaEvent("tolvira:pwa-build", { buildId: NEXT });
    await pass(0);
    expect(location.reload).toHaveBeenCalledOnce();
  });

  test("rests for ten minutes after three restarts that did not reach the build", async () => {
    const restart = async (waitMs: number) => {
      // Signed out, so that `NEXT` is not simply left for the next start.
      const { location } = await openPage({ worker: NEXT, script: NEXT }, { authed: false });
      // The old build is confirmed again after each failed restart. That must not clear the guard,
      // which is kept for `NEXT`.
      dispatchPwaEvent("tolvira:pwa-build", { buildId: RUNNING });
      await pass(waitMs);
      return location.reload.mock.calls.length;
    };
    // The third try falls within the 2000 ms of its page, so the fourth page ends at most 592
    // seconds after it, still inside the ten minutes.
    const reloads = [await restart(2000), await restart(2000), await restart(2000), await restart(590_000)];
    expect(reloads).toEqual([1, 1, 1, 0]);
    expect(log()).toContain(`auto_backoff ${NEXT}`);
    await pass(20_000);
    // With 20 more seconds the window is over, and the count starts again at 1 instead of going on
    // to 4.
    expect(log()).toMatch(/auto_backoff.*auto_try [^"]+#1/);
  });

  test("is not set off by the bare version of the running build", async () => {
    const { store, send } = await openPage({ worker: RUNNING, script: RUNNING });
    await pass(0);
    dispatchPwaEvent("tolvira:pwa-build", { buildId: "1.0" });
    expect(store.get().clientVersion).toBe(RUNNING);
    // A single message with the full id shows that the bare version did not replace the page's own
    // build.
    expect(send.mock.calls).toEqual([[expect.objectContaining({ type: "client_info", version: RUNNING })]]);
  });

  test("gives an installing worker a slow network's time, and restarts as soon as it is ready", async () => {
    const builds = { worker: RUNNING, script: NEXT };
    const { store, feature, location, registration } = await openPage(builds, { authed: false });
    // The app has every change of the state do so.
    store.subscribe(() => feature.scheduleAutoApplyPwaUpdate());
    const installing = fakeWorker();
    Object.assign(registration, { installing });
    // The script already names `NEXT`, but a worker that is still installing must not be taken for
    // a stuck one and reset.
    await pass(50_000);
    builds.worker = NEXT;
    Object.assign(installing, { state: "activated" }).dispatchEvent(new Event("statechange"));
    dispatchPwaEvent("tolvira:pwa-build", { buildId: NEXT });
    await pass(1000);
    // The server announces it once more while the page is still reloading.
    dispatchPwaEvent("tolvira:pwa-build", { buildId: NEXT });
    // Shorter than the 20 seconds before a retry, so a second reload here could only come from the
    // repeated announcement.
    await pass(10_000);
    expect(location.replace).not.toHaveBeenCalled();
    expect(location.reload).toHaveBeenCalledOnce();
  });

  test.each([RUNNING, ""])("resets a worker stuck at '%s' only when idle, and only once", async (worker) => {
    const first = await openPage({ worker, script: NEXT }, { modal: { kind: "update" } });
    await pass(30_000);
    expect(first.location.replace).not.toHaveBeenCalled();
    first.store.set({ modal: null });
    // Leaves room for the poll of 800 ms and for the 1200 ms that a silent worker is given to
    // answer.
    await pass(3000);
    expect(first.location.replace).toHaveBeenCalledExactlyOnceWith(expect.stringContaining("?__pwa_reset="));
    expect(log()).toContain(`manual_pwa_reset stuck:${worker || "none"}->${NEXT}`);

    // Plays the page after the reset. The tab still remembers its claim for `NEXT`, so the worker
    // that is stuck again is left alone.
    const { location } = await openPage({ worker, script: NEXT });
    await pass(120_000);
    expect([location.replace.mock.calls, location.reload.mock.calls]).toEqual([[], []]);
  });
});

test("a server that answers the running build with its own name is told of it once a minute", async () => {
  const { send } = await openPage({ worker: "", script: "" });
  const answer = () => dispatchPwaEvent("tolvira:pwa-build", { buildId: RUNNING });
  send.mockImplementation(() => {
    // The answer arrives while `send` is still running, so the page must have noted the message
    // before sending it. The limit of 50 lets a broken version fail instead of recursing without
    // end.
    if (send.mock.calls.length < 50) answer();
    return true;
  });
  answer();
  expect(send).toHaveBeenCalledOnce();
  await pass(60_000);
  answer();
  expect(send).toHaveBeenCalledTimes(2);
});

describe("an update that the user asks for", () => {
  test.each([
    ["nothing is known", null, "manual_no_update unknown", 0],
    ["the server has announced a build", NEXT, "force_reload manual_latest", 1],
    ["the announced build is the running one", RUNNING, "force_reload manual_latest_force", 1],
  ])("when %s", async (_, updateLatest, logged, reloads) => {
    const { feature, location } = await openPage({ worker: RUNNING, script: RUNNING }, { updateLatest });
    await feature.applyPwaUpdateNow({ mode: "manual" });
    // The quotation mark ends the log entry; without it `manual_latest` would also match
    // `manual_latest_force`.
    expect(log()).toContain(`${logged}"`);
    expect(location.reload).toHaveBeenCalledTimes(reloads);
  });

  test("a stuck worker is not removed while its copy of the app is the only one", async () => {
    const { store, location } = await openPage({ worker: RUNNING, script: RUNNING });
    // Imported after the page was opened, so that it comes from the same set of modules.
    const { resetPwaInstallation } = await import("./restart");
    Object.assign(navigator, { onLine: false });
    await resetPwaInstallation(store, { workerId: RUNNING, releasedId: NEXT });
    expect(store.get().status).toBe("Нет соединения");
    expect(location.replace).not.toHaveBeenCalled();
  });

  test.each([
    [true, 200, UPDATE_TEXTS.forcedReload, "1"],
    [true, 503, "Нет соединения", null],
    [false, 200, "Нет соединения", null],
  ])(
    "forced twice at once with onLine %s and the answer %i ends in '%s'",
    async (onLine, answer, status, recoveryFlag) => {
      const { feature, store, location } = await openPage({ worker: RUNNING, script: RUNNING });
      Object.assign(navigator, { onLine });
      if (answer !== 200) stubFetch(() => emptyResponse(answer));
      // Both calls start before either has finished, so the second must be turned away for the
      // count of reloads to hold.
      await Promise.all([feature.forcePwaUpdate(), feature.forcePwaUpdate()]);
      expect(store.get().status).toBe(status);
      // The expected flag serves as the count too: "1" gives one reload and null gives none.
      expect(location.reload).toHaveBeenCalledTimes(Number(recoveryFlag));
      expect(sessionStorage.getItem("tolvira_force_recover")).toBe(recoveryFlag);
    },
  );
});
