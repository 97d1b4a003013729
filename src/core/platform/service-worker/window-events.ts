/** Features hear of the worker through window events, which can be held back until a feature has loaded. */

export type PwaEventName =
  `tolvira:pwa-${"build" | "update" | "sw-error" | "part-loaded" | "share" | "stream-ready" | "stream-closed" | "notification-click"}`;

export function dispatchPwaEvent(name: PwaEventName, detail?: unknown): void {
  window.dispatchEvent(detail === undefined ? new Event(name) : new CustomEvent(name, { detail }));
}

/** Returns the function that stops listening. */
export function onPwaEvent(name: PwaEventName, listener: (detail: unknown) => void): () => void {
  const handle = (event: Event) => listener(event instanceof CustomEvent ? event.detail : undefined);
  window.addEventListener(name, handle);
  return () => window.removeEventListener(name, handle);
}

/** Records the named events. The returned function stops recording and dispatches them again, in order. */
export function recordPwaEvents(names: readonly PwaEventName[]): () => void {
  const recorded: [PwaEventName, unknown][] = [];
  const stops = names.map((name) => onPwaEvent(name, (detail) => recorded.push([name, detail])));
  return () => {
    for (const stop of stops) stop();
    for (const [name, detail] of recorded.splice(0)) dispatchPwaEvent(name, detail);
  };
}
