import { lazyModule } from "../../../core/async/lazy-module";
import { buildElement } from "../../../core/dom/build-element";
import { setText } from "../../../core/dom/reconcile";

export interface SurfaceSlotOptions<Surface> {
  fetchSurface: () => Promise<Surface>;
  /** The placeholder's class. */
  className: string;
  loadingText: string;
  failureText: string;
  /** Called when the surface has arrived; the pass that follows decides whether it is still wanted. */
  onLoaded: () => void;
}

interface SidebarSurfaceSlot<Surface> {
  /** The loaded surface; while there is none, null, and a load is under way. */
  get: () => Surface | null;
  renderPlaceholder: (textEnding?: string) => HTMLElement;
}

/** A part of the sidebar that is fetched when first drawn. Each pass that misses it tries again. */
export function createSurfaceSlot<Surface>(options: SurfaceSlotOptions<Surface>): SidebarSurfaceSlot<Surface> {
  const { className, loadingText, failureText } = options;
  const module = lazyModule(options.fetchSurface);
  const line = buildElement("div", { class: `msg msg-sys ${className}-text` });
  const placeholder = buildElement(
    "div",
    { class: `pane-section sidebar-empty ${className}`, role: "status", "aria-live": "polite", "aria-busy": true },
    [line],
  );
  let loading = false;
  let failed = false;
  let ending = "";

  const writeLine = () => setText(line, (failed ? failureText : loadingText) + ending);

  async function load(): Promise<void> {
    if (loading || module.peek()) return;
    loading = true;
    failed = (await module.load()) === null;
    loading = false;
    if (failed) writeLine();
    else options.onLoaded();
  }

  function get(): Surface | null {
    void load();
    return module.peek();
  }

  function renderPlaceholder(textEnding = ""): HTMLElement {
    ending = textEnding;
    writeLine();
    return placeholder;
  }

  return { get, renderPlaceholder };
}
