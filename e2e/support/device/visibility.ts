import type { Page } from "@playwright/test";

/** A headless browser keeps every tab visible, so the page is told of the change as the browser would tell it. */
export async function setTabHidden(page: Page, hidden: boolean): Promise<void> {
  await page.evaluate((isHidden) => {
    Object.defineProperties(document, {
      visibilityState: { value: isHidden ? "hidden" : "visible", configurable: true },
      hidden: { value: isHidden, configurable: true },
    });
    document.dispatchEvent(new Event("visibilitychange"));
  }, hidden);
}

/** As in a browser, the tab that comes forward is in view before the other one is hidden. */
export async function switchTab(from: Page, to: Page): Promise<void> {
  await setTabHidden(to, false);
  await setTabHidden(from, true);
}

/** The tab loses its connection, and resumes its session. */
export async function lookAwayAndBack(page: Page): Promise<void> {
  await setTabHidden(page, true);
  await setTabHidden(page, false);
}

/** A headless browser gives every tab the focus at once, so the page is told of the change as the browser would tell it. */
export async function setTabFocused(page: Page, focused: boolean): Promise<void> {
  await page.evaluate((hasFocus) => {
    document.hasFocus = () => hasFocus;
    window.dispatchEvent(new Event(hasFocus ? "focus" : "blur"));
  }, focused);
}
