/*
 * Joins the finished features to the page in a fixed order: the render root and its actions, the
 * saved restart state, the savers, store watchers and render loop, a first drawing, and only then
 * hotkeys, deferred work and the gateway connection. Connecting this late means that watchers and
 * render loop are in place when the server's first frames change the store. The render root goes
 * back to the caller.
 */
import { setServerProbe } from "../core/platform/updates/lazy-import-recovery";
import { setReloadFlush } from "../core/platform/updates/reload";
import { installEditingInputRestore } from "../features/composer/editing-input-restore";
import { installHistoryCacheAutosave, installPresenceTickAndFlush } from "../persistence/local-state/page-lifecycle";
import { applyRestartState, restartStateFeature } from "../persistence/local-state/restart-state";
import { createRenderRoot, type RenderRoot } from "../screen/render-root";
import { buildAppActions } from "./action-table";
import type { AppContext } from "./app-context";
import { installStoreRenderLoop } from "./render-loop";
import { fadeSplash } from "./splash";
import { installHotkeys } from "./start/navigation/hotkeys";
import { createNavigationDeferredLoader } from "./start/navigation/navigation-deferred-loader";
import { installStoreSyncWatchers } from "./store-watchers";

/** The last step of the start, once every feature exists. Subscribers run in the order in which they are added here. */
export function finishAppBoot(app: AppContext): RenderRoot {
  const { root, store, layout, features } = app;
  // `screen` is declared below, so this closure and `redraw` may run only after `createRenderRoot`
  // has returned; an earlier call would throw.
  const deferred = createNavigationDeferredLoader(app, (state) => screen.looksSignedIn(state));
  const redraw = () => screen.renderApp(store.get());
  const chat = features.chatRenderer;
  const screen = createRenderRoot({ layout, actions: buildAppActions(app, deferred.pageActions), chat, redraw });

  function saveEverything(): void {
    // The last keystrokes may not have reached the state yet.
    features.composerInputStateFeature.commitInputUpdate();
    features.savers.flushAll();
  }

  // Comes before the first `redraw`, which then already shows the restored state.
  applyRestartState(store, features.composerInputStateFeature.setComposerText);
  // Commits and saves first, so the restart state is read from a store that holds the last
  // keystrokes.
  setReloadFlush(() => {
    saveEverything();
    restartStateFeature.save(store.get());
  });
  setServerProbe(() => store.get().conn === "connected");
  installPresenceTickAndFlush(store, saveEverything);
  installStoreSyncWatchers(app);
  installEditingInputRestore({ store, setComposerText: features.composerInputStateFeature.setComposerText });
  installStoreRenderLoop(app, screen);
  installHistoryCacheAutosave({
    store,
    isHistoryCacheLoadedFor: features.userLocalStateHydrationFeature.isLoadedFor,
    scheduleSaveHistoryCache: features.savers.scheduleSaveHistoryCache,
  });
  redraw();

  installHotkeys(app, screen);
  deferred.startDeferredBoot();
  features.pwaUpdateFeature.startDeferredBoot();
  void features.skinsFeature.initSkins();
  features.gateway.connect();
  fadeSplash(root);
  window.dispatchEvent(new Event("tolvira:booted"));
  return screen;
}
