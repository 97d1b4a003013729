import type { PageHandle } from "../../core/layout/page-handle";
import type { AppActions } from "../../core/model/app-actions";
import type { PageName } from "../../core/model/app-state";
import type { ChatKind, ChatTarget, RoomKind } from "../../core/model/chat-target";

interface PageHost {
  actions: AppActions;
  /** What "open the chat" does on the page of a contact, a group or a board. */
  openChat: (target: ChatTarget) => void;
}

/** Fetches a page's code and returns its factory, so that the code can come long before the page is made. */
type PageLoader = () => Promise<(host: PageHost) => PageHandle>;

function roomPageLoader(kind: RoomKind): PageLoader {
  return async () => {
    const { createRoomPage } = await import("../../pages/room/room-page");
    return ({ actions, openChat }) =>
      createRoomPage(kind, {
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
  };
}

const LOADERS: Record<Exclude<PageName, "main">, PageLoader> = {
  help: async () => (await import("../../pages/help/help-page")).createHelpPage,
  group_create: async () => {
    const { createGroupCreatePage } = await import("../../pages/create-pages");
    return ({ actions }) =>
      createGroupCreatePage({ onCreate: actions.onGroupCreate, onCancel: () => actions.onSetPage("main") });
  },
  board_create: async () => {
    const { createBoardCreatePage } = await import("../../pages/create-pages");
    return ({ actions }) =>
      createBoardCreatePage({ onCreate: actions.onBoardCreate, onCancel: () => actions.onSetPage("main") });
  },
  profile: async () => {
    const { createProfilePage } = await import("../../pages/profile/profile-page");
    return ({ actions }) =>
      createProfilePage({
        ...actions,
        onDraftChange: actions.onProfileDraftChange,
        onSave: actions.onProfileSave,
        onRefresh: actions.onProfileRefresh,
        onOpenSessionsPage: () => actions.onSetPage("sessions"),
        onAvatarSelect: actions.onProfileAvatarSelect,
        onAvatarClear: actions.onProfileAvatarClear,
      });
  },
  sessions: async () => {
    const { createSessionsPage } = await import("../../pages/sessions/sessions-page");
    return ({ actions }) =>
      createSessionsPage({
        onBackToProfile: () => actions.onSetPage("profile"),
        onRefresh: actions.onSessionsRefresh,
        onLogoutOthers: actions.onSessionsLogoutOthers,
      });
  },
  user: async () => {
    const { createUserPage } = await import("../../pages/contact-page");
    return ({ openChat }) => createUserPage({ onOpenChat: (id) => openChat({ kind: "dm", id }) });
  },
  group: roomPageLoader("group"),
  board: roomPageLoader("board"),
  search: async () => {
    const { createSearchPage } = await import("../../pages/search/search-page");
    return ({ actions }) =>
      createSearchPage({ ...actions, onQueryChange: actions.onSearchQueryChange, onSubmit: actions.onSearchSubmit });
  },
  files: async () => {
    const { createFilesPage } = await import("../../files/page/files-page");
    return ({ actions }) => createFilesPage({ ...actions, onClearCompleted: actions.onClearCompletedFiles });
  },
};

/** Fetches the pages' code ahead of the first look, which would otherwise begin with an empty screen. */
export function preloadPages(): void {
  for (const load of Object.values(LOADERS)) load().catch(() => {});
}

/** A page of the main area. A chat that is opened from it takes its place. */
export async function loadMainPage(name: keyof typeof LOADERS, actions: AppActions): Promise<PageHandle> {
  const createPage = await LOADERS[name]();
  function openChat(target: ChatTarget): void {
    actions.onSetPage("main");
    actions.onSelectTarget(target);
  }
  return createPage({ actions, openChat });
}

/** The right panel has page objects of its own: opening a page never moves the panel's. */
export async function loadPanelPage(kind: ChatKind, actions: AppActions): Promise<PageHandle> {
  const createPage = await LOADERS[kind === "dm" ? "user" : kind]();
  return createPage({ actions, openChat: actions.onSelectTarget });
}
