/*
 * Drives the installed web app through releases that appear while its pages are open, and checks
 * when a page restarts, how often, and what outlives the restart. Typically a test builds a
 * release into its output folder, has the gateway serve it, nudges the page with an `online` or
 * `focus` event, and then winds the page's clock until the load counter or the update log shows
 * the next step. The counter lives in sessionStorage and the log in localStorage, so both survive
 * the reloads they describe. `prepare` has to be handed over when a page is opened, because the
 * counter and the clock must be in place before the app's code runs.
 */
import { appendFileSync, copyFileSync, cpSync } from "node:fs";
import { join } from "node:path";
import { expect, type Page, type Request } from "@playwright/test";
import { composer, openChat, say } from "../support/chat";
import { MEETING_URL } from "../support/device/meeting";
import { waitForWorker } from "../support/device/service-worker";
import { test } from "../support/fixture";
import { buildRelease } from "../support/release";
import { openTab, reloadAs, signIn } from "../support/sign-in";
import { PASSWORD } from "../support/test-gateway";
import { silentWav } from "../support/viewer";

/**
 * Announced to the page while the server goes on serving another build, so that there is something
 * to wait for.
 */
const UNSERVED_BUILD = "9.9.9-0123456789ab";
/** On a busy machine. A recovery loads the page twice. */
const RESTART_MS = 60_000;

/**
 * The callback runs in the browser and sees none of the test's variables, so the key goes in as an
 * argument. A missing key reads as an empty string, which lets the text matchers work before the
 * app has written anything.
 */
const stored = (page: Page, key: string) => page.evaluate((name) => localStorage.getItem(name) ?? "", key);
const updateLog = (page: Page) => stored(page, "tolvira_pwa_update_log_v1");
const activeBuild = (page: Page) => stored(page, "tolvira_active_build_id_v1");

/**
 * Puts the page on a clock that the test can wind on, and has it count its loads. Its requests for the worker's script,
 * by which it learns the server's build, are added to `probes`.
 */
async function prepare(page: Page, probes: Request[] = []): Promise<void> {
  // The listener belongs to the page object and outlasts reloads, so `probes` goes on growing
  // across them, and counts are over the page's whole life.
  page.on("request", (request) => {
    if (request.url().includes("sw.js?ts=")) probes.push(request);
  });
  await page.addInitScript(() => {
    // Runs on each navigation and in frames too; the comparison with `top` keeps a meeting's
    // iframe from being counted. The first load finds nothing and stores 1, a reload reads "1" and
    // stores 2. Another tab has a sessionStorage of its own.
    if (self === top) sessionStorage.loads = Number(sessionStorage.loads ?? 0) + 1;
  });
  // Timers that the app sets from its first line on are now under the test's control. Time still
  // flows by itself after this, until `pauseAt` halts it.
  await page.clock.install();
}

/** Waits until the page has learnt the server's build for the `count`th time. */
async function waitForProbe(page: Page, probes: Request[], count: number): Promise<void> {
  // Counting starts at one, so a count of 3 looks at `probes[2]`. A request not yet made gives
  // undefined and a failed one resolves to null; both keep the poll going.
  await expect.poll(() => probes[count - 1]?.response()).toBeTruthy();
  // The page may not have read that answer yet. It has once it has read the answer to a later request.
  await page.evaluate(async () => (await fetch("./sw.js")).text());
}

const countLoads = (page: Page) => page.evaluate(() => Number(sessionStorage.loads));

/** Goes in steps, so that the worker and the server, which live in real time, get their turns. */
async function letTimePass(page: Page, seconds: number): Promise<void> {
  // `runFor` fires a repeating timer as often as it falls due, where a fast-forward would fire it
  // once at most. Twenty seconds are twenty calls.
  for (let passed = 0; passed < seconds; passed += 1) await page.clock.runFor(1000);
}

async function waitForLog(page: Page, text: string): Promise<void> {
  // Each attempt moves the page on by a second before it reads the log, so a step that waits
  // behind a timer is reached after a few short polls instead of in real time.
  await expect.poll(() => letTimePass(page, 1).then(() => updateLog(page)), { intervals: [50] }).toContain(text);
}

async function waitForLoads(page: Page, count: number): Promise<void> {
  // A reload cuts short what is under way in the page.
  const loads = () =>
    letTimePass(page, 1)
      .then(() => countLoads(page))
      .catch(() => 0);
  // An attempt that a reload interrupts yields 0, which no test waits for, so polling goes on. The
  // match is exact: a page that has run past the count fails here. An extra restart that comes
  // later is not noticed, which is why tests let more time pass and count again.
  await expect.poll(loads, { intervals: [50], timeout: RESTART_MS }).toBe(count);
}

// Most of these tests build the client anew and load it several times.
test.describe.configure({ timeout: 180_000 });

test("a first visit never reloads", async ({ anna, gateway, openAs }) => {
  const page = await openAs(anna, { prepare });
  await waitForWorker(page);
  const buildId = await activeBuild(page);
  await waitForLog(page, `build ${buildId} ok`);
  // A minute gives an unwanted restart time to happen. The log is then searched as well, since it
  // would also betray an attempt that led to no reload.
  await letTimePass(page, 60);

  expect(await countLoads(page)).toBe(1);
  expect(await updateLog(page)).not.toMatch(/auto_|sw_update|bootstrap/);
  expect(gateway.received("client_info")[0]).toMatchObject({ version: buildId });
});

test("the page moves to a new build once, when idle, with its draft and outbox", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}, info) => {
  await seed.file(boris, anna, { name: "voice.wav", mime: "audio/wav", bytes: silentWav(60) });
  const page = await openAs(anna, { phone: true, prepare });
  await waitForWorker(page);
  await openChat(page, boris);
  // The message is lost on its way and stays in the outbox. The database therefore still holds a
  // single message further down, the one seeded with the voice file.
  gateway.loseRequest("send");
  await say(page, "в пути");
  await gateway.waitFor("send");
  await composer(page).fill("черновик\nв три\nстроки");

  const buildId = await buildRelease(info.outputPath("release"));
  gateway.serveSite(info.outputPath("release"));
  // Serving new files tells an open page nothing. The synthetic event prompts it to ask for the
  // server's build now.
  await page.evaluate(() => dispatchEvent(new Event("online")));
  await expect.poll(() => updateLog(page)).toContain(`build ${buildId}`);
  await letTimePass(page, 20);
  expect(await updateLog(page), "the user is still writing").not.toContain("auto_try");
  expect(gateway.db.messages.size).toBe(1);

  const voice = page.locator(".chat-voice-play");
  await voice.click();
  await expect(voice).toHaveAccessibleName("Пауза");
  await letTimePass(page, 20);
  expect(await updateLog(page), "the user is listening").not.toContain("auto_try");
  await voice.click();
  // Ten presses, a second apart, keep the user visibly busy for the whole stretch. One press and a
  // long wait would not show that continued reading holds the restart back.
  for (let key = 0; key < 10; key += 1) {
    await page.keyboard.press("PageUp");
    await letTimePass(page, 1);
  }
  expect(await updateLog(page), "the user reads with the keyboard").not.toContain("auto_try");

  // With the recording stopped and the field left, nothing holds the restart back any longer. The
  // opening was load 1, so this one is load 2.
  await composer(page).blur();
  await waitForLoads(page, 2);
  await signIn(page, anna);
  // The manifest's address carries the build, so this shows that the page itself is the new one
  // and not just the log's claim.
  await expect(page.locator("link[rel=manifest]")).toHaveAttribute("href", new RegExp(`v=${buildId}$`));
  await expect(composer(page)).toHaveValue("черновик\nв три\nстроки");
  // It came while the sign-in page hid the field.
  await expect.poll(() => composer(page).evaluate((field) => field.scrollHeight - field.clientHeight)).toBe(0);
  // `slice(1)` skips the seeded voice message. Comparing the whole rest catches a message sent
  // twice as well as one that was lost.
  await expect.poll(() => [...gateway.db.messages.values()].slice(1).map(({ text }) => text)).toEqual(["в пути"]);

  await composer(page).blur();
  await waitForLog(page, `build ${buildId} ok`);
  await letTimePass(page, 60);
  expect(await countLoads(page)).toBe(2);
  // Once the new build has proved itself, the guard kept for the automatic restart must be gone,
  // or it would linger into the next update. `stored` gives an empty string for a missing key.
  expect(await stored(page, "tolvira_pwa_auto_apply_guard_v1")).toBe("");
});

test("the sign-in page moves to a new build while its fields are empty", async ({ anna, gateway, openApp }, info) => {
  const page = await openApp({ prepare });
  await waitForWorker(page);
  // A letter is typed and deleted again. What counts is that the field is empty now, not that
  // somebody once typed in it.
  for (const text of ["a", ""]) await page.locator("#auth-pw1").fill(text);
  await buildRelease(info.outputPath("release"));
  gateway.serveSite(info.outputPath("release"));
  await page.evaluate(() => dispatchEvent(new Event("online")));
  await waitForLoads(page, 2);

  await signIn(page, anna);
  await letTimePass(page, 30);
  expect(await countLoads(page)).toBe(2);
});

test("a build that the server no longer admits gives way to the new one, whatever the user tried to sign in with", async ({
  anna,
  gateway,
  openApp,
  openAs,
}, info) => {
  const returning = await openAs(anna, { prepare });
  const visitor = await openApp({ prepare });
  for (const page of [returning, visitor]) await waitForWorker(page);
  const latest = await buildRelease(info.outputPath("release"));
  gateway.serveSite(info.outputPath("release"));

  await reloadAs(returning, anna);
  // The server announces it at once, and the worker when it has it.
  await expect.poll(() => updateLog(returning)).toMatch(new RegExp(`build ${latest}.+build ${latest}`));
  await letTimePass(returning, 20);
  // The two loads are the opening and the test's own reload. The user has just signed in, and a
  // restart now would ask for the password again.
  expect(await countLoads(returning), "the password is not asked for twice").toBe(2);

  gateway.takeLiberties([
    {
      // The two hooks work as a pair. Whatever a client sends to sign in is replaced by a fixed
      // frame, and the refusal that follows goes out as `update_required`. A resumed session and a
      // typed password thus meet the same answer.
      hears: (frame) => (frame.type === "auth" ? { type: "auth", session: "" } : frame),
      says: (frame) => (frame.type === "auth_fail" ? { type: "update_required", latest } : frame),
    },
  ]);

  await visitor.getByRole("button", { name: "Вход", exact: true }).click();
  await visitor.locator("#auth-id").fill(anna.id);
  await visitor.locator("#auth-pw").fill(PASSWORD);
  await visitor.keyboard.press("Enter");
  // Makes the returning user's page connect and sign in again, this time against the altered
  // gateway. The visitor gets there by pressing Enter.
  gateway.dropSockets(anna);
  await waitForLoads(visitor, 2);
  await waitForLoads(returning, 3);

  // Must come before the sign-in, which would otherwise be answered with `update_required` again.
  gateway.takeLiberties([]);
  await signIn(returning, anna);
  expect(await activeBuild(returning)).toBe(latest);
});

/** Has the browser look for a new worker, and waits until that has taken over or given up. */
async function checkForWorker(page: Page): Promise<void> {
  await page.evaluate(async () => {
    const registration = await navigator.serviceWorker.ready;
    await registration.update();
    const worker = registration.installing;
    // `update` resolves with a changed script already installing; with an unchanged one
    // `installing` is null and the loop is skipped. A worker that stops at `installed` and waits
    // is in neither listed state, so this helper would hang on it.
    while (worker && !["activated", "redundant"].includes(worker.state))
      await new Promise((resolve) => worker.addEventListener("statechange", resolve, { once: true }));
  });
}

for (const late of ["index.html", "sw.js"]) {
  test(`a release whose ${late} comes last is started once, when it is whole`, async ({
    anna,
    gateway,
    openApp,
  }, info) => {
    const [release, half] = [info.outputPath("release"), info.outputPath("half")];
    const buildId = await buildRelease(release);
    // The release is laid over the old site, so files of both builds are there, and then one file
    // is put back to its old version. With `late` as "sw.js", a new index page stands beside the
    // old worker.
    for (const site of ["dist", release]) cpSync(site, half, { recursive: true });
    copyFileSync(join("dist", late), join(half, late));
    const page = await openApp({ prepare });
    await waitForWorker(page);
    await waitForLog(page, " ok");
    const running = await activeBuild(page);

    gateway.serveSite(half);
    await checkForWorker(page);
    const visitor = await openApp({ prepare });
    // Both an open page and a fresh visitor must sit still: neither may take the half-copied
    // release for a reason to restart.
    for (const tab of [page, visitor]) {
      await letTimePass(tab, 20);
      expect(await countLoads(tab)).toBe(1);
    }
    // Without a network the page has to come out of the worker's cache, which shows that the half
    // release has not spoilt the old copy there. This reload is load 2.
    await page.context().setOffline(true);
    await page.reload();
    await expect(page.getByText("Добро пожаловать в Толвиру")).toBeVisible();
    expect(await activeBuild(page)).toBe(running);

    // The whole release is in place before the network returns, so the page cannot meet the half
    // one again on its first request.
    gateway.serveSite(release);
    await page.context().setOffline(false);
    // The page may restart amid the check.
    await checkForWorker(page).catch(() => {});
    await waitForLoads(page, 3);
    await signIn(page, anna);
    await letTimePass(page, 20);
    expect([await countLoads(page), await activeBuild(page)]).toEqual([3, buildId]);
  });
}

/** The network goes away once the worker has the index page. */
const LOSE_NETWORK = `
  const fail = async () => { throw new TypeError(); };
  Cache.prototype.addAll = Cache.prototype.add = () => (self.fetch = fail)();`;

test("a worker that loses the network while it installs leaves the old build in place", async ({
  gateway,
  openApp,
}, info) => {
  const release = info.outputPath("release");
  await buildRelease(release);
  // Code at the end of the script still runs before the `install` event, whose handlers then meet
  // the altered methods. The first `add` or `addAll` also swaps `fetch` for one that throws, so
  // later requests of the worker fail as well.
  appendFileSync(join(release, "sw.js"), LOSE_NETWORK);
  const page = await openApp();
  await waitForWorker(page);

  gateway.serveSite(release);
  await checkForWorker(page);
  await page.context().setOffline(true);
  await page.reload();
  await expect(page.getByText("Добро пожаловать в Толвиру")).toBeVisible();
});

/** The worker ends its installation without taking over, as one does that the browser holds back. */
const WAIT_UNTIL_TOLD = `
  const takeOver = self.skipWaiting.bind(self);
  self.skipWaiting = async () => self.registration.installing || takeOver();`;

test("a waiting worker is let in only after the call has ended", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}, info) => {
  const [running, release] = [info.outputPath("running"), info.outputPath("release")];
  const [buildId] = await Promise.all([buildRelease(release), buildRelease(running, { MEET_URL: MEETING_URL })]);
  gateway.serveSite(running);
  // While the worker installs, `registration.installing` is set and its `skipWaiting` resolves
  // without effect. Called after that, it runs the real one, which is bound because it needs its
  // `this`.
  appendFileSync(join(release, "sw.js"), WAIT_UNTIL_TOLD);
  seed.messages(boris, anna, 1);
  const page = await openAs(anna, { prepare });
  await waitForWorker(page);
  await page.context().route(`${MEETING_URL}/**`, (route) => route.abort());
  await waitForLog(page, " ok");
  await (await gateway.connectAs(boris)).send({ type: "call_create", peer: anna.id, mode: "audio", local_id: "c1" });
  const decline = page.locator(".modal-call").getByRole("button", { name: "Отклонить" });
  await expect(decline).toBeVisible();

  gateway.serveSite(release);
  await page.evaluate(() => dispatchEvent(new Event("online")));
  // By now the page knows of the waiting worker, so for the ten seconds that follow the ringing
  // call is what holds it back.
  await expect.poll(() => updateLog(page)).toContain("sw_update");
  await letTimePass(page, 10);
  expect(await updateLog(page)).not.toContain("auto_try");

  await decline.click();
  await waitForLoads(page, 2);
  expect(await updateLog(page)).toContain(`auto_activate ${buildId}#ok`);
  await expect(page.locator("link[rel=manifest]")).toHaveAttribute("href", new RegExp(`v=${buildId}$`));
});

test("a worker that cannot follow the server is removed once, and the new build starts", async ({
  anna,
  gateway,
  openApp,
}, info) => {
  const release = info.outputPath("release");
  const buildId = await buildRelease(release);
  // The rejected promise makes each installation of this script fail, so the old worker stays in
  // charge although the server has moved on.
  appendFileSync(join(release, "sw.js"), `addEventListener("install", (event) => event.waitUntil(Promise.reject()));`);
  const probes: Request[] = [];
  const page = await openApp({ prepare: (blank) => prepare(blank, probes) });
  await waitForWorker(page);
  await waitForProbe(page, probes, 1);
  gateway.serveSite(release);

  // A late answer counts as none. So the page's time stands still while it asks, before and after its try to update.
  await page.clock.pauseAt(Date.now() + 60_000);
  await page.reload();
  // Steps of 100 ms fire the timers that lead to the question, yet add so little page time that
  // the answer does not come too late.
  await expect.poll(() => page.clock.runFor(100).then(() => probes.length), { intervals: [50] }).toBe(2);
  await waitForProbe(page, probes, 3);
  await page.clock.resume();
  // The test's reload, the reset and the watchdog's recovery.
  await waitForLoads(page, 4);
  // The parameter tells a reset from an ordinary reload, which would also have raised the count.
  expect(page.url()).toContain("__pwa_reset=");

  await signIn(page, anna);
  await letTimePass(page, 60);
  expect([await countLoads(page), await activeBuild(page)]).toEqual([4, buildId]);
});

for (const hasWorker of [true, false]) {
  test(`an announced build is waited for until it is served, ${hasWorker ? "with" : "without"} a worker`, async ({
    anna,
    gateway,
    openAs,
  }, info) => {
    const probes: Request[] = [];
    const page = await openAs(anna, {
      serviceWorkers: hasWorker ? "allow" : "block",
      prepare: (blank) => prepare(blank, probes),
    });
    // The check at the page's start must be over: its answer would withdraw the announcement.
    await waitForProbe(page, probes, 1);
    if (hasWorker) await waitForLog(page, " ok");

    gateway.push(anna, { type: "update_required", latest: UNSERVED_BUILD });
    // Without a worker the announcement opens a dialog. Putting it off must not end the waiting,
    // as the next log line shows.
    if (!hasWorker) await page.getByRole("button", { name: "Позже" }).click();
    await waitForLog(page, `auto_wait ${UNSERVED_BUILD}`);
    await letTimePass(page, 90);
    expect(await countLoads(page)).toBe(1);

    const buildId = await buildRelease(info.outputPath("release"));
    gateway.serveSite(info.outputPath("release"));
    // The build served now is not the announced one, yet the page must accept it and stop waiting.
    await page.evaluate(() => dispatchEvent(new Event("focus")));
    await waitForLoads(page, 2);
    await signIn(page, anna);
    await letTimePass(page, 60);
    expect([await countLoads(page), await activeBuild(page)]).toEqual([2, buildId]);
  });
}

test("a forced update with nothing newer restarts in the same chat", async ({ anna, boris, seed, openAs }) => {
  seed.messages(boris, anna, 1);
  const page = await openAs(anna, { prepare });
  await waitForWorker(page);
  await openChat(page, boris);
  await composer(page).fill("черновик");
  await page.keyboard.press("F2");
  await page.getByRole("button", { name: "Принудительно обновить PWA" }).click();

  // The restart, and the one with which the watchdog ends its recovery.
  await waitForLoads(page, 3);
  await waitForWorker(page);
  await signIn(page, anna);
  expect(await updateLog(page)).toContain("force_reload manual_force");
  await page.keyboard.press("Escape");
  // The chat is not opened again after the restart, so the draft can show here only if the page
  // came back to that chat by itself.
  await expect(composer(page)).toHaveValue("черновик");
});

test("a worker removed beside another open tab comes back whole, and the app starts offline", async ({ openApp }) => {
  const page = await openApp();
  await waitForWorker(page);
  // A browser keeps an unregistered worker alive while a page is still under its control, and this
  // second tab is such a page. The first tab therefore registers anew beside the old worker.
  await waitForWorker(await openTab(page));

  await page.evaluate(async () => {
    await (await navigator.serviceWorker.getRegistration())?.unregister();
    for (const name of await caches.keys()) await caches.delete(name);
  });
  await page.reload();
  await waitForWorker(page);
  const cachedApp = () => page.evaluate(async () => Boolean(await caches.match("./boot.js")));
  // A worker can be in control before its cache is filled. Going offline without this wait would
  // make the last step a matter of luck.
  await expect.poll(cachedApp).toBe(true);

  await page.context().setOffline(true);
  await page.reload();
  await expect(page.locator("#auth-pages")).toBeVisible();
});

test("the desktop shell's update is downloaded and installed from its toasts", async ({ anna, openAs }) => {
  const calls: string[] = [];
  const page = await openAs(anna, {
    async prepare(page) {
      // Carries calls from the browser into the test's array. It has to exist before the bridge
      // below uses it.
      await page.exposeFunction("noteCall", (call: string) => calls.push(call));
      await page.addInitScript(`window.tolviraDesktop = { updates: {
        getStatus: () => ({ state: "available", updateInfo: { version: "2.1" } }),
        onStatus(listener) { window.pushStatus = listener; },
        async download() { await noteCall("download"); return { state: "downloading", progress: { percent: 42.6 } }; },
        async install() {
          await noteCall("install, saved: " + sessionStorage.getItem("tolvira_restart_state_v1").startsWith("{"));
          return { state: "installing" };
        },
      } }`);
    },
  });
  // Calls the listener that the app handed to `onStatus`, as the shell does when its state changes
  // without a request from the page.
  const push = (state: string) => page.evaluate(`pushStatus({ state: "${state}", updateInfo: { version: "2.1" } })`);
  const header = page.locator("header");

  await expect(header).toContainText("Доступно desktop обновление v2.1");
  await header.getByRole("button", { name: "Скачать" }).click();
  // The bridge reports 42.6 percent, which the toast rounds to 43.
  await expect(header).toContainText("Скачиваем desktop обновление 43%");
  await push("ready");
  await header.getByRole("button", { name: "Перезапустить" }).click();
  await expect(header).toContainText("Перезапускаем для desktop обновления…");
  // The second entry is put together at the moment `install` is called, so it proves that the
  // state for the restart was saved before that and not after.
  expect(calls).toEqual(["download", "install, saved: true"]);
});
