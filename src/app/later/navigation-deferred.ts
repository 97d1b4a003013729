/*
 * Brings in the less urgent side of navigation. Calling the wiring function first installs the
 * sidebar's gestures and the Back handling, which act through listeners, and then returns one flat
 * object with the actions of the profile, notification and search pages. Back relies on the same
 * rules as Escape, with a table that turns the chosen action into a call.
 */
import { installSidebarChatContextInteractionsFeature } from "../../features/menus/gestures/context-interactions";
import { resolveEscapeAction } from "../../features/navigation/back-rules";
import { createBrowserBackFeature } from "../../features/navigation/browser-back";
import { createSearchHistoryActionsFeature } from "../../features/search/search-history-actions";
import { createSearchInputActionsFeature } from "../../features/search/search-input-actions";
import { createSearchShareActions } from "../../features/search/search-share-actions";
import { createNotifyActionsFeature } from "../../features/settings/notify-actions";
import { createProfileActionsFeature } from "../../features/settings/profile-actions";
import type { RenderRoot } from "../../screen/render-root";
import type { AppContext } from "../app-context";
import { openChatCommands } from "../open-chat-commands";

/**
 * Looked up in RenderRoot, so the function passed in always has the signature that the renderer
 * declares.
 */
type LooksSignedIn = RenderRoot["looksSignedIn"];

/** Loaded at idle time or on first use. Installs the gestures of the sidebar and Back, and returns the pages' actions. */
export function wireNavigationDeferred(app: AppContext, looksSignedIn: LooksSignedIn) {
  // The page actions know the activity callback as `markUserInput`, hence the new name.
  const { store, send, features, markUserActivity: markUserInput } = app;
  installSidebarGestures(app);
  installBrowserBack(app, looksSignedIn);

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

/**
 * The two media queries are passed as live objects, so the gestures can check the pointer and the
 * layout when they happen and not only at installation.
 */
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

/** Back does what Escape does. When only the chat is left, it ends the selection of messages there, or closes the chat. */
function installBrowserBack(app: AppContext, looksSignedIn: LooksSignedIn): void {
  const { store, features } = app;
  // Ending a selection belongs to the open chat's code, which may not have come when Back is
  // installed.
  const { clearChatSelection } = openChatCommands(app, "chatSelectionFeature");
  const { emojiPopoverFeature, sidebarOverlayFeature } = features;
  const { closeMobileSidebar, isMobileSidebarOpen, isFloatingSidebarOpen } = sidebarOverlayFeature;
  // Has one entry for each action that resolveEscapeAction can return. Because the table is
  // indexed by that result, a new action without an entry fails the type check.
  const steps = {
    close_modal: features.closeModalFeature.closeModal,
    close_chat_search: features.chatSearchUiFeature.closeChatSearch,
    close_sidebar: closeMobileSidebar,
    close_right_panel: features.pageNavigationFeature.closeRightPanel,
    // Wrapped because setPage needs an argument; the entries above are called without one and can
    // be passed as they are.
    set_page_main: () => features.pageNavigationFeature.setPage("main"),
    // Deliberately empty: the rules chose to leave things as they are. It differs from `none`,
    // which goes on to the chat.
    stay() {},
    none: () =>
      store.get().chatSelection ? clearChatSelection() : features.chatTargetSelectionFeature.clearSelectedTarget(),
  };

  createBrowserBackFeature({
    store,
    // Undoes one layer per call. With the emoji popover open over a chat with selected messages,
    // the first Back closes the popover and returns. If the rules then answer `none`, the second
    // ends the selection and the third, now without a selection, closes the chat.
    stepBack() {
      if (emojiPopoverFeature.isOpen()) return emojiPopoverFeature.close();
      const state = store.get();
      // Sign-in looks and the two sidebar answers are worked out at each press, from the state
      // just read, because any of them may have changed since the last one.
      const action = resolveEscapeAction(state, {
        looksSignedIn: looksSignedIn(state),
        mobileSidebarOpen: isMobileSidebarOpen(),
        floatingSidebarOpen: isFloatingSidebarOpen(),
      });
      steps[action]();
    },
  }).installEventListeners();
}
