/*
 * Draws the sidebar of a wide browser window: toolbar, tabs and search in one header, with the
 * chosen tab's list below. The planner for groups is imported with this module, while contacts and
 * boards share one that is fetched through a slot. Until that arrives, their body is a
 * placeholder, and the slot's redraw brings the list in.
 */
import { createTabBar, LIST_TABS, type ListTab, listTabFor } from "../controls/tabs";
import { buildSidebarHeaderToolbar } from "../controls/toolbar";
import { planGroupsList } from "../lists/room-lists";
import type { SidebarModel } from "../model/sidebar-model";
import { createHeaderStack } from "./header";
import type { SidebarSurface, SidebarSurfaceContext } from "./surface";
import { createSurfaceSlot } from "./surface-slot";

export function createDesktopSidebar(context: SidebarSurfaceContext, redraw: () => void): SidebarSurface {
  const { actions, searchBar, chatlist } = context;
  const renderHeader = createHeaderStack();
  const renderToolbar = buildSidebarHeaderToolbar(actions);
  const renderTabs = createTabBar("sidebar-tabs-desktop", LIST_TABS, actions.onSetMobileSidebarTab);
  const lists = createSurfaceSlot({
    fetchSurface: async () => (await import("../lists/tab-lists")).planTabList,
    className: "sidebar-desktop-tabs-loading",
    loadingText: "Загрузка вкладки…",
    failureText: "Не удалось загрузить вкладку",
    redraw,
  });

  function renderSidebarGroupsTab(model: SidebarModel): HTMLElement {
    // The other two tabs are fetched meanwhile, to be ready when the user turns to them.
    lists.get();
    return chatlist.render(model, planGroupsList(model));
  }

  function renderSidebarDesktopTabsSurface(model: SidebarModel, tab: Exclude<ListTab, "groups">): HTMLElement {
    const planTabList = lists.get();
    // The first pass usually finds nothing and falls through to the placeholder; the pass that
    // follows the load takes this branch.
    if (planTabList) return chatlist.render(model, planTabList(model, tab));
    // The ending names the tab in both texts, as in "Загрузка вкладки… (каналы)", because one
    // placeholder element serves the two tabs.
    return lists.renderPlaceholder(tab === "boards" ? " (каналы)" : " (контакты)");
  }

  return function renderSidebarDesktop(model) {
    // The stored tab can be "menu" after a phone-width layout, so it is mapped to a list tab
    // before anything is drawn.
    const tab = listTabFor(model.mobileTab);
    const header = renderHeader(renderToolbar(tab), renderTabs(tab), searchBar.render(model, tab));
    const body = tab === "groups" ? renderSidebarGroupsTab(model) : renderSidebarDesktopTabsSurface(model, tab);
    return { top: [header], body };
  };
}
