import { scheduleIdle } from "../../../core/async/idle";
import { asyncCommands } from "../../../core/async/lazy-module";
import { recordPwaEvents } from "../../../core/platform/service-worker/window-events";
import { recoverableModule } from "../../../core/platform/updates/lazy-import-recovery";
import type { PwaUpdateOptions } from "../../../shell/updates/pwa-update";

/** Stands in for the update feature and keeps the worker's notices until it has loaded. */
export function createPwaUpdateLoader(options: PwaUpdateOptions) {
  const replayEvents = recordPwaEvents([
    "tolvira:pwa-build",
    "tolvira:pwa-sw-error",
    "tolvira:pwa-part-loaded",
    "tolvira:pwa-update",
  ]);

  async function fetchFeature() {
    const installed = (await import("../../../shell/updates/pwa-update")).createPwaUpdateFeature(options);
    installed.installEventListeners();
    replayEvents();
    return installed;
  }

  const feature = recoverableModule("pwa_update_runtime", fetchFeature);
  const { applyPwaUpdateNow, forceUpdateReload, scheduleAutoApplyPwaUpdate } = asyncCommands(feature);

  /** Rejects when the feature cannot be loaded: the button that asks has to say so. */
  async function forcePwaUpdate(): Promise<void> {
    const loaded = await feature.load();
    if (!loaded) throw new Error("The update feature failed to load");
    await loaded.forcePwaUpdate();
  }

  return {
    startDeferredBoot: () => scheduleIdle(feature.keepTrying),
    applyPwaUpdateNow,
    forcePwaUpdate,
    forceUpdateReload,
    scheduleAutoApplyPwaUpdate,
  };
}

export type PwaUpdateLoader = ReturnType<typeof createPwaUpdateLoader>;
