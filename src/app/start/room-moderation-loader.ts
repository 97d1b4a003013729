import { asyncCommands } from "../../core/async/lazy-module";
import { recoverableModule } from "../../core/platform/updates/lazy-import-recovery";
import type { RoomModerationFeature, RoomModerationOptions } from "../../features/rooms/room-moderation";

/** The first moderation call fetches the feature. */
export function createRoomModerationLoader(options: RoomModerationOptions): RoomModerationFeature {
  const feature = recoverableModule("room_moderation_actions", async () => {
    const { createRoomModerationActionsFeature } = await import("../../features/rooms/room-moderation");
    return createRoomModerationActionsFeature(options);
  });
  return asyncCommands(feature);
}
