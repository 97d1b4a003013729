import type { FrameOf, OutgoingFrame } from "./gateway-message";

const NOW_OR_NEVER_TYPES = [
  "authz_cancel",
  "authz_request",
  "authz_response",
  "avatar_clear",
  "avatar_set",
  "block_set",
  "board_disband",
  "board_invite_response",
  "board_join",
  "board_leave",
  "board_remove",
  "call_accept",
  "call_create",
  "chat_clear",
  "file_offer",
  "file_upload_complete",
  "friend_remove",
  "group_disband",
  "group_invite_response",
  "group_join_request",
  "group_join_response",
  "group_leave",
  "group_post_set",
  "group_remove",
  "message_delete",
  "message_edit",
  "mute_set",
  "reaction_set",
  "room_clear",
] as const;

/** Without a connection the user is told that such a command failed, so it must not be kept and sent after a reconnect. */
export type NowOrNeverFrame = FrameOf<(typeof NOW_OR_NEVER_TYPES)[number]>;

export function isNowOrNever(frame: OutgoingFrame): boolean {
  return NOW_OR_NEVER_TYPES.some((type) => type === frame.type);
}
