/*
 * Sets up both the build of the app and its test run. The tests run in a simulated page, and their
 * Node processes get the storage flag only where Node lists it as allowed, since Node refuses to
 * start with an option it doesn't know.
 */
import { defineConfig } from "vitest/config";
import { buildPwa } from "./scripts/build_pwa/plugin.ts";
import { fewChunks } from "./scripts/vite/chunks.ts";
import { inlineIcons } from "./scripts/vite/icons.ts";
import { retryImports } from "./scripts/vite/retry-imports.ts";
import { buildSettings, OLDEST_BROWSERS } from "./scripts/vite/settings.ts";
import { bootWatchdog } from "./scripts/vite/watchdog.ts";

/** Newer versions of Node have a `localStorage` of their own, which would hide that of the tested page. */
const WITHOUT_NODE_STORAGE = ["--no-experimental-webstorage"].filter((flag) =>
  process.allowedNodeEnvironmentFlags.has(flag),
);

/**
 * The relative base lets the built app be served from any folder.
 */
export default defineConfig({
  base: "./",
  define: buildSettings(),
  plugins: [inlineIcons(), bootWatchdog(), fewChunks(), retryImports(), buildPwa()],
  server: { host: "127.0.0.1" },
  build: {
    target: OLDEST_BROWSERS,
    cssCodeSplit: false,
    modulePreload: { polyfill: false },
  },
  test: {
    include: ["{src,dev,scripts}/**/*.test.ts"],
    environment: "happy-dom",
    setupFiles: ["src/testing/setup.ts"],
    execArgv: WITHOUT_NODE_STORAGE,
    restoreMocks: true,
    unstubGlobals: true,
  },
});
