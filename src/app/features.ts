/*
 * Types the table through which the areas of the app call one another, so that a wiring function
 * takes running instances from it. Two lifetimes are kept apart: one interface holds what exists
 * once the app is built, the other the set that wireOpenChat returns later, reached through the
 * lazy `openChat` entry. The upload, download and preview keys come in by extending FileFeatures.
 * The imports are type-only, so they vanish when compiled and fetch no module; a value import here
 * could pull deferred code into an earlier bundle.
 */
import type { ChatSurfaceDeferredActions } from "../chat/actions/deferred-actions";
import type { ChatClickGuard } from "../chat/gestures/click-guard";
import type { ChatRenderer } from "../chat/render-chat";
import type { ChatBottom } from "../chat/scroll/chat-bottom";
import type { ChatJumpFeature } from "../chat/scroll/chat-jump";
import type { VirtualHistoryFeature } from "../chat/scroll/virtual-history";
import type { ChatSearchUiFeature } from "../chat/search/search-feature";
import type { ChatSearchSyncFeature } from "../chat/search/search-sync";
import type { ChatSelectionFeature } from "../chat/selection/chat-selection";
import type { SkinsFeature } from "../core/appearance/skins-feature";
import type { ToastFeature } from "../core/appearance/toast-feature";
import type { LazyModule } from "../core/async/lazy-module";
import type { AppActions } from "../core/model/app-actions";
import type { MenuItemId } from "../core/model/dialogs/menu-items";
import type { TabNotifier } from "../core/model/tab-notifier";
import type { BoardEditorPreviewFeature } from "../features/board-editor/board-preview";
import type { SharedSchedule } from "../features/board-editor/shared-schedule";
import type { ComposerFocus } from "../features/composer/composer-focus";
import type { ComposerHelperDraftFeature } from "../features/composer/composer-helper";
import type { ComposerHelperMenuFeature } from "../features/composer/composer-helper-menu";
import type { ComposerInputStateFeature } from "../features/composer/composer-input";
import type { EditingFeature } from "../features/composer/editing";
import type { ForwardActions } from "../features/composer/send/forward-actions";
import type { ScheduleSubmitFeature } from "../features/composer/send/schedule-submit";
import type { SendChatFeature } from "../features/composer/send/send-chat";
import type { ComposerSendMenuFeature } from "../features/composer/send/send-menu";
import type { ContextMenuFeature } from "../features/menus/context-menu";
import type { ChatTargetSelectionFeature } from "../features/navigation/chat-target-selection";
import type { CloseModalFeature } from "../features/navigation/close-modal";
import type { ActionModalRoutingFeature, OpenChatFromSearchFeature } from "../features/navigation/open-at-message";
import type { PageNavigationFeature } from "../features/navigation/page-navigation";
import type { SidebarActions } from "../features/navigation/sidebar/sidebar-actions";
import type { SidebarOverlayFeature } from "../features/navigation/sidebar/sidebar-overlay";
import type { ModalOpenersFeature } from "../features/rooms/modal-openers";
import type { AuthRequestsFeature } from "../features/rooms/requests/contact-requests";
import type { RoomInviteResponsesFeature } from "../features/rooms/requests/invite-responses";
import type { GroupBoardJoinFeature } from "../features/rooms/requests/room-joins";
import type { RoomModerationFeature } from "../features/rooms/room-moderation";
import type { ModalSubmitFeature } from "../features/rooms/submits/modal-submit";
import type { RoomCreateSubmitFeature } from "../features/rooms/submits/room-create";
import type { RoomMembersSubmitFeature } from "../features/rooms/submits/room-members";
import type { FileSendModalFeature } from "../files/attach/file-send-modal";
import type { FileViewerActions } from "../files/viewer/viewer-actions";
import type { FileViewerFeature } from "../files/viewer/viewer-controller";
import type { HistoryFeature } from "../persistence/history/engine/history-feature";
import type { UserLocalStateHydrationFeature } from "../persistence/local-state/hydration";
import type { Savers } from "../persistence/local-state/savers";
import type { Delivery } from "../persistence/outbox/delivery";
import type { OutboxFeature } from "../persistence/outbox/outbox-feature";
import type { ReadReceiptsFeature } from "../persistence/read-marks/read-receipts";
import type { Gateway } from "../realtime/connection/gateway";
import type { LostChanges } from "../realtime/connection/lost-changes";
import type { IncidentReporter } from "../realtime/incidents/incident-reporter";
import type { AuthFeature } from "../realtime/sign-in/auth-feature";
import type { LogoutFeature } from "../realtime/sign-in/logout-feature";
import type { DebugHud } from "../shell/diagnostics/debug-hud";
import type { AvatarLoader } from "./start/avatar-loader";
import type { CallsLoader } from "./start/calls-loader";
import type { ChatRendererLoader } from "./start/chat/chat-renderer-loader";
import type { EmojiPopoverLoader } from "./start/chat/emoji-popover-loader";
import type { FileFeatures } from "./start/files/file-runtime-loader";
import type { MembersChipsLoader } from "./start/navigation/members-chips-loader";
import type { PwaFeaturesLoader } from "./start/shell/pwa-features-loader";
import type { PwaUpdateLoader } from "./start/shell/pwa-update-loader";
import type { UserActivity } from "./user-activity";

/** What arrives with the code of the open chat, and is missing until then. */
export interface OpenChatFeatures {
  /**
   * The renderer itself. The key of the same name in Features has another type,
   * ChatRendererLoader, so the two cannot be swapped.
   */
  chatRenderer: ChatRenderer;
  /**
   * Back and the menu items reach this from outside the chat through openChatCommands, because it
   * does not exist before the chat's code has come.
   */
  chatSelectionFeature: ChatSelectionFeature;
  /**
   * The click handling and the message gestures must hold this same instance, or what one of them
   * tells the guard would not reach the other.
   */
  chatClickGuard: ChatClickGuard;
  /**
   * Deferred a second time: holding this object does not mean that the actions' own module has
   * been fetched.
   */
  chatSurfaceActions: ChatSurfaceDeferredActions;
  /**
   * The menu asks this for a draft without waiting, and takes null as the answer while the open
   * chat is not loaded.
   */
  composerSendMenuFeature: ComposerSendMenuFeature;
  composerHelperMenuFeature: ComposerHelperMenuFeature;
  scheduleSubmitFeature: ScheduleSubmitFeature;
  forwardActions: ForwardActions;
  /**
   * Comes from wireSendVariants, like the send menu, the helper menu, the scheduled submit and the
   * forward actions above; the return type of wireOpenChat makes the compiler check that none of
   * them is left out.
   */
  editingFeature: EditingFeature;
  /**
   * The editor's toggle is built from the members of this same object, so the preview seen from
   * outside is the one that the toggle works on.
   */
  boardEditorPreviewFeature: BoardEditorPreviewFeature;
  /**
   * Dropped files, the attach button and the recorders all open this one dialog.
   */
  fileSendModalFeature: FileSendModalFeature;
}

/** Every feature that another area reaches, under the key by which it is reached. All are there once the app is built. */
export interface Features extends FileFeatures {
  // The page
  toastFeature: ToastFeature;
  skinsFeature: SkinsFeature;
  userActivity: UserActivity;

  // The connection and the session
  gateway: Gateway;
  /**
   * A lazy module, not the object itself: whoever wants `lostChanges` has to load it first or cope
   * with its absence.
   */
  serverFrames: LazyModule<{ lostChanges: LostChanges }>;
  authFeature: AuthFeature;
  logoutFeature: LogoutFeature;
  incidentReporter: IncidentReporter;
  tabNotifier: TabNotifier;

  // History, the outbox and local state
  historyFeature: HistoryFeature;
  /**
   * Two callers report reading through this: scrolling in the open chat and the menu items. Both
   * use maybeSendMessageRead, and scrolling also records the last read entry of a room.
   */
  readReceiptsFeature: ReadReceiptsFeature;
  /**
   * `sendNow` is handed both to the chat's own actions and to the menu, so that either way of
   * sending a waiting message at once ends in the same outbox.
   */
  outboxFeature: OutboxFeature;
  delivery: Delivery;
  /**
   * Features that change what is waiting to be sent take flushSaveOutbox from here, as the menu
   * items and the search history actions do.
   */
  savers: Savers;
  userLocalStateHydrationFeature: UserLocalStateHydrationFeature;
  avatarFeature: AvatarLoader;

  // Files, beside the transfers and previews of FileFeatures
  fileViewer: FileViewerFeature;
  /**
   * The keys follow FileViewerActions, so an action added there is a type error here until it is
   * supplied. The values are narrowed to functions without arguments or a result: a caller can
   * pass nothing and cannot await the outcome.
   */
  fileViewerActions: Record<keyof FileViewerActions, () => void>;

  // The open chat
  openChat: LazyModule<OpenChatFeatures>;
  /**
   * Present from the start, unlike the ChatRenderer inside `openChat`, which arrives with the
   * chat's code.
   */
  chatRenderer: ChatRendererLoader;
  chatBottom: ChatBottom;
  /**
   * Offers two kinds of jump: jumpToDrawnMessage, which the pinned messages use, and
   * jumpToChatMsgIdx, which takes an index into the chat.
   */
  chatJumpFeature: ChatJumpFeature;
  /**
   * Indexes of messages outside the drawn window go through ensureIndexVisible, while scrolling
   * calls maybeUpdateVirtualWindow to move that window.
   */
  virtualHistoryFeature: VirtualHistoryFeature;
  chatSearchUiFeature: ChatSearchUiFeature;
  chatSearchSyncFeature: ChatSearchSyncFeature;
  /**
   * Back asks isOpen before it looks at anything else, so this has to answer at once even if the
   * popover has never been shown.
   */
  emojiPopoverFeature: EmojiPopoverLoader;

  // Navigation and the sidebar
  pageNavigationFeature: PageNavigationFeature;
  /**
   * Holds both ends of opening a chat: selectTarget for the menu, and clearSelectedTarget, to
   * which Back comes when nothing else is left to close.
   */
  chatTargetSelectionFeature: ChatTargetSelectionFeature;
  openChatFromSearchFeature: OpenChatFromSearchFeature;
  actionModalRoutingFeature: ActionModalRoutingFeature;
  closeModalFeature: CloseModalFeature;
  /**
   * Tells a mobile sidebar from a floating one. The rules for Escape and Back take both answers,
   * since neither is passed to them in the state.
   */
  sidebarOverlayFeature: SidebarOverlayFeature;
  sidebarActions: SidebarActions;

  // The composer
  composerInputStateFeature: ComposerInputStateFeature;
  sendChatFeature: SendChatFeature;
  composerFocus: ComposerFocus;
  composerHelperDraftFeature: ComposerHelperDraftFeature;
  /**
   * An object shared by reference: the board's schedule input gets this very instance, and a copy
   * would let the planned time differ between its users.
   */
  boardSchedule: SharedSchedule;
  /**
   * The signature is looked up in AppActions, so a change to onBoardPostPublish there shows up
   * here as a type error instead of drifting apart.
   */
  boardPostFeature: { publishBoardPost: AppActions["onBoardPostPublish"] };

  // Rooms, requests and calls
  modalOpenersFeature: ModalOpenersFeature;
  roomModerationFeature: RoomModerationFeature;
  roomCreateSubmitFeature: RoomCreateSubmitFeature;
  roomMembersSubmitFeature: RoomMembersSubmitFeature;
  modalSubmitFeature: ModalSubmitFeature;
  /**
   * Passed whole to the chat's actions and method by method to the menu, so accepting a request in
   * either place runs the same code.
   */
  authRequestsFeature: AuthRequestsFeature;
  groupBoardJoinFeature: GroupBoardJoinFeature;
  roomInviteResponsesFeature: RoomInviteResponsesFeature;
  callsFeature: CallsLoader;

  // Menus and dialogs
  contextMenuFeature: ContextMenuFeature;
  /**
   * Only the single entry point is visible. The item's id decides what is done, and the many
   * functions behind it stay inside wireMenuActions.
   */
  contextMenuActionsFeature: { handleContextMenuAction: (itemId: MenuItemId) => void };
  membersChipsFeature: MembersChipsLoader;

  // The installed app
  pwaFeatures: Omit<PwaFeaturesLoader, "pwaShareFeature" | "pwaNotifyFeature">;
  /**
   * Taken out of `pwaFeatures` by the Omit above, so there is one path to it:
   * `features.pwaShareFeature` compiles and `features.pwaFeatures.pwaShareFeature` does not. The
   * type is still read from PwaFeaturesLoader and follows it.
   */
  pwaShareFeature: PwaFeaturesLoader["pwaShareFeature"];
  pwaNotifyFeature: PwaFeaturesLoader["pwaNotifyFeature"];

  // Updates and diagnostics
  pwaUpdateFeature: PwaUpdateLoader;
  debugHud: DebugHud;
}
