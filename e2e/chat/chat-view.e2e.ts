/*
 * Checks that the chat keeps the reader's place and stays drawn while older pages, new messages,
 * deletions, pictures, turns of the device and dialogs change what surrounds it. `expectPlaceKept`
 * compares the position of one line before and after a disturbance. `shiftByOlderPage` does so for
 * a page of history, holding back the gateway's replies so that it can measure between request and
 * arrival. A long chat has only part of its messages in the document, between spacers, so lines
 * are recognised by their text or message index and not by their place among the elements.
 */
import { devices, expect, type Page } from "@playwright/test";
import type { Message, User } from "../../dev/gateway/data/records";
import { historyRow } from "../../dev/gateway/socket/views";
import {
  afterPaint,
  composer,
  distanceFromBottom,
  messagesInView,
  openChat,
  scrollChatTo,
  showTabOf,
} from "../support/chat";
import { withoutServiceWorker } from "../support/device/service-worker";
import { lookAwayAndBack } from "../support/device/visibility";
import { test } from "../support/fixture";
import { line } from "../support/locators";
import { reloadAs } from "../support/sign-in";
import type { TestGateway } from "../support/test-gateway";

/** Runs the disturbance and checks that the message in the middle of the view is where it was. */
async function expectPlaceKept(page: Page, disturb: () => Promise<unknown>): Promise<void> {
  // A line from the middle can move a little either way without leaving the view: of nine lines,
  // the one at index 4 is held. Its text must be unique in the view, because it is found again by
  // that.
  const inView = await messagesInView(page);
  const held = inView[Math.floor(inView.length / 2)];
  if (!held) throw new Error("No message is in view");
  await disturb();
  await afterPaint(page);
  const now = (await messagesInView(page)).find(({ text }) => text === held.text);
  // A line that has left the view counts as infinitely far away and fails, with its text as the
  // message of the failure.
  expect(Math.abs((now?.y ?? Number.POSITIVE_INFINITY) - held.y), held.text).toBeLessThanOrEqual(2);
}

/** Waits at the very top for an older page, and answers how far it moves the first message on the screen. */
async function shiftByOlderPage(page: Page, gateway: TestGateway): Promise<number> {
  // Counts only requests for messages before a given one, so the first load of a chat, which has
  // no such id, is left out.
  const olderPagesAsked = () => gateway.received("history").filter((request) => request.before_id).length;
  const askedBefore = olderPagesAsked();
  // Replies are held before the scroll that causes the request. Otherwise the page could arrive
  // before the old position has been measured.
  const release = gateway.holdReplies("history_result");
  const firstText = page.locator('.msg[data-msg-idx="0"] .msg-text');
  await scrollChatTo(page, 0);
  // Two pages in quick succession: the second is asked for only after a moment.
  await expect.poll(olderPagesAsked).toBeGreaterThan(askedBefore);
  await expect(page.locator(".chat-history-slot")).toHaveCount(4);
  // Back to the top now that the placeholders are drawn, so that the measurement starts from a
  // scroll position of 0.
  await scrollChatTo(page, 0);
  const { text, top } = await firstText.evaluate((element) => ({
    text: element.textContent,
    top: element.getBoundingClientRect().top,
  }));
  release();
  await expect(page.locator(".chat-history-slot")).toHaveCount(0);
  await afterPaint(page);
  // Found by text, because the older page has given index 0 to another message.
  const moved = await line(page, text).evaluate((element) => element.getBoundingClientRect().top);
  return Math.abs(moved - top);
}

test("the chat opens at its end and follows it, building only the new line", async ({ anna, boris, seed, openAs }) => {
  seed.messages(boris, anna, 60);
  const page = await openAs(anna);
  await openChat(page, boris);
  await expect(line(page, "Сообщение 1")).toBeAttached();
  // Marks every line now in the document. A line that is built again would lose its mark, so
  // exactly one unmarked line later means that only the new one was built.
  await page.locator(".chat-lines > .msg").evaluateAll((lines) => lines.map((it) => it.setAttribute("data-old", "")));

  seed.message(boris, anna, "Новое", { live: true });
  await expect(line(page, "Новое")).toBeInViewport();
  await expect(page.locator(".chat-lines > .msg:not([data-old])")).toHaveCount(1);

  // The taller composer and the portrait picture both take room from the view, and the chat still
  // has to end up within a pixel of its end.
  await composer(page).fill("раз\nдва\nтри\nчетыре");
  await seed.picture(boris, anna, { live: true, width: 600, height: 900 });
  await expect(page.locator(".chat-file-preview")).toBeInViewport();
  await afterPaint(page);
  expect(await distanceFromBottom(page)).toBeLessThanOrEqual(1);
  await expect(page.locator(".chat-jump")).toBeHidden();
});

test("a chat opened, and searched, before its code has arrived is drawn when it does", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  seed.messages(boris, anna, 60);
  let letThrough = () => {};
  // The function given to a promise runs at once, so `letThrough` already resolves it before any
  // request is held.
  const held = new Promise<void>((resolve) => {
    letThrough = resolve;
  });
  // Every request for the chat's code waits for the same promise, and goes straight through once
  // that is resolved. The service worker is kept out so that it can't answer in place of the
  // route.
  async function holdChatCode(page: Page): Promise<void> {
    await withoutServiceWorker(page);
    await page.route("**/open-chat-*.js", (route) => held.then(() => route.continue()));
  }
  const page = await openAs(anna, { prepare: holdChatCode });
  await showTabOf(page, boris);
  await page.locator(`.row[data-ctx-id="${boris.id}"]`).first().click();
  await expect(page.getByText("Загрузка…")).toBeVisible();
  await page.keyboard.press("Control+f");
  // The search field is not there yet. The keys must not fall into the composer meanwhile, and the
  // field has the focus once the code has arrived.
  await page.keyboard.type("keys");
  await expect(composer(page)).toHaveValue("");

  letThrough();
  await expect(page.locator("#chat-search-input")).toBeFocused();
  await expect(line(page, "Сообщение 60")).toBeInViewport();
  await expect(line(page, "Сообщение 1")).toBeAttached();
});

test("the reader's place survives older pages, a new message and deletions", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  const group = seed.group("Клуб", [boris, anna]);
  const posted = seed.messages(boris, group, 900);
  const page = await openAs(anna);
  await openChat(page, group);
  // Waits for 101 lines, since `nth` counts from zero.
  await expect(page.locator(".chat-lines > .msg").nth(100)).toBeAttached();

  // Twice, since the second page is also the one that turns the chat into a window between spacers.
  for (const _ of [1, 2]) expect(await shiftByOlderPage(page, gateway)).toBeLessThanOrEqual(2);

  await expectPlaceKept(page, async () => {
    seed.message(boris, group, "Новое", { live: true });
    // The badge tells that the message has arrived. Without this wait, the place could be compared
    // before anything had happened.
    await expect(page.locator(".chat-jump-badge")).toBeVisible();
  });

  const author = await gateway.connectAs(boris);
  // Strips all but the digits, so "Сообщение 512" gives 512. Messages 502 and 511 are then
  // deleted, both above the view, where a missing line would pull the rest up. Number n is at
  // index n - 1 of `posted`.
  const top = Number((await messagesInView(page))[0]?.text.replace(/\D/g, ""));
  for (const number of [top - 10, top - 1]) {
    await expectPlaceKept(page, async () => {
      await author.send({ type: "message_delete", id: posted[number - 1]?.id ?? 0 });
      await expect(line(page, `Сообщение ${number}`)).toHaveCount(0);
    });
  }

  await page.locator(".chat-jump").click();
  await expect(line(page, "Новое")).toBeInViewport();
});

/** Runs in the page. A list that the wheel has taken to its top bounces until the next turn, and can't be scrolled meanwhile. */
function bounceAsInSafari(): void {
  // Safari has no `userAgentData`, so leaving it in place would give Chromium away in spite of the
  // borrowed user agent string.
  Reflect.deleteProperty(Navigator.prototype, "userAgentData");
  const { get, set } = Object.getOwnPropertyDescriptor(Element.prototype, "scrollTop") ?? {};
  let bouncing: Element | null = null;
  Object.defineProperty(Element.prototype, "scrollTop", {
    get,
    set(top: number) {
      // Writes to the bouncing list are dropped without an error, as the reader would see it,
      // while reads and other elements work as before.
      if (this !== bouncing) set?.call(this, top);
    },
  });
  // A new turn of the wheel ends the old bounce. Whether the list is at its top is checked one
  // frame later, when the turn has had time to scroll it. A list whose `overscroll-behavior-y` is
  // `none` never starts to bounce.
  function onWheel({ target: list }: Event): void {
    bouncing = null;
    requestAnimationFrame(() => {
      const isAtTop = list instanceof Element && list.scrollTop === 0;
      if (isAtTop && getComputedStyle(list).overscrollBehaviorY !== "none") bouncing = list;
    });
  }
  addEventListener("wheel", onWheel, true);
}

test("the place survives an older page in Safari, where a list would bounce at its top", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  seed.messages(boris, anna, 900);
  const { userAgent } = devices["Desktop Safari"];
  // An init script runs before the page's own scripts, so they find the altered `scrollTop` from
  // the start. It is sent to the page as source, so the function can use nothing from this module.
  const page = await openAs(anna, { userAgent, prepare: (page) => page.addInitScript(bounceAsInSafari) });
  await openChat(page, boris);
  await expect(page.locator(".chat-lines > .msg").nth(100)).toBeAttached();
  expect(await shiftByOlderPage(page, gateway)).toBeLessThanOrEqual(2);
});

test("with more unread messages than have loaded, their divider moves up with each page, and no line in view does", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  // One read message, a day older, gives the divider something to stand below when it reaches the
  // first unread one.
  seed.message(boris, anna, "Прочитанное", { ts: Date.now() / 1000 - 86_400 });
  seed.messages(boris, anna, 900, { unread: true });
  const page = await openAs(anna);
  await openChat(page, boris);
  await expect(page.locator(".chat-lines > .msg").nth(100)).toBeAttached();
  seed.message(boris, anna, "Новое", { live: true });
  await expect(line(page, "Новое")).toBeInViewport();

  for (const _ of [1, 2]) expect(await shiftByOlderPage(page, gateway)).toBeLessThanOrEqual(2);
  await scrollChatTo(page, 0);
  // 900 messages seeded as unread and the live one make 901. The number follows the label without
  // a space.
  await expect(page.locator(".msg-unread")).toHaveText("Непрочитанные901");
  await expect(page.locator(".msg-unread + .msg .msg-text")).toHaveText("Сообщение 1");
});

test("at the very top, the wheel asks for older messages though nothing scrolls, and a press on a line does not", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  seed.messages(boris, anna, 900);
  const page = await openAs(anna);
  await openChat(page, boris);
  // As at the end of a slow drag of the scroll bar: no input has just come. The second page comes by itself.
  const first = page.locator('.msg[data-msg-idx="0"]');
  // The block is repeated until the first line is no longer message 701, with which the newest 200
  // of the 900 begin. Only then has an older page come in.
  await expect(async () => {
    await page.locator(".chat-host").evaluate((host) => host.scrollTo(0, 0));
    await expect(first).toBeInViewport({ timeout: 500 });
    await expect(first).not.toContainText("Сообщение 701", { timeout: 500 });
  }).toPass();

  // With replies held, the placeholders stay once they appear. None after the click means no
  // request, and four after the wheel mean that one is waiting.
  gateway.holdReplies("history_result");
  await first.click();
  await afterPaint(page);
  await expect(page.locator(".chat-history-slot")).toHaveCount(0);
  await page.mouse.wheel(0, -100);
  await expect(page.locator(".chat-history-slot")).toHaveCount(4);
});

test("the place survives a picture taking its shape above it, and a dialog", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  // Two hours old, so that it comes before the 80 messages and can change its height above the
  // reader.
  await seed.picture(boris, anna, { ts: Date.now() / 1000 - 7200, width: 600, height: 900 });
  seed.messages(boris, anna, 80);
  // Without a service worker, a new release is announced by a dialog.
  const page = await openAs(anna, { prepare: withoutServiceWorker });
  await openChat(page, boris);
  const preview = page.locator(".chat-file-preview");
  await expect(preview).toBeAttached();
  await scrollChatTo(page, 900);

  // Setting the ratio by hand changes the height at once, in both directions: a preview 300 px
  // wide would become 100 px high at 3 and 500 px at 0.6.
  for (const ratio of ["3", "0.6"]) {
    await expectPlaceKept(page, () =>
      preview.evaluate((button, to) => button.style.setProperty("aspect-ratio", to), ratio),
    );
  }
  await expectPlaceKept(page, async () => {
    gateway.push(anna, { type: "update_required", latest: "9.0.0" });
    // The lines leave the document while the dialog is open, so the place has to be found again in
    // a list that is drawn anew.
    await expect(page.locator(".chat-lines")).toHaveCount(0);
    await page.getByRole("button", { name: "Позже" }).click();
    await expect(page.locator(".chat-lines")).toBeVisible();
  });
});

test("a reader near the end keeps their place when the lines get shorter, and is not taken to the end", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  // The number keeps each text unique for the comparison below, and its length makes it wrap into
  // fewer lines when the phone lies on its side.
  for (let number = 1; number <= 60; number += 1)
    seed.message(boris, anna, `${number}. ${"Длинный рассказ. ".repeat(12)}`);
  const page = await openAs(anna, { phone: true });
  await openChat(page, boris);
  await scrollChatTo(page, -900);
  // Takes the second line in view, since the first may be half cut off and easily lost.
  const [, held] = await messagesInView(page);

  for (const size of [
    { width: 844, height: 390 },
    { width: 390, height: 844 },
  ]) {
    await page.setViewportSize(size);
    await expect.poll(async () => (await page.locator(".chat-host").boundingBox())?.width).toBe(size.width);
    await afterPaint(page);
    // Asks only that the line is still in view and not for its exact position, which changes as
    // the text wraps anew.
    expect((await messagesInView(page)).map(({ text }) => text)).toContain(held?.text);
  }
});

test("selected text stays selected when its messages are read or get a reaction", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  const first = seed.message(anna, boris, "Улица Лесная, дом 5", { ts: Date.now() / 1000 - 60 });
  const second = seed.message(anna, boris, "Код 4711");
  const page = await openAs(anna);
  await openChat(page, boris);
  const selected = () => page.evaluate(() => String(getSelection()));
  const other = await gateway.connectAs(boris);

  const [from, to] = [await line(page, first.text).boundingBox(), await line(page, second.text).boundingBox()];
  if (!from || !to) throw new Error("The messages are not in view");
  await page.mouse.move(from.x + 50, from.y + from.height / 2);
  await page.mouse.down();
  // Moves in five steps, as a hand would, so that the selection grows across both messages. It
  // starts 50 px into the first, so the end of that text is certain to be in it.
  await page.mouse.move(to.x + 25, to.y + to.height / 2, { steps: 5 });
  await page.mouse.up();
  const copied = await selected();
  expect(copied).toContain("дом 5");

  // Reading up to the second message covers the first too, hence two ticks. Both changes are
  // waited for, so the selection is compared after the lines have been redrawn.
  await other.send({ type: "message_read", peer: anna.id, up_to_id: second.id });
  await expect(page.getByTitle("Прочитано")).toHaveCount(2);
  await other.send({ type: "reaction_set", id: first.id, emoji: "👍" });
  await other.send({ type: "reaction_set", id: second.id, emoji: "👍" });
  await expect(page.locator(".msg-reacts")).toHaveCount(2);
  expect(await selected()).toBe(copied);
});

test("an album seen before has its shape before its pictures are there again", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  // Heights of 1800, 400 and 900 at the same width give the album a shape that depends on its
  // pictures.
  for (const height of [1800, 400, 900]) await seed.picture(boris, anna, { width: 900, height });
  const page = await openAs(anna);
  const grid = page.locator(".chat-album-grid");
  const shape = () => grid.evaluate(({ style }: HTMLElement) => style.aspectRatio);
  await openChat(page, boris);
  await expect(grid.locator("img")).toHaveCount(3);
  const seen = await shape();
  // The reload must not come before the shapes have been stored, as they would be lost with the
  // page.
  await page.waitForFunction(() => localStorage.tolvira_media_aspect_cache_v1);

  // Empties the cache storage and then holds the file addresses, so that no picture can be shown
  // after the reload. `localStorage` is left as it was.
  await page.evaluate(async () => Promise.all((await caches.keys()).map((name) => caches.delete(name))));
  gateway.holdReplies("file_url");
  await reloadAs(page, anna);
  await openChat(page, boris);
  // Read once and not polled for: the shape has to be right as soon as the chat is open.
  expect(await shape()).toBe(seen);
  await expect(grid.locator("img")).toHaveCount(0);
});

test.describe("a chat of 10,000 messages", () => {
  // Sends the whole history as one reply to a first request: `before_id` is 0 and `has_more` is
  // false, so the page has nothing older to ask for.
  function pushHistory(gateway: TestGateway, reader: User, peer: User, messages: Message[]): void {
    const rows = messages.map((message) => historyRow(message, reader.id));
    gateway.push(reader, { type: "history_result", peer: peer.id, before_id: 0, has_more: false, rows });
  }

  test("scrolls from end to end without a blank stretch", async ({ anna, boris, seed, gateway, openAs }) => {
    test.slow();
    const messages = seed.messages(boris, anna, 10_000);
    const page = await openAs(anna);
    await openChat(page, boris);
    // Lets the ordinary first page arrive before the full history is pushed, so that it can't come
    // in afterwards on top of it.
    await expect(line(page, "Сообщение 9900")).toBeAttached();
    pushHistory(gateway, anna, boris, messages);
    await expect(page.locator('.msg[data-msg-idx="9999"]')).toBeInViewport();

    // A fast flick: 200 px in every frame, through many windows.
    const flick = (stepPx: number) =>
      page.locator(".chat-host").evaluate(async (host, step) => {
        const view = host.getBoundingClientRect();
        let blankFrames = 0;
        for (let frame = 0; frame < 240; frame += 1) {
          host.scrollTop += step;
          await new Promise(requestAnimationFrame);
          const spacers = [...host.querySelectorAll("[data-virtual-spacer]")].map((it) => it.getBoundingClientRect());
          // A frame is blank if a spacer overlaps the view by any amount; one that merely touches
          // its edge doesn't count. 240 frames of 200 px cover up to 48,000 px each way.
          if (spacers.some(({ top, bottom }) => top < view.bottom && bottom > view.top)) blankFrames += 1;
        }
        return blankFrames;
      }, stepPx);
    expect([await flick(-200), await flick(200)]).toEqual([0, 0]);

    // Drags of the scrollbar, each in two quick moves so that the second falls into the pause after the first.
    for (const share of [0.9, 0.7, 0.5, 0.3, 0.1, 0, 0.25, 0.75, 1]) {
      const height = await page.locator(".chat-host").evaluate((host) => host.scrollHeight);
      // The first move stops a tenth away from the goal: 0.8 before 0.9. `Math.abs` turns the -0.1
      // for the very top into 0.1.
      await scrollChatTo(page, height * Math.abs(share - 0.1));
      await scrollChatTo(page, height * share);
      await expect.poll(async () => (await messagesInView(page)).length).toBeGreaterThan(8);
      const [top] = await messagesInView(page);
      // The top line should be near its share of the chat: at 0.5, message 5000 give or take 600.
      // At the very top the limit is 2, which only message 1 meets.
      expect(Math.abs(Number(top?.text.replace(/\D/g, "")) - share * 10_000)).toBeLessThan(share ? 600 : 2);
      // However far the chat is scrolled, at most 240 of the 10,000 lines may be in the document.
      expect(await page.locator(".chat-lines > .msg").count()).toBeLessThanOrEqual(240);
    }
    await expect(line(page, "Сообщение 10000")).toBeInViewport();

    // In a chat this long, 100,000 px stops short of the end, so the jump button is there to be
    // pressed.
    await scrollChatTo(page, 100_000);
    await expect.poll(async () => (await messagesInView(page)).length).toBeGreaterThan(8);
    await page.locator(".chat-jump").click();
    await expect(line(page, "Сообщение 10000")).toBeInViewport();
    await expect.poll(() => distanceFromBottom(page)).toBeLessThanOrEqual(1);
  });
});

test("a stranger's endless quote does not hold up the chat", async ({ anna, boris, seed, openAs }) => {
  const message = seed.message(boris, anna, "Прочти");
  // 300,000 characters that alternate between Latin and Hebrew, so the direction of writing
  // changes at every one, which makes the text costly to lay out.
  const endless = "aא".repeat(150_000);
  message.reply = { id: 1, from: endless, text: endless };
  const page = await openAs(anna);
  await openChat(page, boris);
  await expect(line(page, "Прочти")).toBeInViewport();
});

test("after a flight, an open chat shows the days and times of the new place", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  // Month 4 is May. 09:00 UTC is 12:00 in Moscow and, in summer time, 02:00 in Los Angeles.
  const lastTs = Date.UTC(2026, 4, 13, 9) / 1000;
  // Eleven messages over 40 hours, so that they fall on several days and the separators between
  // days have to move along with the times.
  for (let hours = 40; hours >= 0; hours -= 4) seed.message(boris, anna, "Привет", { ts: lastTs - hours * 3600 });
  const page = await openAs(anna);
  // The override goes through the DevTools protocol because the time zone has to change under a
  // page that is already open.
  const device = await page.context().newCDPSession(page);
  const flyTo = (timezoneId: string) => device.send("Emulation.setTimezoneOverride", { timezoneId });
  const datesAndTimes = () => page.locator(".msg-sep-text, .msg-time").allTextContents();
  await flyTo("Europe/Moscow");
  await openChat(page, boris);
  await expect.poll(datesAndTimes).toContain("12:00");

  await flyTo("America/Los_Angeles");
  await lookAwayAndBack(page);
  await expect.poll(datesAndTimes).toContain("02:00");
  // What the open chat shows is compared with the same chat after a reload, so every separator and
  // time is checked without being spelled out here.
  const shown = await datesAndTimes();
  await reloadAs(page, anna);
  await openChat(page, boris);
  await expect.poll(datesAndTimes).toEqual(shown);
});
