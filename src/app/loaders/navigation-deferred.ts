import { scheduleIdle } from "../../core/async/idle";
import { deferredCommands, lazyModule } from "../../core/async/lazy-module";
import { recoverFromLazyImportError } from "../../core/platform/updates/lazy-import-recovery";
import type { AppContext } from "../app-context";

/** Stands in for the hotkeys, the gestures and the pages' actions, which the first screen can do without. */
export function createNavigationDeferredLoader(app: AppContext) {
  const deferred = lazyModule(
    async () => (await import("../wiring/navigation/navigation-deferred")).wireNavigationDeferred(app),
    {
      onError: (error) => recoverFromLazyImportError(error, "navigation_deferred"),
    },
  );

  return { pageActions: deferredCommands(deferred), startDeferredBoot: () => scheduleIdle(deferred.preload) };
}

export type DeferredPageActions = ReturnType<typeof createNavigationDeferredLoader>["pageActions"];
