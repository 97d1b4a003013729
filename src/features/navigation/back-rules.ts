/** Escape, the two back buttons and the backdrop all mean "one step back"; here they agree on what that step is. */
import type { AppState } from "../../core/model/app-state";
import type { ModalState } from "../../core/model/dialogs/modal-state";
import { coversApp } from "../../core/model/state/dialogs";
import { getRightPanelTarget } from "../../core/model/state/navigation";
import { hasSelectedTarget } from "../../core/model/state/selected-chat";

/** The second half of a double tap on a picture lands on the backdrop of the viewer that the first half opened. */
const VIEWER_GRACE_MS = 420;

interface ScreenFlags {
  /** False while the sign-in page hides the app. */
  looksSignedIn: boolean;
  mobileSidebarOpen: boolean;
  floatingSidebarOpen: boolean;
}

export function resolveEscapeAction(state: AppState, flags: ScreenFlags) {
  const { looksSignedIn, mobileSidebarOpen, floatingSidebarOpen } = flags;
  // A returning user wants to find the app as they left it.
  if (!looksSignedIn && !coversApp(state.modal)) return "stay";
  if (state.modal) return "close_modal";
  if (state.chatSearchOpen) return "close_chat_search";
  if (mobileSidebarOpen || floatingSidebarOpen) return "close_sidebar";
  if (getRightPanelTarget(state)) return "close_right_panel";
  return resolveNavBackAction(state);
}

export function resolveNavBackAction({ modal, page }: AppState) {
  return !modal && page !== "main" ? "set_page_main" : "none";
}

export function resolveChatBackAction(state: AppState) {
  return hasSelectedTarget(state) ? "clear_selected_target" : "none";
}

export function resolveOverlayClickAction(modal: ModalState | null, nowMs = Date.now()) {
  if (modal?.kind === "context_menu") return "close_modal";
  if (modal?.kind !== "file_viewer") return "none";
  const openForMs = nowMs - modal.openedAtMs;
  return openForMs >= 0 && openForMs < VIEWER_GRACE_MS ? "consume" : "close_modal";
}
