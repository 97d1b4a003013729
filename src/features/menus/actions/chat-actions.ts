/*
 * Builds the handlers for a chat's menu items, from opening it to copying its id. A handler
 * receives the menu's target, and two wrappers first turn that target into a chat or an avatar
 * kind. Pinning and archiving compute a new list from the store when the item is chosen, then pass
 * it on with the store and the socket's send.
 */
import { type ChatKind, type ChatTarget, conversationKey, normalizeChatTarget } from "../../../core/model/chat-target";
import type { ContextMenuTarget } from "../../../core/model/dialogs/context-menu";
import { isChatMessageSelectable } from "../../../core/model/message";
import { getSelectedChatKey } from "../../../core/model/state/selected-chat";
import { avatarKindForTarget } from "../../../persistence/avatars/avatar-store";
import { toggleArchivedChat, togglePinnedChat } from "../../../persistence/stores/chat-lists";
import { setArchivedChats, setPinnedChats } from "../../navigation/sidebar/chat-prefs";
import type { DeviceActions, MenuServices } from "./menu-services";

/**
 * A target that does not normalise to a chat makes the item do nothing, and no toast says so.
 */
function onChat(act: (chat: ChatTarget) => void) {
  return (target: ContextMenuTarget) => {
    const chat = normalizeChatTarget(target);
    if (chat) act(chat);
  };
}

/**
 * The id goes through unchanged. A target kind without an avatar kind ends the action silently.
 */
function onAvatar(act: (kind: ChatKind, id: string) => void) {
  return (target: ContextMenuTarget) => {
    const kind = avatarKindForTarget(target.kind);
    if (kind) act(kind, target.id);
  };
}

type Services = Pick<
  MenuServices,
  | "store"
  | "send"
  | "showToast"
  | "copyText"
  | "openUserPage"
  | "openGroupPage"
  | "openBoardPage"
  | "selectTarget"
  | "toggleChatSelection"
  | "pickAvatarFor"
  | "removeAvatar"
>;

/** What the menu of a contact, a room or a request can do without the server. */
export function chatActions({ store, send, showToast, ...services }: Services) {
  const togglePinned = (chat: ChatTarget) =>
    setPinnedChats({ store, send }, togglePinnedChat(store.get().pinned, conversationKey(chat)));

  const toggleArchived = (chat: ChatTarget) =>
    setArchivedChats({ store, send }, toggleArchivedChat(store.get().archived, conversationKey(chat)));

  function startSelection(chat: ChatTarget): void {
    const state = store.get();
    const key = conversationKey(chat);
    // Selection starts only in the chat that is selected now. One already running there is left
    // alone, since toggling its newest message again could unselect it.
    if (getSelectedChatKey(state) !== key || state.chatSelection?.key === key) return;
    // The search runs from the end of the list. A chat without loaded messages gives undefined and
    // ends in the same toast as one with nothing selectable.
    const newest = state.conversations[key]?.findLast(isChatMessageSelectable);
    if (newest) services.toggleChatSelection(key, newest);
    showToast(newest ? "Выберите сообщения" : "Нет сообщений для выбора", { kind: "info" });
  }

  return {
    open: onChat(services.selectTarget),
    profile: ({ id }) => services.openUserPage(id),
    group_profile: ({ id }) => services.openGroupPage(id),
    board_profile: ({ id }) => services.openBoardPage(id),
    chat_select_messages: onChat(startSelection),
    pin_toggle: onChat(togglePinned),
    archive_toggle: onChat(toggleArchived),
    avatar_set: onAvatar(services.pickAvatarFor),
    avatar_remove: onAvatar(services.removeAvatar),

    async copy_id({ id }) {
      if (await services.copyText(id)) showToast(`Скопировано: ${id}`, { kind: "success" });
      else showToast(`Не удалось скопировать: ${id}`, { kind: "error" });
    },
  } satisfies Partial<DeviceActions>;
}
