import { installEditingInputRestore } from "../features/composer/editing-input-restore";
import { createRenderRoot } from "../screen/render-root";
import { buildAppActions } from "./action-table";
import type { AppContext } from "./app-context";
import { installStoreRenderLoop } from "./render-loop";
import { fadeSplash } from "./splash";
import { installStoreSyncWatchers } from "./store-watchers";
import { unwired } from "./unwired";

/** The last step of the start, once every feature exists. Subscribers run in the order in which they are added here. */
export function finishAppBoot(app: AppContext, root: HTMLElement): void {
  const { store, layout, features } = app;
  const redraw = () => renderApp(store.get());
  const chat = { renderChat: unwired("renderChat"), hideChat: unwired("hideChat") };
  const { renderApp } = createRenderRoot({ layout, actions: buildAppActions(app), chat, redraw });

  unwired("applyRestartState, setReloadFlush")();
  installStoreSyncWatchers(app);
  installEditingInputRestore({ store, setComposerText: features.composerInput.setComposerText });
  installStoreRenderLoop(app, renderApp);
  unwired("installHistoryCacheAutosave")();
  redraw();

  unwired("navigation loader's startDeferredBoot")();
  void features.skinsFeature.initSkins();
  features.gateway.connect();
  fadeSplash(root);
  window.dispatchEvent(new Event("tolvira:booted"));
}
