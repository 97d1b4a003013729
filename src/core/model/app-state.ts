import type { BoardInvite, GroupInvite, GroupJoinRequest } from "./action-payload";
import type { ByChat, ChatTarget, RoomKind } from "./chat-target";
import type { ChatSearchCounts, ChatSearchFilter, ChatSelection, LastReadMark } from "./chat-view";
import type { BoardScheduledPost, EditingState, HelperDraft, OutboxMap, WaitingEdit } from "./composer";
import type { ModalState, WaitingDialog } from "./dialogs/modal-state";
import type { Toast } from "./dialogs/toast";
import type {
  BoardRecord,
  FriendEntry,
  GroupRecord,
  SessionDevice,
  TopPeer,
  UserProfile,
  UserSearchResult,
} from "./directory";
import type { FileOffer, FileThumb, FileTransfer } from "./files";
import type { ChatMessage, HiddenMessageId } from "./message";
import type { DeliverySync, HistorySyncRecord, ProfileSync, RosterSync, SyncStatus } from "./sync-status";

export type ConnectionState = "connecting" | "connected" | "disconnected";
export type AuthMode = "auto" | "login" | "register";
export type Theme = "light" | "dark";
export type MobileSidebarTab = "contacts" | "groups" | "boards" | "menu";

export type PageName =
  | "main"
  | "search"
  | "profile"
  | "sessions"
  | "user"
  | "group"
  | "board"
  | "files"
  | "help"
  | "group_create"
  | "board_create";

export interface SkinEntry {
  id: string;
  title: string;
}

export interface ChatFolder {
  id: string;
  title: string;
  emoji?: string;
  /** Conversation keys; no key is in both lists. */
  include: string[];
  exclude: string[];
}

/**
 * Everything that the screen shows and that features decide on. Slices are replaced, never mutated:
 * renderers compare them by identity.
 */
export interface AppState {
  // Connection and session
  conn: ConnectionState;
  /** The network has failed, and has not been back since. A tab that gives its connection up while hidden is in none. */
  isOutage: boolean;
  /** This tab owns the gateway connection. */
  netLeader: boolean;
  /** The server knows the user on the present connection. So there is one: `authed` ends with it. */
  authed: boolean;
  /** Who is signed in here, with or without a connection. */
  selfId: string | null;
  /**
   * By how many whole seconds the server's clock is ahead of this device's, as the latest live message has shown. Null
   * before the first. A message that was held back on its way makes it seem less than it is.
   */
  serverAheadSeconds: number | null;
  serverVersion: string | null;
  clientVersion: string;
  /** The one-line status text. */
  status: string;
  authMode: AuthMode;
  authRememberedId: string | null;

  // Look
  skin: string;
  skins: readonly SkinEntry[];
  theme: Theme;
  messageView: "bubble";

  // Sidebar
  mobileSidebarTab: MobileSidebarTab;
  /** "all", "archive" or the id of a chat folder. */
  sidebarFolderId: string;
  sidebarQuery: string;
  sidebarArchiveOpen: boolean;
  sidebarSync: SyncStatus;
  /** Raised on a timer so that "last seen" texts are drawn again. */
  presenceTick: number;

  // People and rooms
  friends: FriendEntry[];
  topPeers: TopPeer[];
  pendingIn: string[];
  pendingOut: string[];
  /** User and room ids. */
  muted: string[];
  blocked: string[];
  blockedBy: string[];
  /** Conversation keys, the most recently added first; so is `archived`. */
  pinned: string[];
  archived: string[];
  chatFolders: ChatFolder[];
  /** Server ids, the most recently pinned first. */
  pinnedMessages: ByChat<number[]>;
  pinnedMessageActive: ByChat<number>;
  /** The signature of the pins for which the user hid the bar. */
  pinnedBarHidden: ByChat<string>;
  pendingGroupInvites: GroupInvite[];
  pendingGroupJoinRequests: GroupJoinRequest[];
  pendingBoardInvites: BoardInvite[];
  groups: GroupRecord[];
  boards: BoardRecord[];

  // Files
  fileOffersIn: FileOffer[];
  /** Newest first. */
  fileTransfers: FileTransfer[];
  /** By file id. */
  fileThumbs: Record<string, FileThumb>;

  // Conversations and history
  selected: ChatTarget | null;
  conversations: ByChat<ChatMessage[]>;
  /** The messages that the user has deleted for himself alone, the latest first. */
  hiddenMessages: HiddenMessageId[];
  historySync: ByChat<HistorySyncRecord>;
  rosterSync: RosterSync;
  /** By user id. */
  profileSync: Record<string, ProfileSync>;
  // These seven mirror the fields of `historySync`; only `patchHistorySync` keeps them in step.
  historyLoaded: ByChat<boolean>;
  historyPreviewOnly: ByChat<boolean>;
  historyCursor: ByChat<number>;
  historyHasMore: ByChat<boolean>;
  historyLoading: ByChat<boolean>;
  historyLoadingSlots: ByChat<number>;
  historyVirtualStart: ByChat<number>;
  lastRead: ByChat<LastReadMark>;
  outbox: OutboxMap;
  deliverySync: DeliverySync;

  // Composer
  drafts: ByChat<string>;
  /** The composer's text as last committed. */
  input: string;
  editing: EditingState | null;
  /** Each goes on when the user is back in its chat. */
  waitingEdits: ByChat<WaitingEdit>;
  replyDraft: HelperDraft | null;
  forwardDraft: HelperDraft | null;
  chatSelection: ChatSelection | null;
  boardComposerOpen: boolean;
  boardScheduledPosts: BoardScheduledPost[];

  // In-chat search
  chatSearchOpen: boolean;
  chatSearchResultsOpen: boolean;
  chatSearchQuery: string;
  chatSearchDate: string;
  chatSearchFilter: ChatSearchFilter;
  /** Indices into the open conversation, ascending. */
  chatSearchHits: number[];
  chatSearchPos: number;
  chatSearchCounts: ChatSearchCounts;

  // Pages and their forms
  page: PageName;
  rightPanel: ChatTarget | null;
  /** At most one of the three view ids is set. */
  userViewId: string | null;
  groupViewId: string | null;
  boardViewId: string | null;
  searchQuery: string;
  searchResults: UserSearchResult[];
  groupCreateMessage: string;
  boardCreateMessage: string;
  /** What the creation form of this tab has been submitted for. All tabs hear the server's answer. */
  creatingRoom: RoomKind | null;
  /** By user id. */
  profiles: Record<string, UserProfile>;
  profileDraftDisplayName: string;
  profileDraftHandle: string;
  profileDraftBio: string;
  profileDraftStatus: string;
  sessionDevices: SessionDevice[];
  sessionDevicesStatus: string | null;

  // Dialogs, updates and notifications
  toast: Toast | null;
  /** The dialog in front. */
  modal: ModalState | null;
  /** The next to come back last. */
  waitingDialogs: WaitingDialog[];
  updateLatest: string | null;
  updateDismissedLatest: string | null;
  pwaUpdateAvailable: boolean;
  pwaPushSupported: boolean;
  pwaPushPermission: "default" | "granted" | "denied";
  pwaPushSubscribed: boolean;
  pwaPushPublicKey: string | null;
  pwaPushStatus: string | null;
  pwaPushOptOut: boolean;
  notifyInAppEnabled: boolean;
  notifySoundEnabled: boolean;
  /** Raised whenever any avatar changes, so that avatars are drawn again. */
  avatarsRev: number;
}
