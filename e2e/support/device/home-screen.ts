import { devices, type Page } from "@playwright/test";

declare global {
  interface Window {
    /** The names of the files in each share sheet that has opened. */
    shareSheets: string[][];
  }
}

/** Runs in the page. Each tap can open one sheet within the next five seconds, and its user closes it at once. */
function installShareSheet(): void {
  let tappedAt = Number.NEGATIVE_INFINITY;
  window.shareSheets = [];

  async function share({ files = [] }: ShareData): Promise<void> {
    if (performance.now() - tappedAt > 5000) throw new DOMException("No tap", "NotAllowedError");
    tappedAt = Number.NEGATIVE_INFINITY;
    window.shareSheets.push(files.map(({ name }) => name));
    throw new DOMException("Closed", "AbortError");
  }

  window.addEventListener("pointerup", () => (tappedAt = performance.now()), true);
  Object.assign(navigator, { standalone: true, share, canShare: () => true });
}

export const shareSheets = (page: Page) => page.evaluate(() => window.shareSheets);

/** As options of `openAs`: the app on an iPhone's home screen. A download link would put its file in the app's place there. */
export const HOME_SCREEN = {
  phone: true,
  userAgent: devices["iPhone 14"].userAgent,
  prepare: (page: Page) => page.addInitScript(installShareSheet),
};
