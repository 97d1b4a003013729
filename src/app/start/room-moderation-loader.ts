import { scheduleIdle } from "../../core/async/idle";
import { asyncCommands } from "../../core/async/lazy-module";
import { recoverableModule } from "../../core/platform/updates/lazy-import-recovery";
import type { RoomModerationFeature, RoomModerationOptions } from "../../features/rooms/room-moderation";

/** Fetched ahead of any click: a release may take the code off the server while a form waits to be saved. */
export function createRoomModerationLoader(options: RoomModerationOptions): RoomModerationFeature {
  const feature = recoverableModule("room_moderation_actions", async () => {
    const { createRoomModerationActionsFeature } = await import("../../features/rooms/room-moderation");
    return createRoomModerationActionsFeature(options);
  });
  scheduleIdle(feature.preload);
  return asyncCommands(feature);
}
