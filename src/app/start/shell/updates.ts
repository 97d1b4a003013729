/*
 * Sets up two update paths at start-up: the desktop shell's, fetched only where a desktop bridge
 * exists, and the web client's, behind a loader that stands in for it. Only the second is
 * returned, since the desktop controller is bound and started as soon as its code has arrived.
 */
import { lazyModule } from "../../../core/async/lazy-module";
import { getDesktopUpdatesBridge } from "../../../core/platform/shells/desktop-bridge";
import { flushBeforeReload } from "../../../core/platform/updates/reload";
import type { AppContext } from "../../app-context";
import { createPwaUpdateLoader } from "./pwa-update-loader";

/** New builds of the web client, and of the desktop shell around it. */
export function wireUpdates({ store, features, send, showToast }: AppContext) {
  const desktopUpdates = lazyModule(async () => {
    const { createDesktopUpdatesController } = await import("../../../shell/updates/desktop-updates");
    const controller = createDesktopUpdatesController({ store, showToast, flushBeforeInstall: flushBeforeReload });
    controller.bind();
    controller.start();
    return controller;
  });
  // A browser never needs that code, so it does not load it.
  if (getDesktopUpdatesBridge()) desktopUpdates.keepTrying();

  // The probes are functions and not values, so that input and pending work are read when asked
  // for, not as they stood at start-up.
  const pwaUpdateFeature = createPwaUpdateLoader({
    store,
    send,
    getLastUserInputAt: features.userActivity.getLastUserInputAt,
    hasWaitingShare: features.pwaShareFeature.hasWaitingShare,
    hasPendingHistoryActivityForUpdate: features.historyFeature.hasPendingActivityForUpdate,
    hasPendingPreviewActivityForUpdate: features.previewAutoFetchFeature.hasPendingActivityForUpdate,
  });
  return { pwaUpdateFeature };
}
