/*
 * Runs a nested Vite build in memory, without the project's own config, and returns the code of
 * its first output for the caller to emit.
 */
import { build } from "vite";
import { buildSettings, OLDEST_BROWSERS } from "./settings.ts";

/** Bundles an entry module into one minified script that imports nothing. */
export async function bundleClassicScript(entry: string): Promise<string> {
  const result = await build({
    configFile: false,
    publicDir: false,
    logLevel: "warn",
    define: buildSettings(),
    build: {
      target: OLDEST_BROWSERS,
      write: false,
      rolldownOptions: { input: entry, output: { format: "iife" } },
    },
  });
  // Vite's result may also be an array or a watcher, and neither has `output`.
  if (!("output" in result)) throw new Error(`${entry} did not bundle into one script`);
  return result.output[0].code;
}
