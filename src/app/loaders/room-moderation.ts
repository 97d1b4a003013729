/*
 * Wraps room moderation in a lazy module, so that callers hold an object of the real feature's
 * type before its code is there.
 */
import { asyncCommands, lazyModule } from "../../core/async/lazy-module";
import { recoverFromLazyImportError } from "../../core/platform/updates/lazy-import-recovery";
import type { RoomModerationFeature, RoomModerationOptions } from "../../features/rooms/room-moderation";

/** The first moderation call fetches the feature. */
export function createRoomModerationLoader(options: RoomModerationOptions): RoomModerationFeature {
  // The options are kept until the import is done, and only then is the feature built from them.
  const feature = lazyModule(
    async () => (await import("../../features/rooms/room-moderation")).createRoomModerationActionsFeature(options),
    { onError: (error) => recoverFromLazyImportError(error, "room_moderation_actions") },
  );
  return asyncCommands(feature);
}
