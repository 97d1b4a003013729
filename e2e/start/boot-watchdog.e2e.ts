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
  expect(starts).toBe(2);
});

test("a start that fails once comes up after the recovery", async ({ openApp }) => {
  const page = await openApp({ prepare: (page) => page.route(ENTRY, (route) => route.abort(), { times: 1 }) });

  await expect(signInPage(page)).toBeVisible();
  await expect(page.locator(".boot")).toHaveCount(0);
  expect(await page.evaluate(() => sessionStorage.getItem("tolvira_boot_recover_v1"))).toBeNull();
});
