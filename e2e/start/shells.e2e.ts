/*
 * Runs the web app inside imitated desktop and Android shells, which are objects placed on
 * `window` before the app starts. The desktop shell keeps its state in the test process and lends
 * its methods to the page; the Android one only supplies configuration. The tests then compare the
 * sockets the page opened, the messages the gateway received and the number of service workers
 * with what such a shell needs.
 */
import { expect, type Page } from "@playwright/test";
import { test } from "../support/fixture";
import { signInPage } from "../support/locators";
import { signIn } from "../support/sign-in";

/** The gateway under another name than the one that the page would choose by itself. */
const shellGatewayUrl = (port: number) => `ws://127.0.0.1:${port}/ws`;

const countWorkers = (page: Page) =>
  page.evaluate(async () => (await navigator.serviceWorker.getRegistrations()).length);

/**
 * Has to be called before the app opens its connection, since the event reports only sockets
 * created after the listener is added.
 */
function recordSockets(page: Page, urls: string[]): void {
  page.on("websocket", (socket) => urls.push(socket.url()));
}

/** A desktop shell. Its keychain lives outside the page, so it outlasts a reload. */
function createDesktopShell(gatewayUrl: string) {
  // The test reads and changes this object directly while the page reaches it through the methods
  // below, so setting `acceptsFinger` takes effect at the next prompt.
  const shell = { token: null as string | null, acceptsFinger: true, prompts: [] as string[], sockets: [] as string[] };
  const methods = {
    saveSessionToken: (token: string) => void Object.assign(shell, { token }),
    clearSessionToken: () => void Object.assign(shell, { token: null }),
    hasSessionToken: () => ({ available: shell.token !== null, touchId: true }),
    unlockSession(prompt: string) {
      shell.prompts.push(prompt);
      return shell.acceptsFinger ? { ok: true, token: shell.token } : { ok: false };
    },
  };

  async function prepare(page: Page): Promise<void> {
    recordSockets(page, shell.sockets);
    for (const [name, method] of Object.entries(methods)) await page.exposeFunction(name, method);
    // The list of method names turns into shorthand properties, as in `{ saveSessionToken,
    // clearSessionToken }`, and each name refers to the function exposed on `window` just above.
    // Both the exposed functions and this script are applied again on a reload.
    await page.addInitScript(
      `window.tolviraDesktop = { config: { gatewayUrl: "${gatewayUrl}" }, features: { touchId: true }, ${Object.keys(methods)} }`,
    );
  }

  return { shell, prepare };
}

function prepareAndroidShell(page: Page, config: { gatewayUrl: string; publicBaseUrl: string }) {
  // The function is serialised and run in the page, where it cannot see this scope, so the
  // configuration travels as an argument.
  return page.addInitScript((given) => {
    const tolviraRuntime = { getPlatform: () => "android", isNative: () => true };
    Object.assign(window, { tolviraRuntime, tolviraNative: { config: given } });
  }, config);
}

test("the desktop shell names the gateway, keeps the session behind Touch ID, and forgets it at logout", async ({
  anna,
  gateway,
  loopback,
  openAs,
}) => {
  const { shell, prepare } = createDesktopShell(shellGatewayUrl(loopback.port));
  const page = await openAs(anna, { prepare });
  expect(shell.sockets).toEqual([shellGatewayUrl(loopback.port)]);
  await expect.poll(() => shell.token).not.toBeNull();

  await page.reload();
  await expect(signInPage(page).locator("button[type=submit]")).toBeEnabled();
  const touchId = signInPage(page).getByRole("button", { name: "Touch ID" });
  shell.acceptsFinger = false;
  await touchId.click();
  await expect(signInPage(page).getByText("Не удалось войти по Touch ID. Используйте пароль.")).toBeVisible();

  shell.acceptsFinger = true;
  await touchId.click();
  await expect(signInPage(page)).toBeHidden();
  // The refused attempt and the accepted one each asked once.
  expect(shell.prompts).toEqual(["Войти в Толвиру", "Войти в Толвиру"]);
  // The first `auth` came from the sign-in by `openAs`. After it there is exactly one more,
  // carrying the stored token, so the refused finger sent nothing to the gateway.
  expect(gateway.received("auth").slice(1)).toEqual([{ type: "auth", session: shell.token }]);
  expect(await countWorkers(page)).toBe(0);

  await page.getByRole("button", { name: "выход (F10)" }).click();
  await expect.poll(() => shell.token).toBeNull();
});

test("the Android shell names the gateway, holds a socket of its own, and updates through its package", async ({
  anna,
  gateway,
  loopback,
  openApp,
}) => {
  const config = { gatewayUrl: shellGatewayUrl(loopback.port), publicBaseUrl: "https://releases.test/app" };
  const sockets: string[] = [];
  const page = await openApp({
    phone: true,
    prepare(opened) {
      recordSockets(opened, sockets);
      return prepareAndroidShell(opened, config);
    },
  });
  await signIn(page, anna);
  expect(sockets).toEqual([config.gatewayUrl]);
  expect(await page.evaluate("globalThis.__tolvira_net_role")).toBeUndefined();
  expect(await gateway.waitFor("client_info")).toMatchObject({ native_platform: "android" });
  expect(await countWorkers(page)).toBe(0);

  gateway.push(anna, { type: "update_required", latest: "9.0.0-0123456789ab", latest_android_version_name: "1.2.0" });
  const prompt = page.getByRole("dialog", { name: "Доступно обновление приложения" });
  await expect(prompt).toContainText("Доступна версия 1.2.0.");

  // Set on the context because the download opens in a new page, which a route on `page` would not
  // cover.
  await page.context().route("https://releases.test/**", (route) => route.fulfill({ body: "" }));
  // The wait starts before the click, otherwise the popup could open unnoticed.
  const opened = page.waitForEvent("popup");
  await prompt.getByRole("button", { name: "Обновить приложение" }).click();
  await expect(await opened).toHaveURL("https://releases.test/app/downloads/android/tolvira-android-debug.apk");
  await expect(prompt).toBeHidden();
});
