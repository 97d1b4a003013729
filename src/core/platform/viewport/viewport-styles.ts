import type { ViewportMetrics } from "./viewport-metrics";

/** From this inset on, the device has a home indicator, which needs at least the padding below. */
const HOME_INDICATOR_INSET_PX = 28;
const HOME_INDICATOR_PAD_PX = 34;

/** Pixel values of the style variables; null leaves a variable to the style sheets. */
function toStyleVariables(metrics: ViewportMetrics, ios: boolean): Record<string, number | null> {
  const { keyboard, gapBottom, safeBottomRaw } = metrics;
  const hasHomeIndicator = ios && Math.max(safeBottomRaw, gapBottom) >= HOME_INDICATOR_INSET_PX;
  const bottomPad = hasHomeIndicator ? Math.max(safeBottomRaw, HOME_INDICATOR_PAD_PX) : null;
  return {
    "--safe-bottom-pad": keyboard ? 0 : bottomPad,
    "--safe-bottom-raw": keyboard ? 0 : null,
    "--app-vv-top": (keyboard && metrics.vvTop) || null,
    "--app-vv-bottom": (keyboard && metrics.vvBottom) || null,
    "--app-gap-bottom": (!keyboard && gapBottom) || null,
  };
}

/** Publishes the metrics as classes on the document root and as variables on it and on the mount element. */
export function createViewportStyles(mount: HTMLElement, ios: boolean) {
  const root = document.documentElement;
  const written = new Map<string, number | null>();

  /** A write to the root restyles the whole page, so unchanged values are skipped. */
  function write(name: string, px: number | null): void {
    if (written.get(name) === px) return;
    written.set(name, px);
    for (const { style } of [root, mount]) {
      if (px === null) style.removeProperty(name);
      else style.setProperty(name, `${px}px`);
    }
  }

  function apply(metrics: ViewportMetrics): void {
    const measured = metrics.height > 0;
    const keyboard = measured && metrics.keyboard;
    root.classList.toggle("kbd-open", keyboard);
    root.classList.toggle("app-vv-offset", keyboard && metrics.vvTop > 0);
    for (const [name, px] of Object.entries(toStyleVariables(metrics, ios))) write(name, measured ? px : null);
    if (!measured) return;
    write("--vh", metrics.vhHeight / 100);
    write("--app-vh", metrics.height);
  }

  function clear(): void {
    root.classList.remove("kbd-open", "app-vv-offset");
    for (const name of written.keys()) write(name, null);
  }

  return { apply, clear };
}
