import { expect, type Page } from "@playwright/test";
import { openChat } from "../support/chat";
import { test } from "../support/fixture";
import { signIn } from "../support/sign-in";

/** Notes each stage of the start as it is first seen. Runs in the page, before any of its scripts. */
function recordStages(): void {
  const stages = new Set<string>();
  function look(): void {
    if (document.querySelector(".boot #boot-status")) stages.add("splash");
    else if (stages.has("splash")) stages.add("splash removed");
    if (document.querySelector(".app")) stages.add("frame");
  }
  new MutationObserver(look).observe(document, { childList: true, subtree: true });
  window.addEventListener("tolvira:booted", () => {
    look();
    stages.add("booted");
  });
  Reflect.set(window, "stagesSeen", () => [...stages]);
}

/** As in a browser that blocks site data: even naming a store throws. */
function denyStorage(): void {
  const deny = () => {
    throw new DOMException("Access is denied for this document.", "SecurityError");
  };
  for (const name of ["localStorage", "sessionStorage", "indexedDB", "caches"]) {
    Object.defineProperty(window, name, { get: deny });
  }
  Object.defineProperty(document, "cookie", { get: deny, set: deny });
}

/** Every key holds the text until it is written, so no list of keys has to be kept here. */
function fillStorage(garbage: string): void {
  const { getItem } = Storage.prototype;
  Storage.prototype.getItem = function (key) {
    return getItem.call(this, key) ?? garbage;
  };
}

const holding = (garbage: string) => (page: Page) => page.addInitScript(fillStorage, garbage);

const STORAGES: [string, (page: Page) => Promise<unknown>][] = [
  ["is empty", async () => {}],
  ["throws on every access", (page) => page.addInitScript(denyStorage)],
  ["holds broken JSON", holding('{"v":1,"items":[<\u0000')],
  ["holds lists where records belong", holding("[null,[],{}]")],
  ["holds mistyped records", holding('{"v":1,"items":7,"drafts":[null],"outbox":{"dm:1":[3]},"ts":"x","until":{}}')],
];

for (const [condition, prepareStorage] of STORAGES) {
  test(`the app starts and can be used when storage ${condition}`, async ({ openApp, seed, anna, boris }) => {
    seed.message(boris, anna, "Ты тут?");
    const consoleErrors: string[] = [];
    const page = await openApp({
      async prepare(page) {
        page.on("console", (message) => message.type() === "error" && consoleErrors.push(message.text()));
        await page.addInitScript(recordStages);
        await prepareStorage(page);
      },
    });

    await expect.poll(() => page.evaluate("stagesSeen()")).toEqual(["splash", "frame", "booted", "splash removed"]);

    await signIn(page, anna);
    await openChat(page, boris);
    await page.locator("textarea.input").fill("Тут");
    await page.keyboard.press("Enter");
    await expect(page.locator(".msg-text").last()).toHaveText("Тут");
    expect(consoleErrors).toEqual([]);
  });
}

test("Safari 16.2 can read all media queries of the style sheets, and none begins a pixel after another ends", async ({
  openApp,
}) => {
  const page = await openApp();
  // Chromium would print a parsed query in either form, so the text itself is searched.
  const sheets = await page.evaluate(() =>
    Promise.all(
      [...document.querySelectorAll<HTMLLinkElement>("link[rel=stylesheet]")].map(async ({ href }) =>
        (await fetch(href)).text(),
      ),
    ),
  );
  expect(sheets.join()).toContain("@media (max-width:");
  expect(sheets.join()).not.toMatch(/@media[^{]*[<>]/);
  expect(sheets.join()).not.toMatch(/@media[^{]*min-(width|height):\d+px/);
});
