/*
 * Turns the kind of screen that is wanted into the screen itself and feeds it the state. At most
 * one view is held at a time: a change of kind replaces it, while an unchanged kind updates the
 * view already there, so its fields and listeners survive. The caller has to render after a change
 * of state and put the returned root on the page.
 */
import type { AppActions } from "../../core/model/app-actions";
import type { AppState } from "../../core/model/app-state";
import type { FullScreenKind } from "../overlay-surface";
import { renderAuthPage } from "../sign-in/auth-page";
import { renderLogoutScreen } from "./logout-screen";
import type { FullScreenView } from "./screen-parts";
import { renderUpdatePrompt } from "./update-prompt";
import { renderWelcomeScreen } from "./welcome-screen";

type FullScreenActions = Pick<
  AppActions,
  | `onAuth${"Open" | "Login" | "Register" | "TouchId" | "ModeChange" | "UseDifferentAccount"}`
  | "onSkinChange"
  | "onCloseModal"
  | "onDismissUpdate"
  | "onReloadUpdate"
>;

const SCREENS: Record<FullScreenKind, (actions: FullScreenActions) => FullScreenView> = {
  welcome: renderWelcomeScreen,
  auth: (actions) =>
    renderAuthPage({
      onLogin: actions.onAuthLogin,
      onRegister: actions.onAuthRegister,
      onTouchId: actions.onAuthTouchId,
      onModeChange: actions.onAuthModeChange,
      onUseDifferentAccount: actions.onAuthUseDifferentAccount,
      onSkinChange: actions.onSkinChange,
      onClose: actions.onCloseModal,
    }),
  logout: (actions) =>
    renderLogoutScreen({
      onClose: actions.onCloseModal,
      onRelogin: actions.onAuthOpen,
      onUseDifferentAccount: actions.onAuthUseDifferentAccount,
    }),
  update: (actions) => renderUpdatePrompt({ onDismiss: actions.onDismissUpdate, onReload: actions.onReloadUpdate }),
};

/** Keeps the screen that covers the app while it shows, and drops it, typed passwords and all, when it goes. */
export function createFullScreens(actions: FullScreenActions) {
  let shown: { kind: FullScreenKind; view: FullScreenView } | null = null;

  function render(kind: FullScreenKind | null, state: AppState): FullScreenView | null {
    // From auth to auth the view stays; from auth to null it is dropped, and the next auth gets a
    // new one. With nothing shown, a null kind differs from undefined, which merely sets null
    // again.
    if (kind !== shown?.kind) shown = kind && { kind, view: SCREENS[kind](actions) };
    // A new view also gets its first state here, before it is handed out.
    shown?.view.update(state);
    return shown?.view ?? null;
  }

  return { render };
}
