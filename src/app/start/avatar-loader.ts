import { scheduleIdle } from "../../core/async/idle";
import { deferredCommands } from "../../core/async/lazy-module";
import type { Send } from "../../core/model/frames/gateway-message";
import { recoverableModule } from "../../core/platform/updates/lazy-import-recovery";
import type { Store } from "../../core/store";

interface AvatarLoaderOptions {
  store: Store;
  send: Send;
}

/** Stands in for choosing and removing avatars, which the start can do without. */
export function createAvatarLoader(options: AvatarLoaderOptions) {
  const feature = recoverableModule("avatar_actions", async () => {
    const { createAvatarFeature } = await import("../../persistence/avatars/avatar-feature");
    return createAvatarFeature(options);
  });
  // Ahead of any click: a browser opens the file chooser only right after one.
  scheduleIdle(feature.preload);
  return deferredCommands(feature);
}

export type AvatarLoader = ReturnType<typeof createAvatarLoader>;
