import { scheduleIdle } from "../../../core/async/idle";
import { deferredCommands } from "../../../core/async/lazy-module";
import { recoverableModule } from "../../../core/platform/updates/lazy-import-recovery";
import type { RenderRoot } from "../../../screen/render-root";
import type { AppContext } from "../../app-context";

/** Stands in for the gestures of the sidebar and the actions of the pages, which the first screen can do without. */
export function createNavigationDeferredLoader(app: AppContext, looksSignedIn: RenderRoot["looksSignedIn"]) {
  const deferred = recoverableModule("navigation_deferred", async () => {
    const { wireNavigationDeferred } = await import("../../later/navigation-deferred");
    return wireNavigationDeferred(app, looksSignedIn);
  });

  return { pageActions: deferredCommands(deferred), startDeferredBoot: () => scheduleIdle(deferred.keepTrying) };
}

export type DeferredPageActions = ReturnType<typeof createNavigationDeferredLoader>["pageActions"];
