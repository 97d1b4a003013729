import type { Plugin } from "vite";
import { bundleClassicScript } from "../vite/classic-script.ts";
import { CLIENT_VERSION } from "../vite/settings.ts";
import { stampBuild } from "./stamp-build.ts";

const WORKER_ENTRY = "src/shell/worker/service-worker.ts";

/** The last step of a build: it works on the written output, where the public files have joined the bundle. */
export function buildPwa(): Plugin {
  return {
    name: "build-pwa",
    apply: "build",
    async writeBundle({ dir }) {
      if (!dir) throw new Error("The build has no output directory");
      const buildId = stampBuild(dir, CLIENT_VERSION, await bundleClassicScript(WORKER_ENTRY));
      this.info(`build ${buildId}`);
    },
  };
}
