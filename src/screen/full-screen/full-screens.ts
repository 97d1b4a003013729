import type { AppState } from "../../core/model/app-state";
import type { FullScreenKind } from "../overlay-surface";
import type { AuthActions } from "../sign-in/auth-body";
import { renderAuthPage } from "../sign-in/auth-page";
import { type LogoutActions, renderLogoutScreen } from "./logout-screen";
import type { FullScreenView } from "./screen-parts";
import { renderUpdatePrompt, type UpdateActions } from "./update-prompt";
import { renderWelcomeScreen } from "./welcome-screen";

type FullScreenActions = AuthActions & LogoutActions & UpdateActions;

const SCREENS: Record<FullScreenKind, (actions: FullScreenActions) => FullScreenView> = {
  auth: renderAuthPage,
  welcome: renderWelcomeScreen,
  logout: renderLogoutScreen,
  update: renderUpdatePrompt,
};

/** Keeps the screen that covers the app while it shows, and drops it, typed passwords and all, when it goes. */
export function createFullScreens(actions: FullScreenActions) {
  let shown: { kind: FullScreenKind; view: FullScreenView } | null = null;

  function open(kind: FullScreenKind) {
    const view = SCREENS[kind](actions);
    // The caller has put the screen on the page by then.
    queueMicrotask(() => view.focus?.());
    return { kind, view };
  }

  function render(kind: FullScreenKind | null, state: AppState): HTMLElement | null {
    if (kind !== shown?.kind) shown = kind && open(kind);
    shown?.view.update(state);
    return shown?.view.root ?? null;
  }

  return { render };
}
