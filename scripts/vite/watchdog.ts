import type { Plugin } from "vite";
import { bundleClassicScript } from "./classic-script.ts";

const ENTRY = "src/shell/boot/watchdog.ts";

/**
 * Builds the boot watchdog apart from the app and puts its tag first: modules run in document order,
 * and the watchdog must be listening when the app's entry fails or hangs.
 */
export function bootWatchdog(): Plugin {
  return {
    name: "boot-watchdog",
    transformIndexHtml(html, { server }) {
      const src = server ? `/${ENTRY}` : "./boot.js";
      return html.replace('<script type="module"', `<script type="module" src="${src}"></script>\n    $&`);
    },
    async generateBundle() {
      this.emitFile({ type: "asset", fileName: "boot.js", source: await bundleClassicScript(ENTRY) });
    },
  };
}
