/**
 * Types the requests about groups and boards. One template writes the kind into both the type and
 * the id's field, so `CommonRoomFrame<"group">` yields `group_rename` with a `group_id`; each kind
 * then adds requests of its own.
 */
type NewRoom = {
  name: string;
  members?: readonly string[];
  description?: string;
  rules?: string;
};
type Members = { members: readonly string[] };
/**
 * Neither field may be left out, so a change to one has to carry the other along.
 */
type RoomInfo = { description: string | null; rules: string | null };

/** The requests that groups and boards share; they differ only in the prefix and the name of the id. */
type CommonRoomFrame<Kind extends "group" | "board"> =
  | { type: `${Kind}_list` }
  | (Record<`${Kind}_id`, string> &
      (
        | { type: `${Kind}_info` }
        | { type: `${Kind}_leave` }
        | { type: `${Kind}_disband` }
        | { type: `${Kind}_rename`; name: string }
        | { type: `${Kind}_invite_response`; accept: boolean }
        | ({ type: `${Kind}_set_info` } & RoomInfo)
        | ({ type: `${Kind}_add` } & Members)
        | ({ type: `${Kind}_remove` } & Members)
      ));

type GroupFrame =
  | CommonRoomFrame<"group">
  | ({ type: "group_create" } & NewRoom)
  | { type: "group_join_request"; group_id: string }
  | {
      type: "group_join_response";
      group_id: string;
      peer: string;
      accept: boolean;
    }
  // A true value forbids the member to write.
  | {
      type: "group_post_set";
      group_id: string;
      member_id: string;
      value: boolean;
    };

type BoardFrame =
  | CommonRoomFrame<"board">
  | ({ type: "board_create"; handle?: string } & NewRoom)
  | ({ type: "board_invite"; board_id: string } & Members)
  | { type: "board_join"; board_id: string };

/**
 * A new type in this union also needs a row in `FRAME_TRAITS`, or the `satisfies` check there
 * fails.
 */
export type RoomFrame = GroupFrame | BoardFrame;
