import type { AppActions } from "../../../core/model/app-actions";
import type { SearchBar } from "../controls/search-bar";
import type { Chatlist } from "../lists/chat-list";
import type { SidebarModel } from "../model/sidebar-model";

export type SidebarCallbacks = Pick<
  AppActions,
  | "onSelectTarget"
  | "onOpenUser"
  | "onSetPage"
  | "onOpenGroupCreate"
  | "onOpenBoardCreate"
  | "onSetMobileSidebarTab"
  | "onSetSidebarQuery"
  | "onAuthOpen"
  | "onAuthLogout"
  | "onOpenSidebarToolsMenu"
  | "onToggleSidebarArchive"
>;

/** What the layouts share, so that the filter and the rows survive a change from one to another. */
export interface SidebarSurfaceContext {
  actions: SidebarCallbacks;
  searchBar: SearchBar;
  chatlist: Chatlist;
}

export interface SidebarContent {
  /** What stands above the scrolling body. The first element is the header. */
  top: readonly HTMLElement[];
  body: HTMLElement;
}

export type SidebarSurface = (model: SidebarModel) => SidebarContent;
