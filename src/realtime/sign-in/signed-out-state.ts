import type { AppState } from "../../core/model/app-state";
import { createBlankState } from "../../core/model/state/blank-state";
import { openDialogs, signInModeFor, withAuthModal, withDialog, withLateDialog } from "../../core/model/state/dialogs";
import { resetNavigation } from "../../core/model/state/navigation";
import { resetSidebarState } from "../../core/model/state/sidebar";
import { EMPTY_ROSTER_SYNC } from "../../core/model/sync-status";

/** Why the server refuses a session for good. All tabs hold the same one. */
export const DEAD_SESSION_REASONS = new Set<unknown>(["session_invalid", "session_expired"]);

/** The server has ended the session. The chats, their folders and the outbox stay: the same user may well come back. */
export function withSessionEnded(state: AppState, rememberedId: string | null): AppState {
  const { chatFolders, sidebarFolderId } = state;
  return {
    ...resetSidebarState(resetNavigation(state)),
    chatFolders,
    sidebarFolderId,
    rosterSync: EMPTY_ROSTER_SYNC,
    profileSync: {},
    sessionDevices: [],
    sessionDevicesStatus: null,
    authMode: signInModeFor(rememberedId),
  };
}

/** Names what stays rather than what goes, so that a field added later cannot leak to the next account. */
export function withUserLoggedOut(state: AppState): AppState {
  const rememberedId = state.selfId ?? state.authRememberedId;
  const signedOut = {
    ...state,
    ...createBlankState(),
    conn: state.conn,
    netLeader: state.netLeader,
    serverVersion: state.serverVersion,
    presenceTick: state.presenceTick,
    avatarsRev: state.avatarsRev,
    updateLatest: state.updateLatest,
    updateDismissedLatest: state.updateDismissedLatest,
    pwaUpdateAvailable: state.pwaUpdateAvailable,
    pwaPushSubscribed: state.pwaPushSubscribed,
    pwaPushPublicKey: state.pwaPushPublicKey,
    pwaPushStatus: state.pwaPushStatus,

    authMode: signInModeFor(rememberedId),
    authRememberedId: rememberedId,
    status: "Вы вышли из аккаунта. Можно быстро вернуться или выбрать другой аккаунт.",
  };
  const farewell = withDialog(signedOut, { kind: "logout" });
  const isUpdateOpen = openDialogs(state).some(({ kind }) => kind === "update");
  return isUpdateOpen ? withLateDialog(farewell, { kind: "update" }) : farewell;
}

/**
 * The held session does not bring the user back, at least for now. A form that is already shown stays as it is: the user
 * may be in the middle of typing.
 */
export function withSignInForm(state: AppState): AppState {
  if (state.authed || state.authMode !== "auto") return state;
  return { ...state, authMode: signInModeFor(state.authRememberedId) };
}

/** The sign-in page as a button or a key opens it. */
export function withSignInOpened(state: AppState): AppState {
  return withAuthModal(state, { mode: signInModeFor(state.authRememberedId) });
}
