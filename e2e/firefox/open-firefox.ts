import { type Browser, launch } from "puppeteer-core";
import { findBrowser } from "../../scripts/browsers.mjs";
import { APP_HOST } from "../support/test-gateway";

/** Firefox would otherwise look for updates, add-ons and portals at every start. */
const NO_BACKGROUND_NETWORKING = {
  "app.normandy.enabled": false,
  "app.update.enabled": false,
  "browser.newtabpage.enabled": false,
  "browser.region.network.url": "",
  "browser.safebrowsing.downloads.remote.enabled": false,
  "browser.safebrowsing.malware.enabled": false,
  "browser.safebrowsing.phishing.enabled": false,
  "browser.search.update": false,
  "datareporting.policy.dataSubmissionEnabled": false,
  "extensions.update.enabled": false,
  "network.captive-portal-service.enabled": false,
  "network.connectivity-service.enabled": false,
  "network.dns.disablePrefetch": true,
  "network.prefetch-next": false,
  "services.settings.server": "data:,",
};

/** A headless Firefox has no pointer of its own, and the app would take it for a phone. */
const MOUSE = 6;

/** Opens a headless Firefox that finds the app at its usual address and saves files into the folder without asking. */
export function openFirefox(port: number, downloadFolder: string): Promise<Browser> {
  return launch({
    browser: "firefox",
    executablePath: findBrowser("firefox"),
    headless: true,
    defaultViewport: { width: 1440, height: 900 },
    extraPrefsFirefox: {
      ...NO_BACKGROUND_NETWORKING,
      "ui.primaryPointerCapabilities": MOUSE,
      "ui.allPointerCapabilities": MOUSE,
      "intl.accept_languages": "ru-RU",
      "network.socket.forcePort": `${APP_HOST.split(":")[1]}=${port}`,
      "browser.download.folderList": 2,
      "browser.download.dir": downloadFolder,
      "browser.download.useDownloadDir": true,
      "browser.download.always_ask_before_handling_new_types": false,
    },
  });
}
