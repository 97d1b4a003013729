/*
 * Checks what reaches the page by way of its service worker: a tapped notification, shared text
 * and files, and a copy of unsent messages. The tests run code in the worker, post to it or submit
 * a share, and then look at the chat on the page and at the frames the gateway received. What is
 * handed over must take effect once, so several tests go back to the chat or reload and look a
 * second time.
 */
import { devices, expect } from "@playwright/test";
import { composer, openChat, say } from "../support/chat";
import { findWorker, submitShare, tellWorker, waitForWorker } from "../support/device/service-worker";
import { lookAwayAndBack, setTabHidden } from "../support/device/visibility";
import { confirmFiles, fileRow } from "../support/files";
import { test } from "../support/fixture";
import { chatRow, line, readyChat } from "../support/locators";
import { reloadAs, signIn } from "../support/sign-in";

test("a notification's link opens its chat, in a new window and in an open one", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  const vera = seed.user("Вера");
  seed.contacts(anna, vera);
  seed.message(boris, anna, "от Бориса");
  seed.message(vera, anna, "от Веры");
  const page = await openAs(anna, { path: `/?push_from=${boris.id}` });
  await expect(line(page, "от Бориса")).toBeVisible();
  // The parameter has left the address, so a later reload will not force this chat open again.
  await expect(page).toHaveURL("/");

  const worker = await findWorker(page);
  // The code travels as text because `clients` exists only in the worker. The test's variables do
  // not reach it there, so the id is written into the string.
  await worker.evaluate(`clients.matchAll().then(([window]) =>
    window.postMessage({ type: "PWA_NOTIFICATION_CLICK", payload: { from: "${vera.id}" } }))`);
  await expect(line(page, "от Веры")).toBeVisible();
});

/** An iPhone's worker sees no suspended app, and brings it forward without going to the address. */
const tapOnIphone = (data: object) => `(async () => {
  Object.assign(clients, { matchAll: async () => [], openWindow: async () => null });
  await registration.showNotification("Новое сообщение", { data: ${JSON.stringify(data)} });
  const [notification] = await registration.getNotifications();
  dispatchEvent(new NotificationEvent("notificationclick", { notification }));
})()`;

test("on an iPhone, the notification that was tapped while the app was away opens its chat, once", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  const group = seed.group("Дача", [anna, boris]);
  seed.message(boris, group, "из группы");
  seed.message(boris, anna, "лично");
  const page = await openAs(anna, {
    phone: true,
    userAgent: devices["iPhone 15"].userAgent,
    permissions: ["notifications"],
    prepare: (page) => page.addInitScript(() => Object.assign(navigator, { standalone: true })),
  });
  await openChat(page, boris);

  await setTabHidden(page, true);
  // With no window found and none opened, the worker has no page to tell. The page must find out
  // about the tap for itself when it becomes visible.
  await (await findWorker(page)).evaluate(tapOnIphone({ room: group.id }));
  await setTabHidden(page, false);
  await expect(line(page, "из группы")).toBeVisible();

  await page.getByRole("button", { name: "Назад к списку" }).tap();
  await openChat(page, boris);
  // A tap that was still remembered would lead back to the group on this second return.
  await lookAwayAndBack(page);
  await expect(readyChat(page)).toContainText("лично");
});

test("shared text and files reach the chat that is opened, and the files leave when the user confirms", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  seed.messages(boris, anna, 1);
  const page = await openAs(anna);
  await waitForWorker(page);

  await submitShare(page, "./share/", "ссылка дня");
  await signIn(page, anna);
  await openChat(page, boris);
  await expect(composer(page)).toHaveValue("ссылка дня");

  await submitShare(page, "./share/", "подпись", ["a.txt", "b.txt"]);
  await signIn(page, anna);
  await chatRow(page, boris.id).click();
  await expect(page.locator(".modal-file-send")).toContainText("Файлов: 2");
  // Opening the chat has merely brought up the dialog; no file may be offered before the user
  // confirms.
  expect(gateway.received("file_offer")).toEqual([]);
  await confirmFiles(page);
  await expect(fileRow(page, "b.txt")).toBeVisible();
  // The caption goes with the first file alone. The missing text of the second is turned into an
  // empty string for the comparison.
  await expect
    .poll(() => gateway.received("file_offer").map(({ name, text }) => [name, text ?? ""]))
    .toEqual([
      ["a.txt", "подпись"],
      ["b.txt", ""],
    ]);
});

test("a double click confirms one share, and the next one asks again", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  seed.messages(boris, anna, 1);
  const page = await openAs(anna);
  await openChat(page, boris);
  // Both shares arrive in the same turn, so the second has to wait until the first has been dealt
  // with.
  await page.evaluate(() => {
    for (const name of ["a.txt", "b.txt"]) {
      const detail = { files: [new File([name], name)] };
      window.dispatchEvent(new CustomEvent("tolvira:pwa-share", { detail }));
    }
  });
  const dialog = page.locator(".modal-file-send");
  // The second click may land when the dialog already shows the next share, and must not confirm
  // that one unseen.
  await dialog.getByRole("button", { name: "Отправить" }).dblclick();
  await expect(dialog).toContainText("b.txt");
  await gateway.waitFor("file_offer");
  // An array must match in length too, so this also rules out an offer of `b.txt`.
  expect(gateway.received("file_offer")).toMatchObject([{ name: "a.txt" }]);
});

test("the worker's outbox copy hands a message back once", async ({ anna, boris, gateway, openApp }) => {
  const texts = () => [...gateway.db.messages.values()].map(({ text }) => text);
  const page = await openApp();
  await waitForWorker(page);
  const entry = { localId: "left-behind", ts: Date.now() / 1000, text: "из копии", to: boris.id };
  // Reaches the worker before anyone has signed in, as if an earlier page had left it there.
  // `userId` names the user who signs in next.
  await tellWorker(page, { type: "PWA_OUTBOX_SYNC", userId: anna.id, outbox: { [`dm:${boris.id}`]: [entry] } });

  await signIn(page, anna);
  await expect.poll(texts).toEqual(["из копии"]);
  await openChat(page, boris);

  await reloadAs(page, anna);
  await openChat(page, boris);
  // Serves as a marker: once this message has arrived, a second hand-over after the reload would
  // show beside it.
  await say(page, "следующее");
  await expect.poll(texts).toEqual(["из копии", "следующее"]);
  await expect(line(page, "из копии")).toHaveCount(1);
});
