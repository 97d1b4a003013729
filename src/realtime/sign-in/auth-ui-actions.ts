import type { AppActions } from "../../core/model/app-actions";
import { withAuthModal, withoutDialog, withUpdateDismissed } from "../../core/model/state/dialogs";
import { forgetUserAndSession } from "../../core/platform/identity/remembered-user";
import { getSessionToken } from "../../core/platform/identity/session-token";
import { openSystemUrl } from "../../core/platform/network/open-url";
import { buildAndroidApkUrl } from "../../core/platform/shells/android-apk";
import { isAndroidShell } from "../../core/platform/shells/native-shell";
import type { Store } from "../../core/store";
import type { AuthFeature } from "./auth-feature";
import { withSignInOpened } from "./signed-out-state";

interface AuthUiOptions {
  store: Store;
  authFeature: AuthFeature;
  logout: () => void;
  forceUpdateReload: (reason: string) => void;
  applyPwaUpdateNow: () => void;
}

/** What the buttons of the sign-in, welcome, logout and update screens do. */
export function createAuthUiActions({
  store,
  authFeature,
  logout,
  forceUpdateReload,
  applyPwaUpdateNow,
}: AuthUiOptions) {
  function onAuthUseDifferentAccount(): void {
    const { selfId, netLeader } = store.get();
    // A typed password may be about to be accepted. In a follower, though, the connection may serve another window's user.
    const isSigningIn = netLeader && authFeature.isSigningIn();
    // A session may be on its way back, its chats still behind this screen.
    if (selfId || getSessionToken() || isSigningIn) logout();
    forgetUserAndSession();
    const status = "Введите ID или @логин, чтобы войти в другой аккаунт.";
    store.set((state) => withAuthModal({ ...state, authRememberedId: null }, { mode: "login", status }));
  }

  function onReloadUpdate(): void {
    if (!isAndroidShell()) {
      forceUpdateReload("update_required");
      return;
    }
    const status = "Скачайте обновлённый Android APK и установите его поверх текущей версии.";
    store.set((state) => ({ ...withoutDialog(state), status }));
    openSystemUrl(buildAndroidApkUrl());
  }

  return {
    onAuthOpen: () => store.set(withSignInOpened),
    // What was said of one form is not true of the other.
    onAuthModeChange: (mode) => store.set((state) => withAuthModal(state, { mode, status: null })),
    onAuthUseDifferentAccount,
    onAuthLogin: authFeature.authLoginFromDom,
    onAuthRegister: authFeature.authRegisterFromDom,
    onAuthTouchId: () => void authFeature.authTouchIdFromDom(),
    onAuthLogout: logout,
    onDismissUpdate: () => store.set(withUpdateDismissed),
    onReloadUpdate,
    onApplyPwaUpdate: applyPwaUpdateNow,
  } satisfies Partial<AppActions>;
}
