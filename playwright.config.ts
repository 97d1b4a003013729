import { defineConfig } from "@playwright/test";
import { findBrowser } from "./scripts/browsers.mjs";

// Every new window would load the address bar's pop-ups, which costs more than most tests do.
// This list replaces Playwright's own, so it repeats the entries that the tests rely on.
const DISABLED_FEATURES = [
  "WebUIOmniboxPopup",
  "WebUIOmniboxAimPopup",
  "PreloadTopChromeWebUI",
  "SpareRendererForSitePerProcess",
  "AvoidUnnecessaryBeforeUnloadCheckSync",
  "AvoidCorsURLLoaderRestartOnRedirect",
  "DestroyProfileOnBrowserClose",
  "HttpsUpgrades",
  "HttpsFirstBalancedModeAutoEnable",
  "MediaRouter",
  "NetworkTimeServiceQuerying",
  "OptimizationHints",
  "PaintHolding",
  "PreconnectToSearch",
  "ThirdPartyStoragePartitioning",
];

export default defineConfig({
  testDir: "e2e",
  testMatch: "**/*.e2e.ts",
  fullyParallel: true,
  forbidOnly: Boolean(process.env.CI),
  workers: "50%",
  // Chromium 156, when it draws in software, now and then never finishes a frame, and the page stops answering. So does a
  // plain page that only scrolls by script, about once in 10,000 frames. The list names a test that needed its second try
  // as flaky.
  retries: 1,
  timeout: 60_000,
  expect: { timeout: 10_000 },
  reporter: "list",
  use: {
    locale: "ru-RU",
    launchOptions: {
      executablePath: findBrowser("chromium"),
      // Counts where none is found. Playwright would then take its light browser, which has no microphone.
      channel: "chromium",
      args: [
        "--disable-gpu",
        "--disable-quic",
        `--disable-features=${DISABLED_FEATURES}`,
        "--use-fake-device-for-media-stream",
      ],
    },
  },
});
