import { setChildren } from "../core/dom/reconcile";
import type { AppState } from "../core/model/app-state";
import { asOneOf } from "../core/readers";

const FULL_SCREEN_KINDS = ["welcome", "logout", "update", "auth"] as const;
const OVERLAY_SURFACES = ["overlay-auth", "overlay-context", "overlay-viewer"] as const;

type OverlaySurface = (typeof OVERLAY_SURFACES)[number];
export type FullScreenKind = (typeof FULL_SCREEN_KINDS)[number];

interface OverlaySurfaceState {
  fullScreenKind: FullScreenKind | null;
  fullScreenActive: boolean;
  inlineModal: boolean;
  overlaySurface: OverlaySurface | null;
}

function surfaceOfDialog({ modal }: AppState): OverlaySurface | null {
  if (modal?.kind === "context_menu") return "overlay-context";
  return modal?.kind === "file_viewer" || modal?.kind === "call" ? "overlay-viewer" : null;
}

/** Which surface is in front: a full screen, the overlay, or a dialog inside the chat column. */
export function resolveOverlaySurface(state: AppState): OverlaySurfaceState {
  const fullScreenKind = asOneOf(state.modal?.kind, FULL_SCREEN_KINDS) ?? (state.authed ? null : "auth");
  const overlaySurface = fullScreenKind ? "overlay-auth" : surfaceOfDialog(state);
  return {
    fullScreenKind,
    fullScreenActive: fullScreenKind !== null,
    inlineModal: state.modal !== null && overlaySurface === null,
    overlaySurface,
  };
}

export function syncOverlayRoot(root: HTMLElement, surface: OverlaySurface | null, element: HTMLElement | null): void {
  const shown = surface && element;
  root.classList.toggle("hidden", !shown);
  for (const name of OVERLAY_SURFACES) root.classList.toggle(name, Boolean(shown) && surface === name);
  root.classList.toggle("overlay-context-sheet", shown?.classList.contains("ctx-menu-sheet") ?? false);
  setChildren(root, [shown]);
}
