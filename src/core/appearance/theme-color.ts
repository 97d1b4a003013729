const COLOR_VARIABLES = ["--header-bg", "--app-bg", "--bg", "--sidebar-bg"];
/** The later runs catch a style sheet that finishes loading after the first frame. */
const LATE_SYNC_DELAYS_MS = [60, 220];

let syncPending = false;

/** Makes the browser's own bars take the colour of the header. */
export function scheduleThemeColorSync(): void {
  if (syncPending) return;
  syncPending = true;
  requestAnimationFrame(syncThemeColor);
  for (const delayMs of LATE_SYNC_DELAYS_MS) setTimeout(syncThemeColor, delayMs);
}

function syncThemeColor(): void {
  syncPending = false;
  const style = getComputedStyle(document.documentElement);
  const color = COLOR_VARIABLES.map((name) => style.getPropertyValue(name).trim()).find(
    (value) => value && value !== "transparent",
  );
  if (!color) return;
  updateAttribute('meta[name="theme-color"]', "content", color);
  updateAttribute('link[rel="mask-icon"]', "color", color);
}

function updateAttribute(selector: string, name: string, value: string): void {
  const element = document.querySelector(selector);
  if (element && element.getAttribute(name) !== value) element.setAttribute(name, value);
}
