import { flushBeforeReload } from "../../../core/platform/updates/reload";
import { createDesktopUpdatesController } from "../../../shell/updates/desktop-updates";
import type { AppContext } from "../../app-context";
import { createPwaUpdateLoader } from "./pwa-update-loader";

/** New builds of the web client, and of the desktop shell around it. Both start once the app has been drawn. */
export function wireUpdates({ store, features, send, showToast }: AppContext) {
  const pwaUpdateFeature = createPwaUpdateLoader({
    store,
    send,
    getLastUserInputAt: features.userActivity.getLastUserInputAt,
    hasWaitingShare: features.pwaShareFeature.hasWaitingShare,
    hasPendingHistoryActivityForUpdate: features.historyFeature.hasPendingActivityForUpdate,
    hasPendingPreviewActivityForUpdate: features.previewAutoFetchFeature.hasPendingActivityForUpdate,
  });
  const desktopUpdates = createDesktopUpdatesController({ store, showToast, flushBeforeInstall: flushBeforeReload });
  desktopUpdates.bind();
  return { pwaUpdateFeature, desktopUpdates };
}
