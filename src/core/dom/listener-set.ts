/** Listeners that are added once and leave together: `listen` hands the signal to each of them. */
export function createListenerSet(listen: (signal: AbortSignal) => void, onDispose?: () => void) {
  let controller: AbortController | null = null;

  function installEventListeners(): void {
    if (controller) return;
    controller = new AbortController();
    listen(controller.signal);
  }

  function dispose(): void {
    controller?.abort();
    controller = null;
    onDispose?.();
  }

  return { installEventListeners, dispose };
}
