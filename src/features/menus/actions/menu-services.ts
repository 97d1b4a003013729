/*
 * Declares what menu actions may call and the shapes their tables must have; it holds types only.
 * An action factory picks the few services it needs from the one interface and returns part of a
 * table. The subject an action receives depends on its table: a pressed message, a send draft or a
 * menu target.
 */
import type { ShowToast } from "../../../core/appearance/toast-feature";
import type { AppState } from "../../../core/model/app-state";
import type { ChatKind, ChatTarget, RoomKind } from "../../../core/model/chat-target";
import type { HelperDraft, SendChat } from "../../../core/model/composer";
import type { ContextMenuTarget, MenuMessage } from "../../../core/model/dialogs/context-menu";
import type { DeviceItem, MessageItem, SendItem, ServerItem } from "../../../core/model/dialogs/menu-items";
import type { Send } from "../../../core/model/frames/gateway-message";
import type { ChatMessage } from "../../../core/model/message";
import type { Store } from "../../../core/store";
import type { SendMenuDraft } from "../../composer/send/send-menu";
import type { OpenConfirmModal } from "../../rooms/modal-openers";

/** Everything that a menu item can hand its work to. */
export interface MenuServices {
  store: Store;
  send: Send;
  showToast: ShowToast;
  closeModal: () => void;
  /**
   * Resolves to false when copying failed, which callers turn into an error toast, so the result
   * has to be awaited.
   */
  copyText: (text: string) => Promise<boolean>;

  // Pages and chats
  setPage: (page: AppState["page"]) => void;
  openUserPage: (id: string) => void;
  openGroupPage: (id: string) => void;
  openBoardPage: (id: string) => void;
  selectTarget: (target: ChatTarget) => void;
  closeMobileSidebar: () => void;
  logout: () => void;

  // The composer
  getComposerText: () => string;
  applyComposerInput: (text: string) => void;
  scheduleFocusComposer: () => void;
  /**
   * `id` is the server's id of the message, so one that has none yet cannot be edited this way.
   */
  beginEditingMessage: (chatKey: string, id: number, text: string) => void;
  clearComposerHelper: () => void;
  getSendMenuDraft: () => SendMenuDraft | null;
  buildSendMenuDraftFromComposer: (state: AppState) => SendMenuDraft | null;
  openSendScheduleModalWithDraft: (draft: SendMenuDraft) => void;
  sendChat: SendChat;
  openForwardModal: (drafts: HelperDraft[]) => void;

  // The open chat
  toggleChatSelection: (chatKey: string, message: ChatMessage) => void;
  openChatSearch: () => void;
  setChatSearchQuery: (query: string) => void;
  openEmojiPopoverForReaction: (target: { key: string; msgId: number }) => void;
  /**
   * `index` is a place in the conversation's full list of lines and `count` is that list's length.
   * `jumpToMessage` calls this before `jumpToChatMsgIdx` and gives both the same index.
   */
  ensureVirtualHistoryIndexVisible: (chatKey: string, count: number, index: number, searching: boolean) => void;
  jumpToChatMsgIdx: (index: number) => void;
  /** Shows the pin in the bar and goes to it, through older history when it is not loaded. */
  jumpToPinnedMessage: (chatKey: string, msgId: number) => void;
  beginFileDownload: (fileId: string) => void;
  /**
   * Takes local ids, since a message still waiting in the outbox is looked up by its local id.
   */
  sendNow: (chatKey: string, localIds: readonly string[]) => void;
  /**
   * `msg_delete_local` calls this only when the removal has replaced the outbox in the state.
   */
  flushSaveOutbox: () => void;

  // Contacts and rooms
  maybeSendMessageRead: (peer: string) => void;
  onBlockToggle: (peer: string) => void;
  acceptAuth: (peer: string) => void;
  declineAuth: (peer: string) => void;
  cancelAuth: (peer: string) => void;
  pickAvatarFor: (kind: ChatKind, id: string) => void;
  removeAvatar: (kind: ChatKind, id: string) => void;
  openGroupCreateModal: () => void;
  openBoardCreateModal: () => void;
  openMembersAddModal: (kind: RoomKind, id: string) => void;
  openMembersRemoveModal: (kind: RoomKind, id: string) => void;
  openRenameModal: (kind: RoomKind, id: string) => void;
  openConfirmModal: OpenConfirmModal;
}

/** The argument is what follows the colon in an item's id, such as "folder_toggle:work". */
type Action<Subject> = (subject: Subject, argument: string) => unknown;

/**
 * A Record needs a handler for each item id, so a new id in the union fails to compile until some
 * action serves it. The factories check their share with `satisfies Partial<...>`, which refuses
 * unknown ids and keeps the exact keys.
 */
export type MessageActions = Record<MessageItem, Action<MenuMessage>>;
export type SendActions = Record<SendItem, Action<SendMenuDraft>>;
/**
 * Takes the same subject as `ServerActions`; the two differ in the item ids they cover.
 */
export type DeviceActions = Record<DeviceItem, Action<ContextMenuTarget>>;
export type ServerActions = Record<ServerItem, Action<ContextMenuTarget>>;
