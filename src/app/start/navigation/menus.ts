import { scheduleIdle } from "../../../core/async/idle";
import { deferredCommands } from "../../../core/async/lazy-module";
import { createLongPress } from "../../../core/dom/gestures/long-press";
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

  // The sidebar has gestures of its own, but they are loaded later than its rows can be pressed. Once they are here, they
  // come first: they keep a right click to themselves, and a held finger finds their menu open.
  function menuOpenerOf(event: MouseEvent) {
    const row = findSidebarRow(event);
    return row && (() => contextMenuFeature.openContextMenu(row.target, event.clientX, event.clientY));
  }
  createLongPress(root, menuOpenerOf).installEventListeners();
  root.addEventListener("contextmenu", (event) => {
    const openMenu = menuOpenerOf(event);
    if (openMenu) event.preventDefault();
    openMenu?.();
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
  return deferredCommands(actions, () => app.store.get().modal);
}
