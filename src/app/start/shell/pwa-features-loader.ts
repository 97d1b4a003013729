import { scheduleIdle } from "../../../core/async/idle";
import { lazyModule } from "../../../core/async/lazy-module";
import { recordPwaEvents } from "../../../core/platform/service-worker/window-events";
import type { PwaFeaturesOptions } from "../../../shell/installed-app/features";
import { type InstallPromptEvent, onInstallPrompt } from "../../../shell/installed-app/install-prompt-event";

/** Stands in for the installed-app features and keeps the events meant for them until they have loaded. */
export function createPwaFeaturesLoader(options: PwaFeaturesOptions) {
  const replayEvents = recordPwaEvents(["tolvira:pwa-share", "tolvira:pwa-notification-click"]);
  // The browser offers installation only once, and may do so long before the page is idle.
  let earlyInstallPrompt: InstallPromptEvent | null = null;
  const stopCatchingPrompt = onInstallPrompt((event) => {
    earlyInstallPrompt = event;
  });

  const features = lazyModule(async () => {
    const { installPwaFeatures } = await import("../../../shell/installed-app/features");
    const installed = installPwaFeatures(options, earlyInstallPrompt);
    stopCatchingPrompt();
    replayEvents();
    return installed;
  });

  /** The features if they are here; otherwise null, and the load starts. */
  function loadedFeatures() {
    features.preload();
    return features.peek();
  }

  async function loadPush() {
    const loaded = await features.load();
    if (!loaded) throw new Error("The push feature failed to load");
    return loaded.push;
  }

  function onLogout(): void {
    features.peek()?.share.onLogout();
    features.peek()?.push.onLogout();
  }

  return {
    pwaShareFeature: {
      tryAppendShareTextToSelected: (text: string) =>
        loadedFeatures()?.share.tryAppendShareTextToSelected(text) ?? false,
      hasWaitingShare: () => features.peek()?.share.hasWaitingShare() ?? false,
    },
    pwaNotifyFeature: {
      // An early call is not repeated: the feature sends the preference by itself when it starts.
      syncNotifyPrefsToServiceWorker: () => loadedFeatures()?.notify.syncNotifyPrefsToServiceWorker(),
    },
    startDeferredBoot: () => scheduleIdle(features.keepTrying),
    enablePush: async () => (await loadPush()).enablePush(),
    disablePush: async () => (await loadPush()).disablePush(),
    endPushSubscription: async () => (await features.load())?.push.endSubscription(),
    onLogout,
  };
}

export type PwaFeaturesLoader = ReturnType<typeof createPwaFeaturesLoader>;
