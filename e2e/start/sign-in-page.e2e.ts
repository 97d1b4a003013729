/*
 * Follows users through the sign-in page: typing an id and a password, being refused, losing the
 * connection, pressing twice, and using small screens or other skins. Tests that depend on timing
 * hold back the gateway's replies or take it down, look at the form in that state, and then let it
 * go on. The others drive the form through the keyboard and check what remains in the fields,
 * where the notice appears and whether everything fits.
 */
import { devices, expect } from "@playwright/test";
import { findAccessibilityFaults } from "../support/accessibility";
import { setTabHidden } from "../support/device/visibility";
import { test } from "../support/fixture";
import { signInPage, statusLine } from "../support/locators";
import { openTab } from "../support/sign-in";
import { PASSWORD } from "../support/test-gateway";

test("a refused sign-in keeps what was typed, and the caret where it was", async ({ anna, openApp }) => {
  const page = await openApp();
  await page.getByRole("button", { name: "Вход", exact: true }).click();
  // Typed without hyphens, yet the field is expected to hold the id with them at the end, so the
  // form does the grouping.
  await page.getByLabel("ID или @логин").pressSequentially(anna.id.replaceAll("-", ""));
  await page.locator("#auth-pw").fill("wrong");
  // Puts the caret between "wron" and "g". The "!" typed after the refusal lands there only if
  // neither the text nor the caret was reset, which gives "wron!g".
  await page.keyboard.press("ArrowLeft");
  await page.keyboard.press("Enter");

  await expect(page.getByRole("alert")).toContainText("Неверный пароль");
  await page.keyboard.type("!");
  await expect(page.locator("#auth-pw")).toHaveValue("wron!g");
  await expect(page.getByLabel("ID или @логин")).toHaveValue(anna.id);
});

test("an id that the keyboard composes is grouped once it is whole", async ({ anna, openApp }) => {
  const page = await openApp();
  await page.getByRole("button", { name: "Вход", exact: true }).click();
  await page.getByLabel("ID или @логин").focus();
  const keyboard = await page.context().newCDPSession(page);
  const digits = anna.id.replaceAll("-", "");
  for (let end = 1; end <= digits.length; end++) {
    // Each step replaces the unfinished composition with a prefix one digit longer, as an
    // on-screen keyboard does. Hyphens inserted midway would disturb the composition;
    // `Input.insertText` then commits the whole text.
    await keyboard.send("Input.imeSetComposition", {
      text: digits.slice(0, end),
      selectionStart: end,
      selectionEnd: end,
    });
  }
  await keyboard.send("Input.insertText", { text: digits });
  await expect(page.getByLabel("ID или @логин")).toHaveValue(anna.id);
});

test("«Далее» on an iPhone's keyboard goes to the next field", async ({ openApp }) => {
  const page = await openApp({ ...devices["iPhone 14"] });
  await page.getByRole("button", { name: "Вход", exact: true }).click();
  await page.getByLabel("ID или @логин").fill("@anna");
  await page.keyboard.press("Enter");
  await expect(page.locator("#auth-pw")).toBeFocused();
  // An Enter that submitted the form with its empty password could have raised an alert.
  await expect(page.getByRole("alert")).toBeHidden();
});

test("a connection that breaks while the user signs in leaves the form as it is", async ({
  anna,
  gateway,
  openApp,
}) => {
  const page = await openApp();
  await page.getByRole("button", { name: "Вход", exact: true }).click();
  await page.getByLabel("ID или @логин").fill("@anna");
  await page.locator("#auth-pw").fill(PASSWORD);

  const comeBack = gateway.goDown();
  await expect(page.getByRole("button", { name: "Ждём соединение" })).toBeDisabled();
  comeBack();
  await expect(page.getByRole("button", { name: "Войти", exact: true })).toBeEnabled();
  // Nothing is filled in or focused again, so this Enter signs in only if the fields and the focus
  // outlived the break.
  await page.keyboard.press("Enter");
  await expect(page.locator(".hdr-left")).toContainText(anna.id);
});

test("a second press during a slow sign-in asks nothing more", async ({ anna, gateway, openApp }) => {
  const page = await openApp();
  await page.getByRole("button", { name: "Вход", exact: true }).click();
  await page.getByLabel("ID или @логин").fill("@anna");
  const letAnswersThrough = gateway.holdReplies("auth_fail");
  await page.locator("#auth-pw").fill("wrong");
  const button = page.getByRole("button", { name: "Войти", exact: true });
  await button.click();
  // The reply to the first press is still held back, so this one falls into the middle of the
  // attempt.
  await button.click();

  letAnswersThrough();
  await expect(page.getByRole("alert")).toContainText("Неверный пароль");
  // With the success held back, the old alert has to vanish because a new attempt began, not
  // because the sign-in page went away.
  const letIn = gateway.holdReplies("auth_ok");
  await page.locator("#auth-pw").fill(PASSWORD);
  await button.click();
  await expect(page.getByRole("alert"), "the refusal of the former try").toBeHidden();
  letIn();
  await expect(page.locator(".hdr-left")).toContainText(anna.id);
  // One request with the wrong password and one with the right one; a second press that got
  // through would make three.
  expect(gateway.received("auth")).toHaveLength(2);
});

test("a wrong password is told in red, and only to the form and the tab where it was typed", async ({
  anna,
  openAs,
}) => {
  const other = await openAs(anna);
  const page = await openTab(other);
  const notice = page.getByRole("alert");

  // The signed-in tab is tried both visible and hidden, and in neither case may it show the other
  // tab's refusal.
  for (const isOtherHidden of [false, true]) {
    await setTabHidden(other, isOtherHidden);
    await page.locator("#auth-pw").fill("wrong");
    await page.getByRole("button", { name: "Войти", exact: true }).click();
    await expect(notice).toHaveText("Неверный пароль");
    await expect(notice).toHaveClass(/is-error/);
    await expect(signInPage(other)).toBeHidden();
    await expect(statusLine(other)).not.toContainText("Неверный пароль");

    // Going to the other form and back checks that the notice does not follow, and leaves the
    // sign-in form ready for the next round.
    await page.getByRole("button", { name: "Создать", exact: true }).click();
    await expect(notice).toBeHidden();
    await page.getByRole("button", { name: "Вход", exact: true }).click();
  }
});

test("on a low, wide window a new and a known user can sign in without scrolling", async ({ anna, openAs }) => {
  const page = await openAs(anna, { viewport: { width: 1024, height: 480 } });
  const submit = page.locator("button[type=submit]");
  await page.keyboard.press("F10");
  await page.getByRole("button", { name: "Войти снова" }).click();
  // A ratio of 1 demands that the whole element is in view, not just an edge of it.
  await expect(page.locator("#auth-pw")).toBeInViewport({ ratio: 1 });
  await expect(submit).toBeInViewport({ ratio: 1 });
  await page.setViewportSize({ width: 1366, height: 650 });
  await expect(submit).toBeInViewport({ ratio: 1 });

  await page.setViewportSize({ width: 1024, height: 480 });
  await page.getByRole("button", { name: "Создать", exact: true }).click();
  await expect(page.getByLabel("Подтверждение")).toBeInViewport({ ratio: 1 });
  await expect(submit).toBeInViewport({ ratio: 1 });
});

for (const skin of ["tolvira-modern", "velmora-exact"]) {
  for (const colorScheme of ["light", "dark"] as const) {
    test(`the sign-in page fits a phone and is accessible in ${skin}, ${colorScheme}`, async ({ openApp }) => {
      const page = await openApp({ phone: true, reducedMotion: "reduce", colorScheme });
      await page.getByLabel("Оформление").selectOption(skin);
      // The skin's stylesheet loads after the choice. Without this wait the measurements could be
      // taken in the former skin.
      await page.waitForFunction((skin) => [...document.styleSheets].some(({ href }) => href?.includes(skin)), skin);
      await expect(page.locator(".boot")).toHaveCount(0);

      // Content wider than its box makes `scrollWidth` exceed `clientWidth`: 400 in a box of 390
      // would give 10, and zero means no sideways scrolling.
      expect(await page.locator(".auth-entry-scroll").evaluate((box) => box.scrollWidth - box.clientWidth)).toBe(0);
      expect(await findAccessibilityFaults(page)).toEqual([]);
    });
  }
}
