/*
 * Checks that history has no holes after an absence, once with the page kept open over an outage
 * and once with a reload after hundreds of missed messages. Messages are seeded on the gateway
 * while the page cannot see them, and the lines on screen are then compared with the seeds.
 */
import { expect, type Page } from "@playwright/test";
import { test } from "../support/fixture";
import { chatRow, line } from "../support/locators";
import { reloadAs } from "../support/sign-in";

/**
 * Playwright refuses to click a locator that matches several elements, so the first match is
 * taken.
 */
const openChat = (page: Page, id: string) => chatRow(page, id).first().click();

test("what was written while the connection was down appears once it is back", async ({
  anna,
  boris,
  seed,
  gateway,
  openAs,
}) => {
  seed.messages(boris, anna, 3);
  const page = await openAs(anna);
  await openChat(page, boris.id);
  await expect(line(page, "Сообщение 3")).toBeVisible();

  const comeBack = gateway.goDown();
  seed.message(boris, anna, "Пока тебя не было");
  comeBack();

  await expect(line(page, "Пока тебя не было")).toBeVisible({ timeout: 15_000 });
  await expect(line(page, "Сообщение 3")).toHaveCount(1);
});

test("after a long absence, scrolling up crosses what was missed and ends at the first message", async ({
  anna,
  boris,
  seed,
  openAs,
}) => {
  // The timestamp is in seconds: 30 * 86,400 is 2,592,000, or thirty days back.
  const first = seed.message(boris, anna, "Самое первое", { ts: Date.now() / 1000 - 30 * 86_400 });
  const page = await openAs(anna);
  await openChat(page, boris.id);
  await expect(line(page, "Самое первое")).toBeVisible();

  const missed = seed.messages(boris, anna, 450);
  await reloadAs(page, anna);
  await openChat(page, boris.id);
  await expect(line(page, "Сообщение 450")).toBeInViewport();

  await page.locator(".chat-host").hover();
  // One turn of the wheel may stop where the loaded history ends, so it is repeated. The inner 300
  // ms limit makes a failed try give way quickly to the next turn.
  await expect(async () => {
    await page.mouse.wheel(0, -20_000);
    await expect(line(page, "Самое первое")).toBeInViewport({ timeout: 300 });
  }).toPass({ intervals: [200], timeout: 25_000 });
  const topIds = await page
    .locator(".msg[data-msg-id]")
    .evaluateAll((lines) => lines.slice(0, 50).map((element) => Number(element.getAttribute("data-msg-id"))));
  // The expected ids are the first message and the 49 missed ones after it. A hole, a repetition
  // or a wrong order where old and missed history meet would fail here.
  expect(topIds).toEqual([first, ...missed].slice(0, 50).map(({ id }) => id));
});
