// The page's entry. It stays small: the app follows as a module of its own, after the boot watchdog is listening.
import { applySkin, loadStoredSkin } from "../core/appearance/skin";
import { scheduleThemeColorSync } from "../core/appearance/theme-color";
import { sleep } from "../core/async/sleep";
import { restoreLostValues } from "../core/platform/device-copy";
import { getPageId } from "../core/platform/identity/client-ids";
import { getGatewayUrl } from "../core/platform/network/endpoints";
import { deviceStorage } from "../core/platform/storage";
import { reportReturns } from "../core/platform/tab-probes";
import { openEarlyGateway } from "../realtime/connection/early-gateway";

/** How long the app may wait for the tabs' lock. Another tab can hold that for ever. */
const LOCK_WAIT_MS = 30;

/**
 * Chromium 109, the last one for Windows 7 and 8, lacks these methods. Without them every answer of the server would
 * fail, and each text would go out again at every return to the tab.
 */
const NEWER_ARRAY_METHODS = {
  toSorted(this: unknown[], compare?: (a: unknown, b: unknown) => number) {
    return [...this].sort(compare);
  },
  toSpliced(this: unknown[], ...change: Parameters<unknown[]["splice"]>) {
    const copy = [...this];
    copy.splice(...change);
    return copy;
  },
  with(this: unknown[], index: number, value: unknown) {
    if (index < -this.length || index >= this.length) throw new RangeError(`Invalid index: ${index}`);
    return this.toSpliced(index, 1, value);
  },
};

async function start(): Promise<void> {
  reportReturns();
  const restored = restoreLostValues(deviceStorage);
  const earlyGateway = openEarlyGateway(getGatewayUrl(), getPageId());
  // The browser cannot hand the lock over while code runs. So the socket opens first, and the app is built meanwhile.
  if (earlyGateway.gateway.getRole() === "follower") await Promise.race([earlyGateway.leads, sleep(LOCK_WAIT_MS)]);
  try {
    const { startApp } = await import("./start-app");
    await restored;
    startApp(earlyGateway);
  } catch (error) {
    // A page without the app must not keep the connection from the other tabs.
    earlyGateway.gateway.close();
    throw error;
  }
}

for (const [name, value] of Object.entries(NEWER_ARRAY_METHODS))
  if (!(name in Array.prototype))
    Object.defineProperty(Array.prototype, name, { value, writable: true, configurable: true });
applySkin(loadStoredSkin());
// Chromium's title bar takes no colour before the first paint, which a minimised window puts off.
// Firefox can be set to have no observer.
if ("PerformanceObserver" in window) new PerformanceObserver(scheduleThemeColorSync).observe({ type: "paint" });
// The app imports modules of this one, which must not wait for it in turn.
void start();
