/*
 * Checks how pages get, share, hand over and regain their connection, and that the user's work
 * outlasts the gaps. Among the tabs of one browser the leader holds the socket and followers hear
 * through it; the tests read the role from a global of the page. They cause trouble with the test
 * gateway, request routes and the pages' visibility, and then wait for the pages to recover by
 * themselves. In the gateway's records, an auth frame with a session is a resumed sign-in, and one
 * without it is a sign-in with the password.
 */
import { expect, type Page, type WebSocket } from "@playwright/test";
import { composer, openChat, say } from "../support/chat";
import { changeNetwork } from "../support/device/network";
import { setTabHidden, switchTab } from "../support/device/visibility";
import { shareFile } from "../support/files";
import { test } from "../support/fixture";
import { chatRow, line, signInPage, statusLine } from "../support/locators";
import { chooseFromMenu } from "../support/menus";
import { openTab, signIn } from "../support/sign-in";
import { PASSWORD } from "../support/test-gateway";

/** Enough for a connection without news to be in doubt. */
const SILENCE_MS = 5500;

const submitButton = (page: Page) => signInPage(page).locator("button[type=submit]");

/**
 * The role is polled because it changes hands some time after its cause. Callers give a longer
 * limit where the old connection must first be found dead.
 */
async function expectRole(page: Page, role: string, timeout = 10_000): Promise<void> {
  await expect.poll(() => page.evaluate("globalThis.__tolvira_net_role"), { timeout }).toBe(role);
}

test("a new user registers once, and their session is kept in no storage and no cookie", async ({
  openApp,
  gateway,
}) => {
  const page = await openApp();
  await expect(submitButton(page)).toBeEnabled();
  await page.locator("#auth-pw1").fill(PASSWORD);
  await page.locator("#auth-pw2").fill(PASSWORD);
  // The second click of the pair must not register a second user, which the count of register
  // frames below confirms.
  await submitButton(page).dblclick();
  await expect(signInPage(page)).toBeHidden();
  expect(gateway.received("register")).toHaveLength(1);
  await gateway.waitFor("client_info");

  gateway.dropSockets();
  // Registration sends no auth frame, so this one belongs to the reconnection, and it has to carry
  // the session.
  const token = String((await gateway.waitFor("auth"))?.session);
  // String turns a missing session into "undefined", which has nine characters, so the length
  // check catches that case too.
  expect(token.length).toBeGreaterThanOrEqual(16);
  await expect(signInPage(page)).toBeHidden();
  const stored = await page.evaluate(() => JSON.stringify([localStorage, sessionStorage, document.cookie]));
  // Finding the user id shows that the dump really holds the app's entries. Only then does the
  // missing token mean anything.
  expect(stored).toContain("tolvira_user_id");
  expect(stored).not.toContain(token);

  // A reload clears the page's memory, the one place where the session was, so the user has to
  // confirm the sign-in.
  await page.reload();
  await expect(page.getByRole("heading", { name: "Продолжить вход" })).toBeVisible();
});

test("a wrong password is explained and keeps what was typed; a handle signs in", async ({ openApp, anna }) => {
  const page = await openApp();
  await expect(submitButton(page)).toBeEnabled();
  await page.getByRole("button", { name: "Вход", exact: true }).click();
  await page.locator("#auth-id").fill("@anna");
  await page.locator("#auth-pw").fill("not the password");
  await page.keyboard.press("Enter");

  await expect(signInPage(page).getByText("Неверный пароль")).toBeVisible();
  await expect(page.locator("#auth-id")).toHaveValue("@anna");
  await expect(page.locator("#auth-pw")).toHaveValue("not the password");

  // Only the password is typed anew; the handle from the failed attempt is used again. The id in
  // the header then shows that the handle led to the right account.
  await page.locator("#auth-pw").fill(PASSWORD);
  await page.keyboard.press("Enter");
  await expect(signInPage(page)).toBeHidden();
  await expect(page.locator(".hdr-left")).toContainText(anna.id);
});

test("an outage leaves the chats open to read and write in, and ends without a password", async ({
  openAs,
  anna,
  boris,
  seed,
  gateway,
}) => {
  seed.message(anna, boris, "Выхажу");
  // The clock has to be installed before the app sets its timers, so that runFor can later fire
  // five seconds' worth of them without the wait.
  const page = await openAs(anna, { prepare: (page) => page.clock.install() });
  await openChat(page, boris);
  await chooseFromMenu(line(page, "Выхажу"), "msg_edit");
  const comeBack = gateway.goDown();
  await expect(statusLine(page)).toContainText("Нет соединения");
  await page.clock.runFor(5000);
  await expect(signInPage(page)).toBeHidden();

  await say(page, "Выхожу");
  // An edit can't be made during the outage, so its text stays in the composer. A new message is
  // taken at once and shown as a line.
  await expect(composer(page)).toHaveValue("Выхожу");
  await page.getByRole("button", { name: "Отменить редактирование" }).click();
  await say(page, "В метро");
  await expect(line(page, "В метро")).toBeVisible();

  comeBack();
  // toMatchObject also compares the length of the array. Exactly one message may go out: the
  // attempted edit must not become a second one, nor may the waiting one be sent twice.
  await expect.poll(() => gateway.received("send"), { timeout: 15_000 }).toMatchObject([{ text: "В метро" }]);
  // The first auth is the sign-in with the password, the second the resumption after the outage.
  expect(gateway.received("auth").map((frame) => "session" in frame)).toEqual([false, true]);
});

test("a change of networks leaves no dead connection behind", async ({ openAs, anna, boris, seed, gateway }) => {
  const page = await openAs(anna);
  gateway.goSilent();
  await changeNetwork(page);
  seed.message(boris, anna, "Ты где?", { live: true });
  await expect(chatRow(page, boris.id)).toContainText("Ты где?");
});

test("where the browser wrongly says that there is no network, messages and photos come all the same", async ({
  openAs,
  anna,
  boris,
  seed,
  gateway,
}) => {
  await seed.picture(boris, anna);
  // A property on the navigator object itself hides the inherited getter. It isn't writable, so
  // the answer stays false throughout.
  const beOffline = () => Object.defineProperty(navigator, "onLine", { value: false });
  const page = await openAs(anna, { prepare: (page) => page.addInitScript(beOffline) });
  await openChat(page, boris);
  await expect(page.locator(".chat-lines img").first()).toBeVisible();
  // The photo came over the first connection. The message now needs a new one, which the page must
  // open in spite of onLine.
  gateway.dropSockets(anna);
  seed.message(boris, anna, "Ты где?", { live: true });
  await expect(line(page, "Ты где?")).toBeVisible();
});

test("an edit and a block that were lost with the connection are made after the next sign-in", async ({
  openAs,
  anna,
  boris,
  seed,
  gateway,
}) => {
  seed.message(anna, boris, "Встреча в 7");
  const page = await openAs(anna);
  await openChat(page, boris);
  await chooseFromMenu(line(page, "Встреча в 7"), "msg_edit");
  // Set before the edit is submitted, since it concerns a request that is yet to come.
  gateway.loseRequest("message_edit", anna);
  await say(page, "Встреча в 9");
  // The connection may drop only after the request has reached the gateway. Otherwise this would
  // test a request that was never sent.
  await gateway.waitFor("message_edit", anna);
  gateway.loseRequest("block_set", anna);
  await chooseFromMenu(chatRow(page, boris.id).first(), "block_toggle");
  await gateway.waitFor("block_set", anna);

  gateway.dropSockets(anna);
  await expect(line(page, "Встреча в 9")).toBeVisible();
  // The collection is copied anew on each poll and compared as a list, which must hold Boris's id
  // and nothing else.
  await expect.poll(() => [...anna.blocked]).toEqual([boris.id]);
});

test("two tabs share one socket, and the lead moves when its owner hides or closes", async ({
  openAs,
  anna,
  gateway,
}) => {
  const first = await openAs(anna);
  // Without a user the new tab stays signed out, so the listener below is in place before the
  // sign-in that might open a socket.
  const second = await openTab(first);
  let socketsOfSecond = 0;
  second.on("websocket", () => socketsOfSecond++);
  await signIn(second, anna);
  await expectRole(second, "follower");

  // One push has to show in both tabs, though the second has no socket of its own: it hears the
  // news through the first.
  gateway.push(anna, { type: "sessions_logout_others_result", ok: true, count: 3 });
  for (const tab of [first, second]) await expect(statusLine(tab)).toHaveText("Другие устройства отключены: 3.");
  expect(socketsOfSecond).toBe(0);

  // Password sign-ins are left out of this count. It goes from 0 to 1 when the second tab takes
  // the lead, and to 2 when the first gets it back.
  const resumes = () => gateway.received("auth").filter((frame) => "session" in frame).length;
  await setTabHidden(first, true);
  await expectRole(second, "leader");
  await expect.poll(resumes).toBe(1);
  for (const tab of [first, second]) await expect(signInPage(tab)).toBeHidden();
  expect(socketsOfSecond).toBe(1);

  await setTabHidden(first, false);
  await second.close();
  await expectRole(first, "leader");
  await expect.poll(resumes).toBe(2);
  await expect(signInPage(first)).toBeHidden();
});

for (const event of ["pageshow", "focus"])
  test(`a phone that reports only "${event}" when it comes back to the app is connected again`, async ({
    openAs,
    anna,
    boris,
    seed,
  }) => {
    const page = await openAs(anna, { phone: true });
    await setTabHidden(page, true);
    await page.evaluate((name) => {
      // Changes what the document reports without a visibilitychange event, so the one event sent
      // next is all the app has to go by.
      Object.defineProperty(document, "visibilityState", { value: "visible" });
      window.dispatchEvent(new Event(name));
    }, event);
    seed.message(boris, anna, "Ты где?", { live: true });
    await expect(chatRow(page, boris.id)).toContainText("Ты где?");
  });

test("a page connects while the app's code is loading, and leaves the connection to others if it never comes", async ({
  openApp,
  pageErrors,
}) => {
  // Does nothing until the request for the app's code is caught. The route then leaves that
  // request pending and puts its abort here, so the test decides when loading fails.
  let failApp = () => {};
  const opened: WebSocket[] = [];
  const page = await openApp({
    async prepare(page) {
      page.on("websocket", (socket) => opened.push(socket));
      await page.route("**/assets/app-*.js", (route) => {
        failApp = () => void route.abort();
      });
    },
  });
  await expectRole(page, "leader");
  // One entry that is false means that a single socket was opened and is still open.
  await expect.poll(() => opened.map((socket) => socket.isClosed())).toEqual([false]);
  await expect(page.locator(".app")).toHaveCount(0);

  failApp();
  await expectRole(page, "follower");
  // splice takes the errors out of the list as it reads them, so the expected one does not stay
  // behind in pageErrors.
  await expect.poll(() => pageErrors.splice(0).join()).toContain("/assets/app-");
});

test("a page whose start fails leaves the connection to the other tabs", async ({ openApp, pageErrors }) => {
  // The first readystatechange comes when the document is parsed, before deferred scripts run, so
  // the app finds no element to start in. The event comes again once loading is complete, when the
  // optional call has nothing left to remove.
  const removeApp = () => document.addEventListener("readystatechange", () => document.getElementById("app")?.remove());
  const broken = await openApp({
    async prepare(page) {
      // The watchdog would reload the page.
      await page.route("**/boot.js", (route) => route.abort());
      await page.addInitScript(removeApp);
    },
  });
  await expect.poll(() => pageErrors.splice(0).join()).toContain("#app");
  // The broken page is still open, so the new tab can lead only if that page has let go of the
  // connection.
  await expectRole(await openTab(broken), "leader");
});

test("a hidden tab that the browser has frozen keeps no other from taking the lead", async ({ openAs, anna }) => {
  const leader = await openAs(anna);
  // The tabs are opened one after the other, the frozen one first. If the order of opening decides
  // who is next to lead, the frozen tab comes before the other.
  const [frozen, next] = [await openTab(leader, anna), await openTab(leader, anna)];
  await setTabHidden(frozen, true);
  // Like a frozen page, one that the debugger has paused runs no more code.
  const debug = await frozen.context().newCDPSession(frozen);
  await debug.send("Debugger.enable");
  await debug.send("Debugger.pause");
  await setTabHidden(leader, true);
  // Detaching lets the paused page run again, whether or not the expectation holds.
  await expectRole(next, "leader").finally(() => debug.detach());
});

for (const [when, pauseMs] of [
  ["at once", 0],
  ["after a while", SILENCE_MS],
] as const) {
  test(`who returns ${when} to another tab than the one that sends a file doesn't wait on its dead connection`, async ({
    openAs,
    anna,
    boris,
    seed,
    gateway,
  }) => {
    seed.message(anna, boris, "Привет");
    const sender = await openAs(anna);
    const reader = await openTab(sender, anna);
    await openChat(sender, boris);
    await setTabHidden(reader, true);
    // The promise's own resolve function serves as the route handler. The first upload request
    // settles the promise and is never answered, so the sender remains busy with its file.
    const begun = new Promise((reached) => void sender.context().route("**/uploads/*", reached));
    await shareFile(sender, "report.pdf", "application/pdf", Buffer.alloc(1000));
    await begun;
    await setTabHidden(sender, true);
    await reader.waitForTimeout(pauseMs);
    const signedOut = await openTab(sender);
    await expect(submitButton(signedOut)).toBeEnabled();
    // The sender is hidden and another tab is in view, yet it keeps the lead because its upload is
    // unfinished. That is the state in which its connection now goes dead.
    await expectRole(sender, "leader");

    gateway.goSilent();
    await switchTab(signedOut, reader);
    await expectRole(reader, "leader", 20_000);
    await expectRole(sender, "follower");
    // The role alone would not show that the reader's connection works; a message that arrives
    // does.
    seed.message(boris, anna, "Ты где?", { live: true });
    await expect(chatRow(reader, boris.id)).toContainText("Ты где?");
  });
}

test("a window goes on with its session while a signed-out one has the connection", async ({ openAs, anna }) => {
  const first = await openAs(anna);
  const signedOut = await openTab(first);
  // Hiding the first window hands the lead to the tab without a user, so the connection passes to
  // a page that has no session.
  await setTabHidden(first, true);
  await expectRole(signedOut, "leader");
  await expect(submitButton(signedOut)).toBeEnabled();

  await setTabHidden(first, false);
  await expect(signInPage(first)).toBeHidden();
  // The first window does not take the lead back when it returns. It must stay signed in as a
  // follower of the signed-out tab.
  await expectRole(first, "follower");
});

test("a duplicated tab, which inherits its source's id, still hears the leader", async ({ openAs, anna }) => {
  const source = await openAs(anna);
  // A window opened by a page starts with a copy of that page's sessionStorage, which is how the
  // twin gets the same id. Both promises start together so that the popup event isn't missed, and
  // void keeps evaluate from returning the window object.
  const [twin] = await Promise.all([source.waitForEvent("popup"), source.evaluate(() => void window.open("/"))]);
  await signIn(twin, anna);
  await expectRole(twin, "follower");
  const instanceId = (tab: Page) => tab.evaluate(() => sessionStorage.getItem("tolvira_instance_id_v1"));
  // Confirms the premise: with different ids, the role seen above would say nothing about
  // duplicated tabs.
  expect(await instanceId(twin)).toBe(await instanceId(source));
});
