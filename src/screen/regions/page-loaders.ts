import type { PageHandle } from "../../core/layout/page-handle";
import type { AppActions } from "../../core/model/app-actions";
import type { PageName } from "../../core/model/app-state";
import type { ChatKind, ChatTarget, RoomKind } from "../../core/model/chat-target";

type PageLoader = () => Promise<PageHandle>;

const importHelpPage = () => import("../../pages/help/help-page");
const importCreatePages = () => import("../../pages/create-pages");
const importProfilePage = () => import("../../pages/profile/profile-page");
const importSessionsPage = () => import("../../pages/sessions/sessions-page");
const importContactPage = () => import("../../pages/contact-page");
const importRoomPage = () => import("../../pages/room/room-page");
const importSearchPage = () => import("../../pages/search/search-page");
const importFilesPage = () => import("../../files/page/files-page");

/** Fetches their code ahead of the first look, which would otherwise begin with an empty screen. */
export function preloadPages(): void {
  const imports = [
    importHelpPage,
    importCreatePages,
    importProfilePage,
    importSessionsPage,
    importContactPage,
    importRoomPage,
    importSearchPage,
    importFilesPage,
  ];
  for (const importPage of imports) importPage().catch(() => {});
}

/** The pages about a contact, a group and a board, which both the main area and the right panel show. */
function detailPageLoaders(actions: AppActions, openChat: (target: ChatTarget) => void): Record<ChatKind, PageLoader> {
  const roomLoader = (kind: RoomKind) => async () =>
    (await importRoomPage()).createRoomPage(kind, {
      ...actions,
      onOpenChat: (id) => openChat({ kind, id }),
      onOpenFiles: () => actions.onSetPage("files"),
      onRemoveMember: actions.onRoomMemberRemove,
      onWriteToggle: actions.onRoomWriteToggle,
      onRefresh: actions.onRoomRefresh,
      onInfoSave: actions.onRoomInfoSave,
      onLeave: actions.onRoomLeave,
      onDisband: actions.onRoomDisband,
    });

  return {
    dm: async () => (await importContactPage()).createUserPage({ onOpenChat: (id) => openChat({ kind: "dm", id }) }),
    group: roomLoader("group"),
    board: roomLoader("board"),
  };
}

/** The pages of the main area, each fetched when it is first opened. */
export function mainPageLoaders(actions: AppActions): Record<Exclude<PageName, "main">, PageLoader> {
  const showChat = () => actions.onSetPage("main");
  const details = detailPageLoaders(actions, (target) => {
    showChat();
    actions.onSelectTarget(target);
  });

  return {
    help: async () => (await importHelpPage()).createHelpPage(),
    group_create: async () =>
      (await importCreatePages()).createGroupCreatePage({ onCreate: actions.onGroupCreate, onCancel: showChat }),
    board_create: async () =>
      (await importCreatePages()).createBoardCreatePage({ onCreate: actions.onBoardCreate, onCancel: showChat }),
    profile: async () =>
      (await importProfilePage()).createProfilePage({
        ...actions,
        onDraftChange: actions.onProfileDraftChange,
        onSave: actions.onProfileSave,
        onRefresh: actions.onProfileRefresh,
        onOpenSessionsPage: () => actions.onSetPage("sessions"),
        onAvatarSelect: actions.onProfileAvatarSelect,
        onAvatarClear: actions.onProfileAvatarClear,
      }),
    sessions: async () =>
      (await importSessionsPage()).createSessionsPage({
        onBackToProfile: () => actions.onSetPage("profile"),
        onRefresh: actions.onSessionsRefresh,
        onLogoutOthers: actions.onSessionsLogoutOthers,
      }),
    user: details.dm,
    group: details.group,
    board: details.board,
    search: async () =>
      (await importSearchPage()).createSearchPage({
        ...actions,
        onQueryChange: actions.onSearchQueryChange,
        onSubmit: actions.onSearchSubmit,
      }),
    files: async () =>
      (await importFilesPage()).createFilesPage({
        ...actions,
        onClearCompleted: actions.onClearCompletedFiles,
      }),
  };
}

/** The right panel has page objects of its own: opening a page never moves the panel's. */
export function panelPageLoaders(actions: AppActions): Record<ChatKind, PageLoader> {
  return detailPageLoaders(actions, actions.onSelectTarget);
}
