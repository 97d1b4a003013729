import { setChildren } from "../core/dom/reconcile";
import type { AppState } from "../core/model/app-state";
import { asOneOf } from "../core/readers";

const FULL_SCREEN_KINDS = ["welcome", "logout", "update", "auth"] as const;
const OVERLAY_SURFACES = ["overlay-auth", "overlay-context", "overlay-viewer"] as const;

type OverlaySurface = (typeof OVERLAY_SURFACES)[number];
export type FullScreenKind = (typeof FULL_SCREEN_KINDS)[number];

export function getFullScreenKind({ modal, authed }: AppState): FullScreenKind | null {
  return asOneOf(modal?.kind, FULL_SCREEN_KINDS) ?? (authed ? null : "auth");
}

/** Where a dialog lies over the app; null for one that takes the place of the chat. */
export function surfaceOfDialog({ modal }: AppState): OverlaySurface | null {
  if (modal?.kind === "context_menu") return "overlay-context";
  return modal?.kind === "file_viewer" || modal?.kind === "call" ? "overlay-viewer" : null;
}

/**
 * What lies beneath stays drawn, out of the keyboard's reach. Only a menu leaves it alone, since an inert page shows no
 * highlight, and the menu may be about the highlighted text. It keeps the Tab key to itself.
 */
export function syncOverlayRoot(
  root: HTMLElement,
  surface: OverlaySurface | null,
  element: HTMLElement | undefined,
): void {
  const shown = surface && element;
  root.classList.toggle("hidden", !shown);
  for (const name of OVERLAY_SURFACES) root.classList.toggle(name, Boolean(shown) && surface === name);
  root.classList.toggle("overlay-context-sheet", shown?.classList.contains("ctx-menu-sheet") ?? false);
  setChildren(root, [shown]);
  for (const region of root.parentElement?.children ?? []) {
    if (region !== root) region.toggleAttribute("inert", Boolean(shown) && surface !== "overlay-context");
  }
}
