// The richer parts of the chat are loaded apart from the start-up code. A line is drawn at once with a
// stand-in, and the surface fills it in when it arrives.

import { lazyModule } from "../core/async/lazy-module";

interface SurfaceMount<Module> {
  draw: (module: Module) => void;
  /** Shows something until the module is there; `failed` tells that the last load failed. */
  drawStandIn?: (failed: boolean) => void;
}

export function createSurface<Module>(fetchModule: () => Promise<Module>, { retries }: { retries: boolean }) {
  const module = lazyModule(fetchModule);
  let failed = false;

  async function load(): Promise<Module | null> {
    if (failed && !retries) return null;
    const loaded = await module.load();
    failed = loaded === null;
    return loaded;
  }

  function mount(element: Element, { draw, drawStandIn }: SurfaceMount<Module>): void {
    const ready = module.peek();
    if (ready) {
      draw(ready);
      return;
    }
    drawStandIn?.(failed);
    void load().then((loaded) => {
      // The chat may have been redrawn or closed meanwhile.
      if (!element.isConnected) return;
      if (loaded) draw(loaded);
      else drawStandIn?.(true);
    });
  }

  /** The module is still to come, so whatever is mounted now is not final. */
  const isPending = () => module.peek() === null && (retries || !failed);

  return { load, mount, isPending };
}

/** Album lines and voice players. */
export const chatMediaSurface = createSurface(() => import("./media/media-surface"), { retries: true });

/** Invitation cards. A plain system line serves well enough, so a failed load is not repeated. */
export const sysMessageSurface = createSurface(() => import("./system/system-surface"), { retries: false });

/** Called when the page is idle, so that stand-ins show only on a slow or failed load. */
export async function preloadChatSurfaces(): Promise<void> {
  await Promise.all([chatMediaSurface.load(), sysMessageSurface.load()]);
}
