import { type ChatKind, type ChatTarget, conversationKey, normalizeChatTarget } from "../../../core/model/chat-target";
import type { ContextMenuTarget } from "../../../core/model/dialogs/context-menu";
import type { ChatPrefs } from "../../../core/model/frames/contact-frames";
import { isChatMessageSelectable } from "../../../core/model/message";
import { isSignedInAndConnected } from "../../../core/model/state/account/online";
import { getSelectedChatKey } from "../../../core/model/state/selected-chat";
import { avatarKindForTarget } from "../../../persistence/avatars/avatar-store";
import {
  normalizeArchivedList,
  normalizePins,
  saveArchivedForUser,
  savePinsForUser,
  toggleArchivedChat,
  togglePinnedChat,
} from "../../../persistence/stores/chat-lists";
import type { MenuServices, TargetActions } from "./menu-services";

function onChat(act: (chat: ChatTarget) => void) {
  return (target: ContextMenuTarget) => {
    const chat = normalizeChatTarget(target);
    if (chat) act(chat);
  };
}

function onAvatar(act: (kind: ChatKind, id: string) => void) {
  return (target: ContextMenuTarget) => {
    const kind = avatarKindForTarget(target.kind);
    if (kind) act(kind, target.id);
  };
}

/** What the menu of a contact, a room or a request can do without the server. */
export function chatActions({ store, send, showToast, ...services }: MenuServices): TargetActions {
  function mirrorToServer(values: ChatPrefs): void {
    if (isSignedInAndConnected(store.get())) send({ type: "prefs_set", values });
  }

  function togglePinned(chat: ChatTarget): void {
    const { selfId } = store.get();
    const pinned = togglePinnedChat(store.get().pinned, conversationKey(chat));
    store.set({ pinned });
    if (selfId) savePinsForUser(selfId, pinned);
    mirrorToServer({ chat_pins: normalizePins(pinned) });
  }

  function toggleArchived(chat: ChatTarget): void {
    const { selfId } = store.get();
    const archived = toggleArchivedChat(store.get().archived, conversationKey(chat));
    store.set({ archived });
    if (selfId) saveArchivedForUser(selfId, archived);
    mirrorToServer({ chat_archived: normalizeArchivedList(archived) });
  }

  function startSelection(chat: ChatTarget): void {
    const state = store.get();
    const key = conversationKey(chat);
    if (getSelectedChatKey(state) !== key || state.chatSelection?.key === key) return;
    const lines = state.conversations[key] ?? [];
    const newest = lines.findLast(isChatMessageSelectable);
    if (newest) {
      services.toggleChatSelection(key, newest);
      services.setChatSelectionAnchorIdx(lines.indexOf(newest));
    }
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
  };
}
