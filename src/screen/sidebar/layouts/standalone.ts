/*
 * Draws the sidebar of the installed app on a wide screen. Toolbar and search share the header,
 * and the tabs follow as a second element above the body. This module brings the planner for all
 * three lists with it, so once it has loaded each tab is drawn at once.
 */
import { createTabBar, LIST_TABS, listTabFor } from "../controls/tabs";
import { buildSidebarHeaderToolbar } from "../controls/toolbar";
import { planTabList } from "../lists/tab-lists";
import { createHeaderStack } from "./header";
import type { SidebarSurface, SidebarSurfaceContext } from "./surface";

/** The installed app on a wide screen: the tabs stand below the header, not in it. */
export function createStandaloneSidebar({ actions, searchBar, chatlist }: SidebarSurfaceContext): SidebarSurface {
  const renderHeader = createHeaderStack();
  const renderToolbar = buildSidebarHeaderToolbar(actions);
  const renderTabs = createTabBar(
    "sidebar-tabs-desktop sidebar-tabs-standalone",
    LIST_TABS,
    actions.onSetMobileSidebarTab,
  );

  return function renderSidebarStandalone(model) {
    const tab = listTabFor(model.mobileTab);
    const header = renderHeader(renderToolbar(tab), searchBar.render(model, tab));
    // The header must stay first in top, since that place is what marks it as the header.
    return { top: [header, renderTabs(tab)], body: chatlist.render(model, planTabList(model, tab)) };
  };
}
