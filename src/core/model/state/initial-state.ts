/*
 * Builds the complete first state by laying what the device remembers over the blank state. The
 * stored skin is read first because the theme is resolved from it. The sign-in fields are worked
 * out together, since the mode and the status line both depend on the saved session token and on
 * whether resuming it is blocked.
 */
import { getMessageView } from "../../appearance/message-view";
import { BUILT_IN_SKINS, loadStoredSkin } from "../../appearance/skin";
import { resolveInitialTheme } from "../../appearance/theme";
import { getPushPermission, isPushSupported } from "../../platform/device/push-support";
import { loadRememberedUserId } from "../../platform/identity/remembered-user";
import { isSessionResumeBlocked } from "../../platform/identity/resume-block";
import { getSessionToken } from "../../platform/identity/session-token";
import { loadNotifySwitches } from "../../platform/notify-preferences";
import { CLIENT_VERSION, resolveClientBuildId } from "../../platform/updates/build-id";
import type { AppState } from "../app-state";
import { createBlankState } from "./blank-state";

function readSignInState(): Pick<AppState, "authRememberedId" | "authMode" | "status"> {
  const authRememberedId = loadRememberedUserId();
  // Both are read in every case: each also sweeps away what older clients left in storage.
  const token = getSessionToken();
  const resumeBlocked = isSessionResumeBlocked();
  // A token alone is not enough: while resuming is blocked, the user has to confirm by hand. With
  // a token, a block and a remembered id, the result is the mode "login" and the text about the
  // other window; without a remembered id the mode is "register", with the same text.
  if (token && !resumeBlocked) {
    return { authRememberedId, authMode: "auto", status: "Пробуем восстановить сохранённую сессию…" };
  }
  return {
    authRememberedId,
    authMode: authRememberedId ? "login" : "register",
    status: resumeBlocked
      ? "Сессия уже активна в другом окне. Чтобы продолжить здесь, подтвердите вход ещё раз."
      : "Подключаем устройство к серверу…",
  };
}

/** The state a page starts with: empty slices, and what the device remembers of its user's choices. */
export function createInitialState(): AppState {
  const skin = loadStoredSkin();
  // Later spreads win over earlier ones, so the blank state has to stay first.
  return {
    ...createBlankState(),
    skin,
    skins: BUILT_IN_SKINS,
    theme: resolveInitialTheme(skin),
    messageView: getMessageView(),
    ...readSignInState(),
    pwaPushSupported: isPushSupported(),
    pwaPushPermission: getPushPermission(),
    ...loadNotifySwitches(),
    clientVersion: resolveClientBuildId(CLIENT_VERSION),
  };
}
