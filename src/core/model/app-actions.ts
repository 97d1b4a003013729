/*
 * Declares, as types alone, the requests that drawn controls make, grouped by area and joined into
 * one interface at the end. A renderer calls a callback with just the arguments named here;
 * whatever else the request needs has to come from elsewhere, such as the app state. Apart from
 * one that answers with a promise, the callbacks return nothing, so a renderer cannot learn the
 * outcome from the call.
 */
import type { ActionPayload } from "./action-payload";
import type { AuthMode, MobileSidebarTab, PageName, Theme } from "./app-state";
import type { ChatTarget, RoomKind } from "./chat-target";
import type { MenuItemId } from "./dialogs/menu-items";
import type { RecoveryTrigger } from "./dialogs/modal-state";
import type { UserSearchResult } from "./directory";
import type { AutoDownloadPrefs } from "./files";

/**
 * The form travels whole: a change of one field passes the other three along with it.
 */
export interface ProfileDraft {
  displayName: string;
  handle: string;
  bio: string;
  status: string;
}

/** What is typed into the page that creates a room. The members are chips and tell their own. */
export interface RoomDraft {
  name: string;
  /** Empty for a group, which has none. */
  handle: string;
  description: string;
  rules: string;
}

/** What is sent along with forwarded messages, and what of them is left out. */
export interface ForwardChoices {
  comment: string;
  showSender: boolean;
  showCaption: boolean;
}

/** A message found by the search page: `idx` is its place in the conversation at the time of the call. */
export interface HistoryHitRef {
  /**
   * Each hit names its own conversation, so one call can cover hits from several.
   */
  target: ChatTarget;
  idx: number;
}

interface NavigationActions {
  onSelectTarget(target: ChatTarget): void;
  onSetPage(page: PageName): void;
  onOpenUser(userId: string): void;
  onOpenHelp(): void;
  onCloseRightPanel(): void;
  onOpenActionModal(payload: ActionPayload): void;
  onOpenHistoryHit(target: ChatTarget, query: string, msgIdx?: number): void;
}

interface SidebarActions {
  onOpenSidebarToolsMenu(x: number, y: number): void;
  onSetMobileSidebarTab(tab: MobileSidebarTab): void;
  /**
   * Takes "all" and "archive" as well as the id of a chat folder, and the type does not tell them
   * apart.
   */
  onSetSidebarFolderId(folderId: string): void;
  onSetSidebarQuery(query: string): void;
  onToggleSidebarArchive(): void;
}

interface SignInActions {
  onAuthOpen(): void;
  onAuthLogout(): void;
  onAuthLogin(): void;
  onAuthRegister(): void;
  onAuthTouchId(): void;
  /**
   * "auto" is a mode of the state that cannot be asked for here.
   */
  onAuthModeChange(mode: Exclude<AuthMode, "auto">): void;
  onAuthUseDifferentAccount(): void;
  onDismissUpdate(): void;
  onReloadUpdate(): void;
  onApplyPwaUpdate(): void;
}

interface DialogActions {
  onCloseModal(): void;
  onConfirmModal(): void;
  /**
   * The id may bring an argument after a colon, as in "folder_toggle:work", so comparing the whole
   * text with an item's name is not enough.
   */
  onContextMenuAction(itemId: MenuItemId): void;
  /**
   * The time is text here, whereas `scheduleAt` in the send options is a number of milliseconds,
   * so it needs parsing on the way.
   */
  onSendSchedule(at: string): void;
  onSendScheduleWhenOnline(): void;
  /**
   * One set of choices serves all the targets; they cannot differ from chat to chat.
   */
  onForwardSend(targets: ChatTarget[], choices: ForwardChoices): void;
  onCallAccept(callId: string): void;
  onCallDecline(callId: string): void;
  /** Leaves alone what the call's window has covered, also when both the user and the meeting end the call. */
  onCallEnd(): void;
}

interface SettingsActions {
  onSkinChange(skinId: string): void;
  onThemeChange(theme: Theme): void;
  onProfileDraftChange(draft: ProfileDraft): void;
  onProfileSave(draft: ProfileDraft): void;
  onProfileRefresh(): void;
  onProfileAvatarSelect(file: File | null): void;
  onProfileAvatarClear(): void;
  onSessionsRefresh(): void;
  onSessionsLogoutOthers(): void;
  onPushEnable(): void;
  onPushDisable(): void;
  onNotifyInAppEnable(): void;
  onNotifyInAppDisable(): void;
  onNotifySoundEnable(): void;
  onNotifySoundDisable(): void;
  onForcePwaUpdate(): void;
}

interface RoomActions {
  onOpenGroupCreate(): void;
  onOpenBoardCreate(): void;
  onGroupCreate(draft: RoomDraft): void;
  onBoardCreate(draft: RoomDraft): void;
  onMembersAdd(): void;
  /**
   * Neither the room nor a list is passed: the members come as one text. `onRoomMemberRemove`
   * names the room and a single member instead.
   */
  onMembersRemove(members: string): void;
  onRename(name: string): void;
  /**
   * Both kinds must be present, with an empty list where no room is meant: { group: ["g1"], board:
   * [] }.
   */
  onInviteUser(roomIds: Record<RoomKind, string[]>): void;
  onRoomMemberRemove(kind: RoomKind, roomId: string, memberId: string): void;
  /**
   * The caller says which way to switch, unlike `onBlockToggle`, which passes the user alone and
   * leaves the direction to be found from the state.
   */
  onRoomWriteToggle(kind: RoomKind, roomId: string, memberId: string, forbid: boolean): void;
  onRoomRefresh(kind: RoomKind, roomId: string): void;
  /**
   * Both texts go together, so saving a new description means passing the present rules too.
   */
  onRoomInfoSave(kind: RoomKind, roomId: string, description: string, rules: string): void;
  onRoomLeave(kind: RoomKind, roomId: string): void;
  onRoomDisband(kind: RoomKind, roomId: string): void;
  onBlockToggle(userId: string): void;
  onBoardPostPublish(boardId: string, text: string): void;
}

interface RequestActions {
  onAuthRequest(userId: string): void;
  onAuthAccept(userId: string): void;
  onAuthDecline(userId: string): void;
  onAuthCancel(userId: string): void;
  onGroupJoin(groupId: string): void;
  onBoardJoin(boardId: string): void;
  onGroupInviteAccept(groupId: string): void;
  onGroupInviteDecline(groupId: string): void;
  /**
   * Several users may ask to join one group, so the group's id alone would not tell which request
   * is answered.
   */
  onGroupJoinAccept(groupId: string, userId: string): void;
  onGroupJoinDecline(groupId: string, userId: string): void;
  onBoardInviteJoin(boardId: string): void;
  onBoardInviteDecline(boardId: string): void;
}

interface FileActions {
  onFileSend(file: File | null, target: ChatTarget | null): void;
  /**
   * Only the caption is passed; the file must be known from an earlier step.
   */
  onFileSendConfirm(caption: string): void;
  onFileOfferAccept(fileId: string): void;
  onFileOfferReject(fileId: string): void;
  onClearCompletedFiles(): void;
  onAutoDownloadPrefsSave(prefs: AutoDownloadPrefs): void;
  onFileViewerNavigate(direction: "prev" | "next"): void;
  /**
   * Goes to a message by its index, where `onFileViewerNavigate` knows only the direction from the
   * present one.
   */
  onFileViewerOpenAt(msgIdx: number): void;
  onFileViewerJump(): void;
  /** Answers whether other bytes are on their way. */
  onFileViewerRecover(trigger: RecoveryTrigger): Promise<boolean>;
  onFileViewerDownload(fileId: string): void;
  onFileViewerShare(): void;
  onFileViewerForward(): void;
  onFileViewerDelete(): void;
}

interface SearchActions {
  onSearchQueryChange(query: string): void;
  onSearchSubmit(query: string): void;
  onSearchPinToggle(targets: ChatTarget[]): void;
  onSearchServerForward(results: UserSearchResult[]): void;
  onSearchHistoryForward(hits: HistoryHitRef[]): void;
  /**
   * The hits hold positions, which last only until the first removal: once the message at 2 is
   * gone from a conversation, the one that was at 5 stands at 4. The mode applies to all the hits
   * of the call.
   */
  onSearchHistoryDelete(hits: HistoryHitRef[], mode: "local" | "remote"): void;
}

/** Everything that a drawn control can ask for. Renderers call these and never talk to the server. */
export interface AppActions
  extends NavigationActions,
    SidebarActions,
    SignInActions,
    DialogActions,
    SettingsActions,
    RoomActions,
    RequestActions,
    FileActions,
    SearchActions {}
