/*
 * Merges the handlers made by seven feature factories into one flat object. Each factory gets the
 * same options object, so all of them work on one store and one send function, and nothing is kept
 * here between calls.
 */
import type { RoomKind } from "../../core/model/chat-target";
import type { Send } from "../../core/model/frames/gateway-message";
import type { Store } from "../../core/store";
import { createAuthRequestsFeature } from "./requests/contact-requests";
import { createRoomInviteResponsesFeature } from "./requests/invite-responses";
import { createGroupBoardJoinFeature } from "./requests/room-joins";
import type { MembersChips } from "./submits/member-tokens";
import { createModalSubmitFeature } from "./submits/modal-submit";
import { createRoomCreateSubmitFeature } from "./submits/room-create";
import { createRoomInfoSubmitFeature } from "./submits/room-info";
import { createRoomMembersSubmitFeature } from "./submits/room-members";

/**
 * Covers the needs of all the factories together. Each takes what it uses,
 * createModalSubmitFeature for one only store and send, so a new dependency of a factory has to be
 * added here too.
 */
interface RoomCommandsOptions {
  store: Store;
  send: Send;
  membersChips: MembersChips;
  showRoomList: (kind: RoomKind, id: string) => void;
}

/** Every submit and every answer to a request. None is needed for the first screen, so they load together, later. */
export function createRoomCommands(options: RoomCommandsOptions) {
  // Handler names must stay distinct across the factories: on a clash the later spread silently
  // replaces the earlier handler.
  return {
    ...createRoomCreateSubmitFeature(options),
    ...createRoomMembersSubmitFeature(options),
    ...createRoomInfoSubmitFeature(options),
    ...createModalSubmitFeature(options),
    ...createAuthRequestsFeature(options),
    ...createGroupBoardJoinFeature(options),
    ...createRoomInviteResponsesFeature(options),
  };
}
