/*
 * Builds the one flat object of callbacks that the screen receives, mostly by pointing a name at a
 * feature's method without logic of its own. Settings, sidebar tools and file actions are built as
 * smaller objects and spread into the table, while the callbacks of pages come from `pageActions`,
 * which the caller hands in. Reading a method from `features` only picks up a forwarder that looks
 * for its target when called, so the table needs no update if a feature is provided later. Where
 * two entries share a name, the later one wins.
 */
import type { AppActions } from "../core/model/app-actions";
import type { PageName } from "../core/model/app-state";
import { createFileActionsFeature } from "../files/attach/file-actions";
import { createAuthUiActions } from "../realtime/sign-in/auth-ui-actions";
import type { AppContext } from "./app-context";
import { openChatCommands } from "./open-chat-commands";
import type { DeferredPageActions } from "./start/navigation/navigation-deferred-loader";

/**
 * The type parameters are inferred from the arguments, so the result keeps the exact signature of
 * every callback. The intersection promises the keys of all groups, yet a key that two groups
 * share would hold only the last group's function at run time, so the names have to stay distinct.
 */
function mergeSettingsUiActions<Auth, Profile, Notify>(groups: {
  authUiActions: Auth;
  profileActions: Profile;
  notifyActions: Notify;
}): Auth & Profile & Notify {
  // Copies the entries into a new object, so the groups that were passed in stay unchanged.
  return { ...groups.authUiActions, ...groups.profileActions, ...groups.notifyActions };
}

/**
 * Draws from two sources: sign-in, updates, skins and avatar are served by `features`, while
 * profile drafts, sessions and notification switches go to `pageActions`. The grouping matters
 * only for reading and typing, as the result is flat again.
 */
function buildSettingsActions({ store, features }: AppContext, pageActions: DeferredPageActions) {
  return mergeSettingsUiActions({
    authUiActions: createAuthUiActions({
      store,
      authFeature: features.authFeature,
      logout: features.logoutFeature.logout,
      forceUpdateReload: features.pwaUpdateFeature.forceUpdateReload,
      // Fixes the mode and drops whatever the caller passes. A direct reference would hand the
      // caller's first argument on as the options.
      applyPwaUpdateNow: () => features.pwaUpdateFeature.applyPwaUpdateNow({ mode: "manual" }),
    }),
    profileActions: {
      onSkinChange: features.skinsFeature.setSkin,
      onThemeChange: features.skinsFeature.setTheme,
      onProfileDraftChange: pageActions.onProfileDraftChange,
      onProfileSave: pageActions.onProfileSave,
      onProfileRefresh: pageActions.onProfileRefresh,
      onProfileAvatarSelect: features.avatarFeature.setProfileAvatar,
      onProfileAvatarClear: features.avatarFeature.clearProfileAvatar,
      onSessionsRefresh: pageActions.onSessionsRefresh,
      onSessionsLogoutOthers: pageActions.onSessionsLogoutOthers,
    },
    notifyActions: {
      onPushEnable: pageActions.onPushEnable,
      onPushDisable: pageActions.onPushDisable,
      onNotifyInAppEnable: pageActions.onNotifyInAppEnable,
      onNotifyInAppDisable: pageActions.onNotifyInAppDisable,
      onNotifySoundEnable: pageActions.onNotifySoundEnable,
      onNotifySoundDisable: pageActions.onNotifySoundDisable,
      onForcePwaUpdate: pageActions.onForcePwaUpdate,
    },
  });
}

/**
 * Asks for two functions instead of the whole app context, so the caller decides how a page is set
 * and how the menu is opened.
 */
interface SidebarToolsOptions {
  setPage: (page: PageName) => void;
  openSidebarToolsContextMenu: (x: number, y: number) => void;
}

function createSidebarToolsActions({ setPage, openSidebarToolsContextMenu }: SidebarToolsOptions) {
  return {
    // The page name is bound here, and `setPage` gets nothing else even if the UI calls this with
    // an event.
    onOpenHelp: () => setPage("help"),
    onOpenSidebarToolsMenu: openSidebarToolsContextMenu,
  };
}

/** Binds every callback of the screen to the feature that serves it. */
export function buildAppActions(app: AppContext, pageActions: DeferredPageActions): AppActions {
  const { store, features } = app;
  // Looked up once for both schedule entries below, which send either at a chosen time or when the
  // other side is online.
  const schedule = openChatCommands(app, "scheduleSubmitFeature");
  // Shared by `onForwardSend` and `onFileViewerForward`, so both ways of forwarding end in the
  // same object.
  const forwarding = openChatCommands(app, "forwardActions");
  // The declared return type makes the compiler reject a table that lacks a required callback, so
  // a new member of `AppActions` has to be bound here or in one of the spread objects.
  return {
    ...buildSettingsActions(app, pageActions),

    onSelectTarget: features.chatTargetSelectionFeature.selectTarget,
    onSetPage: features.pageNavigationFeature.handleSetPage,
    onOpenUser: features.pageNavigationFeature.openUserPage,
    onCloseRightPanel: features.pageNavigationFeature.closeRightPanel,
    onOpenActionModal: features.actionModalRoutingFeature.openActionModal,
    onOpenHistoryHit: features.openChatFromSearchFeature.openChatFromSearch,

    ...createSidebarToolsActions({
      setPage: features.pageNavigationFeature.setPage,
      // The menu belongs to no list item, so its target is a fixed pair and only the position
      // comes from the caller. A call with 40 and 200 becomes `openContextMenu({ kind:
      // "sidebar_tools", id: "main" }, 40, 200)`.
      openSidebarToolsContextMenu: (x, y) =>
        features.contextMenuFeature.openContextMenu({ kind: "sidebar_tools", id: "main" }, x, y),
    }),
    onSetMobileSidebarTab: features.sidebarOverlayFeature.setMobileSidebarTab,
    onSetSidebarFolderId: features.sidebarActions.onSetSidebarFolderId,
    onSetSidebarQuery: features.sidebarActions.onSetSidebarQuery,
    onToggleSidebarArchive: features.sidebarActions.onToggleSidebarArchive,

    onCloseModal: features.closeModalFeature.closeModal,
    onConfirmModal: features.modalSubmitFeature.confirmSubmit,
    onContextMenuAction: features.contextMenuActionsFeature.handleContextMenuAction,
    onSendSchedule: schedule.sendScheduleSubmit,
    onSendScheduleWhenOnline: schedule.sendScheduleWhenOnlineSubmit,
    onForwardSend: forwarding.sendForwardToTargets,
    onCallAccept: features.callsFeature.acceptCall,
    onCallDecline: features.callsFeature.declineCall,
    onCallEnd: features.callsFeature.closeCallModal,

    onOpenGroupCreate: features.modalOpenersFeature.openGroupCreateModal,
    onOpenBoardCreate: features.modalOpenersFeature.openBoardCreateModal,
    onGroupCreate: features.roomCreateSubmitFeature.createGroup,
    onBoardCreate: features.roomCreateSubmitFeature.createBoard,
    onMembersAdd: features.roomMembersSubmitFeature.membersAddSubmit,
    onMembersRemove: features.roomMembersSubmitFeature.membersRemoveSubmit,
    onRename: features.roomMembersSubmitFeature.renameSubmit,
    onInviteUser: features.modalSubmitFeature.inviteUserSubmit,
    onRoomMemberRemove: features.roomModerationFeature.onRoomMemberRemove,
    onRoomWriteToggle: features.roomModerationFeature.onRoomWriteToggle,
    onRoomRefresh: features.roomModerationFeature.onRoomRefresh,
    onRoomInfoSave: features.roomModerationFeature.onRoomInfoSave,
    onRoomLeave: features.roomModerationFeature.onRoomLeave,
    onRoomDisband: features.roomModerationFeature.onRoomDisband,
    onBlockToggle: features.roomModerationFeature.onBlockToggle,
    onBoardPostPublish: features.boardPostFeature.publishBoardPost,

    onAuthRequest: features.authRequestsFeature.requestAuth,
    onAuthAccept: features.authRequestsFeature.acceptAuth,
    onAuthDecline: features.authRequestsFeature.declineAuth,
    onAuthCancel: features.authRequestsFeature.cancelAuth,
    onGroupJoin: features.groupBoardJoinFeature.joinGroup,
    onBoardJoin: features.groupBoardJoinFeature.joinBoard,
    onGroupInviteAccept: features.groupBoardJoinFeature.acceptGroupInvite,
    onGroupInviteDecline: features.groupBoardJoinFeature.declineGroupInvite,
    onGroupJoinAccept: features.roomInviteResponsesFeature.acceptGroupJoin,
    onGroupJoinDecline: features.roomInviteResponsesFeature.declineGroupJoin,
    onBoardInviteJoin: features.roomInviteResponsesFeature.joinBoardFromInvite,
    onBoardInviteDecline: features.roomInviteResponsesFeature.declineBoardInvite,

    ...createFileActionsFeature({
      store,
      fileOffers: features.fileOffers,
      fileSendModal: openChatCommands(app, "fileSendModalFeature"),
      onAutoDownloadPrefsReloaded: features.autoDownloadCachePolicyFeature.setAutoDownloadPrefsCache,
    }),
    onFileViewerNavigate: features.fileViewer.navigate,
    onFileViewerOpenAt: features.fileViewer.openAtIndex,
    onFileViewerJump: features.fileViewer.jumpFromViewer,
    onFileViewerRecover: features.fileViewer.recoverCurrent,
    onFileViewerDownload: features.fileDownloadActions.beginDownload,
    onFileViewerShare: features.fileViewerActions.shareFromFileViewer,
    onFileViewerForward: forwarding.forwardFromFileViewer,
    onFileViewerDelete: features.fileViewerActions.deleteFromFileViewer,

    onSearchQueryChange: pageActions.onSearchQueryChange,
    onSearchSubmit: pageActions.onSearchSubmit,
    onSearchPinToggle: pageActions.onSearchPinToggle,
    onSearchServerForward: pageActions.onSearchServerForward,
    onSearchHistoryForward: pageActions.onSearchHistoryForward,
    onSearchHistoryDelete: pageActions.onSearchHistoryDelete,
  };
}
