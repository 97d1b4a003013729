/*
 * Breaks the loading of scripts in the page and checks what the start makes of it. Routes go in
 * through `prepare`, ahead of the first request, and in two of the tests a counter in the route
 * handler stands for the number of starts. The outcome is judged by what the page shows in the
 * end.
 */
import { readFileSync } from "node:fs";
import { expect } from "@playwright/test";
import { test } from "../support/fixture";
import { signInPage } from "../support/locators";

const ENTRY = "**/assets/index-*.js";

test("a start that keeps failing is recovered once, then stops with its message", async ({ openApp }) => {
  let starts = 0;
  const page = await openApp({
    prepare: (page) =>
      page.route(ENTRY, (route) => {
        starts += 1;
        return route.abort();
      }),
  });

  await expect(page.locator("#boot-status")).toContainText("Не удалось запустить приложение");
  // One for the first load and one for the single recovery.
  expect(starts).toBe(2);
});

test("a start that fails once comes up after the recovery", async ({ openApp }) => {
  const page = await openApp({ prepare: (page) => page.route(ENTRY, (route) => route.abort(), { times: 1 }) });

  await expect(signInPage(page)).toBeVisible();
  await expect(page.locator(".boot")).toHaveCount(0);
  // sessionStorage outlives a reload, so a mark left by the recovery would still be found here.
  expect(await page.evaluate(() => sessionStorage.getItem("tolvira_boot_recover_v1"))).toBeNull();
});

test("scripts that others add to the page may fail to load", async ({ openApp }) => {
  const added = ["defer", 'type="module"'].map(
    (kind) => `<script ${kind} src="https://127.0.0.1:9/beacon.js"></script>`,
  );
  // `$&` puts the matched `</head>` back after the added scripts.
  const body = readFileSync("dist/index.html", "utf8").replace("</head>", `${added.join("")}$&`);
  let starts = 0;
  const page = await openApp({
    // The browser takes a page that a test answers for one from elsewhere, which must ask before it connects to loopback.
    permissions: ["local-network-access"],
    prepare: (page) =>
      page.route("/", (route) => {
        starts += 1;
        return route.fulfill({ contentType: "text/html", body });
      }),
  });

  await expect(signInPage(page)).toBeVisible();
  // Gives the failing scripts time to cause a reload, which would raise the count to 2.
  await page.waitForLoadState("networkidle");
  expect(starts).toBe(1);
});
