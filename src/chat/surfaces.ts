// The richer parts of the chat are loaded apart from the start-up code. A line is drawn at once with a
// stand-in, and the surface fills it in when it arrives.

import { lazyModule } from "../core/async/lazy-module";

interface SurfaceMount<Module> {
  draw: (module: Module) => void;
  /** Shows something until the module is there; `failed` tells that the last load failed. */
  drawStandIn?: (failed: boolean) => void;
}

export function createSurface<Module>(fetchModule: () => Promise<Module>) {
  const module = lazyModule(fetchModule);
  const waiting = new Map<Element, SurfaceMount<Module>>();

  function mountWaiting(): void {
    const mounts = [...waiting];
    waiting.clear();
    // The chat may have been redrawn or closed meanwhile.
    for (const [element, parts] of mounts) if (element.isConnected) mount(element, parts);
  }

  /** Of several calls for one element the last one counts. */
  function mount(element: Element, parts: SurfaceMount<Module>): void {
    const ready = module.want(mountWaiting);
    if (ready) {
      parts.draw(ready);
      return;
    }
    waiting.set(element, parts);
    parts.drawStandIn?.(module.hasFailed());
  }

  /** The module is still to come, so whatever is mounted now is not final. */
  const isPending = () => module.peek() === null;

  return { load: module.load, mount, isPending };
}

/** Album lines and voice players. */
export const chatMediaSurface = createSurface(() => import("./media/media-surface"));

/** Invitation cards. A plain system line stands in for them. */
export const sysMessageSurface = createSurface(() => import("./system/system-surface"));

/** Called when the page is idle, so that stand-ins show only on a slow or failed load. */
export async function preloadChatSurfaces(): Promise<void> {
  await Promise.all([chatMediaSurface.load(), sysMessageSurface.load()]);
}
