/** The items of the context menus, by what they act on. Each list has a table of actions, in which none may be missing. */

/** Of a message. */
export type MessageItem =
  | "react"
  | "react_picker"
  | "msg_reactions"
  | "msg_reply"
  | "msg_view_replies"
  | "msg_forward"
  | "msg_quote"
  | "msg_select_toggle"
  | "msg_copy"
  | "msg_translate"
  | "msg_search_selection"
  | "msg_download"
  | "msg_profile"
  | "msg_pin_toggle"
  | "msg_send_now"
  | "msg_schedule_edit"
  | "msg_edit"
  | "msg_delete"
  | "msg_delete_local";

/** Of what the composer holds. */
export type SendItem = "composer_send_silent" | "composer_send_when_online" | "composer_send_schedule";

/** Of a chat, the sidebar or a bar, where something happens without the server. */
export type DeviceItem =
  | "open"
  | "profile"
  | "group_profile"
  | "board_profile"
  | "chat_select_messages"
  | "pin_toggle"
  | "archive_toggle"
  | "avatar_set"
  | "avatar_remove"
  | "copy_id"
  | "folder_create"
  | "folder_toggle"
  | "folder_rename"
  | "folder_delete"
  | "pinned_jump"
  | "pinned_unpin_all"
  | "composer_helper_cancel"
  | "composer_helper_reply_another"
  | "composer_helper_show_message"
  | "composer_helper_quote"
  | "sidebar_status"
  | "sidebar_profile"
  | "sidebar_search"
  | "sidebar_files"
  | "sidebar_info"
  | "sidebar_create_chat"
  | "sidebar_create_board"
  | "sidebar_login"
  | "sidebar_logout";

/** Of a chat or a request, where nothing happens without the server. */
export type ServerItem =
  | "auth_accept"
  | "auth_decline"
  | "auth_cancel"
  | "block_toggle"
  | "mute_toggle"
  | "mark_read"
  | "invite_user"
  | "chat_clear"
  | "friend_remove"
  | "group_rename"
  | "board_rename"
  | "group_add_members"
  | "board_add_members"
  | "group_remove_members"
  | "board_remove_members"
  | "room_clear"
  | "group_disband"
  | "board_disband"
  | "group_leave"
  | "board_leave";

type MenuItem = MessageItem | SendItem | DeviceItem | ServerItem;

/** What an item is about may follow a colon, as in "folder_toggle:work". Separators have an id, too. */
export type MenuItemId = MenuItem | `${MenuItem}:${string}` | `sep-${string}`;
