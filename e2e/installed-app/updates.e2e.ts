import { appendFileSync } from "node:fs";
import { join } from "node:path";
import { expect, type Page } from "@playwright/test";
import { composer, openChat } from "../support/chat";
import { MEETING_URL } from "../support/device/meeting";
import { waitForWorker } from "../support/device/service-worker";
import { test } from "../support/fixture";
import { signInPage } from "../support/locators";
import { buildRelease } from "../support/release";
import { openTab, reloadAs, signIn } from "../support/sign-in";

const UNSERVED_BUILD = "9.9.9-0123456789ab";

const stored = (page: Page, key: string) => page.evaluate((name) => localStorage.getItem(name) ?? "", key);
const updateLog = (page: Page) => stored(page, "tolvira_pwa_update_log_v1");
const activeBuild = (page: Page) => stored(page, "tolvira_active_build_id_v1");

/** Puts the page on a clock that the test can wind on, and counts the documents that it loads. */
function watchLoads() {
  const loads = { count: 0, prepare };

  async function prepare(page: Page): Promise<void> {
    page.on("load", () => loads.count++);
    await page.clock.install();
  }

  return loads;
}

/** Goes in steps, so that the worker and the server, which live in real time, get their turns. */
async function letTimePass(page: Page, seconds: number): Promise<void> {
  for (let passed = 0; passed < seconds; passed += 1) await page.clock.runFor(1000);
}

async function waitForLog(page: Page, text: string): Promise<void> {
  await expect.poll(() => letTimePass(page, 1).then(() => updateLog(page)), { intervals: [50] }).toContain(text);
}

async function waitForLoads(page: Page, loads: { count: number }, count: number): Promise<void> {
  // The reload may cut a step of the clock short.
  const step = () => letTimePass(page, 1).catch(() => {});
  await expect.poll(() => step().then(() => loads.count), { intervals: [50] }).toBe(count);
}

/** The watchdog removes the installation at the first start, and starts again. */
async function waitForRecovery(page: Page): Promise<void> {
  await expect(signInPage(page)).toBeVisible();
  await expect.poll(() => page.evaluate(() => sessionStorage.getItem("tolvira_updating")).catch(() => "1")).toBeNull();
}

test("a first visit never reloads", async ({ anna, gateway, openAs }) => {
  const loads = watchLoads();
  const page = await openAs(anna, { prepare: loads.prepare });
  await waitForWorker(page);
  const buildId = await activeBuild(page);
  await waitForLog(page, `build ${buildId} ok`);
  await letTimePass(page, 60);

  expect(loads.count).toBe(1);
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
  seed.messages(boris, anna, 1);
  const loads = watchLoads();
  const page = await openAs(anna, { prepare: loads.prepare });
  await waitForWorker(page);
  await openChat(page, boris);
  gateway.loseRequest("send");
  await composer(page).fill("в пути");
  await composer(page).press("Enter");
  await gateway.waitFor("send");
  await composer(page).fill("черновик");

  const buildId = await buildRelease(info.outputPath("release"));
  gateway.serveSite(info.outputPath("release"));
  await page.evaluate(() => dispatchEvent(new Event("online")));
  await expect.poll(() => updateLog(page)).toContain(`build ${buildId}`);
  await letTimePass(page, 20);
  expect(await updateLog(page), "the user is still writing").not.toContain("auto_try");
  expect(gateway.db.messages.size).toBe(1);

  await composer(page).blur();
  await waitForLoads(page, loads, 2);
  await signIn(page, anna);
  await expect(page.locator("link[rel=manifest]")).toHaveAttribute("href", new RegExp(`v=${buildId}$`));
  await expect(composer(page)).toHaveValue("черновик");
  await expect.poll(() => [...gateway.db.messages.values()].slice(1).map(({ text }) => text)).toEqual(["в пути"]);

  await composer(page).blur();
  await waitForLog(page, `build ${buildId} ok`);
  await letTimePass(page, 60);
  expect(loads.count).toBe(2);
  expect(await stored(page, "tolvira_pwa_auto_apply_guard_v1")).toBe("");
});

test("the sign-in page moves to a new build before the password is typed", async ({ anna, gateway, openApp }, info) => {
  const loads = watchLoads();
  const page = await openApp({ prepare: loads.prepare });
  await waitForWorker(page);
  await buildRelease(info.outputPath("release"));
  gateway.serveSite(info.outputPath("release"));
  await page.evaluate(() => dispatchEvent(new Event("online")));
  await waitForLoads(page, loads, 2);

  await signIn(page, anna);
  await letTimePass(page, 30);
  expect(loads.count).toBe(2);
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
  appendFileSync(join(release, "sw.js"), WAIT_UNTIL_TOLD);
  seed.messages(boris, anna, 1);
  const loads = watchLoads();
  const page = await openAs(anna, { prepare: loads.prepare });
  await waitForWorker(page);
  await page.context().route(`${MEETING_URL}/**`, (route) => route.abort());
  await waitForLog(page, " ok");
  await (await gateway.connectAs(boris)).send({ type: "call_create", peer: anna.id, mode: "audio", local_id: "c1" });
  const decline = page.locator(".modal-call").getByRole("button", { name: "Отклонить" });
  await expect(decline).toBeVisible();

  gateway.serveSite(release);
  await page.evaluate(() => dispatchEvent(new Event("online")));
  await expect.poll(() => updateLog(page)).toContain("sw_update");
  await letTimePass(page, 10);
  expect(await updateLog(page)).not.toContain("auto_try");

  await decline.click();
  await waitForLoads(page, loads, 2);
  expect(await updateLog(page)).toContain(`auto_activate ${buildId}#ok`);
  await expect(page.locator("link[rel=manifest]")).toHaveAttribute("href", new RegExp(`v=${buildId}$`));
});

test("a worker that cannot follow the server is removed once, and the new build starts", async ({
  anna,
  gateway,
  openAs,
}, info) => {
  const release = info.outputPath("release");
  const buildId = await buildRelease(release);
  appendFileSync(join(release, "sw.js"), `addEventListener("install", (event) => event.waitUntil(Promise.reject()));`);
  const loads = watchLoads();
  const page = await openAs(anna, { prepare: loads.prepare });
  await waitForWorker(page);
  gateway.serveSite(release);
  await reloadAs(page, anna);

  const reset = () =>
    letTimePass(page, 1).then(
      () => page.url(),
      () => "",
    );
  await expect.poll(reset, { intervals: [50] }).toContain("__pwa_reset=");
  await waitForRecovery(page);
  await signIn(page, anna);
  const loadsAfterReset = loads.count;
  await letTimePass(page, 60);
  expect([loads.count, await activeBuild(page)]).toEqual([loadsAfterReset, buildId]);
});

for (const hasWorker of [true, false]) {
  test(`an announced build is waited for until it is served, ${hasWorker ? "with" : "without"} a worker`, async ({
    anna,
    gateway,
    openAs,
  }, info) => {
    const loads = watchLoads();
    let probed = false;
    const page = await openAs(anna, {
      serviceWorkers: hasWorker ? "allow" : "block",
      async prepare(page) {
        page.on("response", (response) => {
          probed ||= response.url().includes("sw.js?ts=");
        });
        await loads.prepare(page);
      },
    });
    // The check at the page's start must be over: its answer would withdraw the announcement.
    await expect.poll(() => probed).toBe(true);
    if (hasWorker) await waitForLog(page, " ok");

    gateway.push(anna, { type: "update_required", latest: UNSERVED_BUILD });
    if (!hasWorker) await page.getByRole("button", { name: "Позже" }).click();
    await waitForLog(page, `auto_wait ${UNSERVED_BUILD}`);
    await letTimePass(page, 90);
    expect(loads.count).toBe(1);

    const buildId = await buildRelease(info.outputPath("release"));
    gateway.serveSite(info.outputPath("release"));
    await page.evaluate(() => dispatchEvent(new Event("online")));
    await waitForLoads(page, loads, 2);
    await signIn(page, anna);
    await letTimePass(page, 60);
    expect([loads.count, await activeBuild(page)]).toEqual([2, buildId]);
  });
}

test("a forced update with nothing newer restarts in the same chat", async ({ anna, boris, seed, openAs }) => {
  seed.messages(boris, anna, 1);
  const loads = watchLoads();
  const page = await openAs(anna, { prepare: loads.prepare });
  await waitForWorker(page);
  await openChat(page, boris);
  await composer(page).fill("черновик");
  await page.keyboard.press("F2");
  await page.getByRole("button", { name: "Принудительно обновить PWA" }).click();

  await waitForRecovery(page);
  await expect.poll(() => loads.count).toBeGreaterThan(1);
  await waitForWorker(page);
  await signIn(page, anna);
  expect(await updateLog(page)).toContain("force_reload manual_force");
  await page.keyboard.press("Escape");
  await expect(composer(page)).toHaveValue("черновик");
});

test("a worker removed beside another open tab comes back whole, and the app starts offline", async ({ openApp }) => {
  const page = await openApp();
  await waitForWorker(page);
  await waitForWorker(await openTab(page));

  await page.evaluate(async () => {
    await (await navigator.serviceWorker.getRegistration())?.unregister();
    for (const name of await caches.keys()) await caches.delete(name);
  });
  await page.reload();
  await waitForWorker(page);
  const cachedApp = () => page.evaluate(async () => Boolean(await caches.match("./boot.js")));
  await expect.poll(cachedApp).toBe(true);

  await page.context().setOffline(true);
  await page.reload();
  await expect(page.locator("#auth-pages")).toBeVisible();
});

test("the desktop shell's update is downloaded and installed from its toasts", async ({ anna, openAs }) => {
  const calls: string[] = [];
  const page = await openAs(anna, {
    async prepare(page) {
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
  const push = (state: string) => page.evaluate(`pushStatus({ state: "${state}", updateInfo: { version: "2.1" } })`);
  const header = page.locator("header");

  await expect(header).toContainText("Доступно desktop обновление v2.1");
  await header.getByRole("button", { name: "Скачать" }).click();
  await expect(header).toContainText("Скачиваем desktop обновление 43%");
  await push("ready");
  await header.getByRole("button", { name: "Перезапустить" }).click();
  await expect(header).toContainText("Перезапускаем для desktop обновления…");
  expect(calls).toEqual(["download", "install, saved: true"]);
});
