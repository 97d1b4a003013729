/*
 * Serves the sidebar's tools menu: its items switch pages, open the create dialogs or sign the
 * user in and out.
 */
import { withSignInOpened } from "../../../realtime/sign-in/signed-out-state";
import type { DeviceActions, MenuServices } from "./menu-services";

type Services = Pick<
  MenuServices,
  "store" | "send" | "setPage" | "logout" | "openGroupCreateModal" | "openBoardCreateModal"
>;

export function toolsActions({ store, send, setPage, ...services }: Services) {
  return {
    /** Only tells the connection, and is never enabled. */
    sidebar_status() {},
    sidebar_profile() {
      setPage("profile");
      // The page opens in either case, but the profile is requested only when signed in.
      if (store.get().authed) send({ type: "profile_get" });
    },
    sidebar_search: () => setPage("search"),
    sidebar_files: () => setPage("files"),
    sidebar_info: () => setPage("help"),
    sidebar_create_chat: () => services.openGroupCreateModal(),
    sidebar_create_board: () => services.openBoardCreateModal(),
    // Passed as an updater, so the store calls it with the state current at that moment.
    sidebar_login: () => store.set(withSignInOpened),
    sidebar_logout: () => services.logout(),
  } satisfies Partial<DeviceActions>;
}
