/** What happens when the user confirms a confirm dialog. */
export type ConfirmAction =
  | { kind: "pinned_messages_unpin_all"; chatKey: string }
  | { kind: "chat_clear"; peer: string }
  | { kind: "room_clear"; roomId: string }
  | { kind: "friend_remove"; peer: string }
  | { kind: "group_member_remove"; groupId: string; memberId: string }
  | { kind: "board_member_remove"; boardId: string; memberId: string }
  | { kind: "group_leave"; groupId: string }
  | { kind: "board_leave"; boardId: string }
  | { kind: "group_disband"; groupId: string }
  | { kind: "board_disband"; boardId: string };
