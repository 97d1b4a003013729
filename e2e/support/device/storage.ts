import type { Page } from "@playwright/test";

/** Uses up the device's storage, and answers the function that frees it. */
export async function fillStorage(page: Page): Promise<() => Promise<void>> {
  await page.evaluate(() => {
    for (let length = 2 ** 22; length >= 1; length /= 2) {
      try {
        localStorage.setItem(`ballast ${length}`, "x".repeat(length));
      } catch {
        // Too much; half of it may still fit.
      }
    }
  });
  return () =>
    page.evaluate(() => {
      for (const key of Object.keys(localStorage)) if (key.startsWith("ballast")) localStorage.removeItem(key);
    });
}
