/*
 * Builds the sidebar's gesture features around one shared scroll keeper and one shared click
 * filter, so a suppression or hold armed by one gesture is seen by the others. The long press is
 * created before the tab swipe because the swipe receives its `clearLongPress` as a callback.
 * Listeners are attached only after everything has been built.
 */
import type { MobileSidebarTab } from "../../../core/model/app-state";
import type { OpenContextMenu } from "../../../core/model/dialogs/context-menu";
import type { Store } from "../../../core/store";
import { createMobileSidebarTabSwipeFeature } from "../../navigation/sidebar/tab-swipe";
import { createSidebarClickSuppressionFeature } from "./click-filter";
import {
  createSidebarKeyboardMenuFeature,
  createSidebarLongPressFeature,
  createSidebarRightClickFeature,
} from "./row-gestures";
import { createSidebarContextMenuScrollFeature } from "./sidebar-scroll";

interface ContextInteractionsOptions {
  store: Store;
  sidebar: HTMLElement;
  sidebarBody: HTMLElement;
  coarsePointerMq: Pick<MediaQueryList, "matches">;
  mobileSidebarMq: Pick<MediaQueryList, "matches">;
  isMobileSidebarOpen: () => boolean;
  setMobileSidebarTab: (tab: MobileSidebarTab) => void;
  openContextMenu: OpenContextMenu;
}

/** Installs the pointer and keyboard gestures, once for the life of the page. */
export function installSidebarChatContextInteractionsFeature(options: ContextInteractionsOptions): void {
  const { store, sidebar, sidebarBody } = options;
  const isContextMenuOpen = () => store.get().modal?.kind === "context_menu";
  const scroll = createSidebarContextMenuScrollFeature({ sidebarBody, isContextMenuOpen });
  store.subscribe(() => {
    // The end of a menu is noticed here as a store change that leaves no context menu open.
    // Repeating the call does no harm: it cancels the limit and stops the loop again.
    if (!isContextMenuOpen()) scroll.disarmSidebarCtxScrollHold();
  });

  const clicks = createSidebarClickSuppressionFeature(sidebar);
  const rows = { ...options, scroll, clicks };
  const longPress = createSidebarLongPressFeature(rows);
  const tabSwipe = createMobileSidebarTabSwipeFeature({
    ...options,
    armSidebarClickSuppression: clicks.armSidebarClickSuppression,
    onClearLongPress: longPress.clearLongPress,
  });

  // Order matters for listeners of the same phase on one element: the right click's pointerdown
  // handler is attached before the click filter's.
  const gestures = [
    createSidebarRightClickFeature(rows),
    createSidebarKeyboardMenuFeature(rows),
    longPress,
    tabSwipe,
    clicks,
  ];
  for (const gesture of gestures) gesture.installEventListeners();
}
