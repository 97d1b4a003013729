import type { AppLayout } from "../core/layout/app-layout";
import type { AppActions } from "../core/model/app-actions";
import type { AppState } from "../core/model/app-state";
import type { ChatTarget } from "../core/model/chat-target";
import { isRightPanelDocked } from "../core/model/state/right-panel";
import { getDrawnTarget } from "../core/model/state/selected-chat";
import { isMobileLikeUi } from "../core/platform/device/device-traits";
import { createComposerView } from "./composer/composer-view";
import { createDialogRouter } from "./dialogs/dialog-router";
import { routeDialog } from "./dialogs/dialog-routes";
import { renderFooterNav } from "./frame/footer-nav";
import { renderHeader } from "./frame/header";
import { createFullScreens } from "./full-screen/full-screens";
import { resolveOverlaySurface, syncOverlayRoot } from "./overlay-surface";
import { type ChatRegion, createChatColumn } from "./regions/chat-column";
import { createRightPanel } from "./regions/right-panel";
import { createSidebarView } from "./sidebar/sidebar-view";

interface RenderRootOptions {
  layout: AppLayout;
  actions: AppActions;
  chat: ChatRegion;
  /** Draws again from the current state; for regions whose module arrives between two state changes. */
  redraw: () => void;
}

function composerTarget(state: AppState): ChatTarget | null {
  return resolveOverlaySurface(state).fullScreenActive ? null : getDrawnTarget(state);
}

/** Draws the whole screen from the state. It writes only into the frame, never the state, and sends nothing. */
export function createRenderRoot({ layout, actions, chat, redraw }: RenderRootOptions) {
  const renderComposer = createComposerView(layout);
  const renderChatColumn = createChatColumn({ layout, actions, chat, redraw });
  const renderRightPanel = createRightPanel({ rightCol: layout.rightCol, actions, redraw });
  const dialogs = createDialogRouter({ route: (state) => routeDialog(state, actions), redraw });
  const fullScreens = createFullScreens(actions);
  const renderSidebar = createSidebarView({ layout, actions, redraw });

  /** The chats stay drawn under a full screen, so they are put out of the keyboard's reach. */
  function setCovered(covered: boolean): void {
    for (const element of [document.documentElement, document.body])
      element.classList.toggle("has-auth-pages", covered);
    for (const region of layout.overlay.parentElement?.children ?? []) {
      if (region !== layout.overlay) region.toggleAttribute("inert", covered);
    }
  }

  function renderApp(state: AppState): void {
    const { fullScreenKind, fullScreenActive, inlineModal, overlaySurface } = resolveOverlaySurface(state);
    const mobileUi = isMobileLikeUi();
    setCovered(fullScreenActive);
    renderComposer(state, composerTarget(state), mobileUi);
    renderHeader(layout, state);

    // A dialog lives on behind the sign-in page of a reconnect; only a call stays in front of it.
    const dialog = dialogs.renderModal(state);
    const fullScreen = fullScreens.render(state.modal?.kind === "call" ? null : fullScreenKind, state);
    renderChatColumn(state, inlineModal ? dialog : null, mobileUi);
    // After the chat: reading its scroll position forces a layout, which need not include the sidebar's changes.
    renderSidebar(state);
    renderRightPanel(state, isRightPanelDocked(state, { fullScreenActive, mobileUi }) ? state.rightPanel : null);
    renderFooterNav(layout.footer, state);
    syncOverlayRoot(layout.overlay, overlaySurface, fullScreen ?? dialog);
    dialogs.syncFocus(fullScreen !== null);
  }

  /** All that shows typed text: the composer's controls, and the draft in the chat's row. */
  function renderTyping(state: AppState): void {
    renderComposer(state, composerTarget(state), isMobileLikeUi());
    renderSidebar(state);
  }

  return { renderApp, renderTyping };
}

export type RenderRoot = ReturnType<typeof createRenderRoot>;
