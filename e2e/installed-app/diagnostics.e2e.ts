/*
 * Covers the debug tools from both sides: that their code loads on demand, and that what they send
 * or save holds no secrets. The first test follows the HUD through its key, its corner button and
 * its stored flag. The second collects every upload to a debug address and each token seen in
 * WebSocket frames, then searches the uploads and the downloaded report for those values.
 */
import { readFileSync } from "node:fs";
import { expect } from "@playwright/test";
import { openChat } from "../support/chat";
import { test } from "../support/fixture";
import { signIn } from "../support/sign-in";
import { PASSWORD } from "../support/test-gateway";

test("the HUD and the monitor are fetched only when asked for", async ({ anna, openAs }) => {
  const page = await openAs(anna);
  // Lists which of the two scripts the page has loaded, judging by resource addresses. An address
  // with "debug-hud" in it yields "hud"; one that does not match yields an empty array, which
  // flatMap drops.
  const fetched = () =>
    page.evaluate(() => performance.getEntries().flatMap(({ name }) => /debug-(hud|monitor)/.exec(name)?.[1] ?? []));
  const storedFlag = () => page.evaluate(() => localStorage.getItem("tolvira_debug"));
  const hud = page.getByRole("region", { name: "Debug HUD" });
  const corner = page.getByRole("button", { name: "DBG" });
  // The empty list proves something only after the start-up requests have settled.
  await page.waitForLoadState("networkidle");
  expect(await fetched()).toEqual([]);

  await page.keyboard.press("F12");
  await expect(hud).toContainText("page=main modal=∅ conn=connected");
  await expect(page.locator("header")).toContainText("Debug HUD: включён");
  await corner.click();
  await expect(page.locator(".debug-panel")).toContainText("debug.enabled");
  // Sorted because the two scripts may load in either order.
  expect([(await fetched()).sort(), await storedFlag()]).toEqual([["hud", "monitor"], "1"]);

  await page.getByRole("button", { name: "Close debug" }).click();
  await expect(hud).toBeHidden();
  await expect(corner).toBeVisible();
  // Closing clears the stored flag but leaves the corner button. The next F12 brings the HUD back,
  // and one more removes both.
  expect(await storedFlag()).toBeNull();

  await page.keyboard.press("F12");
  await expect(hud).toBeVisible();
  await page.keyboard.press("F12");
  await expect(hud.or(corner)).toHaveCount(0);
});

test("no report holds the password, the session token or a file token", async ({
  anna,
  boris,
  seed,
  gateway,
  openApp,
}) => {
  await seed.picture(boris, anna);
  const uploads: string[] = [];
  const secrets = [PASSWORD, "token-in-the-address"];
  const page = await openApp({
    path: "/?debug=1&debug_report=1",
    async prepare(page) {
      // The fake clock is installed before the app starts, so its timers obey runFor below and 23
      // seconds pass without a real wait.
      await page.clock.install();
      await page.addInitScript(`window.__TOLVIRA_DEBUG_TOKEN__ = "support"`);
      page.on("request", (request) => request.url().includes("/debug/") && uploads.push(request.postData() ?? ""));
      page.on("websocket", (socket) =>
        socket.on("framereceived", ({ payload }) => {
          // Takes the value of each "session" field and of each field whose name ends in
          // "auth_token", so real tokens need not be known beforehand.
          const tokens = String(payload).matchAll(/"(?:session|\w*auth_token)":"([^"]+)"/g);
          secrets.push(...Array.from(tokens, ([, token = ""]) => token));
        }),
      );
    },
  });
  const corner = page.getByRole("button", { name: "DBG" });
  await expect(corner).toBeVisible();
  await signIn(page, anna);
  await openChat(page, boris);
  await expect(page.locator("img.chat-file-img")).toBeVisible();
  // This token stands in an address instead of a token field, so the frame listener does not pick
  // it up; it is listed in secrets by hand.
  gateway.push(anna, { type: "file_url", file_id: "other", url: "/files/other?t=token-in-the-address" });

  await corner.click();
  await expect(page.locator(".debug-panel")).toContainText('"file_id":"other"');
  await page.clock.runFor(23_000);
  // One upload has to match the whole pattern; parts spread over several uploads do not count.
  const sent = (part: RegExp) => uploads.some((body) => part.test(body));
  await expect.poll(() => sent(/debug\.event\.batch.*"type":"auth"/)).toBe(true);
  await expect.poll(() => sent(/"entries".*"type":"auth".*fetch\.res.*files\/other/)).toBe(true);

  const download = page.waitForEvent("download");
  await page.getByRole("button", { name: "Download report" }).click();
  expect((await download).suggestedFilename()).toMatch(/^tolvira-debug-\d+\.json$/);
  const saved = readFileSync(await (await download).path(), "utf8");
  expect(JSON.parse(saved).state.selected).toBe(`dm:${boris.id}`);

  // Two secrets are known from the start, so at least two more must have come from the frames.
  // Otherwise the search below could pass for lack of anything to find.
  expect(secrets.length, "a session and a file token were issued").toBeGreaterThanOrEqual(4);
  expect(secrets.filter((secret) => [...uploads, saved].join().includes(secret))).toEqual([]);
});
