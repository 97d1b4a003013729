/** A contact request to the user ("auth_in") or from the user ("auth_out"). */
export interface ContactRequest {
  kind: "auth_in" | "auth_out";
  peer: string;
}

interface RoomRequest {
  /** The inviter, or the user who asks to join. */
  from: string;
  name: string | null;
  handle: string | null;
}

interface RoomInvite extends RoomRequest {
  description: string | null;
  rules: string | null;
}

export interface GroupInvite extends RoomInvite {
  kind: "group_invite";
  groupId: string;
}

export interface BoardInvite extends RoomInvite {
  kind: "board_invite";
  boardId: string;
}

export interface GroupJoinRequest extends RoomRequest {
  kind: "group_join_request";
  groupId: string;
}

interface FileOfferAction {
  kind: "file_offer";
  fileId: string;
  from: string;
  room: string | null;
}

/** A stored action of a kind this client does not know: its line is shown without buttons. */
interface UnknownAction {
  kind: "unknown";
}

/** Something that waits for the user's answer; a system line draws its buttons. */
export type ActionPayload =
  ContactRequest | GroupInvite | BoardInvite | GroupJoinRequest | FileOfferAction | UnknownAction;
