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

export function withModal(state: AppState, modal: ModalState | null): AppState {
  return { ...state, modal };
}

export function withModalClosed(state: AppState, { dismissUpdate = false } = {}): AppState {
  return { ...state, modal: null, ...(dismissUpdate && { updateDismissedLatest: state.updateLatest }) };
}

export function withAuthModal(
  state: AppState,
  { mode = state.authMode, status = state.status, message }: AuthModalOptions = {},
): AppState {
  return { ...state, authMode: mode, status: status ?? "", modal: { kind: "auth", ...(message && { message }) } };
}

/** Names the file that the open viewer shows. Its record changes more often, as when a thumbnail gives way to the file. */
export function viewedFileOf({ modal }: AppState): string | null {
  return modal?.kind === "file_viewer" ? (modal.fileId ?? modal.url) : null;
}

export function withCreatePage(state: AppState, page: "group_create" | "board_create"): AppState {
  const feedback = page === "group_create" ? "groupCreateMessage" : "boardCreateMessage";
  return { ...withMobileSidebarTab(withPage(state, page), "menu"), [feedback]: "" };
}
