/*
 * Draws the phone sidebar: a sticky header with the tabs, above either a chat list or the menu.
 * The header, tabs and menu are built once, and each pass updates them from the model. The planner
 * for all three lists is imported with this module, so no list needs a placeholder of its own.
 */
import { buildElement } from "../../../core/dom/build-element";
import { setChildren } from "../../../core/dom/reconcile";
import { MOBILE_SIDEBAR_TABS } from "../../../core/model/state/sidebar";
import { createTabBar } from "../controls/tabs";
import { planTabList } from "../lists/tab-lists";
import { createMobileMenu } from "./mobile-menu";
import type { SidebarSurface, SidebarSurfaceContext } from "./surface";

/** A phone's sidebar is its home screen, so it has a fourth tab that leads to everything else. */
export function createMobileSidebar({ actions, searchBar, chatlist }: SidebarSurfaceContext): SidebarSurface {
  const header = buildElement("div", { class: "sidebar-mobile-sticky" });
  const renderTabs = createTabBar("sidebar-tabs-mobile", MOBILE_SIDEBAR_TABS, actions.onSetMobileSidebarTab);
  const renderMenu = createMobileMenu(actions);

  return function renderSidebarMobile(model) {
    const tab = model.mobileTab;
    // The menu has nothing to filter, so the search bar is left out there. Its element lives on in
    // the context and returns with the next list tab.
    setChildren(header, [renderTabs(tab), tab !== "menu" && searchBar.render(model, tab)]);
    const body = tab === "menu" ? renderMenu(model.state) : chatlist.render(model, planTabList(model, tab));
    return { top: [header], body };
  };
}
