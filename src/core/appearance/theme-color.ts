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
  const bar = document.querySelector('meta[name="theme-color"]');
  // A reload gives Chromium's title bar the manifest's colour, and the page's own then passes for the one already shown.
  // Only a change gets through, so the colour comes with another opacity first.
  bar?.setAttribute("content", `${color}fe`);
  bar?.setAttribute("content", color);
  document.querySelector('link[rel="mask-icon"]')?.setAttribute("color", color);
}
