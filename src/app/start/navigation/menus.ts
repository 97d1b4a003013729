import { scheduleIdle } from "../../../core/async/idle";
import { asyncCommands, deferredCommands } from "../../../core/async/lazy-module";
import { recoverableModule } from "../../../core/platform/updates/lazy-import-recovery";
import { findSidebarRow } from "../../../features/menus/gestures/sidebar-row";
import type { AppContext } from "../../app-context";

/** The context menus and what their items do. The first screen needs neither. */
export function wireMenus(app: AppContext) {
  const { root, store, markUserActivity } = app;

  const menus = recoverableModule("context_menu", async () => {
    const { createContextMenuFeature } = await import("../../../features/menus/context-menu");
    return createContextMenuFeature({ store, markUserActivity });
  });
  scheduleIdle(menus.preload);
  const contextMenuFeature = deferredCommands(menus);

  // The sidebar's gestures keep these events to themselves, but are loaded later than its rows can be pressed.
  root.addEventListener("contextmenu", (event) => {
    const row = findSidebarRow(event);
    if (!row) return;
    event.preventDefault();
    contextMenuFeature.openContextMenu(row.target, event.clientX, event.clientY);
  });

  return {
    contextMenuFeature,
    contextMenuActionsFeature: createContextMenuActionsLoader(app),
  };
}

/** Fetched when a menu opens, so that the first copy or file pick still runs within the user's gesture. */
function createContextMenuActionsLoader(app: AppContext) {
  const actions = recoverableModule("context_menu_actions", async () => {
    const { wireMenuActions } = await import("../../later/menu-actions");
    return wireMenuActions(app);
  });
  app.store.once((state) => state.modal?.kind === "context_menu", actions.preload);
  return asyncCommands(actions);
}
