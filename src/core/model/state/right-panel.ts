import type { AppState } from "../app-state";
import type { ChatKind, ChatTarget } from "../chat-target";
import { viewIdsForTarget } from "./navigation";

const KIND_LABELS: Record<ChatKind, string> = { dm: "Контакт", group: "Чат", board: "Доска" };

export function targetKindLabel(target: ChatTarget | null): string {
  return target ? KIND_LABELS[target.kind] : "";
}

function hasRightPanel({ page, rightPanel }: Pick<AppState, "page" | "rightPanel">): boolean {
  return page === "main" && rightPanel !== null;
}

export function isRightPanelOnSelectedChat(state: Pick<AppState, "page" | "rightPanel" | "selected">): boolean {
  const { selected, rightPanel } = state;
  return hasRightPanel(state) && selected?.kind === rightPanel?.kind && selected?.id === rightPanel?.id;
}

export function isRightPanelDocked(state: AppState, ui: { mobileUi: boolean }): boolean {
  return hasRightPanel(state) && !ui.mobileUi;
}

export function isRightPanelOverlayOpen(state: AppState, ui: { overlayMatches: boolean; mobileUi: boolean }): boolean {
  return hasRightPanel(state) && !state.modal && ui.overlayMatches && !ui.mobileUi;
}

/** The state as a detail page must see it in order to show the panel's chat. */
export function withRightPanelTarget(state: AppState, target?: ChatTarget | null): AppState {
  return { ...state, ...viewIdsForTarget(target ?? state.rightPanel) };
}

/** An open panel follows the chat being opened; a closed one stays closed. */
export function rightPanelTargetFor({ rightPanel }: AppState, opened: ChatTarget): ChatTarget | null {
  return rightPanel && opened;
}
