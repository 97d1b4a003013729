import { lazyModule } from "../../../core/async/lazy-module";
import { buildElement } from "../../../core/dom/build-element";
import { setText } from "../../../core/dom/reconcile";

export interface SurfaceSlotOptions<Surface> {
  fetchSurface: () => Promise<Surface>;
  /** The placeholder's class. */
  className: string;
  loadingText: string;
  failureText: string;
  /** Draws the sidebar again; that pass decides whether the surface is still wanted. */
  redraw: () => void;
}

interface SidebarSurfaceSlot<Surface> {
  /** The loaded surface; while there is none, null, and the slot sees to its loading. */
  get: () => Surface | null;
  renderPlaceholder: (textEnding?: string) => HTMLElement;
}

/** A part of the sidebar that is fetched when first drawn. */
export function createSurfaceSlot<Surface>(options: SurfaceSlotOptions<Surface>): SidebarSurfaceSlot<Surface> {
  const { className, loadingText, failureText } = options;
  const module = lazyModule(options.fetchSurface);
  const line = buildElement("div", { class: `msg msg-sys ${className}-text` });
  const placeholder = buildElement(
    "div",
    { class: `pane-section sidebar-empty ${className}`, role: "status", "aria-live": "polite", "aria-busy": true },
    [line],
  );

  function renderPlaceholder(textEnding = ""): HTMLElement {
    setText(line, (module.hasFailed() ? failureText : loadingText) + textEnding);
    return placeholder;
  }

  return { get: () => module.want(options.redraw), renderPlaceholder };
}
