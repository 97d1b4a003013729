/** Groups of UI callbacks that go into the one table of actions. */
import type { PageName } from "../core/model/app-state";

/**
 * The keys of the groups must differ: the spreads run in the order auth, profile, notify, and a
 * later one replaces an earlier one of the same name.
 */
export function mergeSettingsUiActions<Auth, Profile, Notify>(groups: {
  authUiActions: Auth;
  profileActions: Profile;
  notifyActions: Notify;
}): Auth & Profile & Notify {
  return { ...groups.authUiActions, ...groups.profileActions, ...groups.notifyActions };
}

interface SidebarToolsOptions {
  setPage: (page: PageName) => void;
  openSidebarToolsContextMenu: (x: number, y: number) => void;
}

export function createSidebarToolsActions({ setPage, openSidebarToolsContextMenu }: SidebarToolsOptions) {
  return {
    // Takes no arguments, so a click event can't reach `setPage`.
    onOpenHelp: () => setPage("help"),
    onOpenSidebarToolsMenu: openSidebarToolsContextMenu,
  };
}
