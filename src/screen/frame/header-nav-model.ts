/*
 * Turns the app state into plain values for the header: a page title, one navigation button and
 * flags for the controls that fit. The selected chat is looked up once and shared by the title,
 * the button and the chat flags, so these agree within one draw. Nothing is stored or changed
 * here, and the places can also be computed from page, conn and authed alone.
 */
import { formatDisplayLabel } from "../../core/format/labels";
import type { AppState, PageName } from "../../core/model/app-state";
import type { ChatTarget, RoomKind } from "../../core/model/chat-target";
import { getRoomName } from "../../core/model/state/account/rooms";
import { getPageViewTarget } from "../../core/model/state/navigation";
import { targetKindLabel } from "../../core/model/state/right-panel";
import { getSelectedTarget } from "../../core/model/state/selected-chat";

/**
 * The satisfies check rejects a key that is no page name but keeps the exact keys, so the lookup
 * in getPageTitle compiles only while each page without a case of its own has a title here.
 */
const FIXED_TITLES = {
  search: "Поиск",
  help: "Info",
  profile: "Профиль",
  sessions: "Сессии",
  files: "Файлы",
  group_create: "Создать чат",
  board_create: "Создать доску",
} satisfies Partial<Record<PageName, string>>;

const NAV_BUTTONS = {
  page: { navAction: "nav-back", navTitle: "Назад", navAria: "Назад", navIcon: "←" },
  chat: { navAction: "chat-back", navTitle: "Назад", navAria: "Назад к списку", navIcon: "←" },
  list: { navAction: "sidebar-toggle", navTitle: "Меню", navAria: "Открыть меню", navIcon: "☰" },
} as const;

function userDisplayLabel({ profiles }: AppState, id: string): string {
  return formatDisplayLabel(profiles[id]?.display_name, profiles[id]?.handle, id);
}

/**
 * A missing id becomes an empty string and a room without a name gets a dash, so a group page with
 * nothing to view reads «Чат: —».
 */
function roomTitle(state: AppState, kind: RoomKind, id = ""): string {
  return `${targetKindLabel({ kind, id })}: ${getRoomName(state, kind, id) || "—"}`;
}

function getPageTitle(state: AppState, chat: ChatTarget | null): string {
  const viewedId = getPageViewTarget(state)?.id;
  switch (state.page) {
    case "main":
      if (!chat) return "Чат";
      return chat.kind === "dm" ? `Чат с: ${userDisplayLabel(state, chat.id)}` : roomTitle(state, chat.kind, chat.id);
    case "user":
      return viewedId ? `Контакт: ${userDisplayLabel(state, viewedId)}` : "Контакт";
    case "group":
    case "board":
      return roomTitle(state, state.page, viewedId);
    default:
      return FIXED_TITLES[state.page];
  }
}

/** Which of the places that a menu leads to is open, and whether the user can sign in or out. */
export function getNavPlaces({ page, conn, authed }: Pick<AppState, "page" | "conn" | "authed">) {
  return {
    profileAreaOpen: page === "profile" || page === "sessions",
    isSearchPage: page === "search",
    isFilesPage: page === "files",
    isHelpPage: page === "help",
    isGroupCreatePage: page === "group_create",
    isBoardCreatePage: page === "board_create",
    canLogin: conn === "connected" && !authed,
    canLogout: authed,
  };
}

/** Where the user is and where they can go, as the header tells it. */
export function getHeaderNavModel(state: AppState) {
  const chat = getSelectedTarget(state);
  const navBackToMain = state.page !== "main";
  const navBackFromChat = chat !== null;
  // Matters on the main page alone: on sessions with a chat selected, the spread below takes the
  // page button, nav-back, although navBackFromChat is true.
  const mainPageButton = navBackFromChat ? NAV_BUTTONS.chat : NAV_BUTTONS.list;

  return {
    ...getNavPlaces(state),
    pageTitle: getPageTitle(state, chat),
    navBackToMain,
    navBackFromChat,
    ...(navBackToMain ? NAV_BUTTONS.page : mainPageButton),
    showCallActions: chat !== null && chat.kind !== "board",
    showChatMenu: chat !== null,
    showAuthButton: !state.authed && state.authMode !== "auto",
  };
}

export type NavPlaces = ReturnType<typeof getNavPlaces>;
export type HeaderNavModel = ReturnType<typeof getHeaderNavModel>;
