/*
 * Checks how the page adapts to the browser around it: the window's height, the text caret, the
 * colour of the browser's bars, light and dark schemes, and a missing browser API. Each test opens
 * its own page with `openApp`, and whatever must be in place before the app's first script goes in
 * through `prepare`. Results are read mainly from computed styles, classes and attributes, with
 * expectations that retry until the app has caught up.
 */
import { expect } from "@playwright/test";
import { test } from "../support/fixture";

test("the app follows the window's height, and a shorter window is not taken for a keyboard", async ({ openApp }) => {
  const page = await openApp({ viewport: { width: 1200, height: 900 } });
  const root = page.locator("html");
  await expect(root).toHaveClass(/env-device-desktop/);
  await expect(root).toHaveCSS("--app-vh", "900px");

  // A shrinking window can pass for an opening keyboard only while a text field has the focus, so
  // the field is focused before the resize.
  await page.locator("input[type=password]").first().click();
  await page.setViewportSize({ width: 1200, height: 700 });
  await expect(root).toHaveCSS("--app-vh", "700px");
  // The retrying height check above has already seen 700px, so this negative check runs after the
  // app has handled the resize.
  await expect(root).not.toHaveClass(/kbd-open/);
});

test("the app's own caret follows the typing and gives way to a selection", async ({ openApp }) => {
  const page = await openApp();
  await expect(page.locator("#auth-pages button[type=submit]")).toBeEnabled();
  // The sign-in fields opt out of the drawn caret, so the test brings a dialog field of its own.
  await page.evaluate(() => {
    const field = Object.assign(document.createElement("input"), { id: "plain-field", className: "modal-input" });
    field.style.cssText = "position: fixed; top: 0; z-index: 9999";
    document.body.append(field);
  });
  const field = page.locator("#plain-field");
  const caret = page.locator(".fancy-caret");
  const caretLeft = () => caret.evaluate((element) => element.getBoundingClientRect().left);

  await field.click();
  await expect(caret).toBeVisible();
  const leftWhenEmpty = await caretLeft();
  await field.pressSequentially("1234");
  // Four digits must move the caret by more than 20 pixels: from 100 it has to pass 120. Polling
  // measures anew on each try, so the caret may lag behind the keys.
  await expect.poll(caretLeft).toBeGreaterThan(leftWhenEmpty + 20);

  await field.press("Shift+Home");
  await expect(caret).toBeHidden();
  // A fully transparent caret colour hides the browser's own caret. If it stayed while the drawn
  // caret is hidden, the field would have none.
  await expect(field).not.toHaveCSS("caret-color", "rgba(0, 0, 0, 0)");
});

test("a chosen skin colours the browser's bars, also at the next start", async ({ openApp }) => {
  const page = await openApp();
  const barColor = page.locator("meta[name=theme-color]");
  await expect(barColor).toHaveAttribute("content", "#ffffff");

  await page.locator("#auth-skin").selectOption("velmora-exact");
  await expect(barColor).toHaveAttribute("content", "#e9ebf6");
  // Nothing chooses the skin again after the reload, so the colour has to come from what the page
  // remembered.
  await page.reload();
  await expect(barColor).toHaveAttribute("content", "#e9ebf6");
});

// In each pair the theme is the opposite of the system's, so a splash that followed the system
// would show the wrong background.
for (const [theme, system, background] of [
  ["dark", "light", "rgb(11, 15, 20)"],
  ["light", "dark", "rgb(238, 242, 244)"],
] as const) {
  test(`the splash has the app's ${theme} theme on a ${system} system`, async ({ openApp }) => {
    const page = await openApp({
      colorScheme: system,
      async prepare(page) {
        await page.addInitScript((chosen) => localStorage.setItem("tolvira_theme", chosen), theme);
        // Without the entry module the splash stays.
        await page.route("**/assets/index-*.js", (route) => route.fulfill({ contentType: "text/javascript" }));
      },
    });
    await expect(page.locator(".boot")).toHaveCSS("background-color", background);
  });
}

test("a browser that darkens light pages leaves the light theme alone", async ({ openApp }) => {
  const page = await openApp();
  await page.emulateMedia({ colorScheme: "dark" });
  await expect(page.locator("#auth-pages button[type=submit]")).toBeEnabled();
  const header = page.locator("header").first();
  const drawn = await header.screenshot({ animations: "disabled" });
  const devTools = await page.context().newCDPSession(page);
  // Automatic darkening is switched on through Chromium's DevTools protocol between two pictures
  // of the same header. Animations are disabled in both, because the pictures are compared byte
  // for byte.
  await devTools.send("Emulation.setAutoDarkModeOverride", { enabled: true });
  expect(drawn.equals(await header.screenshot({ animations: "disabled" }))).toBe(true);
});

test("a browser that is set to measure nothing still starts the app", async ({ openApp }) => {
  const withoutObserver = () => void Reflect.deleteProperty(window, "PerformanceObserver");
  const page = await openApp({ prepare: (page) => page.addInitScript(withoutObserver) });
  await expect(page.locator("#auth-pages button[type=submit]")).toBeEnabled();
});
