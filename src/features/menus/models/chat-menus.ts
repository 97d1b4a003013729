/*
 * Builds the menus for contacts, rooms and contact requests as a title with ordered groups of
 * items. Nothing is carried out here: the state only decides which items are offered, how they are
 * labelled and whether they are disabled. Contact and room menus open with the same chat groups,
 * while request menus begin with the ID and avatar items. Whether an avatar is set comes from the
 * avatar store and not from `state`, so a menu reflects both at the moment it is built.
 */
import type { AppState } from "../../../core/model/app-state";
import { type ChatKind, type ChatTarget, conversationKey, type RoomKind } from "../../../core/model/chat-target";
import type { ContextMenuItem } from "../../../core/model/dialogs/context-menu";
import { isChatMessageSelectable } from "../../../core/model/message";
import { getRoomName, isRoomOwner } from "../../../core/model/state/account/rooms";
import { getSelectedChatKey } from "../../../core/model/state/selected-chat";
import { getStoredAvatar } from "../../../persistence/avatars/avatar-store";
import { chatFolderItems } from "./folder-items";
import { destructive, type ItemGroup, item, type MenuModel, needsServer } from "./menu-model";

/**
 * Does not depend on the state, so one object serves several menus and must not be changed by any
 * of them.
 */
const COPY_ID = item("copy_id", "Скопировать ID", "🆔");

/**
 * `object` is the accusative form, as it follows a verb in the labels: "Покинуть доску", while the
 * title uses "Доска".
 */
const ROOM_TEXTS = {
  group: { title: "Чат", object: "чат", profile: item("group_profile", "Профиль чата", "👥") },
  board: { title: "Доска", object: "доску", profile: item("board_profile", "Профиль доски", "📌") },
};

/** The two groups that every chat's menu begins with. */
function chatGroups(state: AppState, chat: ChatTarget, profile: ContextMenuItem): ItemGroup[] {
  const key = conversationKey(chat);
  // Selecting is offered only in the chat that is currently selected, and only if at least one of
  // its messages can be selected. A chat with no entry in `conversations` counts as empty.
  const canSelect = getSelectedChatKey(state) === key && (state.conversations[key] ?? []).some(isChatMessageSelectable);
  return [
    [
      item("open", "Открыть", "💬"),
      profile,
      canSelect && item("chat_select_messages", "Выбрать сообщения", "✅"),
      state.pinned.includes(key) ? item("pin_toggle", "Открепить", "📍") : item("pin_toggle", "Закрепить", "📌"),
      item("archive_toggle", state.archived.includes(key) ? "Убрать из архива" : "В архив", "🗄️"),
    ],
    chatFolderItems(state, key),
  ];
}

function avatarItems(kind: ChatKind, id: string): ItemGroup {
  // One lookup decides both items: without a stored avatar the first reads "Установить" and the
  // removal is left out.
  const hasAvatar = getStoredAvatar(kind, id) !== null;
  return [
    item("avatar_set", hasAvatar ? "Сменить аватар…" : "Установить аватар…", "🖼️"),
    hasAvatar && item("avatar_remove", "Удалить аватар", "🗑️", { danger: true }),
  ];
}

function muteItem(state: AppState, id: string): ContextMenuItem {
  // Muting and blocking are looked up by the bare id, whereas pinning and archiving use the
  // conversation key. The two must not be mixed.
  const muted = state.muted.includes(id);
  return item("mute_toggle", muted ? "Включить звук" : "Заглушить", muted ? "🔔" : "🔕", needsServer(state));
}

function blockItem(state: AppState, id: string): ContextMenuItem {
  const blocked = state.blocked.includes(id);
  return item("block_toggle", blocked ? "Разблокировать" : "Заблокировать", blocked ? "🔓" : "⛔", needsServer(state));
}

export function contactMenu(state: AppState, id: string): MenuModel {
  // An id that is not among the friends counts as having nothing unread, so "mark_read" is not
  // offered.
  const hasUnread = state.friends.some((friend) => friend.id === id && friend.unread > 0);
  return {
    title: `Контакт: ${id}`,
    groups: [
      ...chatGroups(state, { kind: "dm", id }, item("profile", "Профиль", "👤")),
      [
        COPY_ID,
        item("invite_user", "Пригласить в чат/доску…", "➕", needsServer(state)),
        hasUnread && item("mark_read", "Пометить прочитанным", "✅", needsServer(state)),
      ],
      avatarItems("dm", id),
      [muteItem(state, id), blockItem(state, id)],
      [
        item("chat_clear", "Очистить историю", "🧹", destructive(state)),
        item("friend_remove", "Удалить контакт", "🗑️", destructive(state)),
      ],
    ],
  };
}

export function roomMenu(state: AppState, kind: RoomKind, id: string): MenuModel {
  const { title, object, profile } = ROOM_TEXTS[kind];
  // Ownership decides three places below: the management group, clearing the history for everyone,
  // and whether the last item disbands the room or leaves it. For a board, an owner gets
  // `board_disband` with "Удалить доску (для всех)", and a member gets `board_leave` with
  // "Покинуть доску".
  const owner = isRoomOwner(state, kind, id);
  // The ids are put together from the kind, such as `group_rename`, so a new kind needs its own
  // set of menu item ids. The list is built for members too, but used only for owners.
  const management = [
    item(`${kind}_rename`, "Переименовать…", "✏️", needsServer(state)),
    item(`${kind}_add_members`, "Добавить участников…", "➕", needsServer(state)),
    item(`${kind}_remove_members`, "Удалить участников…", "➖", destructive(state)),
  ];
  return {
    title: `${title}: ${getRoomName(state, kind, id)}`,
    groups: [
      ...chatGroups(state, { kind, id }, profile),
      owner ? management : [],
      avatarItems(kind, id),
      [owner && item("room_clear", "Очистить историю (для всех)", "🧹", destructive(state))],
      [
        owner
          ? item(`${kind}_disband`, `Удалить ${object} (для всех)`, "🗑️", destructive(state))
          : item(`${kind}_leave`, `Покинуть ${object}`, "🚪", destructive(state)),
      ],
    ],
  };
}

export function incomingRequestMenu(state: AppState, id: string): MenuModel {
  // Declining is marked as dangerous and accepting is not; both are disabled when the server can't
  // be asked.
  const answers = [
    item("auth_accept", "Принять", "✅", needsServer(state)),
    item("auth_decline", "Отклонить", "❌", destructive(state)),
    blockItem(state, id),
  ];
  // The avatar items are spread into the group of the ID item, so no separator falls between them.
  return { title: `Запрос: ${id}`, groups: [[COPY_ID, ...avatarItems("dm", id)], answers] };
}

export function outgoingRequestMenu(state: AppState, id: string): MenuModel {
  const cancel = item("auth_cancel", "Отменить запрос", "❌", destructive(state));
  return { title: `Ожидает: ${id}`, groups: [[COPY_ID, ...avatarItems("dm", id)], [cancel]] };
}
