import { installSidebarChatContextInteractionsFeature } from "../../features/menus/gestures/context-interactions";
import { createSearchHistoryActionsFeature } from "../../features/search/search-history-actions";
import { createSearchInputActionsFeature } from "../../features/search/search-input-actions";
import { createSearchShareActions } from "../../features/search/search-share-actions";
import { createNotifyActionsFeature } from "../../features/settings/notify-actions";
import { createProfileActionsFeature } from "../../features/settings/profile-actions";
import type { AppContext } from "../app-context";

/** Loaded at idle time or on first use. Installs the sidebar's gestures, and returns the pages' actions. */
export function wireNavigationDeferred(app: AppContext) {
  const { store, send, features, markUserActivity: markUserInput } = app;
  installSidebarGestures(app);

  return {
    ...createProfileActionsFeature({ store, send, markUserInput }),
    ...createNotifyActionsFeature({
      store,
      enablePush: features.pwaFeatures.enablePush,
      disablePush: features.pwaFeatures.disablePush,
      syncNotifyPrefsToServiceWorker: features.pwaNotifyFeature.syncNotifyPrefsToServiceWorker,
      forcePwaUpdate: features.pwaUpdateFeature.forcePwaUpdate,
    }),
    ...createSearchInputActionsFeature({ store, send, markUserInput }),
    ...createSearchHistoryActionsFeature({ store, send, flushSaveOutbox: features.savers.flushSaveOutbox }),
    ...createSearchShareActions({
      store,
      tryAppendShareTextToSelected: features.pwaShareFeature.tryAppendShareTextToSelected,
    }),
  };
}

function installSidebarGestures({ store, layout, media, features }: AppContext): void {
  installSidebarChatContextInteractionsFeature({
    store,
    sidebar: layout.sidebar,
    sidebarBody: layout.sidebarBody,
    coarsePointerMq: media.coarsePointerMq,
    mobileSidebarMq: media.mobileSidebarMq,
    isMobileSidebarOpen: features.sidebarOverlayFeature.isMobileSidebarOpen,
    setMobileSidebarTab: features.sidebarOverlayFeature.setMobileSidebarTab,
    openContextMenu: features.contextMenuFeature.openContextMenu,
  });
}
