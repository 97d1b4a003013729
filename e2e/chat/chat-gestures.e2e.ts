/*
 * Drives a chat in the browser and checks what mouse and touch do to its messages: selecting,
 * replying, opening menus, following links, reacting and jumping to a pinned one. Messages are
 * seeded before a page opens, or live while it is open, and carry numbers in their text by which
 * the helpers find them. Points for raw mouse and finger input are measured once and do not follow
 * the element. Several tests rely on that, letting the lines shift under a pointer that stays
 * where it is.
 */
import { expect, type Locator, type Page } from "@playwright/test";
import { composer, openChat } from "../support/chat";
import { putFinger } from "../support/device/touch";
import { test } from "../support/fixture";
import { chatRow } from "../support/locators";
import { menu } from "../support/menus";

/**
 * The exact match keeps number 1 from finding 10 or 12 as well, and the search inside the lines
 * leaves out the same words elsewhere on the page.
 */
const text = (page: Page, number: number) =>
  page.locator(".chat-lines").getByText(`Сообщение ${number}`, { exact: true });
const line = (page: Page, number: number) =>
  page.locator(".chat-lines > .msg", { has: page.getByText(`Сообщение ${number}`, { exact: true }) });
const toggle = (page: Page, number: number) => line(page, number).locator(".msg-select");
const barButton = (page: Page, name: string) => page.locator(`[data-action="chat-selection-${name}"]`);

/**
 * Measures once, in viewport coordinates, for input that takes a point instead of an element. An
 * element that is not visible has no box, and the error says so before a press can land in the
 * wrong place.
 */
async function centreOf(element: Locator): Promise<[number, number]> {
  const box = await element.boundingBox();
  if (!box) throw new Error("The element is not on the screen");
  return [box.x + box.width / 2, box.y + box.height / 2];
}

/**
 * Selecting begins from the message's own menu, and that message is then the first one selected.
 */
async function startSelecting(page: Page, number: number): Promise<void> {
  await text(page, number).click({ button: "right" });
  await page.locator(".ctx-item", { hasText: "Выбрать" }).click();
  await expectSelected(page, [number]);
}

/**
 * Given a list, toHaveText wants exactly these elements in this order, so one selected message too
 * many fails as well. The numbers must be in the order on screen.
 */
function expectSelected(page: Page, numbers: number[]): Promise<void> {
  return expect(page.locator(".msg-selected .msg-text")).toHaveText(numbers.map((number) => `Сообщение ${number}`));
}

test("the mouse selects by click, range and drag", async ({ anna, boris, seed, openAs }) => {
  seed.messages(boris, anna, 8);
  const page = await openAs(anna);
  await openChat(page, boris);

  await startSelecting(page, 1);
  await toggle(page, 3).click();
  // Shift extends the selection from 3, the last one toggled, so 4 and 5 come along with 6.
  await toggle(page, 6).click({ modifiers: ["Shift"] });
  // While selecting, a plain click on the text toggles the message just as its checkbox does.
  await text(page, 8).click();
  await expectSelected(page, [1, 3, 4, 5, 6, 8]);

  // The twenty steps make the pointer pass over the rows in between instead of jumping straight to
  // the last one.
  async function drag(from: number, to: number): Promise<void> {
    await page.mouse.move(...(await centreOf(toggle(page, from))));
    await page.mouse.down();
    await page.mouse.move(...(await centreOf(toggle(page, to))), { steps: 20 });
    await page.mouse.up();
  }
  // Message 5 is selected, so a drag that starts on it deselects: 5, 4 and 3 go, and 1, 6 and 8
  // stay.
  await drag(5, 3);
  await expectSelected(page, [1, 6, 8]);
  // Message 4 is not selected, so this drag selects. Number 6 was selected already and stays so,
  // which shows that the drag sets one state and does not toggle each row.
  await drag(4, 7);
  await expectSelected(page, [1, 4, 5, 6, 7, 8]);

  await barButton(page, "cancel").click();
  // Without any checkbox left the selection mode is over, and the next selection starts from
  // nothing.
  await expect(page.locator(".msg-select")).toHaveCount(0);
  await startSelecting(page, 3);
  await text(page, 6).click({ modifiers: ["Shift"] });
  await expectSelected(page, [3, 4, 5, 6]);
  await barButton(page, "cancel").click();
  // Outside the selection mode a double click on a message starts a reply, whose quote appears at
  // the composer.
  await text(page, 2).dblclick();
  await expect(page.locator("#composer-helper-text")).toHaveText("Сообщение 2");
});

test("a selection is copied, pinned and deleted", async ({ anna, boris, seed, gateway, openAs }) => {
  seed.message(boris, anna, "Сообщение 1");
  const own = seed.message(anna, boris, "Сообщение 2");
  seed.message(boris, anna, "Сообщение 3");
  // Reading the clipboard back needs a permission, which is granted here so that no prompt gets in
  // the way.
  const page = await openAs(anna, { permissions: ["clipboard-read", "clipboard-write"] });
  await openChat(page, boris);

  await startSelecting(page, 2);
  await barButton(page, "pin").click();
  await expect(page.locator(".chat-pinned-preview")).toHaveText("Сообщение 2");

  await startSelecting(page, 2);
  // Message 1 is picked after message 2, yet the copied text has them in the order of the chat,
  // with an empty line between.
  await toggle(page, 1).click();
  await barButton(page, "copy").click();
  // The clipboard is written asynchronously, so it is read again until the text is there.
  await expect.poll(() => page.evaluate(() => navigator.clipboard.readText())).toBe("Сообщение 1\n\nСообщение 2");

  // Copying has not ended the selection, so the delete applies to the same two messages.
  await barButton(page, "delete").click();
  await expect(page.locator(".chat-lines .msg-text")).toHaveText(["Сообщение 3"]);
  // The pinned message was one of the two deleted, so its bar has to go too.
  await expect(page.locator(".chat-pinned-preview")).toBeHidden();
  await gateway.waitFor("message_delete");
  // Both messages left the screen, but only the user's own is deleted at the gateway. Waiting for
  // the first such frame keeps the list from being read too early.
  expect(gateway.received("message_delete")).toEqual([{ type: "message_delete", id: own.id }]);
});

test("a swipe replies to the message it began on, if it ends far enough", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  const [first] = seed.messages(boris, anna, 4);
  const page = await openAs(anna, { phone: true });
  await openChat(page, boris);

  const hesitant = await putFinger(page, ...(await centreOf(text(page, 2))));
  // The finger goes 96 pixels while the message follows for only 84.
  await hesitant.moveBy(96);
  await expect(line(page, 2).locator(".msg-body")).toHaveCSS("translate", "84px");
  // The finger ends 96 - 60 = 36 pixels from its start. That is too near for a reply, although it
  // had been far enough out before.
  await hesitant.moveBy(-60);
  await hesitant.lift();
  await expect(page.locator("[data-reply-swipe]")).toHaveCount(0);
  await expect(page.locator(".composer-helper")).toBeHidden();

  const finger = await putFinger(page, ...(await centreOf(text(page, 3))));
  // These 66 pixels are enough for a reply, unlike the 36 above.
  await finger.moveBy(66);
  // The first message disappears in the middle of the swipe and the lines may shift. The reply
  // must still go to message 3, where the finger came down, so the test waits for the removal
  // before it lifts the finger.
  await (await gateway.connectAs(boris)).send({ type: "message_delete", id: first?.id ?? 0 });
  await expect(text(page, 1)).toHaveCount(0);
  await finger.lift();
  await expect(page.locator("#composer-helper-text")).toHaveText("Сообщение 3");
});

test("a new message takes no press from the line it was aimed at, and ends neither a hold nor a pull", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  // Starts at 30, so the first line pushed later is number 31.
  let newest = seed.messages(boris, anna, 30).length;
  async function pushLines(page: Page): Promise<void> {
    seed.message(boris, anna, `Сообщение ${++newest}`, { live: true });
    // Waiting until the new line is drawn makes sure that the others have moved before the next
    // press.
    await text(page, newest).waitFor();
  }

  const desktop = await openAs(anna);
  await openChat(desktop, boris);
  await text(desktop, 28).hover();
  await pushLines(desktop);
  // Raw presses are used because a click on the locator would look up the line's new place and
  // move there. The mouse has to stay where message 28 was before the push.
  await desktop.mouse.down({ button: "right" });
  await desktop.mouse.up({ button: "right" });
  await expect(menu(desktop)).toHaveAccessibleName("Сообщение 28");

  const phone = await openAs(anna, { phone: true });
  await openChat(phone, boris);
  const held = await putFinger(phone, ...(await centreOf(text(phone, 29))));
  // The line comes in while the finger is already down but its menu has not been waited for, so
  // the hold has to survive it.
  await pushLines(phone);
  await expect(menu(phone)).toHaveAccessibleName("Сообщение 29");
  await held.lift();
  await phone.keyboard.press("Escape");

  const pulling = await putFinger(phone, ...(await centreOf(text(phone, 30))));
  await pulling.moveBy(30);
  await pushLines(phone);
  // Together with the first 30 pixels this makes 66, the distance that is enough for a reply, with
  // the new line arriving halfway.
  await pulling.moveBy(36);
  await pulling.lift();
  await expect(phone.locator("#composer-helper-text")).toHaveText("Сообщение 30");
});

test("who clicks a link just as a new message pushes it goes on writing, and can drag one", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  const address = (number: number) => `https://example.com/${number}`;
  for (let number = 1; number <= 20; number++) seed.message(boris, anna, address(number));
  const page = await openAs(anna);
  // The opened page is answered within the test, so nothing depends on the network.
  await page.context().route(address(18), (route) => route.fulfill({ body: "" }));
  await openChat(page, boris);
  await composer(page).fill("Ответ");
  // Rests the mouse on a link and then lets a new message push that link away, without moving the
  // mouse again.
  async function pushAway(number: number, newest: number): Promise<void> {
    await page.getByRole("link", { name: address(number) }).hover();
    seed.message(boris, anna, address(newest), { live: true });
    await page.getByRole("link", { name: address(newest) }).waitFor();
  }

  await pushAway(18, 21);
  // The wait begins before the press, or a popup that opens quickly could be missed.
  const opened = page.waitForEvent("popup");
  await page.mouse.down();
  await page.mouse.up();
  await (await opened).waitForURL(address(18));
  // The key goes to whatever has the focus. That the answer is sent shows that clicking the link
  // did not take the focus from the composer.
  await page.keyboard.press("Enter");
  await expect(page.locator(".chat-lines .msg-text").last()).toHaveText("Ответ");

  // Measured before the push, so this is the point where the mouse will still be resting when it
  // is pressed.
  const [x, y] = await centreOf(page.getByRole("link", { name: address(19) }));
  // Not awaited here: the listener has to be in place before the drag, and the promise resolves
  // once a drag begins.
  const dragged = page.evaluate(() => new Promise((done) => addEventListener("dragstart", () => done(null))));
  await pushAway(19, 22);
  await page.mouse.down();
  // A browser starts a drag only when the pressed mouse moves, hence the 30 pixels sideways.
  await page.mouse.move(x + 30, y, { steps: 5 });
  await page.mouse.up();
  await dragged;
});

test("a swipe may start right below the sender's name", async ({ anna, boris, seed, openAs }) => {
  const group = seed.group("Клуб", [boris, anna]);
  seed.message(boris, group, "Сообщение 1");
  const page = await openAs(anna, { phone: true });
  await openChat(page, group);

  const [x, y] = await centreOf(text(page, 1));
  // The finger comes down 4 pixels above the middle of the text, nearer to the name, and 20 to its
  // left.
  const finger = await putFinger(page, x - 20, y - 4);
  await finger.moveBy(66);
  await finger.lift();
  await expect(page.locator("#composer-helper-text")).toHaveText("Сообщение 1");
});

test("a reaction from the history is joined and taken back by a click", async ({ anna, boris, seed, openAs }) => {
  seed.message(boris, anna, "Сообщение 1", { reactions: [[boris, "👍"]] });
  const page = await openAs(anna);
  await openChat(page, boris);

  // The other user's reaction counts as 1, so joining it makes 2, and the second click brings it
  // back to 1.
  for (const count of ["2", "1"]) {
    await page.locator('[data-action="msg-react"]').click();
    await expect(page.locator(".msg-react-count")).toHaveText(count);
  }
});

test("a held finger brings the system's menu in a field, and only ours on a row or a message", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  seed.messages(boris, anna, 2);
  const page = await openAs(anna, { phone: true });
  await openChat(page, boris);
  // dispatchEvent returns false when a listener has prevented the default, so true means that the
  // system's menu would appear. The event must be cancelable, or else the answer would be true
  // everywhere.
  const keepsSystemMenu = (element: Locator) =>
    element.evaluate((target) =>
      target.dispatchEvent(new MouseEvent("contextmenu", { button: 0, bubbles: true, cancelable: true })),
    );
  expect(await keepsSystemMenu(text(page, 1))).toBe(false);
  expect(await keepsSystemMenu(chatRow(page, boris.id))).toBe(false);
  expect(await keepsSystemMenu(page.locator(".sidebar input[type=search]"))).toBe(true);
});

test("a long press opens the menu, which outlives the lifted finger", async ({ anna, boris, seed, openAs }) => {
  seed.messages(boris, anna, 4);
  const page = await openAs(anna, { phone: true });
  await openChat(page, boris);

  const finger = await putFinger(page, ...(await centreOf(text(page, 2))));
  // The finger stays down until the menu is visible, so it is the hold that opens it and not the
  // lift.
  await expect(page.locator(".ctx-menu")).toBeVisible();
  await finger.lift();
  // The entry is tapped after the lift, which works only if the menu stayed open.
  await page.locator(".ctx-item", { hasText: "Выбрать" }).tap();
  await expectSelected(page, [2]);

  await text(page, 4).tap();
  await expectSelected(page, [2, 4]);
});

/** Runs in the page. After half a second a finger drags a link or a photo away, and the page hears no more of it. */
function dragByTouch(): void {
  addEventListener("pointerdown", (press) => {
    const dragged = press.target instanceof Element && press.target.closest("a, img");
    // An element whose style forbids dragging keeps its pointer, so the page can avoid the cancel
    // through its styles.
    if (!dragged || getComputedStyle(dragged).getPropertyValue("-webkit-user-drag") === "none") return;
    // The press serves as the settings of the new event, which therefore carries the same pointer
    // id and bubbles like it.
    setTimeout(() => dragged.dispatchEvent(new PointerEvent("pointercancel", press)), 500);
  });
}

test("a finger held on a link or a photo opens the message's menu, also where touch can drag them", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  seed.message(boris, anna, "https://example.com/");
  await seed.picture(boris, anna);
  // An init script runs before the page's own scripts, so the imitation is listening from the
  // start.
  const page = await openAs(anna, { phone: true, prepare: (page) => page.addInitScript(dragByTouch) });
  await openChat(page, boris);
  for (const held of [page.locator(".msg-text a"), page.locator(".chat-file-preview img")]) {
    const finger = await putFinger(page, ...(await centreOf(held)));
    await expect(menu(page)).toBeVisible();
    await finger.lift();
    // The menu is closed again so that the second round does not find the one from the first.
    await page.keyboard.press("Escape");
    await expect(menu(page)).toBeHidden();
  }
});

test("the pinned bar leads to a message that is not loaded yet", async ({ anna, boris, seed, openAs }) => {
  // Index 29 is message 30, and with 1170 newer ones after it the chat opens without having loaded
  // it.
  const pinned = seed.messages(boris, anna, 1200)[29];
  const stored = JSON.stringify({ v: 2, pinned: { [`dm:${boris.id}`]: [pinned?.id] } });
  const entry = { key: `tolvira_pinned_messages_v2:${anna.id}`, stored };
  const page = await openAs(anna, {
    // The pin is put into the storage before the page's scripts run, so they find it when they
    // start. The function runs in the page and cannot see the test's variables, so the entry is
    // passed as an argument.
    prepare: (fresh) => fresh.addInitScript(({ key, stored }) => localStorage.setItem(key, stored), entry),
  });
  await openChat(page, boris);

  await page.locator('[data-action="chat-pinned-jump"]').click();
  // The notice says that the history has been loaded. Only then can the message be on the page and
  // its place in the viewport be checked.
  await expect(page.getByText("История загружена").first()).toBeVisible();
  await expect(text(page, 30)).toBeInViewport();
  await expect(page.locator(".chat-pinned-preview")).toHaveText("Сообщение 30");
});
