import { focusElement } from "../core/dom/focus";
import { setAttribute } from "../core/dom/reconcile";
import type { AppLayout } from "../core/layout/app-layout";
import type { AppActions } from "../core/model/app-actions";
import type { AppState } from "../core/model/app-state";
import { withoutInterruption } from "../core/model/state/account/online";
import { isRightPanelDocked } from "../core/model/state/right-panel";
import { getDrawnTarget } from "../core/model/state/selected-chat";
import { isCoarsePointerUi, isMobileLikeUi } from "../core/platform/device/device-traits";
import { recoverableModule } from "../core/platform/updates/lazy-import-recovery";
import { createChangeDetector } from "../core/same-inputs";
import { createComposerView } from "./composer/composer-view";
import { createDialogRouter } from "./dialogs/dialog-router";
import { routeDialog } from "./dialogs/dialog-routes";
import { createFocusKeeper } from "./focus-keeper";
import { renderFooterNav } from "./frame/footer-nav";
import { renderHeader } from "./frame/header";
import { createFullScreens } from "./full-screen/full-screens";
import { createUnseenReturn } from "./full-screen/unseen-return";
import { getFullScreenKind, surfaceOfDialog, syncOverlayRoot } from "./overlay-surface";
import { type ChatRegion, createChatColumn } from "./regions/chat-column";
import { createRightPanel } from "./regions/right-panel";

interface RenderRootOptions {
  layout: AppLayout;
  actions: AppActions;
  chat: ChatRegion;
  /** Draws again from the current state; for regions whose module arrives between two state changes. */
  redraw: () => void;
}

/** Draws the whole screen from the state. It writes only into the frame, never the state, and sends nothing. */
export function createRenderRoot({ layout, actions, chat, redraw }: RenderRootOptions) {
  const renderComposer = createComposerView(layout);
  const renderChatColumn = createChatColumn({ layout, actions, chat, redraw });
  const renderRightPanel = createRightPanel({ rightCol: layout.rightCol, actions, redraw });
  const dialogs = createDialogRouter({ route: (dialog, state) => routeDialog(dialog, state, actions), redraw });
  const fullScreens = createFullScreens(actions);
  const isUnseenReturn = createUnseenReturn(redraw);
  const sidebar = recoverableModule("sidebar", async () =>
    (await import("./sidebar/sidebar-view")).createSidebarView({ layout, actions, redraw }),
  );
  // A finger that wants to write taps the composer; the keyboard does not rise by itself.
  const app = { root: document.body, focus: () => isCoarsePointerUi() || focusElement(layout.input) };
  const focusKeeper = createFocusKeeper(app);
  const pageChanged = createChangeDetector();
  let wasInterrupted = false;

  /**
   * Also in the first moments of a return, when the sign-in page keeps away. The return is asked about first, since it is
   * by this call that its wait ends.
   */
  const looksSignedIn = (state: AppState) => isUnseenReturn(state) || state.authed;

  /** The first screen covers the sidebar, so its code comes right after that screen. */
  function fetchSidebar(): void {
    if (sidebar.want(fetchSidebar)) redraw();
  }

  /** Unlike the regions, dialogs and full screens are told of a lost connection. */
  function renderFront(latest: AppState) {
    const fullScreenKind = getFullScreenKind(looksSignedIn(latest) ? withoutInterruption(latest) : latest);
    // A dialog lives on behind the sign-in page of a reconnect; only a call stays in front of it.
    const dialog = dialogs.renderModal(latest);
    const fullScreen = fullScreens.render(latest.modal?.kind === "call" ? null : fullScreenKind, latest);
    return { fullScreenKind, dialog, fullScreen };
  }

  function renderApp(latest: AppState): void {
    const focused = document.activeElement;
    const { fullScreenKind, dialog, fullScreen } = renderFront(latest);
    const state = withoutInterruption(latest);
    const isInterrupted = state !== latest;
    setAttribute(layout.chat, "aria-busy", isInterrupted ? "true" : null);
    const mobileUi = isMobileLikeUi();
    for (const element of [document.documentElement, document.body])
      element.classList.toggle("has-auth-pages", fullScreenKind !== null);
    renderComposer(state, getDrawnTarget(state), mobileUi);
    renderHeader(layout, state);

    const dialogSurface = surfaceOfDialog(state);
    const front = fullScreen ?? dialog;
    syncOverlayRoot(layout.overlay, fullScreenKind ? "overlay-auth" : dialogSurface, front?.root);
    renderChatColumn(state, dialogSurface || !dialog ? null : dialog.root, mobileUi);
    // After the chat: reading its scroll position forces a layout, which need not include the sidebar's changes.
    sidebar.peek()?.(state);
    renderRightPanel(state, isRightPanelDocked(state, { mobileUi }) ? state.rightPanel : null);
    renderFooterNav(layout.footer, state);

    // Whoever comes back with the focus nowhere will want to write, unless they have marked a text to copy.
    const isBack = wasInterrupted && !isInterrupted && getSelection()?.isCollapsed !== false;
    wasInterrupted = isInterrupted;
    // It came unasked, so it gives the focus back even to a button that was only clicked.
    if (fullScreen) focusKeeper.notePlace(focused);
    const hasLeftPage = pageChanged(state.page);
    focusKeeper.settle(front ?? app, isBack || hasLeftPage || focused?.isConnected === false);
  }

  /** All that shows typed text, unread counts or read marks: the composer's controls and the chats' rows. */
  function renderSmallChange(before: AppState, latest: AppState): void {
    const state = withoutInterruption(latest);
    if (before.input !== latest.input) renderComposer(state, getDrawnTarget(state), isMobileLikeUi());
    sidebar.peek()?.(state);
  }

  return { renderApp, renderSmallChange, fetchSidebar, looksSignedIn };
}

export type RenderRoot = ReturnType<typeof createRenderRoot>;
