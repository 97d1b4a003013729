/*
 * Drives an open chat in the browser to check where it stays scrolled, when the unread divider
 * appears, counts up and goes, and how a playing voice note and a long draft come through other
 * actions. History is put into the gateway through `seed` before `openAs` signs a user in, so it
 * is there when the chat is opened. What is seeded later, with `live` or while the gateway is
 * down, reaches a page that already shows the chat. Most results are polled for, since the page
 * needs time to settle after a step.
 */
import { expect } from "@playwright/test";
import { afterPaint, composer, distanceFromBottom, openChat, say, scrollChatTo } from "../support/chat";
import { test } from "../support/fixture";
import { line } from "../support/locators";
import { openPage } from "../support/pages";
import { openInViewer, silentWav, viewer } from "../support/viewer";

test("the unread divider stays while its messages are read, and goes after a trip back to the bottom", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  seed.messages(boris, anna, 60);
  seed.message(boris, anna, "Непрочитанное", { unread: true });
  const page = await openAs(anna);
  await openChat(page, boris);
  // Message 1 is the oldest of the 60, so once it is attached the whole history is drawn and no
  // late page can shift the steps below.
  await expect(line(page, "Сообщение 1")).toBeAttached();
  const write = async (text: string) => {
    await say(page, text);
    await expect(page.locator(".chat-lines").getByText(text)).toBeInViewport();
  };

  await write("Первый ответ");
  await expect(page.locator(".msg-unread + .msg")).toContainText("Непрочитанное");

  // The trip up and back is all that separates the second answer from the first. 100,000 px is
  // more than 62 messages take up, so the browser stops the scroll at the end.
  await scrollChatTo(page, -600);
  await scrollChatTo(page, 100_000);
  await write("Второй ответ");
  await expect(page.locator(".msg-unread")).toHaveCount(0);
});

test("a divider marks what came while nobody looked, and nothing that the reader watches arriving", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  seed.messages(boris, anna, 60);
  const page = await openAs(anna);
  await openChat(page, boris);
  const divider = page.locator(".msg-unread");
  for (const text of ["Раз", "Два"]) {
    seed.message(boris, anna, text, { live: true });
    // Waiting for one message before sending the next makes sure that the reader has watched both
    // arrive before the divider is counted.
    await expect(line(page, text)).toBeInViewport();
  }
  await expect(divider).toHaveCount(0);

  // `goDown` returns the function that ends the outage. The two messages are stored in between and
  // reach the page only once it has reconnected, hence the longer timeout below.
  const comeBack = gateway.goDown();
  for (const text of ["Три", "Четыре"]) seed.message(boris, anna, text, { unread: true });
  comeBack();
  await expect(line(page, "Четыре")).toBeInViewport({ timeout: 15_000 });
  await expect(page.locator(".msg-unread + .msg")).toContainText("Три");

  const { id } = seed.message(boris, anna, "Пять", { live: true });
  // Waits until the page has reported "Пять" as read. The divider still counts it: "Три", "Четыре"
  // and "Пять" make 3, and the number follows the label without a space.
  await expect.poll(() => gateway.received("message_read", anna).at(-1)?.up_to_id).toBe(id);
  await expect(divider).toHaveText("Непрочитанные3");

  // The earlier three have been read by now, so a second outage moves the divider to "Шесть" and
  // starts its count again at 1.
  const comeBackAgain = gateway.goDown();
  seed.message(boris, anna, "Шесть", { unread: true });
  comeBackAgain();
  await expect(line(page, "Шесть")).toBeInViewport({ timeout: 15_000 });
  await expect(page.locator(".msg-unread + .msg")).toContainText("Шесть");
  await expect(divider).toHaveText("Непрочитанные1");
});

test("a look at a picture leaves the voice note playing and the unread divider in place", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  // The note has to outlast the visit to the viewer, or the second check for "playing" would fail
  // for want of sound.
  await seed.file(boris, anna, { name: "voice.wav", mime: "audio/wav", bytes: silentWav(60) });
  await seed.picture(boris, anna, { name: "a.jpg", unread: true });
  const page = await openAs(anna);
  await openChat(page, boris);
  const voice = page.locator(".chat-voice");
  await voice.getByRole("button").first().click();
  await expect(voice).toHaveAttribute("data-voice-state", "playing");

  await openInViewer(page, "a.jpg");
  await page.keyboard.press("Escape");
  await expect(viewer(page)).toBeHidden();
  await expect(voice).toHaveAttribute("data-voice-state", "playing");
  await expect(page.locator(".msg-unread + .msg")).toContainText("a.jpg");
});

test("a voice note plays on in other chats, keeps its place while it is paused, and ends with its message", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  const vera = seed.user("Вера");
  seed.contacts(anna, vera);
  seed.message(vera, anna, "Привет");
  const note = await seed.file(boris, anna, { name: "voice.wav", mime: "audio/wav", bytes: silentWav(60) });
  const page = await openAs(anna);
  await openChat(page, boris);
  const voice = page.locator(".chat-voice");
  await voice.getByRole("button").first().click();
  await expect(voice).toHaveAttribute("data-voice-state", "playing");
  // The handle holds on to this one audio element, so its time and paused state can be read even
  // while the other chat is shown and a lookup in the page might not find it.
  const sound = await page.locator(".chat-voice-audio").elementHandle();
  const playedSeconds = () => sound?.evaluate((audio: HTMLAudioElement) => audio.currentTime);
  // Proves that the sound moves on, which the state attribute alone would not: a reading of 2.0
  // seconds passes once a later one is above 2.5.
  async function expectPlaying(): Promise<void> {
    const before = await playedSeconds();
    await expect.poll(playedSeconds).toBeGreaterThan((before ?? 0) + 0.5);
  }

  await openChat(page, vera);
  await expectPlaying();
  await openChat(page, boris);
  await expect(voice).toHaveAttribute("data-voice-state", "playing");
  await expectPlaying();

  await voice.getByRole("button").first().click();
  const pausedAt = await playedSeconds();
  await openChat(page, vera);
  await openChat(page, boris);
  await expect(voice).toHaveAttribute("data-voice-state", "paused");
  // Looks the element up afresh, since what counts is the player shown after the return. The match
  // can be exact because the time of a paused element stands still.
  expect(await page.locator(".chat-voice-audio").evaluate((audio: HTMLAudioElement) => audio.currentTime)).toBe(
    pausedAt,
  );
  await voice.getByRole("button").first().click();
  await expectPlaying();

  // The note is deleted while the other chat is open, so the sound has to stop without its own
  // chat being on the screen.
  await openChat(page, vera);
  await (await gateway.connectAs(boris)).send({ type: "message_delete", id: note.id });
  await expect.poll(() => sound?.evaluate((audio: HTMLAudioElement) => audio.paused)).toBe(true);
});

test.describe("on a phone", () => {
  test.use({ viewport: { width: 390, height: 780 }, hasTouch: true, isMobile: true });

  test("the chat stays at its end above a growing composer, and keeps sideways swipes to itself there", async ({
    anna,
    boris,
    seed,
    openAs,
  }) => {
    seed.messages(boris, anna, 60);
    const page = await openAs(anna);
    await openChat(page, boris);

    await composer(page).fill("раз\nдва\nтри\nчетыре");
    // Compares the inset that the chat reserves with the measured height of the composer: "112px"
    // against 112.4 gives 0.4 and passes. An unset property parses to NaN, which is not less than
    // 1 and fails.
    const insetMissPx = () =>
      page.locator(".chat-host").evaluate((host) => {
        const insetPx = Number.parseFloat(getComputedStyle(host).getPropertyValue("--chat-bottom-inset"));
        return Math.abs(insetPx - (document.querySelector(".input-wrap")?.getBoundingClientRect().height ?? 0));
      });
    await afterPaint(page);
    await expect.poll(insetMissPx).toBeLessThan(1);
    expect(await distanceFromBottom(page)).toBeLessThanOrEqual(1);

    // `dispatchEvent` returns false when a listener has cancelled the event. The answer is
    // therefore true only if the touch start was let through and the move of 60 px to the right
    // was cancelled.
    const isSwipeHeldBack = () =>
      page.locator(".chat-lines").evaluate((target) => {
        const touch = (type: string, clientX: number) => {
          const touches = [new Touch({ identifier: 1, target, clientX, clientY: 300 })];
          return target.dispatchEvent(new TouchEvent(type, { touches, bubbles: true, cancelable: true }));
        };
        return touch("touchstart", 100) && !touch("touchmove", 160);
      });
    expect(await isSwipeHeldBack()).toBe(true);
    await scrollChatTo(page, -600);
    expect(await isSwipeHeldBack()).toBe(false);
  });
});

test("a draft of several lines has its full height from the moment that a page uncovers it", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  seed.messages(boris, anna, 1);
  const page = await openAs(anna, { phone: true });
  await openChat(page, boris);
  await composer(page).fill("раз\nдва\nтри\nчетыре");
  await afterPaint(page);
  // The set stays in the page and collects heights across later steps. An observer reports once as
  // soon as it starts, so the full height goes in first.
  const heights = await composer(page).evaluateHandle((input) => {
    const shown = new Set<number>();
    new ResizeObserver(() => shown.add(input.clientHeight)).observe(input);
    return shown;
  });
  const fullHeight = await composer(page).evaluate((input) => input.clientHeight);

  await openPage(page, "F2", "Профиль");
  await page.goBack();
  await expect(composer(page)).toBeVisible();
  await afterPaint(page);
  // A set keeps the order of insertion and drops repeats: full height, 0 while covered, full
  // height again gives two entries. A passing one-line height on the way back would add a third.
  expect(await heights.evaluate((shown) => [...shown])).toEqual([fullHeight, 0]);
});

test("the chat stays at its end when a tablet is turned", async ({ anna, boris, seed, openAs }) => {
  // An hour back in seconds, so that the pictures come before the 15 messages and lie above them.
  const ts = Date.now() / 1000 - 3600;
  for (let count = 0; count < 5; count++) await seed.picture(anna, boris, { ts });
  seed.messages(boris, anna, 15);
  const [upright, onItsSide] = [
    { width: 820, height: 1180 },
    { width: 1180, height: 820 },
  ];
  const page = await openAs(anna, { viewport: upright });
  await openChat(page, boris);
  for (const size of [onItsSide, upright, onItsSide]) {
    await page.setViewportSize(size);
    await expect.poll(() => distanceFromBottom(page)).toBe(0);
  }
});

test("the chat stays at its end when a phone is turned over a draft of several lines", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  seed.messages(boris, anna, 30);
  const page = await openAs(anna, { phone: true });
  await openChat(page, boris);
  await composer(page).fill(
    "Такой длинный черновик занимает четыре строки, а на повёрнутом телефоне только две\nс этой",
  );
  await expect.poll(() => distanceFromBottom(page)).toBe(0);
  await page.setViewportSize({ width: 844, height: 390 });
  // Waits for the turned layout to reach the chat. Without this, the distance of 0 could still be
  // the one from before the turn.
  await expect.poll(async () => (await page.locator(".chat-host").boundingBox())?.height).toBeLessThan(300);
  await expect.poll(() => distanceFromBottom(page)).toBe(0);
});
