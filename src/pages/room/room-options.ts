/*
 * Lists what a room page can ask its host to do. The page only calls these functions; signatures
 * indexed from AppActions follow that type when it changes.
 */
import type { AppActions } from "../../core/model/app-actions";

export interface RoomPageOptions
  extends Pick<
    AppActions,
    | "onOpenUser"
    | "onBlockToggle"
    | "onGroupJoin"
    | "onBoardJoin"
    | "onGroupInviteAccept"
    | "onGroupInviteDecline"
    | "onGroupJoinAccept"
    | "onGroupJoinDecline"
    | "onBoardInviteJoin"
    | "onBoardInviteDecline"
  > {
  /**
   * Receives the id of the room on show at the press.
   */
  onOpenChat: (roomId: string) => void;
  onOpenFiles: () => void;
  onRemoveMember: AppActions["onRoomMemberRemove"];
  onWriteToggle: AppActions["onRoomWriteToggle"];
  onRefresh: AppActions["onRoomRefresh"];
  onInfoSave: AppActions["onRoomInfoSave"];
  onLeave: AppActions["onRoomLeave"];
  onDisband: AppActions["onRoomDisband"];
}
