import { applyMessageView } from "../../core/appearance/message-view";
import { applySkin } from "../../core/appearance/skin";
import { createSkinsFeature } from "../../core/appearance/skins-feature";
import { applyTheme } from "../../core/appearance/theme";
import { createToastFeature } from "../../core/appearance/toast-feature";
import { installIosKeyboardAssistant } from "../../core/dom/focus";
import { installSidebarResize } from "../../core/layout/sidebar-resize";
import type { AppContext } from "../app-context";
import { installUserActivity } from "../user-activity";

/** The page itself: its look, its toasts and the platform glue that every other area relies on. */
export function wirePage({ store, layout }: AppContext) {
  // The page began with the stored skin. After a shutdown, that may have been a former one.
  applySkin(store.get().skin);
  applyTheme(store.get().theme);
  applyMessageView();
  for (const viewport of [window, window.visualViewport]) viewport?.addEventListener("resize", applyMessageView);
  installSidebarResize(layout.sidebar, layout.sidebarResizeHandle);
  installIosKeyboardAssistant(layout.input);

  const toastFeature = createToastFeature({ store, toastHost: layout.toastHost });
  toastFeature.installEventListeners();
  return { toastFeature, skinsFeature: createSkinsFeature({ store }), userActivity: installUserActivity(store) };
}
