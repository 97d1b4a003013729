/*
 * Tests what needs a persistent browser profile: that the app can be installed, and that pushes
 * turn into notifications. The appPage fixture launches its own Chromium context, opens the app
 * and waits for its worker before handing over the page. Both tests then talk to the browser
 * through a DevTools session, which reports manifest errors and delivers pushes without a push
 * service.
 */
import { expect, type Page } from "@playwright/test";
import { tellWorker, waitForWorker } from "../support/device/service-worker";
import { test as base } from "../support/fixture";

/** The usual test profiles are private ones, where Chromium neither installs apps nor shows notifications. */
const test = base.extend<{ appPage: Page }>({
  appPage: async ({ playwright, launchOptions, baseURL }, use) => {
    // The context does not come from Playwright's own fixture, so the base address and the
    // permission have to be passed along for goto("/") and the notifications to work.
    const options = { ...launchOptions, baseURL, permissions: ["notifications"] };
    const context = await playwright.chromium.launchPersistentContext("", options);
    const page = await context.newPage();
    await page.goto("/");
    await waitForWorker(page);
    await use(page);
    await context.close();
  },
});

test("Chromium finds the app installable", async ({ appPage }) => {
  const devtools = await appPage.context().newCDPSession(appPage);
  expect((await devtools.send("Page.getAppManifest", {})).errors).toEqual([]);
  expect((await devtools.send("Page.getInstallabilityErrors")).installabilityErrors).toEqual([]);
});

test("a push becomes a notification, silent by the stored preference", async ({ appPage }) => {
  const devtools = await appPage.context().newCDPSession(appPage);
  // The listener is set before ServiceWorker.enable, because the existing registration is reported
  // in answer to it. An update with an empty list is passed over.
  const registered = new Promise<string>((resolve) => {
    devtools.on("ServiceWorker.workerRegistrationUpdated", ({ registrations: [registration] }) => {
      if (registration) resolve(registration.registrationId);
    });
  });
  await devtools.send("ServiceWorker.enable");
  const registrationId = await registered;
  const push = (data: string) =>
    devtools.send("ServiceWorker.deliverPushMessage", { origin: new URL(appPage.url()).origin, registrationId, data });
  const storedPrefs = () => appPage.evaluate(async () => (await caches.match("./__prefs__/notify.json"))?.json());
  const shown = () =>
    appPage.evaluate(async () => {
      const notifications = await (await navigator.serviceWorker.ready).getNotifications();
      // Notification objects cannot leave the page, so plain fields are copied. A silent value of
      // null counts as false, and sorting by title makes the order predictable.
      const all = notifications.map(({ title, body, data, silent }) => ({
        title,
        body,
        data,
        silent: silent === true,
      }));
      return all.sort((a, b) => a.title.localeCompare(b.title));
    });

  await expect.poll(storedPrefs).toEqual({ silent: false });
  // This sync push must show nothing. The next one does, and the exact list of one then shows that
  // the first left no notification.
  await push(JSON.stringify({ title: "Тихий", data: { event: "sync" } }));
  await push(JSON.stringify({ title: "Борис", body: "Привет", data: { from: "7" } }));
  const first = { title: "Борис", body: "Привет", data: { from: "7" }, silent: false };
  await expect.poll(shown).toEqual([first]);

  await tellWorker(appPage, { type: "PWA_NOTIFY_PREFS", prefs: { silent: true } });
  await expect.poll(storedPrefs).toEqual({ silent: true });
  // The next push has to start the worker afresh, so the silent preference must come from storage
  // and not from its memory.
  await devtools.send("ServiceWorker.stopAllWorkers");
  // Text that is not JSON becomes the body, under a default title and with null data.
  await push("просто текст");
  await expect
    .poll(shown)
    .toEqual([first, { title: "Новое сообщение", body: "просто текст", data: null, silent: true }]);
});
