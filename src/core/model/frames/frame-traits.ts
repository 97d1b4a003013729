import type { FrameOf, OutgoingFrame } from "./gateway-message";

interface FrameTraits<Field = string> {
  /**
   * What becomes of it without a connection. A "kept" frame goes out over the next one. For a "refused" one the user is
   * told that the command has failed, so it must not go out later. A "dropped" one is made anew by whoever needs it.
   */
  unsent: "kept" | "refused" | "dropped";
  /**
   * While a lost session is being resumed, a frame waits until the server knows the user again. "none" does not wait.
   * "brief" and "dialog" are given up: after some seconds, or once the dialog has gone that it was asked for in.
   */
  wait?: "none" | "brief" | "dialog";
  /**
   * A request that must not be made twice: the server would create two groups, say, or refuse the second request. The
   * listed fields tell two requests of one type apart. A form's other fields don't count: a user who changes the new
   * group's name between two clicks still means one group. The request can be made again when an answer has come
   * that is named after it, such as "group_create_result".
   */
  once?: readonly Field[];
  /** The frame that asks for this one. When it comes again, a new answer is due, whatever became of the last. */
  askedBy?: string;
  /** The server always answers with one of these or an "error". If it stays silent, the network path is dead. */
  answers?: readonly string[];
  /**
   * It sets a value, and is repeated after the next sign-in if the connection is lost before this answer has come. So is
   * a "dropped" one that found no connection (`src/realtime/connection/lost-changes.ts`).
   */
  confirmedBy?: string;
}

/** What happens to each frame on its way out (`src/realtime/connection/outbound.ts`). */
const FRAME_TRAITS = {
  ping: { unsent: "kept" },
  auth: { unsent: "kept", wait: "none", answers: ["auth_ok", "auth_fail", "update_required"] },
  register: { unsent: "kept", wait: "none", answers: ["register_ok", "register_fail", "update_required"] },
  logout: { unsent: "kept", wait: "none" },
  sessions_list: { unsent: "kept" },
  sessions_logout_others: { unsent: "kept", once: [] },

  profile_get: { unsent: "kept" },
  profile_set: { unsent: "dropped", confirmedBy: "profile_set_result" },
  avatar_get: { unsent: "kept" },
  avatar_set: { unsent: "refused" },
  avatar_clear: { unsent: "refused" },

  client_info: { unsent: "kept" },
  client_incident: { unsent: "kept" },
  pwa_push_subscribe: { unsent: "kept" },
  pwa_push_unsubscribe: { unsent: "kept" },

  // The caller may have hung up meanwhile, or been told that nobody answers, and called again. Then no phone may ring.
  call_create: { unsent: "refused", wait: "dialog", answers: ["call_create_result"] },
  call_invite_ack: { unsent: "kept" },
  call_accept: { unsent: "refused" },
  call_reject: { unsent: "kept" },
  call_end: { unsent: "kept" },

  authz_request: { unsent: "refused", once: ["to"] },
  authz_response: { unsent: "refused", once: ["peer"], askedBy: "authz_request" },
  authz_cancel: { unsent: "refused", once: ["peer"] },
  friend_remove: { unsent: "refused" },
  mute_set: { unsent: "dropped", confirmedBy: "mute_set_result" },
  block_set: { unsent: "dropped", confirmedBy: "block_set_result" },
  prefs_set: { unsent: "kept" },
  search: { unsent: "kept" },

  file_offer: { unsent: "refused", answers: ["file_offer_result"] },
  // The upload that a chunk belongs to fails with its connection.
  file_chunk: { unsent: "dropped" },
  file_upload_complete: { unsent: "refused" },
  file_accept: { unsent: "kept" },
  file_reject: { unsent: "kept" },
  file_get: { unsent: "kept", answers: ["file_url", "file_download_begin", "file_error"] },
  file_downloaded: { unsent: "kept" },

  // The outbox keeps a message and sends it again. Kept here too, it would arrive twice.
  send: { unsent: "dropped", answers: ["message_delivered", "message_queued", "message_blocked"] },
  history: { unsent: "kept", answers: ["history_result"] },
  message_edit: { unsent: "refused", confirmedBy: "message_edited" },
  message_delete: { unsent: "refused", confirmedBy: "message_deleted" },
  reaction_set: { unsent: "refused", confirmedBy: "reaction_update" },
  message_delivered_to_device: { unsent: "kept" },
  message_read: { unsent: "kept" },
  // After an outage, a chat would also lose what has come in since and nobody has read.
  chat_clear: { unsent: "refused", wait: "brief" },
  room_clear: { unsent: "refused", wait: "brief" },

  group_list: { unsent: "kept" },
  group_info: { unsent: "kept" },
  group_create: { unsent: "kept", once: [] },
  group_rename: { unsent: "dropped", answers: ["group_rename_result"], confirmedBy: "group_rename_result" },
  group_set_info: { unsent: "dropped", confirmedBy: "group_set_info_result" },
  group_add: { unsent: "kept", once: ["group_id", "members"], answers: ["group_add_result"] },
  group_remove: { unsent: "refused", once: ["group_id", "members"], answers: ["group_remove_result"] },
  group_post_set: { unsent: "dropped", confirmedBy: "group_post_set_result" },
  group_invite_response: { unsent: "refused", once: ["group_id"], askedBy: "group_invite" },
  group_join_request: { unsent: "refused", once: ["group_id"] },
  group_join_response: { unsent: "refused", once: ["group_id", "peer"], askedBy: "group_join_request" },
  group_leave: { unsent: "refused" },
  group_disband: { unsent: "refused" },

  board_list: { unsent: "kept" },
  board_info: { unsent: "kept" },
  board_create: { unsent: "kept", once: [] },
  board_rename: { unsent: "dropped", answers: ["board_rename_result"], confirmedBy: "board_rename_result" },
  board_set_info: { unsent: "dropped", confirmedBy: "board_set_info_result" },
  board_add: { unsent: "kept", once: ["board_id", "members"], answers: ["board_add_result"] },
  board_invite: { unsent: "kept", once: ["board_id", "members"] },
  board_remove: { unsent: "refused", once: ["board_id", "members"], answers: ["board_remove_result"] },
  board_invite_response: { unsent: "refused", once: ["board_id"], askedBy: "board_invite" },
  board_join: { unsent: "refused", once: ["board_id"] },
  board_leave: { unsent: "refused" },
  board_disband: { unsent: "refused" },
} satisfies { [Type in OutgoingFrame["type"]]: FrameTraits<keyof FrameOf<Type>> };

type Table = typeof FRAME_TRAITS;
type FrameWith<Trait> = FrameOf<{ [Type in keyof Table]: Table[Type] extends Trait ? Type : never }[keyof Table]>;

/** Its sender must tell the user when it could not be sent. */
export type NowOrNeverFrame = FrameWith<{ unsent: "refused" }>;
export type ChangeFrame = FrameWith<{ confirmedBy: string }>;

/** Another tab may run a newer release, and hand over a frame that this one does not know. Such a frame has no traits. */
export function traitsOf({ type }: OutgoingFrame): Partial<FrameTraits> {
  return FRAME_TRAITS[type] ?? {};
}
