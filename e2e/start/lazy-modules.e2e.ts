import { expect } from "@playwright/test";
import { openChat } from "../support/chat";
import { withoutServiceWorker } from "../support/device/service-worker";
import { test } from "../support/fixture";
import { signIn } from "../support/sign-in";

const SHARED_CHUNK = "**/assets/app-shared-*";

test("when the code that lazy parts share does not load, the page reloads, and later fetches it again", async ({
  anna,
  boris,
  seed,
  openApp,
}) => {
  seed.message(boris, anna, "Привет");
  let loads = 0;
  const page = await openApp({
    async prepare(page) {
      await withoutServiceWorker(page);
      page.on("domcontentloaded", () => loads++);
      await page.route(SHARED_CHUNK, (route) => route.abort());
    },
  });
  await expect.poll(() => loads).toBeGreaterThan(1);
  await signIn(page, anna);
  await page.unroute(SHARED_CHUNK);
  await openChat(page, boris);
});
