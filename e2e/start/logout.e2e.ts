/*
 * Ends sessions by logout, by the server or by a dropped connection, and checks both sides: what
 * the page and its storage still hold, and which frames the gateway has received. Races are staged
 * in a fixed order: `holdReplies` first, then the action that asks, a wait until the gateway has
 * the request, the user's next move, and `deliver` after it. Accounts follow one another in the
 * same browser, so whatever the first leaves behind is within reach of the second. Seeded phrases
 * serve as markers to search for.
 */
import { expect, type Page } from "@playwright/test";
import { composer, openChat, openChatToWrite, say } from "../support/chat";
import { test } from "../support/fixture";
import { chatRow, signInPage, statusLine } from "../support/locators";
import { chooseFromMenu } from "../support/menus";
import { openTab, signIn } from "../support/sign-in";
import { PASSWORD } from "../support/test-gateway";
import { openFilesPage } from "../support/viewer";

const farewell = (page: Page) => page.getByRole("dialog", { name: "Выход" });

/**
 * Returns as soon as the farewell is visible, which does not depend on the server: it works
 * offline too. A test that needs the session gone on the server has to poll the gateway
 * afterwards.
 */
async function logOut(page: Page): Promise<void> {
  await page.keyboard.press("F10");
  await expect(farewell(page)).toBeVisible();
}

/** All that the page holds, hidden elements and the values of fields included. */
function wholePage(page: Page): Promise<string> {
  // A field's current value is a property and does not show in `outerHTML`, so typed text is added
  // separately.
  return page.evaluate(() => {
    const fields = [...document.querySelectorAll<HTMLInputElement>("input, textarea")];
    return [document.documentElement.outerHTML, ...fields.map((field) => field.value)].join("\n");
  });
}

test("a logout ends the session for good, and the same user comes back to their draft", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  seed.message(boris, anna, "Привет");
  const page = await openAs(anna);
  await openChat(page, boris);
  await composer(page).fill("Недописанное");

  await logOut(page);
  await expect(farewell(page)).toContainText(anna.id);
  await expect.poll(() => gateway.db.sessions.size).toBe(0);

  // Set up before the sockets are dropped, so the new one cannot be missed. It resolves at the
  // first frame that the server sends over the new socket.
  const reconnected = page.waitForEvent("websocket").then((socket) => socket.waitForEvent("framereceived"));
  gateway.dropSockets();
  await reconnected;
  await expect(farewell(page)).toContainText("Вы вышли из аккаунта");
  await farewell(page).getByRole("button", { name: "Войти снова" }).click();
  await expect(page.locator("#auth-id")).toHaveValue(anna.id);
  await page.locator("#auth-pw").fill(PASSWORD);
  await page.keyboard.press("Enter");

  await openChat(page, boris);
  await expect(composer(page)).toHaveValue("Недописанное");
  // An `auth` frame that carries `session` is an attempt to resume. After the logout and the
  // reconnection there must have been none; the sign-in with a password does not count.
  expect(gateway.received("auth").filter((frame) => "session" in frame)).toEqual([]);
});

test("a session that the server ends amid a word costs no letter of it", async ({ anna, boris, gateway, openAs }) => {
  const page = await openChatToWrite(await openAs(anna), boris);
  await page.keyboard.type("Недописанное");
  // Comes straight after the last keystroke, so a draft that is saved only after a pause in typing
  // would lose its end.
  gateway.push(anna, { type: "session_replaced" });
  await signIn(page, anna);
  await openChatToWrite(page, boris);
  await expect(composer(page)).toHaveValue("Недописанное");
});

test("a logout from a long chat asks for none of its history", async ({ anna, boris, seed, gateway, openAs }) => {
  seed.messages(boris, anna, 300);
  const page = await openAs(anna);
  // By the second time everything that a logout resets has been loaded.
  for (const time of ["first", "second"]) {
    await openChat(page, boris);
    // The gateway's list keeps growing over both rounds, so the count is taken anew in each, after
    // the chat has opened and before the logout.
    const asked = gateway.received("history").length;
    await logOut(page);
    await expect.poll(() => gateway.db.sessions.size).toBe(0);
    await expect(farewell(page), `the ${time} farewell`).toContainText("Вы вышли из аккаунта");
    expect(gateway.received("history")).toHaveLength(asked);
    await farewell(page).getByRole("button", { name: "Войти снова" }).click();
    await signIn(page, anna);
  }
});

for (const role of ["leader", "follower"] as const) {
  test(`a logout in the ${role} tab signs out the other one, and reaches the server once`, async ({
    anna,
    boris,
    seed,
    gateway,
    openAs,
  }) => {
    seed.message(boris, anna, "Только для Анны");
    const leader = await openAs(anna);
    const follower = await openTab(leader, anna);
    // The tab opened first is the leader. For "follower" the second tab leaves and the first is
    // the one that must notice.
    const [leaving, other] = role === "leader" ? [leader, follower] : [follower, leader];
    // The tab that does not log out shows the chat, so it has private text to get rid of when the
    // other one leaves.
    await openChat(other, boris);

    await logOut(leaving);
    await expect(farewell(other)).toBeVisible();
    expect(await wholePage(other)).not.toContain("Только для Анны");

    await farewell(other).getByRole("button", { name: "Войти снова" }).click();
    await signIn(other, anna);
    // Nobody signs in here: the tab that left has to follow the sign-in made in the other one.
    await expect(leaving.locator(".sidebar")).toContainText("Борис");
    // Two tabs have shown the farewell, yet the server may hear of it from one alone.
    expect(gateway.received("logout")).toHaveLength(1);
  });
}

test("F10 logs out while there is no connection", async ({ anna, boris, seed, gateway, openAs }) => {
  seed.message(boris, anna, "Только для Анны");
  const page = await openAs(anna);
  await openChat(page, boris);
  const comeBack = gateway.goDown();
  await expect(statusLine(page)).toContainText("Нет соединения");
  await logOut(page);
  // Checked before the connection returns, so the page must have cleared itself without an answer
  // from the server.
  expect(await wholePage(page)).not.toContain("Только для Анны");
  comeBack();
  await farewell(page).getByRole("button", { name: "Войти снова" }).click();
  await signIn(page, anna);
});

for (const button of ["F10", "Другой аккаунт"]) {
  test(`"${button}" logs out while the session is being resumed`, async ({ anna, boris, seed, gateway, openAs }) => {
    seed.message(boris, anna, "Только для Анны");
    const page = await openAs(anna);
    // F10 leads to the farewell, which `logOut` waits for. The button is merely clicked, and what
    // it leads to is checked below.
    const leave = () => (button === "F10" ? logOut(page) : page.getByRole("button", { name: button }).click());
    await openChat(page, boris);

    // Must come before the drop, as the reconnecting page asks for its session at once and the
    // answer could otherwise slip through.
    const deliver = gateway.holdReplies("auth_ok");
    gateway.dropSockets();
    await expect.poll(() => gateway.received("auth").some((frame) => "session" in frame)).toBe(true);
    await leave();
    // The session is confirmed after the user has left. The page must then send a logout, and must
    // not show the chats that the answer would have opened.
    deliver();
    await gateway.waitFor("logout");
    await expect(chatRow(page, boris.id)).toHaveCount(0);
    expect(await wholePage(page)).not.toContain("Только для Анны");
  });
}

test("a new sign-in outlives the session that was being resumed before it", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  seed.message(boris, anna, "Привет");
  const page = await openAs(anna);
  const deliver = gateway.holdReplies("auth_ok");
  gateway.dropSockets();
  await page.getByRole("button", { name: "Другой аккаунт" }).click();
  await page.locator("#auth-id").fill(anna.id);
  await page.locator("#auth-pw").fill(PASSWORD);
  await page.keyboard.press("Enter");
  // The first sign-in, the attempt to resume after the drop and the new sign-in make 3. Waiting
  // for the last puts both unanswered requests on the server before any reply is released.
  await expect.poll(() => gateway.received("auth").length).toBe(3);
  deliver();
  await expect(signInPage(page)).toBeHidden();

  // Only a session that the server still knows survives this.
  gateway.dropSockets();
  // Opening the chat needs the new session to be resumed after the drop. Had leaving the old one
  // ended the new one as well, the page would be back at the sign-in.
  await openChat(page, boris);
});

test("an account that is left while it is being signed in does not open", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  const page = await openAs(anna);
  await page.reload();
  const deliver = gateway.holdReplies("auth_ok");
  // After the reload the page still knows the ID, so only the password is typed.
  await page.locator("#auth-pw").fill(PASSWORD);
  await page.keyboard.press("Enter");
  // One from `openAs` and one from the password just entered.
  await expect.poll(() => gateway.received("auth").length).toBe(2);
  await page.getByRole("button", { name: "Другой аккаунт" }).click();
  deliver();
  // This user is given no contact with Boris, so his row could come only from the account that was
  // left.
  await signIn(page, seed.user("Вера"));
  await expect(chatRow(page, boris.id)).toHaveCount(0);
});

test("a second account sees nothing of the first, and sends nothing in its name", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  const vera = seed.user("Вера");
  seed.contacts(vera, boris);
  seed.message(boris, vera, "Письмо Вере");
  seed.message(boris, anna, "Тайное письмо");
  const group = seed.group("Тайная группа", [anna, boris]);
  seed.message(boris, group, "Тайная встреча");
  const page = await openAs(anna);

  await openChat(page, group);
  await page.locator(".chat-info-btn").click();
  await expect(page.locator(".right-col .page")).toContainText("Тайная группа");
  await chooseFromMenu(chatRow(page, group.id), "pin_toggle");
  await openChat(page, boris);
  // The message reaches the gateway but is lost there, so the first account leaves with a send
  // that was never confirmed and might be repeated under the next one.
  gateway.loseRequest("send");
  await say(page, "Тайный ответ");
  await gateway.waitFor("send");
  await chooseFromMenu(page.locator(".chat-lines").getByText("Тайное письмо"), "msg_reply");
  await composer(page).fill("Тайный черновик");
  await openFilesPage(page);
  // From the pinned chat to this file, each thing left behind carries "Тайн" in its name or text,
  // so one pattern finds them all.
  const plan = { name: "Тайный план.txt", mimeType: "text/plain", buffer: Buffer.from("план") };
  await page.locator(".page-files input[type=file]").setInputFiles(plan);
  await page.getByLabel("Адресат").selectOption(boris.id);

  await logOut(page);
  await farewell(page).getByRole("button", { name: "Другой аккаунт" }).click();
  await expect(page.locator("#auth-id")).toBeEmpty();
  await signIn(page, vera);
  await openFilesPage(page);
  await expect(page.locator(".files-pick")).toHaveText("Файл не выбран");
  await expect(page.getByLabel("Адресат")).toHaveValue("");
  await openChat(page, boris);
  await expect(page.locator(".chat-lines .msg-text")).toHaveText(["Письмо Вере"]);

  // The characters around each hit are there for the failure report: they show where in the page
  // or the storage the trace was found.
  const traces = new RegExp(`.{0,80}(Тайн|Анна|${anna.id}|${group.id}).{0,40}`, "g");
  expect((await wholePage(page)).match(traces)).toBeNull();
  // Leaving writes out whatever the second account holds.
  await logOut(page);
  const stored = await page.evaluate(
    (id) => JSON.stringify(Object.entries(localStorage).filter(([key]) => key.includes(id))),
    vera.id,
  );
  // Proves that the filter by ID has picked entries with content. With none picked, the search for
  // traces below would pass without checking anything.
  expect(stored).toContain("Письмо Вере");
  expect(stored.match(traces)).toBeNull();
  // Neither the unconfirmed message nor the pin set by the first account may go out over the
  // second one's connection.
  expect([gateway.received("send", vera), gateway.received("prefs_set", vera)]).toEqual([[], []]);
});

test("a chat that one account has cleared keeps its messages and pins for the other one", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  seed.message(boris, anna, "Код от двери");
  const page = await openAs(anna);
  await openChat(page, boris);
  await chooseFromMenu(page.locator(".chat-lines").getByText("Код от двери"), "msg_pin_toggle");
  await expect(page.locator(".chat-pinned-preview")).toHaveText("Код от двери");
  await logOut(page);
  await farewell(page).getByRole("button", { name: "Другой аккаунт" }).click();

  await signIn(page, boris);
  // Boris clears his side of the same chat in the browser that Anna has used, so the two copies
  // are kept apart only by account.
  await chooseFromMenu(chatRow(page, anna.id), "chat_clear");
  await page.getByRole("button", { name: "Очистить" }).click();
  await expect(statusLine(page)).toContainText("История очищена");
  await logOut(page);
  await farewell(page).getByRole("button", { name: "Другой аккаунт" }).click();

  await signIn(page, anna);
  await openChat(page, boris);
  await expect(page.locator(".chat-lines .msg-text")).toHaveText(["Код от двери"]);
  await expect(page.locator(".chat-pinned-preview")).toHaveText("Код от двери");
});

for (const way of ["after a logout", "in a second window"]) {
  test(`a late answer to one account does not reach another that signs in ${way}`, async ({
    anna,
    boris,
    seed,
    gateway,
    openAs,
  }) => {
    const vera = seed.user("Вера");
    seed.contacts(vera, boris);
    seed.message(boris, anna, "Только для Анны");
    const first = await openAs(anna);
    const page = way === "after a logout" ? first : await openTab(first);
    // Holds back only the answers to Anna; the history that Vera asks for is not delayed.
    const deliver = gateway.holdReplies("history_result", anna);
    await chatRow(first, boris.id).click();
    await gateway.waitFor("history");
    // In the second window nobody logs out: Anna stays signed in in the first one while Vera signs
    // in beside her.
    if (page === first) await logOut(page);
    if (page === first) await farewell(page).getByRole("button", { name: "Другой аккаунт" }).click();
    await signIn(page, vera);
    await chatRow(page, boris.id).click();
    // Released once Vera has the chat with the same person open, where a late answer matched by
    // chat alone would land.
    deliver();

    // By the time this message is here, so would be what the server has sent before it.
    seed.message(boris, vera, "Письмо Вере", { live: true });
    await expect(page.locator(".chat-lines .msg-text")).toHaveText(["Письмо Вере"]);
  });
}
