/*
 * Builds the sidebar's general menu: connection status, navigation, creating rooms, folder
 * management, and signing in or out. Items that need the server share one set of flags, computed
 * once for the whole menu.
 */
import { NO_CONNECTION } from "../../../core/guards";
import type { AppState } from "../../../core/model/app-state";
import { canAskServer } from "../../../core/model/state/account/online";
import { folderManagementGroups } from "./folder-items";
import { item, type MenuModel, needsServer } from "./menu-model";

export function sidebarToolsMenu(state: AppState): MenuModel {
  // Either sign of a connection is enough for the status line, which is always disabled because it
  // only informs. The login item needs a connection and no account; logout needs just an account,
  // so it is offered offline too.
  const connected = state.conn === "connected" || canAskServer(state);
  const isSignedIn = state.selfId !== null;
  const remote = needsServer(state);
  return {
    title: "Меню",
    groups: [
      [item("sidebar_status", connected ? "Подключено" : NO_CONNECTION, connected ? "●" : "○", { disabled: true })],
      [
        item("sidebar_profile", "Профиль", "☺", remote),
        item("sidebar_search", "Поиск", "🔍", remote),
        item("sidebar_files", "Файлы", "▦", remote),
        item("sidebar_info", "Info", "?"),
      ],
      [
        item("sidebar_create_chat", "Создать чат", "+", remote),
        item("sidebar_create_board", "Создать доску", "+", remote),
      ],
      ...folderManagementGroups(state),
      [
        connected && !isSignedIn && item("sidebar_login", "Войти", "→"),
        isSignedIn && item("sidebar_logout", "Выход", "⎋", { danger: true }),
      ],
    ],
  };
}
