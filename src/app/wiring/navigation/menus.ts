import { scheduleIdle } from "../../../core/async/idle";
import { asyncCommands, deferredCommands, lazyModule } from "../../../core/async/lazy-module";
import { recoverFromLazyImportError } from "../../../core/platform/updates/lazy-import-recovery";
import type { AppContext } from "../../app-context";

/** The context menus and what their items do. The first screen needs neither. */
export function wireMenus(app: AppContext): void {
  const { store, provide, markUserActivity } = app;

  const menus = lazyModule(
    async () =>
      (await import("../../../features/menus/context-menu")).createContextMenuFeature({ store, markUserActivity }),
    { onError: (error) => recoverFromLazyImportError(error, "context_menu") },
  );
  scheduleIdle(menus.preload);
  provide("contextMenuFeature", deferredCommands(menus));
  provide("contextMenuActionsFeature", createContextMenuActionsLoader(app));
}

/** Fetched when a menu opens, so that the first copy or file pick still runs within the user's gesture. */
function createContextMenuActionsLoader(app: AppContext) {
  const actions = lazyModule(async () => (await import("./menu-actions")).wireMenuActions(app), {
    onError: (error) => recoverFromLazyImportError(error, "context_menu_actions"),
  });
  const stopWatching = app.store.subscribe(() => {
    if (app.store.get().modal?.kind !== "context_menu") return;
    stopWatching();
    actions.preload();
  });
  return asyncCommands(actions);
}
