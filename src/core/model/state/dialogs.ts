import type { AppState, AuthMode } from "../app-state";
import type { ModalState } from "../dialogs/modal-state";
import { withPage } from "./navigation";
import { withMobileSidebarTab } from "./sidebar";

export const SIGN_IN_FIRST = "Сначала войдите или зарегистрируйтесь";

interface AuthModalOptions {
  mode?: AuthMode;
  /** Null clears the status line; leaving it out keeps the line. */
  status?: string | null;
  message?: string;
}

export function signInModeFor(rememberedId: string | null): AuthMode {
  return rememberedId ? "login" : "register";
}

/**
 * Which dialog is in front. Everything opens, changes and closes dialogs through the next six functions: the linter
 * refuses other writes of `modal`.
 */

/** The user has just asked for the dialog, or is being called: it comes to the front. */
export function withDialog(state: AppState, dialog: ModalState): AppState {
  return { ...state, modal: dialog };
}

/** Nobody has asked for the dialog just now, so it takes the place of no call. */
export function withLateDialog(state: AppState, dialog: ModalState): AppState {
  return state.modal?.kind === "call" ? state : withDialog(state, dialog);
}

/** The dialog stays the same, but has something new to say, such as why a submit was refused. */
export function withDialogChanged<Dialog extends ModalState>(
  state: AppState,
  dialog: Dialog,
  changes: Partial<Dialog>,
): AppState {
  return state.modal === dialog ? { ...state, modal: { ...dialog, ...changes } } : state;
}

/** Closes the dialog, or the one in front if none is named. */
export function withoutDialog(state: AppState, dialog = state.modal): AppState {
  return state.modal === dialog ? { ...state, modal: null } : state;
}

/** The answer to something else, such as an invitation, closes at most the menu from which it was given. */
export function withoutMenu(state: AppState): AppState {
  return state.modal?.kind === "context_menu" ? withoutDialog(state) : state;
}

/** The version that the dialog announced is not announced again. */
export function withUpdateDismissed(state: AppState): AppState {
  return { ...withoutDialog(state), updateDismissedLatest: state.updateLatest };
}

export function withAuthModal(
  state: AppState,
  { mode = state.authMode, status = state.status, message }: AuthModalOptions = {},
): AppState {
  return { ...withDialog(state, { kind: "auth", ...(message && { message }) }), authMode: mode, status: status ?? "" };
}

/** Names the file that the open viewer shows. Its record changes more often, as when a thumbnail gives way to the file. */
export function viewedFileOf({ modal }: AppState): string | null {
  return modal?.kind === "file_viewer" ? (modal.fileId ?? modal.url) : null;
}

export function withCreatePage(state: AppState, page: "group_create" | "board_create"): AppState {
  const feedback = page === "group_create" ? "groupCreateMessage" : "boardCreateMessage";
  return { ...withMobileSidebarTab(withPage(state, page), "menu"), [feedback]: "" };
}
