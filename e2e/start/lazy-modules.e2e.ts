/*
 * Makes the chunks that the app loads on demand fail or arrive late, and checks what the user
 * keeps meanwhile: typed fields, the session, an upload, the right message under a menu. The chunk
 * routes are installed in `prepare`, before the page can ask for the code, and `unroute` is how a
 * test lets a later attempt succeed. Counting document loads tells a page that reloaded itself
 * from one that stayed.
 */
import { expect, type Page, type Route } from "@playwright/test";
import { openChat, showTabOf } from "../support/chat";
import { withoutServiceWorker } from "../support/device/service-worker";
import { newestDigest, sha256, shareFile } from "../support/files";
import { test } from "../support/fixture";
import { chatRow, line, statusLine } from "../support/locators";
import { menu, menuItem, openMenuOn } from "../support/menus";
import { signIn } from "../support/sign-in";
import { PASSWORD } from "../support/test-gateway";

const SHARED_CHUNK = "**/assets/app-shared-*";

test("when the code that lazy parts share does not load, the page reloads, and later fetches it again", async ({
  anna,
  boris,
  seed,
  openApp,
}) => {
  seed.message(boris, anna, "Привет");
  let loads = 0;
  const page = await openApp({
    async prepare(page) {
      // Requests that a service worker handles do not pass through `page.route`, so with one at
      // work the chunk could load in spite of the route.
      await withoutServiceWorker(page);
      page.on("domcontentloaded", () => loads++);
      await page.route(SHARED_CHUNK, (route) => route.abort());
    },
  });
  // The first opening counts as 1 and the test never reloads, so anything above that is the page's
  // own doing.
  await expect.poll(() => loads).toBeGreaterThan(1);
  await signIn(page, anna);
  // Lifted only after the sign-in, so the chat below can open only with code that is fetched
  // again.
  await page.unroute(SHARED_CHUNK);
  await openChat(page, boris);
});

/** Opens the app over a slow network: the code that lazy parts share is on its way until `failCode` is called. */
async function openWithSlowCode(openApp: (options: { prepare: (page: Page) => Promise<void> }) => Promise<Page>) {
  let loads = 0;
  let abort = () => {};
  // The executor runs at once, so `abort` is already the resolver when the route below is
  // installed.
  const aborted = new Promise<void>((resolve) => {
    abort = resolve;
  });
  const page = await openApp({
    async prepare(page) {
      await withoutServiceWorker(page);
      page.on("domcontentloaded", () => loads++);
      // Requests made before `failCode` wait on one promise and fail together; any made after it,
      // until the route is removed, fail at once.
      await page.route(SHARED_CHUNK, (route) => aborted.then(() => route.abort()));
    },
  });

  async function failCode(): Promise<void> {
    // The wait for the message starts before the abort, or a quick failure could be logged
    // unheard. The route goes only after the message, so the failure is certain to have happened
    // by then.
    const failure = page.waitForEvent("console", (message) => message.text().startsWith("A module failed to load"));
    abort();
    await failure;
    await page.unroute(SHARED_CHUNK);
  }

  return { page, failCode, countLoads: () => loads };
}

test("code that does not load leaves alone what is typed to sign in", async ({ anna, openApp }) => {
  const { page, failCode, countLoads } = await openWithSlowCode(openApp);
  await page.getByRole("button", { name: "Вход", exact: true }).click();
  await page.getByLabel("ID или @логин").fill("@anna");
  // Falls between the two fields on purpose: a reload here would take the typed login with it.
  await failCode();
  await page.locator("#auth-pw").fill(PASSWORD);
  await page.keyboard.press("Enter");
  await expect(page.locator(".hdr-left")).toContainText(anna.id);
  expect(countLoads()).toBe(1);
});

test("a network that breaks while code is loading costs nobody their session", async ({
  anna,
  boris,
  seed,
  gateway,
  openApp,
}) => {
  seed.message(boris, anna, "Привет");
  const { page, failCode, countLoads } = await openWithSlowCode(openApp);
  await signIn(page, anna);
  const comeBack = gateway.goDown();
  await expect(statusLine(page)).toContainText("Нет соединения");
  // The chunk fails while the gateway is still down. After `comeBack` the chat is opened with no
  // second sign-in, so the session must have lasted through both failures.
  await failCode();
  comeBack();
  await openChat(page, boris);
  expect(countLoads()).toBe(1);
});

test("a part of the app that does not load costs nobody the file that they are sending", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  seed.message(boris, anna, "Привет");
  const page = await openAs(anna, {
    async prepare(page) {
      await withoutServiceWorker(page);
      await page.route(/menu-actions-/, (route) => route.abort());
    },
  });
  await openChat(page, boris);
  const bytes = Buffer.from("%PDF-1.4");
  // The route's handler is the promise's resolver, so the first upload request is caught and stays
  // pending until `continue` is called on it. With `times: 1` later uploads are not held.
  const upload = new Promise<Route>((reached) => void page.route("**/uploads/*", reached, { times: 1 }));
  await shareFile(page, "report.pdf", "application/pdf", bytes);
  const request = await upload;
  await line(page, "Привет").click({ button: "right" });
  await expect(statusLine(page)).toHaveText("Не удалось загрузить часть приложения");
  // The upload is still under way when the menu's code fails. A reload at that point would have
  // dropped it, and the digest would never match.
  await request.continue();
  await expect.poll(() => newestDigest(gateway)).toBe(sha256(bytes));
});

/** Keeps a part of the app from loading, in a tab that has used up its one recovery reload. */
async function withoutPart(page: Page, chunk: string | RegExp): Promise<void> {
  await withoutServiceWorker(page);
  // Init scripts run in each new document before its own scripts, so the mark is there by the time
  // the app first looks for it.
  await page.addInitScript(() => sessionStorage.setItem("tolvira_lazy_import_recover_v1", "1"));
  await page.route(chunk, (route) => route.abort());
}

test("a chat whose code cannot load says so, is not fetched in a rush, and opens once it can", async ({
  anna,
  boris,
  gateway,
  openAs,
}) => {
  const chunk = /open-chat-/;
  const fetches: string[] = [];
  const page = await openAs(anna, {
    async prepare(page) {
      page.on("request", (request) => chunk.test(request.url()) && fetches.push(request.url()));
      await withoutPart(page, chunk);
    },
  });
  await showTabOf(page, boris);
  await chatRow(page, boris.id).click();
  await expect(page.getByText("Не удалось загрузить чат")).toBeVisible();
  await expect(statusLine(page)).toHaveText("Не удалось загрузить часть приложения");

  // Copies the number, while the array goes on growing. If 2 requests were made so far, the three
  // messages may bring it to 4 at most; a fetch for each message would make it 5.
  const { length } = fetches;
  const other = await gateway.connectAs(boris);
  for (const text of ["Раз", "Два", "Три"]) await other.send({ type: "send", to: anna.id, text });
  await expect(chatRow(page, boris.id)).toContainText("Три");
  expect(fetches.length - length).toBeLessThan(3);

  // Nothing is clicked after this: the open chat has to fetch its code again by itself.
  await page.unroute(chunk);
  // On a busy machine the pauses between the attempts have grown by now.
  await expect(line(page, "Три")).toBeVisible({ timeout: 35_000 });
  await expect(statusLine(page)).not.toHaveText("Не удалось загрузить часть приложения");
});

test("a dialog whose code cannot load is closed by a button on a phone", async ({ anna, boris, seed, openAs }) => {
  // Spreading a string splits it by code points, so each emoji stays whole where an index would
  // cut it in half. The 13 fruits come from 13 users, fan0 to fan12.
  const fans = [..."🍎🍏🍐🍊🍋🍌🍉🍇🍓🍈🍒🍑🥭"].map((fruit, index) => [seed.user(`fan${index}`), fruit] as const);
  seed.message(boris, anna, "Фрукты", { reactions: fans.map(([fan, fruit]) => [fan, fruit]) });
  const page = await openAs(anna, { phone: true, prepare: (page) => withoutPart(page, /secondary-dialogs-/) });
  await openChat(page, boris);
  await page.getByRole("button", { name: "Показать все реакции" }).tap();
  await expect(page.getByText("Не удалось загрузить окно")).toBeVisible();
  await page.getByRole("button", { name: "Закрыть", exact: true }).tap();
  await expect(line(page, "Фрукты")).toBeVisible();
});

test("a menu item that waits for its code does not act on the message of the next menu", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  for (const text of ["Раз", "Два"]) seed.message(boris, anna, text);
  let deliverCode = () => {};
  const held = new Promise<void>((resolve) => {
    deliverCode = resolve;
  });
  const page = await openAs(anna, {
    async prepare(page) {
      await withoutServiceWorker(page);
      await page.route(/menu-actions-/, (route) => held.then(() => route.continue()));
    },
  });
  await openChat(page, boris);
  await openMenuOn(line(page, "Раз"));
  // The code for this item is still held, so the click stays unanswered while the menu is closed
  // and another is opened.
  await menuItem(page, "msg_delete_local").click();
  await page.keyboard.press("Escape");
  await expect(menu(page)).toBeHidden();

  await openMenuOn(line(page, "Два"));
  // Has to listen before the code is released, or the response could pass unnoticed.
  const arrived = page.waitForResponse(/menu-actions-/);
  deliverCode();
  await arrived;
  await menuItem(page, "msg_reply").click();
  await expect(menu(page)).toBeHidden();
  // Both messages must still be there: the abandoned deletion may hit neither its own message nor
  // the one whose menu was open when the code came.
  await expect(line(page, "Раз")).toBeVisible();
  await expect(line(page, "Два")).toBeVisible();
});

test("the panel beside a chat is tried again whenever it is opened", async ({ anna, boris, seed, openAs }) => {
  seed.message(boris, anna, "Привет");
  const chunk = /contact-page-/;
  const page = await openAs(anna, { prepare: (page) => withoutPart(page, chunk) });
  await openChat(page, boris);
  await page.locator(".chat-info-btn").click();
  await expect(page.getByText("Не удалось загрузить панель")).toBeVisible();

  await page.unroute(chunk);
  // The failed panel is closed and opened anew, as it is the opening that starts another attempt.
  await page.getByRole("button", { name: "Закрыть панель" }).click();
  await page.locator(".chat-info-btn").click();
  await expect(page.locator(".right-col .page")).toContainText("@boris");
});
